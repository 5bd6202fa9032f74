import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { compositionContainsEdited } from '@/document/compositions/compositions'
import { HistoryStore, runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { holdLiveEdit } from '@/document/core/live-edits'
import { refusesEdit } from '@/document/core/open-timeline'
import { useTimelineStore } from '@/document/core/timeline-store'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import {
  canAddTransition,
  maxTransitionDuration,
  mergeTransitionUpdates,
  normalizeTransition,
  shaderTransitionLacksShader,
} from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { Transition, TransitionSettings } from '@/document/records'
import type { TransitionLook, TransitionPlacement } from '../records'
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

/** Answers the new id; undefined when the cut cannot take the transition. Without a length it fits itself in. */
export function addTransition(transition: NewTransition): string | undefined {
  const { leftClipId, rightClipId, alignment } = transition
  const { itemById } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  const left = itemById.get(leftClipId)
  const right = itemById.get(rightClipId)
  const presentation = transition.presentation ?? DEFAULT_TRANSITION
  const lacksShader = shaderTransitionLacksShader({ ...transition, presentation })
  if (!left || !right || lacksShader || refusesEdit([leftClipId, rightClipId])) return undefined
  const definition = transitionDefinition(presentation)
  const wanted = transition.durationInFrames
  const placement = planTransitionAtCut(
    left,
    right,
    TransitionsStore.getState().transitions,
    fps,
    wanted ?? definition?.defaultDuration,
    alignment,
    wanted === undefined,
  )
  if (!placement?.canApply || placement.hasExisting) return undefined
  const added = normalizeTransition({
    type: 'crossfade',
    timing: 'linear',
    ...(definition?.hasDirection && { direction: definition.directions?.[0] }),
    ...transition,
    id: newId(),
    presentation,
    alignment: placement.alignment,
    durationInFrames: placement.suggestedDurationInFrames,
    trackId: left.trackId,
  })
  if (findRefusal(added, true)) return undefined
  runHistoryCommand('ADD_TRANSITION', () => TransitionsStore.getState()._addTransition(added), {
    id: added.id,
    leftClipId,
    rightClipId,
  })
  return added.id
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
    if (id) return updateTransition(id, fitted) ? id : []
    return addTransition({ ...fitted, leftClipId, rightClipId, alignment }) ?? []
  }
  return HistoryStore.getState().group({ type: 'ADD_TRANSITION', payload: { count: places.length } }, () =>
    places.flatMap(set),
  )
}

/** False, with a logged warning, when the transition cannot be like that. */
export function updateTransition(transitionId: string, updates: Partial<Transition>): boolean {
  const patch = acceptUpdates(transitionId, updates, true)
  if (!patch) return false
  runHistoryCommand(
    'UPDATE_TRANSITION',
    () => TransitionsStore.getState()._updateTransition(transitionId, patch),
    { id: transitionId, fields: Object.keys(updates) },
  )
  return true
}

export function removeTransitions(transitionIds: readonly string[]): void {
  const { transitions, setTransitions } = TransitionsStore.getState()
  const gone = new Set(
    transitionIds.filter((id) => {
      const transition = findTransition(id)
      return transition && !refusesEdit([transition.leftClipId, transition.rightClipId])
    }),
  )
  if (gone.size === 0) return
  runHistoryCommand(
    'REMOVE_TRANSITIONS',
    () => setTransitions(transitions.filter((transition) => !gone.has(transition.id))),
    { ids: [...gone] },
  )
}

/** A copied look takes the place of all that the transition showed; length and alignment stay. */
export function applyTransitionLook(transitionId: string, look: TransitionLook): boolean {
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
    drag.committed = drag.shown !== null && updateTransition(transitionId, drag.shown)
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

/** A transition that keeps its length and place also keeps its handles: lists of looks need no test of them. */
function acceptUpdates(
  id: string,
  updates: Partial<Transition>,
  checksHandles: boolean,
): Partial<Transition> | null {
  const transition = findTransition(id)
  if (!transition || refusesEdit([transition.leftClipId, transition.rightClipId])) return null
  const patch = mergeTransitionUpdates(transition, updates)
  const merged = { ...transition, ...patch }
  const isRetimed =
    merged.durationInFrames !== transition.durationInFrames || merged.alignment !== transition.alignment
  const refusal = findRefusal(merged, checksHandles || isRetimed)
  if (refusal) log.warn(`[updateTransition] ${refusal}`)
  return refusal ? null : patch
}

function findRefusal(transition: Transition, checksHandles: boolean): string | undefined {
  const { leftClipId, rightClipId, presentation, compositionId, durationInFrames, alignment } = transition
  if (shaderTransitionLacksShader(transition)) return 'A shader transition needs its shader'
  if (presentation === 'composition' && compositionId && compositionContainsEdited(compositionId)) {
    return 'A composition cannot play as a transition inside itself'
  }
  const { itemById } = ItemsStore.getState()
  const left = itemById.get(leftClipId)
  const right = itemById.get(rightClipId)
  if (!checksHandles || !left || !right) return undefined
  const { canAdd, reason } = canAddTransition(
    left,
    right,
    durationInFrames,
    alignment,
    useTimelineStore.getState().fps,
  )
  return canAdd ? undefined : `Cannot update transition: ${reason}`
}
