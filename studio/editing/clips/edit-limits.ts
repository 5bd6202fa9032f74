import { areContiguousPieces } from '@/document/core/clip-pieces'
import { patchItem } from '@/document/core/item-patch'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import {
  clampTrimToNeighbours,
  clampTrimToSource,
  trimItemEnd,
  trimItemStart,
} from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import { canAddTransition, frameInTransition } from '@/document/core/transition-rules'
import type { ItemKeyframes, TimelineItem, Transition } from '@/document/records'
import type { Edge } from '../records'
import { speedTravelOf, TIME_LANES } from './time-lanes'

/** The ramp of the sound at a cut that left something out, which would click without it. */
export const CUT_FADE_SECONDS = 0.02

type Neighbour = TimelineItem | null

/** A clip that moves between its neighbours, which take up the difference. */
export interface SlideEdit {
  item: TimelineItem
  leftNeighbor?: Neighbour
  rightNeighbor?: Neighbour
}

export interface SlideContext {
  currentItem: TimelineItem
  leftNeighbor: Neighbour
  rightNeighbor: Neighbour
  /** The clips that slide along. */
  participantContexts: readonly {
    participant: TimelineItem
    leftAdjacent: Neighbour
    rightAdjacent: Neighbour
  }[]
  relatedTransitions: readonly Transition[]
  itemsById: ReadonlyMap<string, TimelineItem>
}

type KeyframesByItemId = ReadonlyMap<string, ItemKeyframes>

/** The clips that an edit of one clip acts on, itself first. Named `itemIds` stand for the linked companions. */
export function collectLinkedTargets(
  items: readonly TimelineItem[],
  itemId: string,
  { forceLinked = false, itemIds }: { forceLinked?: boolean; itemIds?: readonly string[] } = {},
): TimelineItem[] {
  const item = items.find((entry) => entry.id === itemId)
  if (!item) return []
  if (itemIds) {
    const itemById = new Map(items.map((entry) => [entry.id, entry]))
    const named = [...new Set(itemIds)].filter((id) => id !== itemId)
    return [item, ...named.flatMap((id) => itemById.get(id) ?? [])]
  }
  if (!forceLinked && !useTimelineStore.getState().linkedSelectionEnabled) return [item]
  return [item, ...linkedGroupMembers(items, itemId).filter((entry) => entry !== item)]
}

/** A film and its subtitles have edges of their own; these follow the film after every edit. */
export function trimmedTogether(targets: readonly TimelineItem[]): TimelineItem[] {
  const [item] = targets
  if (item?.type === 'subtitle' && item.source.type === 'subtitle-import') return [item]
  return targets.filter((target) => target === item || target.type !== 'subtitle')
}

/** The same without those that lie before or behind: a clip and one beside it are each other's nearest on their tracks. */
export function collectTargetsBeside(
  items: readonly TimelineItem[],
  itemId: string,
  options: { forceLinked?: boolean } = {},
): TimelineItem[] {
  const targets = trimmedTogether(collectLinkedTargets(items, itemId, options))
  const nearest = (trackId: string, clip: TimelineItem) => {
    const distance = (other: TimelineItem) =>
      Math.abs(other.from - clip.from) + Math.abs(itemEnd(other) - itemEnd(clip))
    return targets
      .filter((target) => target.trackId === trackId)
      .reduce((best, target) => (distance(target) < distance(best) ? target : best))
  }
  const [item] = targets
  if (!item) return []
  return targets.filter(
    (target) => nearest(target.trackId, item) === target && nearest(item.trackId, target) === item,
  )
}

/** The largest part of an amount that passes, when whatever is smaller passes too. */
export function largestPassing(amount: number, passes: (amount: number) => boolean): number {
  if (amount === 0 || passes(amount)) return amount
  const sign = Math.sign(amount)
  let low = 0
  let high = Math.abs(amount) - 1
  while (low < high) {
    const middle = Math.ceil((low + high) / 2)
    if (passes(sign * middle)) low = middle
    else high = middle - 1
  }
  return sign * low || 0
}

