/*
 * Adds, changes, removes and drags the transitions between clips. Each addition or change is first
 * worked out as a plan, which holds either the finished transition or a refusal, and only accepted
 * plans reach the store, inside a history command. Batches write what they can in one step and
 * answer with the first refusal. A drag is the exception: it puts its preview in the store without
 * a history step, and restores the originals before the final change is written the ordinary way.
 */
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { compositionContainsEdited } from '@/document/compositions/compositions'
import { runHistoryCommand } from '@/document/core/history'
import type { StepName } from '@/document/core/history-labels'
import { ItemsStore } from '@/document/core/items-store'
import { holdLiveEdit } from '@/document/core/live-edits'
import { patchRecord } from '@/document/core/patch-record'
import { useTimelineStore } from '@/document/core/timeline-store'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import {
  canAddTransition,
  isTransitionCapable,
  maxTransitionDuration,
  mergeTransitionUpdates,
  normalizeTransition,
  shaderTransitionLacksShader,
  sourceHandle,
  splitTransitionDuration,
} from '@/document/core/transition-rules'
import { findTransition, TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem, Transition, TransitionSettings } from '@/document/records'
import { indexTransitionsByClip } from '../interaction/timeline-indexes'
import type { Edge, Outcome, Refusal, TransitionLook, TransitionPlacement } from '../records'
import { lockRefusal } from '../refusals'
import { DEFAULT_TRANSITION, planTransitionAtCut } from './transition-placement'

const log = createLogger('Transitions')

/** The new values of a transition, by what it has. */
export type TransitionChange = (transition: Transition) => Partial<Transition>

/** A value that is being dragged: it shows at once and is written when the drag ends. */
export interface TransitionDrag {
  /** As they were before. */
  readonly transitions: readonly Transition[]
  /**
   * False from the start when none of the ids was found, and again once the drag is released;
   * dragging and ending then do nothing.
   */
  isLive: boolean
  /**
   * The latest change, kept as a function so that it can be applied afresh to the restored
   * originals on release. Null means that release only restores.
   */
  shown: TransitionChange | null
  /**
   * Stays false when even one of the transitions refused the change, although the others were
   * written.
   */
  committed: boolean
  release(): void
}

/** A transition as it is to be. */
type Plan = Outcome<{ transition: Transition }>

type NewTransition = Partial<Transition> & Pick<Transition, 'leftClipId' | 'rightClipId'>

/** Without a length it fits itself in. */
export function addTransition(transition: NewTransition): Outcome<{ id: string }> {
  const { leftClipId, rightClipId } = transition
  const plan = planAddition(transition)
  if (!plan.ok) return plan
  const { id } = plan.transition
  runHistoryCommand('ADD_TRANSITION', () => TransitionsStore.getState()._addTransition(plan.transition), {
    id,
    leftClipId,
    rightClipId,
  })
  return { ok: true, id }
}

/**
 * Writes nothing, so a batch can plan all its cuts before the first one changes the store.
 */
function planAddition(transition: NewTransition): Plan {
  const { leftClipId, rightClipId, alignment } = transition
  const { itemById } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const left = itemById.get(leftClipId)
  const right = itemById.get(rightClipId)
  const presentation = transition.presentation ?? DEFAULT_TRANSITION
  const definition = transitionDefinition(presentation)
  const wanted = transition.durationInFrames
  // Falsy when either clip is missing, which ends below as a cut that does not exist. The last
  // argument tells whether the caller left the length open; the definition's default is then only
  // a starting point.
  const placement =
    left &&
    right &&
    planTransitionAtCut(
      left,
      right,
      TransitionsStore.getState().transitions,
      fps,
      wanted ?? definition?.defaultDuration,
      alignment,
      wanted === undefined,
    )
  // Comes before the placement checks, so that clips that cannot carry a transition get this
  // reason whatever the placement says.
  if (left && right && !(isTransitionCapable(left) && isTransitionCapable(right))) {
    return { ok: false, reason: 'no-picture' }
  }
  if (!placement) return { ok: false, reason: 'no-cut', detail: 'They do not meet' }
  if (placement.hasExisting) {
    return { ok: false, reason: 'no-cut', detail: 'There is a transition at this cut already' }
  }
  if (!placement.canApply) return { ok: false, reason: 'no-footage', detail: missingFootage(placement, fps) }
  // The order of the spread matters. Type, timing and direction are defaults that the caller may
  // override, while the id, presentation, alignment, length and track written after it win over
  // whatever the caller passed.
  const added: Transition = {
    type: 'crossfade',
    timing: 'linear',
    ...(definition?.hasDirection && { direction: definition.directions?.[0] }),
    ...transition,
    id: newId(),
    presentation,
    alignment: placement.alignment,
    durationInFrames: placement.suggestedDurationInFrames,
    trackId: left.trackId,
  }
  return findRefusal(added) ?? { ok: true, transition: normalizeTransition(added) }
}

