/*
 * Plans where a transition can go between two picture clips and how long it can be, without
 * changing the document. The routes through it end in planTransitionAtCut: one finds the neighbour
 * at a clip's edge, one pairs up the clips of each track, and one tries the right edge of the
 * selected clip before its left. A result with canApply false carries a reason, while null means
 * that there is no cut to speak of. Items and transitions come in as arguments, so they have to
 * belong to the same state of the document.
 */
import { groupBy } from '@/base/group-by'
import { itemEnd } from '@/document/core/item-rules'
import { transitionDefinition } from '@/document/core/transition-catalogue'
import { clipsMeetAtCut, isTransitionCapable, maxTransitionDuration } from '@/document/core/transition-rules'
import type { TimelineItem, Transition } from '@/document/records'
import { indexTransitionsByClip } from '../interaction/timeline-indexes'
import type { TransitionPlacement } from '../records'

export const DEFAULT_TRANSITION = 'fade'

/** Frames of a new transition where the cut has room for it. */
export const DEFAULT_TRANSITION_FRAMES = transitionDefinition(DEFAULT_TRANSITION)!.defaultDuration

const CENTERED = 0.5

interface PlacementScene {
  items: readonly TimelineItem[]
  transitions: readonly Transition[]
  preferredDurationInFrames?: number
  timelineFps: number
}

/**
 * Values left out stay undefined on their way to planTransitionAtCut, where its parameter defaults
 * apply: the default length, centred, with clamping allowed.
 */
interface PlacementOptions extends PlacementScene {
  alignment?: number
  allowDurationClamp?: boolean
}

/** Null when the clips do not meet at a cut that can have a transition. */
export function planTransitionAtCut(
  left: TimelineItem,
  right: TimelineItem,
  transitions: readonly Transition[],
  fps: number,
  preferredFrames = DEFAULT_TRANSITION_FRAMES,
  alignment = CENTERED,
  allowClamp = true,
): TransitionPlacement | null {
  if (!isTransitionCapable(left) || !isTransitionCapable(right) || left.trackId !== right.trackId) return null
  if (!clipsMeetAtCut(itemEnd(left), right.from)) return null
  const cut = { leftClipId: left.id, rightClipId: right.id, leftClip: left, rightClip: right }
  // A transition counts as existing only if it leads from the left clip to this right one. It
  // comes back with its own length as both maximum and suggestion, before the handles are
  // measured, so preferredFrames and allowClamp have no effect on it.
  const existing = indexTransitionsByClip(transitions).transitionsByClipId.get(left.id)?.outgoing
  if (existing?.rightClipId === right.id) {
    return {
      ...cut,
      hasExisting: true,
      existingTransitionId: existing.id,
      canApply: true,
      maxDurationInFrames: existing.durationInFrames,
      suggestedDurationInFrames: existing.durationInFrames,
      alignment: existing.alignment ?? alignment,
    }
  }
  const longest = maxTransitionDuration(left, right, alignment, fps)
  const placement = { ...cut, hasExisting: false, alignment }
  if (longest < 1) {
    return {
      ...placement,
      canApply: false,
      maxDurationInFrames: 0,
      suggestedDurationInFrames: 0,
      reason: 'Not enough source handle for a transition at this cut',
    }
  }
  // With clamping off, the maximum still tells what would fit: 30 wanted and 12 possible gives
  // canApply false, maximum 12 and suggestion 30.
  if (!allowClamp && longest < preferredFrames) {
    return {
      ...placement,
      canApply: false,
      maxDurationInFrames: longest,
      suggestedDurationInFrames: preferredFrames,
      reason: 'Not enough source handle for this transition placement and duration',
    }
  }
  // Here 30 wanted and 12 possible suggests 12. The lower bound of 1 matters when a caller prefers
  // 0 frames or fewer.
  return {
    ...placement,
    canApply: true,
    maxDurationInFrames: longest,
    suggestedDurationInFrames: Math.max(1, Math.min(preferredFrames, longest)),
  }
}

/** The cut at one edge of a clip; null without a neighbour there. */
export function planTransitionAtEdge({
  itemId,
  edge,
  items,
  transitions,
  preferredDurationInFrames,
  alignment,
  allowDurationClamp,
  timelineFps,
}: PlacementOptions & { itemId: string; edge: 'left' | 'right' }): TransitionPlacement | null {
  const item = items.find((entry) => entry.id === itemId)
  if (!item || !isTransitionCapable(item)) return null
  const others = capableInOrder(items.filter((clip) => clip.trackId === item.trackId && clip.id !== itemId))
  const neighbour =
    edge === 'right'
      ? others.find((clip) => clipsMeetAtCut(itemEnd(item), clip.from))
      : others.findLast((clip) => clipsMeetAtCut(itemEnd(clip), item.from))
  if (!neighbour) return null
  const [left, right] = edge === 'right' ? [item, neighbour] : [neighbour, item]
  return planTransitionAtCut(
    left,
    right,
    transitions,
    timelineFps,
    preferredDurationInFrames,
    alignment,
    allowDurationClamp,
  )
}

/** The cuts between these clips that have a transition or can have one, each in the alignment that makes it longest. */
export function planTransitionsBetween(
  items: readonly TimelineItem[],
  transitions: readonly Transition[],
  alignments: readonly number[],
  fps: number,
): TransitionPlacement[] {
  const planCut = (left: TimelineItem, right: TimelineItem) => {
    const places = alignments.flatMap(
      (alignment) => planTransitionAtCut(left, right, transitions, fps, undefined, alignment) ?? [],
    )
    return longestPlacement(places.filter(({ canApply }) => canApply))
  }
  return [...groupBy(items, ({ trackId }) => trackId).values()].flatMap((onTrack) => {
    const clips = capableInOrder(onTrack)
    // slice(1) shifts the indexes by one, so clips[at] is the clip just before right. A track with
    // a single clip gives no pair.
    return clips.slice(1).flatMap((right, at) => planCut(clips[at]!, right) ?? [])
  })
}

/** The first of several that are as long. */
export function longestPlacement(places: readonly TransitionPlacement[]): TransitionPlacement | undefined {
  // toSorted is stable and works on a copy, so among equal lengths the earlier alignment wins. An
  // empty list gives undefined.
  return places.toSorted((a, b) => b.suggestedDurationInFrames - a.suggestedDurationInFrames)[0]
}

/** For a single selected picture, with or without its sound: its right cut if that takes a transition, else its left. */
export function placeTransitions({
  selectedItemIds,
  ...options
}: PlacementOptions & { selectedItemIds: readonly string[] }): TransitionPlacement | null {
  const selected = new Set(selectedItemIds)
  const [picture, ...others] = options.items.filter(
    (item) => selected.has(item.id) && isTransitionCapable(item),
  )
  if (!picture || others.length > 0) return null
  const right = planTransitionAtEdge({ ...options, itemId: picture.id, edge: 'right' })
  if (right?.canApply) return right
  const left = planTransitionAtEdge({ ...options, itemId: picture.id, edge: 'left' })
  // When neither side can take a transition, the refusal at the right cut is handed on with its
  // reason; the left one is used only if there is no right cut.
  return left?.canApply ? left : (right ?? left)
}

function capableInOrder(clips: readonly TimelineItem[]): TimelineItem[] {
  // filter makes a new array, so the sort leaves the caller's order alone. Equal starts are
  // settled by id, which keeps the pairs the same however the items were ordered.
  return clips.filter(isTransitionCapable).sort((a, b) => a.from - b.from || (a.id < b.id ? -1 : 1))
}