/** Source frames, kept inside the source. */
export function clampSlipDelta(
  sourceStart: number,
  sourceEnd: number,
  sourceDuration: number,
  delta: number,
): number {
  const room = Math.max(0, sourceDuration - sourceEnd)
  return Math.max(-sourceStart, Math.min(room, delta)) || 0
}

/** The part of a slip that leaves each transition of the clip its handles. */
export function clampSlipForTransitions(
  item: TimelineItem,
  sourceFrames: number,
  items: readonly TimelineItem[],
  transitions: readonly Transition[],
  fps: number,
): number {
  const touched = transitionsOf(transitions, new Set([item.id]))
  const others = lookUp(items, touched)
  return largestPassing(sourceFrames, (amount) => {
    const slipped = slipSource(item, amount)
    const clipOf = (id: string) => (id === item.id ? slipped : others.get(id))
    return touched.every((transition) => isStillPossible(transition, clipOf, fps))
  })
}

/** The clip with other source under it. */
export function slipSource(item: TimelineItem, sourceFrames: number): TimelineItem {
  if (item.sourceEnd === undefined) return item
  return patchItem(item, {
    sourceStart: (item.sourceStart ?? 0) + sourceFrames,
    sourceEnd: item.sourceEnd + sourceFrames,
  })
}

/** The part of a rolled cut that leaves each transition of the two clips possible. */
export function clampRollForTransitions(
  left: TimelineItem,
  right: TimelineItem,
  frames: number,
  items: readonly TimelineItem[],
  transitions: readonly Transition[],
  fps: number,
): number {
  const touched = transitionsOf(transitions, new Set([left.id, right.id]))
  const others = lookUp(items, touched)
  return largestPassing(frames, (amount) => {
    const rolled = new Map([
      [left.id, trimItemEnd(left, amount, fps)],
      [right.id, trimItemStart(right, amount, fps)],
    ])
    return touched.every((transition) =>
      isStillPossible(transition, (id) => rolled.get(id) ?? others.get(id), fps),
    )
  })
}

/** Whether a slide by so many frames leaves every transition of its clips possible. */
export function slideKeepsTransitions(context: SlideContext, fps: number): (frames: number) => boolean {
  const { currentItem, leftNeighbor, rightNeighbor, participantContexts, relatedTransitions, itemsById } =
    context
  return (frames) => {
    const slid = new Map<string, TimelineItem>()
    const slide = (item: TimelineItem, left: Neighbour, right: Neighbour) => {
      if (left) slid.set(left.id, trimItemEnd(left, frames, fps))
      if (right) slid.set(right.id, trimItemStart(right, frames, fps))
      slid.set(item.id, patchItem(item, { from: item.from + frames }))
    }
    for (const { participant, leftAdjacent, rightAdjacent } of participantContexts) {
      slide(participant, leftAdjacent, rightAdjacent)
    }
    slide(currentItem, leftNeighbor, rightNeighbor)
    const clipOf = (id: string) => slid.get(id) ?? itemsById.get(id)
    return relatedTransitions.every((transition) => isStillPossible(transition, clipOf, fps))
  }
}

/** The part of a slide for which the neighbours have source and the other clips of the track have room. */
export function slideMoveLimit(
  frames: number,
  item: TimelineItem,
  left: Neighbour,
  right: Neighbour,
  items: readonly TimelineItem[],
  fps: number,
): number {
  const sliding = [item, left, right].flatMap((clip) => clip?.id ?? [])
  let limit = Math.max(frames, -item.from)
  const holdTo = (neighbour: Neighbour, edge: Edge) => {
    if (!neighbour) return
    const travel = speedTravelOf(neighbour)
    const { clampedAmount } = clampTrimToSource(neighbour, edge, limit, fps, travel)
    limit = nearerToZero(limit, clampTrimToNeighbours(neighbour, edge, clampedAmount, items, sliding))
  }
  holdTo(left, 'end')
  holdTo(right, 'start')
  for (const other of items) {
    if (other.trackId !== item.trackId || sliding.includes(other.id)) continue
    if (itemEnd(other) <= item.from) limit = Math.max(limit, itemEnd(other) - item.from)
    else if (other.from >= itemEnd(item)) limit = Math.min(limit, other.from - itemEnd(item))
  }
  return limit || 0
}