/**
 * At each of the cuts the same transition, shorter where the footage ends sooner. One step; answers the ids, and why
 * a cut stays as it is.
 */
export function setTransitions(
  places: readonly TransitionPlacement[],
  settings: Partial<TransitionSettings>,
): { ids: string[]; refusal?: Refusal } {
  const { fps } = useTimelineStore.getState()
  const { transitionsById } = indexTransitionsByClip(TransitionsStore.getState().transitions)
  // All plans see the store as it is now, so none takes account of another in the same call.
  const plans = places.map((place) => {
    const { leftClipId, rightClipId, leftClip, rightClip, alignment, existingTransitionId: id } = place
    const longest = maxTransitionDuration(leftClip, rightClip, alignment, fps)
    const wanted = settings.durationInFrames ?? place.suggestedDurationInFrames
    // A wanted length of 30 frames where the clips leave room for 12 becomes 12.
    const fitted = { ...settings, durationInFrames: Math.min(wanted, longest) }
    return id
      ? planUpdate(transitionsById.get(id), fitted)
      : planAddition({ ...fitted, leftClipId, rightClipId, alignment })
  })
  // One new transition among the places is enough to name the whole step an addition.
  const type = places.every(({ hasExisting }) => hasExisting) ? updateStep(places) : 'ADD_TRANSITION'
  const refusal = writePlans(type, { count: places.length }, plans)
  return { ids: plans.flatMap((plan) => (plan.ok ? plan.transition.id : [])), refusal }
}

export function updateTransition(id: string, updates: Partial<Transition>): Outcome {
  return updateTransitions([{ id, updates }])
}

/** In one step. One that cannot take its values keeps what it has, and the answer tells why. */
export function updateTransitions(updates: readonly { id: string; updates: Partial<Transition> }[]): Outcome {
  // Give each transition one entry. Two entries for one id are both planned from the stored
  // transition, and the later plan replaces the earlier one whole instead of adding to it.
  const { transitionsById } = indexTransitionsByClip(TransitionsStore.getState().transitions)
  const plans = updates.map((entry) => planUpdate(transitionsById.get(entry.id), entry.updates))
  return writePlans(updateStep(updates), { updates }, plans) ?? { ok: true }
}

/** In one step, however many there are. Answers the first refusal. */
function writePlans(
  type: StepName,
  payload: Record<string, unknown>,
  plans: readonly Plan[],
): Refusal | undefined {
  // Keyed by id, to tell replacements from additions below. With a and b stored and plans for b
  // and c, b is replaced in its place, its plan is deleted, and the remaining c goes to the end.
  const planned = new Map(plans.flatMap((plan) => (plan.ok ? [[plan.transition.id, plan.transition]] : [])))
  // When every plan was refused there is no history step to undo.
  if (planned.size > 0) {
    const store = TransitionsStore.getState()
    const changed = store.transitions.map((entry) => planned.get(entry.id) ?? entry)
    for (const { id } of changed) planned.delete(id)
    runHistoryCommand(type, () => store.setTransitions([...changed, ...planned.values()]), payload)
  }
  const refusal = plans.find((plan) => !plan.ok)
  if (refusal?.detail) log.warn(refusal.detail)
  return refusal
}

