import { firstOf, lookUp } from '@/base/known-entries'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import {
  findMotionKeyframe,
  type KeyframeStorage,
  laneKey,
  type MotionKeyframeRef,
  storageKey,
} from './motion-keys'

export interface MotionDragEntry {
  ref: MotionKeyframeRef
  storage: KeyframeStorage
  /** Frames count from the layer's start. */
  initialFrame: number
  /** Where it may stand: the layer's frames without those of keys that stay. */
  availableFrames: readonly number[]
}

export interface MotionDragBounds {
  entries: readonly MotionDragEntry[]
  spansMultipleItems: boolean
  minDeltaFrames: number
  maxDeltaFrames: number
}

interface MoveBounds {
  minDeltaFrames: number
  maxDeltaFrames: number
}

type ItemById = Pick<ReadonlyMap<string, TimelineItem>, 'get'>
type KeyframesByItemId = Pick<ReadonlyMap<string, ItemKeyframes>, 'get'>

/** How far the selected keys can go together; null when none of them is left. */
export function selectionMoveBounds(
  selection: Iterable<MotionKeyframeRef>,
  keyframesByItemId: KeyframesByItemId,
  itemById: ItemById,
): MotionDragBounds | null {
  const found = [...selection].flatMap((ref) => {
    const item = itemById.get(ref.itemId)
    const key = findMotionKeyframe(keyframesByItemId.get(ref.itemId), ref)
    return item && key ? [{ ref, item, ...key }] : []
  })
  if (found.length === 0) return null

  const selectedByLane = new Map<string, Set<string>>()
  for (const { ref, storage } of found) {
    const lane = laneKey(ref.itemId, storage)
    selectedByLane.set(lane, (selectedByLane.get(lane) ?? new Set()).add(storage.keyframeId))
  }
  const freeFrames = new Map<string, readonly number[]>()
  let minDeltaFrames = Number.NEGATIVE_INFINITY
  let maxDeltaFrames = Number.POSITIVE_INFINITY
  const entries = found.map(({ ref, item, storage, frame, laneKeys }): MotionDragEntry => {
    const lane = laneKey(ref.itemId, storage)
    const selectedIds = lookUp(selectedByLane, lane)
    if (!freeFrames.has(lane)) freeFrames.set(lane, freeFramesOf(item, laneKeys, selectedIds))
    const bounds = keyframeMoveBounds(frame, item, laneKeys, selectedIds)
    minDeltaFrames = Math.max(minDeltaFrames, bounds.minDeltaFrames)
    maxDeltaFrames = Math.min(maxDeltaFrames, bounds.maxDeltaFrames)
    return { ref, storage, initialFrame: frame, availableFrames: lookUp(freeFrames, lane) }
  })
  const spansMultipleItems = new Set(entries.map(({ ref }) => ref.itemId)).size > 1
  return { entries, spansMultipleItems, minDeltaFrames, maxDeltaFrames }
}

/** Inside its layer and between the keys that stay; selected ones move along and bound nothing. */
function keyframeMoveBounds(
  initialFrame: number,
  { durationInFrames }: Pick<TimelineItem, 'durationInFrames'>,
  laneKeys: readonly { id: string; frame: number }[],
  selectedIds: ReadonlySet<string>,
): MoveBounds {
  const standing = laneKeys.filter(({ id }) => !selectedIds.has(id)).map(({ frame }) => frame)
  const before = Math.max(...standing.filter((frame) => frame < initialFrame))
  const after = Math.min(...standing.filter((frame) => frame > initialFrame))
  const lastFrame = Math.max(0, durationInFrames - 1)
  return {
    minDeltaFrames: Math.max(0, before + 1) - initialFrame,
    maxDeltaFrames: Math.min(lastFrame, after - 1) - initialFrame,
  }
}

/**
 * New frames by storage key. Each lane keeps the order of its keys, on whole frames of their own and never on a key
 * that stays.
 */
export function retimeSelectionFrames(
  entries: readonly MotionDragEntry[],
  itemById: ItemById,
  /** Frame of the timeline that stays in its place. */
  pivotFrame: number,
  factor: number,
): Map<string, number> {
  const lanes = new Map<string, MotionDragEntry[]>()
  for (const entry of entries) {
    const lane = laneKey(entry.ref.itemId, entry.storage)
    lanes.set(lane, [...(lanes.get(lane) ?? []), entry])
  }
  const frames = new Map<string, number>()
  for (const lane of lanes.values()) {
    lane.sort((a, b) => a.initialFrame - b.initialFrame)
    const { availableFrames } = firstOf(lane)
    let previous = -1
    for (const [at, { ref, storage, initialFrame }] of lane.entries()) {
      const from = itemById.get(ref.itemId)?.from ?? 0
      const target = Math.round(pivotFrame + (from + initialFrame - pivotFrame) * factor) - from
      const last = availableFrames.length - (lane.length - at)
      previous = Math.max(previous + 1, Math.min(last, indexNearest(availableFrames, target)))
      frames.set(storageKey(ref.itemId, storage), availableFrames[previous] ?? initialFrame)
    }
  }
  return frames
}

function freeFramesOf(
  { durationInFrames }: TimelineItem,
  laneKeys: readonly { id: string; frame: number }[],
  selectedIds: ReadonlySet<string>,
): number[] {
  const taken = new Set(laneKeys.filter(({ id }) => !selectedIds.has(id)).map(({ frame }) => frame))
  const all = Array.from({ length: Math.max(1, durationInFrames) }, (_, frame) => frame)
  return all.filter((frame) => !taken.has(frame))
}

/** Of two equally near the earlier one. */
function indexNearest(frames: readonly number[], target: number): number {
  const after = frames.findIndex((frame) => frame >= target)
  if (after < 0) return frames.length - 1
  const isEarlierNearer = after > 0 && target - frames[after - 1]! <= frames[after]! - target
  return isEarlierNearer ? after - 1 : after
}