/**
 * The part of a slide that keeps the keys of the clips before it inside them and out of transitions. Those of the
 * clips behind it stay on their picture.
 */
export function slideKeyframeLimit(
  frames: number,
  edits: readonly SlideEdit[],
  transitions: readonly Transition[],
  keyframesByItemId: KeyframesByItemId,
): number {
  const tracked = edits
    .flatMap(({ leftNeighbor }) => leftNeighbor ?? [])
    .map((clip) => ({ clip, keys: keysToKeep(clip, transitions, keyframesByItemId) }))
    .filter(({ keys }) => keys.length > 0)
  return largestPassing(frames, (amount) =>
    tracked.every(({ clip, keys }) => holdsKeys(clip, clip.durationInFrames + amount, keys, transitions)),
  )
}

/**
 * The part of a ripple trim that keeps the keys at the clip's end inside it and each transition possible. The later
 * clips of the track move along, except the excluded ones.
 */
export function rippleTrimLimit(
  item: TimelineItem,
  edge: Edge,
  frames: number,
  items: readonly TimelineItem[],
  transitions: readonly Transition[],
  keyframesByItemId: KeyframesByItemId,
  fps: number,
  excludedIds: readonly string[] = [],
  preserveKeyframes = true,
): number {
  const excluded = new Set([...excludedIds, item.id])
  const moving = new Set([
    ...items
      .filter((other) => other.trackId === item.trackId && other.from >= itemEnd(item))
      .map((other) => other.id),
    ...transitions.filter(({ leftClipId }) => leftClipId === item.id).map(({ rightClipId }) => rightClipId),
  ])
  for (const id of excluded) moving.delete(id)
  // Clips that move together keep their transitions.
  const touched = transitions.filter(
    ({ leftClipId, rightClipId }) =>
      leftClipId === item.id || rightClipId === item.id || moving.has(leftClipId) !== moving.has(rightClipId),
  )
  const clips = lookUp(items, touched)
  const keys = preserveKeyframes && edge === 'end' ? keysToKeep(item, transitions, keyframesByItemId) : []
  const growth = edge === 'end' ? 1 : -1
  return largestPassing(frames, (amount) => {
    const trimmed =
      edge === 'end'
        ? trimItemEnd(item, amount, fps)
        : patchItem(trimItemStart(withRoomBefore(item, amount), amount, fps), { from: item.from })
    const clipOf = (id: string) => {
      const clip = id === item.id ? trimmed : clips.get(id)
      return clip && moving.has(id) ? patchItem(clip, { from: clip.from + growth * amount }) : clip
    }
    return (
      holdsKeys(item, trimmed.durationInFrames, keys, transitions) &&
      touched.every((transition) => isStillPossible(transition, clipOf, fps))
    )
  })
}

/** For a start that grows while the clip stays in place: frame 0 does not hold it back. */
export function withRoomBefore(item: TimelineItem, frames: number): TimelineItem {
  return frames < 0 ? patchItem(item, { from: item.from - frames }) : item
}

/** Whether a clip may carry the ramp of a cut towards another piece of its placement. */
function qualifiesForEdgePatch(item: TimelineItem, items: readonly TimelineItem[]): boolean {
  const isRamped = item.audioFadeIn === CUT_FADE_SECONDS || item.audioFadeOut === CUT_FADE_SECONDS
  return (
    isRamped &&
    item.originId !== undefined &&
    items.some(
      (other) => other.id !== item.id && other.originId === item.originId && other.trackId === item.trackId,
    )
  )
}