/** The same where each transition has its own values. */
export function changeTransitions(transitionIds: readonly string[], change: TransitionChange): Outcome {
  // Ids that are no longer in the store are dropped without a refusal, so a call in which none is
  // left answers ok and writes nothing.
  return updateTransitions(
    transitionIds.flatMap((id) => {
      const transition = findTransition(id)
      return transition ? { id, updates: change(transition) } : []
    }),
  )
}

/** Those between clips on locked tracks stay, and the answer tells so. */
export function removeTransitions(transitionIds: readonly string[]): Outcome {
  const { transitions, setTransitions } = TransitionsStore.getState()
  const lockOf = ({ leftClipId, rightClipId }: Transition) => lockRefusal([leftClipId, rightClipId])
  const ids = new Set(transitionIds)
  const named = transitions.filter(({ id }) => ids.has(id))
  // Holds the very objects of the list read above, since the filter below compares by identity.
  const gone = new Set(named.filter((transition) => !lockOf(transition)))
  runHistoryCommand(
    'REMOVE_TRANSITIONS',
    () => setTransitions(transitions.filter((transition) => !gone.has(transition))),
    { ids: transitionIds },
  )
  return named.map(lockOf).find(Boolean) ?? { ok: true }
}

/** A copied look takes the place of all that the transition showed; length and alignment stay. */
export function applyTransitionLook(transitionId: string, look: TransitionLook): Outcome {
  // Every field of the look is handed on, as undefined where the look has none; leaving such a key
  // out would let the old value stand under the new look. The preset's id and name are cleared
  // because the look no longer comes from that preset.
  const { presentation, direction, timing, easing, properties, shaderId, shaderValues, compositionId } = look
  return updateTransition(transitionId, {
    presentation,
    direction,
    timing,
    easing,
    properties,
    shaderId,
    shaderValues,
    compositionId,
    presetId: undefined,
    presetName: undefined,
  })
}

/**
 * Remembers the list and the dragged transitions as they are now. Each drag that is live must be
 * ended, as the store holds preview values until its release.
 */
export function beginTransitionDrag(transitionIds: readonly string[]): TransitionDrag {
  const { transitions } = TransitionsStore.getState()
  const dragged = transitions.filter(({ id }) => transitionIds.includes(id))
  const drag: TransitionDrag = {
    transitions: dragged,
    isLive: dragged.length > 0,
    shown: null,
    committed: false,
    release: () => {},
  }
  if (!drag.isLive) return drag
  drag.release = holdLiveEdit(() => {
    // Set first, so that a drag call arriving during or after the release cannot bring the preview
    // back.
    drag.isLive = false
    // Built from the current list, so only the dragged transitions go back and changes to others
    // during the drag survive. If nothing else differs, the original array itself is put back.
    const restored = withReplaced(dragged)
    const isUntouched =
      restored.length === transitions.length && restored.every((entry, at) => entry === transitions[at])
    TransitionsStore.getState().setTransitions(isUntouched ? transitions : restored)
    const { shown } = drag
    // Must follow the restoring, because the change is worked out from what the store holds. A
    // change that adds 5 to a length of 20 gives 25; applied on top of the preview it would give
    // 30.
    if (shown) drag.committed = changeTransitions(transitionIds, shown).ok
  })
  return drag
}

/** Shows the change while it is dragged; `endTransitionDrag` writes it. */
export function dragTransition(drag: TransitionDrag, change: TransitionChange): void {
  if (!drag.isLive) return
  drag.shown = change
  // Starts from the originals at every move, so changes do not pile up. A transition that refuses
  // the value shows its original again.
  const shown = drag.transitions.map((transition) => {
    const plan = planUpdate(transition, change(transition))
    return plan.ok ? plan.transition : transition
  })
  TransitionsStore.getState().setTransitions(withReplaced(shown))
}

