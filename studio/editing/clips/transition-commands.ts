import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { compositionContainsEdited } from '@/document/compositions/compositions'
import { HistoryStore, runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { holdLiveEdit } from '@/document/core/live-edits'
import { useTimelineStore } from '@/document/core/timeline-store'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import {
  canAddTransition,
  maxTransitionDuration,
  mergeTransitionUpdates,
  normalizeTransition,
  shaderTransitionLacksShader,
  sourceHandle,
  splitTransitionDuration,
} from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem, Transition, TransitionSettings } from '@/document/records'
import type { Edge, Outcome, Refusal, TransitionLook, TransitionPlacement } from '../records'
import { lockRefusal } from '../refusals'
import { DEFAULT_TRANSITION, planTransitionAtCut } from './transition-placement'

const log = createLogger('Transitions')

/** A value of a transition that is being dragged: it shows at once and is written when the drag ends. */
export interface TransitionDrag {
  readonly transitionId: string
  isLive: boolean
  shown: Partial<Transition> | null
  committed: boolean
  release(): void
}

type NewTransition = Partial<Transition> & Pick<Transition, 'leftClipId' | 'rightClipId'>

/** Without a length it fits itself in. */
export function addTransition(transition: NewTransition): Outcome<{ id: string }> {
  const { leftClipId, rightClipId, alignment } = transition
  const { itemById } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const left = itemById.get(leftClipId)
  const right = itemById.get(rightClipId)
  const presentation = transition.presentation ?? DEFAULT_TRANSITION
  const definition = transitionDefinition(presentation)
  const wanted = transition.durationInFrames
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
  if (!placement) return { ok: false, reason: 'no-cut', detail: 'They do not meet' }
  if (placement.hasExisting) {
    return { ok: false, reason: 'no-cut', detail: 'There is a transition at this cut already' }
  }
  if (!placement.canApply) return { ok: false, reason: 'no-footage', detail: missingFootage(placement, fps) }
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
  const refusal = findRefusal(added)
  if (refusal) return refusal
  runHistoryCommand(
    'ADD_TRANSITION',
    () => TransitionsStore.getState()._addTransition(normalizeTransition(added)),
    { id: added.id, leftClipId, rightClipId },
  )
  return { ok: true, id: added.id }
}

/** At each of the cuts the same transition, shorter where the footage ends sooner. One step; answers the ids. */
export function setTransitions(
  places: readonly TransitionPlacement[],
  settings: TransitionSettings,
): string[] {
  const { fps } = useTimelineStore.getState()
  const set = (place: TransitionPlacement) => {
    const { leftClipId, rightClipId, leftClip, rightClip, alignment, existingTransitionId: id } = place
    const longest = maxTransitionDuration(leftClip, rightClip, alignment, fps)
    const fitted = { ...settings, durationInFrames: Math.min(settings.durationInFrames, longest) }
    if (id) return updateTransition(id, fitted).ok ? id : []
    return addTransition({ ...fitted, leftClipId, rightClipId, alignment }).id ?? []
  }
  return HistoryStore.getState().group({ type: 'ADD_TRANSITION', payload: { count: places.length } }, () =>
    places.flatMap(set),
  )
}

export function updateTransition(transitionId: string, updates: Partial<Transition>): Outcome {
  const transition = findTransition(transitionId)
  if (!transition) return { ok: false, reason: 'no-cut' }
  const patch = mergeTransitionUpdates(transition, updates)
  const refusal = findRefusal({ ...transition, ...patch })
  if (refusal?.detail) log.warn(`[updateTransition] ${refusal.detail}`)
  if (refusal) return refusal
  runHistoryCommand(
    'UPDATE_TRANSITION',
    () => TransitionsStore.getState()._updateTransition(transitionId, patch),
    { id: transitionId, fields: Object.keys(updates) },
  )
  return { ok: true }
}

export function removeTransitions(transitionIds: readonly string[]): Outcome {
  const { transitions, setTransitions } = TransitionsStore.getState()
  const gone = transitions.filter(({ id }) => transitionIds.includes(id))
  const locked = lockRefusal(gone.flatMap(({ leftClipId, rightClipId }) => [leftClipId, rightClipId]))
  if (locked) return locked
  runHistoryCommand(
    'REMOVE_TRANSITIONS',
    () => setTransitions(transitions.filter((transition) => !gone.includes(transition))),
    { ids: transitionIds },
  )
  return { ok: true }
}

/** A copied look takes the place of all that the transition showed; length and alignment stay. */
export function applyTransitionLook(transitionId: string, look: TransitionLook): Outcome {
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

export function beginTransitionDrag(transitionId: string): TransitionDrag {
  const { transitions } = TransitionsStore.getState()
  const original = findTransition(transitionId)
  const drag: TransitionDrag = {
    transitionId,
    isLive: original !== undefined,
    shown: null,
    committed: false,
    release: () => {},
  }
  if (!original) return drag
  drag.release = holdLiveEdit(() => {
    drag.isLive = false
    const now = TransitionsStore.getState()
    const restored = now.transitions.map((entry) => (entry.id === transitionId ? original : entry))
    const isUntouched =
      restored.length === transitions.length && restored.every((entry, at) => entry === transitions[at])
    now.setTransitions(isUntouched ? transitions : restored)
    drag.committed = drag.shown !== null && updateTransition(transitionId, drag.shown).ok
  })
  return drag
}

/** Live only. */
export function dragTransition(drag: TransitionDrag, patch: Partial<Transition>): void {
  const transition = findTransition(drag.transitionId)
  if (!drag.isLive || !transition) return
  drag.shown = patch
  TransitionsStore.getState()._updateTransition(transition.id, mergeTransitionUpdates(transition, patch))
}

/** Writes the patch, or puts everything back without one. True when it was written. */
export function endTransitionDrag(drag: TransitionDrag, patch: Partial<Transition> | null): boolean {
  if (!drag.isLive) return false
  drag.shown = patch
  drag.release()
  return drag.committed
}

export function findTransition(id: string): Transition | undefined {
  return TransitionsStore.getState().transitions.find((transition) => transition.id === id)
}

/** A transition shows each clip beyond the cut, for which its recording must go on there. */
function missingFootage(place: TransitionPlacement, fps: number): string {
  const { leftClip, rightClip, suggestedDurationInFrames, maxDurationInFrames, alignment } = place
  const { before, after } = splitTransitionDuration(Math.max(1, suggestedDurationInFrames), alignment)
  const lacking = (clip: TimelineItem, edge: Edge, wanted: number) => {
    const missing = wanted - sourceHandle(clip, edge, fps)
    if (missing <= 0) return ''
    const seconds = Math.ceil((missing * (clip.speed ?? 1) * 100) / fps) / 100
    const way = edge === 'end' ? 'earlier' : 'later'
    return `"${clip.id}" lacks ${missing} frames of its recording: ${edge} its sourceRange ${seconds} s ${way}. `
  }
  const lacks = lacking(leftClip, 'end', after) + lacking(rightClip, 'start', before)
  return `${lacks}Frames that fit here: ${maxDurationInFrames}`
}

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