/** Where the source runs on, the ramp of a cut would be a dip. Fades of any other length were set by hand and stay. */
function edgePatch(
  item: TimelineItem,
  edges: { start: boolean; end: boolean },
): Partial<Pick<TimelineItem, 'audioFadeIn' | 'audioFadeOut'>> {
  return {
    ...(edges.start && item.audioFadeIn === CUT_FADE_SECONDS && { audioFadeIn: 0 }),
    ...(edges.end && item.audioFadeOut === CUT_FADE_SECONDS && { audioFadeOut: 0 }),
  }
}

/** Patches the clips that run on from a changed clip or into one; inside a command. */
export function updateTouchingNeighbours(
  items: readonly TimelineItem[],
  changedIds: readonly string[],
): void {
  const { fps } = useTimelineStore.getState()
  const ids = new Set(changedIds)
  const changed = items.filter((item) => ids.has(item.id))
  const patches = items
    .filter((item) => !ids.has(item.id) && qualifiesForEdgePatch(item, changed))
    .map((item) => {
      const start = changed.some((other) => areContiguousPieces(other, item, fps))
      const end = changed.some((other) => areContiguousPieces(item, other, fps))
      return [item.id, edgePatch(item, { start, end })] as const
    })
    .filter(([, patch]) => Object.keys(patch).length > 0)
  ItemsStore.getState()._updateItems(patches)
}

function transitionsOf(transitions: readonly Transition[], clipIds: ReadonlySet<string>): Transition[] {
  return transitions.filter(
    ({ leftClipId, rightClipId }) => clipIds.has(leftClipId) || clipIds.has(rightClipId),
  )
}

/** The clips of these transitions. */
function lookUp(
  items: readonly TimelineItem[],
  transitions: readonly Transition[],
): ReadonlyMap<string, TimelineItem> {
  if (transitions.length === 0) return new Map()
  const wanted = new Set(transitions.flatMap(({ leftClipId, rightClipId }) => [leftClipId, rightClipId]))
  return new Map(items.filter((item) => wanted.has(item.id)).map((item) => [item.id, item]))
}

/** A transition that lacks a clip holds nothing back. */
function isStillPossible(
  { leftClipId, rightClipId, durationInFrames, alignment }: Transition,
  clipOf: (id: string) => TimelineItem | undefined,
  fps: number,
): boolean {
  const left = clipOf(leftClipId)
  const right = clipOf(rightClipId)
  return !left || !right || canAddTransition(left, right, durationInFrames, alignment, fps).canAdd
}

/** Frames of the keys that an edit must keep visible. */
function keysToKeep(
  item: TimelineItem,
  transitions: readonly Transition[],
  keyframesByItemId: KeyframesByItemId,
): number[] {
  const container = keyframesByItemId.get(item.id)
  if (!container) return []
  const lanes = [
    ...container.properties.filter((lane) => !TIME_LANES.has(lane.property)),
    ...(container.vectorProperties ?? []),
    ...(container.discreteProperties ?? []),
  ]
  const frames = new Set(lanes.flatMap((lane) => lane.keyframes.map((key) => key.frame)))
  return [...frames].filter(
    (frame) => frame >= 0 && frame < item.durationInFrames && !frameInTransition(frame, item, transitions),
  )
}

function holdsKeys(
  item: TimelineItem,
  durationInFrames: number,
  frames: readonly number[],
  transitions: readonly Transition[],
): boolean {
  const clip = { id: item.id, from: item.from, durationInFrames }
  return frames.every((frame) => frame < durationInFrames && !frameInTransition(frame, clip, transitions))
}

function nearerToZero(a: number, b: number): number {
  return Math.abs(a) < Math.abs(b) ? a : b
}