/** Writes the change, or puts everything back without one. True when all of it was written. */
export function endTransitionDrag(drag: TransitionDrag, change: TransitionChange | null): boolean {
  if (!drag.isLive) return false
  drag.shown = change
  // The callback given to `holdLiveEdit` restores and writes, and has to have run by the time this
  // returns, as the result is read right after.
  drag.release()
  return drag.committed
}

/** Frames that the clips leave room for; one that is not on the timeline yet can have any length. */
export function longestTransition({ leftClipId, rightClipId, alignment }: Transition): number {
  const { itemById } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const [left, right] = [itemById.get(leftClipId), itemById.get(rightClipId)]
  return left && right ? maxTransitionDuration(left, right, alignment, fps) : Number.POSITIVE_INFINITY
}

/** A transition shows each clip beyond the cut, for which its recording must go on there. */
function missingFootage(place: TransitionPlacement, fps: number): string {
  const { leftClip, rightClip, suggestedDurationInFrames, maxDurationInFrames, alignment } = place
  // The left clip must go on for the frames after the cut, and the right clip must have begun for
  // those before it. At least one frame is asked for, even where the suggested length is 0.
  const { before, after } = splitTransitionDuration(Math.max(1, suggestedDurationInFrames), alignment)
  const lacking = (clip: TimelineItem, edge: Edge, wanted: number) => {
    const missing = wanted - sourceHandle(clip, edge, fps)
    if (missing <= 0) return ''
    // Timeline frames times speed give source frames, and the seconds are rounded up to hundredths
    // so that the advice is enough. At 30 fps, 10 missing frames at double speed are 0.666 s, told
    // as 0.67 s.
    const seconds = Math.ceil((missing * (clip.speed ?? 1) * 100) / fps) / 100
    const way = edge === 'end' ? 'earlier' : 'later'
    return `"${clip.id}" lacks ${missing} frames of its recording: ${edge} its sourceRange ${seconds} s ${way}. `
  }
  const lacks = lacking(leftClip, 'end', after) + lacking(rightClip, 'start', before)
  return `${lacks}Frames that fit here: ${maxDurationInFrames}`
}

function updateStep({ length }: readonly unknown[]): StepName {
  return length === 1 ? 'UPDATE_TRANSITION' : 'UPDATE_TRANSITIONS'
}

function withReplaced(replacements: readonly Transition[]): Transition[] {
  const byId = new Map(replacements.map((transition) => [transition.id, transition]))
  return TransitionsStore.getState().transitions.map((entry) => byId.get(entry.id) ?? entry)
}

/**
 * Checks the merged result, not the updates alone, since a new alignment may not suit the length
 * that stays. Dragging calls this for each preview, so it must not write.
 */
function planUpdate(transition: Transition | undefined, updates: Partial<Transition>): Plan {
  if (!transition) return { ok: false, reason: 'no-cut' }
  const changed = patchRecord(transition, mergeTransitionUpdates(transition, updates))
  return findRefusal(changed) ?? { ok: true, transition: changed }
}

/**
 * The first reason found wins, and locks come last: a transition that lacks footage on a locked
 * track is refused for its footage. If a clip is not on the timeline, the footage check is passed
 * over.
 */
function findRefusal(transition: Transition): Refusal | undefined {
  const { leftClipId, rightClipId, presentation, compositionId, durationInFrames, alignment } = transition
  if (shaderTransitionLacksShader(transition)) {
    return { ok: false, reason: 'no-shader', detail: 'A shader transition needs its shader' }
  }
  if (presentation === 'composition' && compositionId && compositionContainsEdited(compositionId)) {
    return { ok: false, reason: 'loop', detail: 'A composition cannot play as a transition inside itself' }
  }
  const { itemById } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const left = itemById.get(leftClipId)
  const right = itemById.get(rightClipId)
  const check = left && right && canAddTransition(left, right, durationInFrames, alignment, fps)
  if (check && !check.canAdd) {
    return { ok: false, reason: 'no-footage', detail: `Cannot update transition: ${check.reason}` }
  }
  return lockRefusal([leftClipId, rightClipId])
}
