import { firstPlace } from '@/base/binary-search'
import { groupBy } from '@/base/group-by'
import { firstOf, lookUp } from '@/base/known-entries'
import type { TimelineItem } from '@/document/records'
import {
  type KeyframeStorage,
  type KeyframesByItemId,
  laneKey,
  type MotionKeyframeRef,
  motionKeyFinder,
  storageKey,
} from './motion-keys'

export interface MotionDragEntry {
  ref: MotionKeyframeRef
  storage: KeyframeStorage
  /** Of the storage. */
  key: string
  /** Frames count from the layer's start. */
  initialFrame: number
  /** Where it may stand: the layer's frames without those of keys that stay. */
  availableFrames(): readonly number[]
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

/** How far the selected keys can go together; null when none of them is left. */
export function selectionMoveBounds(
  selection: Iterable<MotionKeyframeRef>,
  keyframesByItemId: KeyframesByItemId,
  itemById: ItemById,
): MotionDragBounds | null {
  const find = motionKeyFinder(keyframesByItemId)
  const found = [...selection].flatMap((ref) => {
    const item = itemById.get(ref.itemId)
    const key = find(ref)
    return item && key ? [{ ref, item, ...key }] : []
  })
  if (found.length === 0) return null

  const selectedByLane = new Map<string, Set<string>>()
  for (const { ref, storage } of found) {
    const lane = laneKey(ref.itemId, storage)
    selectedByLane.set(lane, (selectedByLane.get(lane) ?? new Set()).add(storage.keyframeId))
  }
  const lanes = new Map<string, ReturnType<typeof openLane>>()
  let minDeltaFrames = Number.NEGATIVE_INFINITY
  let maxDeltaFrames = Number.POSITIVE_INFINITY
  const entries = found.map(({ ref, item, storage, frame, laneKeys }): MotionDragEntry => {
    const name = laneKey(ref.itemId, storage)
    const selectedIds = lookUp(selectedByLane, name)
    const lane = lanes.get(name) ?? openLane(item, laneKeys, selectedIds)
    lanes.set(name, lane)
    const bounds = keyframeMoveBounds(frame, item, lane.standing)
    minDeltaFrames = Math.max(minDeltaFrames, bounds.minDeltaFrames)
    maxDeltaFrames = Math.min(maxDeltaFrames, bounds.maxDeltaFrames)
    const key = storageKey(ref.itemId, storage)
    return { ref, storage, key, initialFrame: frame, availableFrames: lane.availableFrames }
  })
  const spansMultipleItems = new Set(entries.map(({ ref }) => ref.itemId)).size > 1
  return { entries, spansMultipleItems, minDeltaFrames, maxDeltaFrames }
}

/** The frames of the keys that stay, in order, and those where others may stand. */
function openLane(
  { durationInFrames }: TimelineItem,
  laneKeys: readonly { id: string; frame: number }[],
  selectedIds: ReadonlySet<string>,
) {
  const staying = laneKeys.filter(({ id }) => !selectedIds.has(id))
  const standing = staying.map(({ frame }) => frame).sort((a, b) => a - b)
  const taken = new Set(standing)
  let available: readonly number[] | undefined
  const availableFrames = () => {
    available ??= Array.from({ length: Math.max(1, durationInFrames) }, (_, frame) => frame).filter(
      (frame) => !taken.has(frame),
    )
    return available
  }
  return { standing, availableFrames }
}

/** Inside its layer and between the keys that stay; selected ones move along and bound nothing. */
function keyframeMoveBounds(
  initialFrame: number,
  { durationInFrames }: Pick<TimelineItem, 'durationInFrames'>,
  standing: readonly number[],
): MoveBounds {
  const before =
    standing[firstPlace(standing.length, (at) => standing[at]! >= initialFrame) - 1] ??
    Number.NEGATIVE_INFINITY
  const after =
    standing[firstPlace(standing.length, (at) => standing[at]! > initialFrame)] ?? Number.POSITIVE_INFINITY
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
  const lanes = groupBy(entries, ({ ref, storage }) => laneKey(ref.itemId, storage))
  const frames = new Map<string, number>()
  for (const lane of lanes.values()) {
    lane.sort((a, b) => a.initialFrame - b.initialFrame)
    const availableFrames = firstOf(lane).availableFrames()
    let previous = -1
    for (const [at, { ref, key, initialFrame }] of lane.entries()) {
      const from = itemById.get(ref.itemId)?.from ?? 0
      const target = Math.round(pivotFrame + (from + initialFrame - pivotFrame) * factor) - from
      const last = availableFrames.length - (lane.length - at)
      previous = Math.max(previous + 1, Math.min(last, indexNearest(availableFrames, target)))
      frames.set(key, availableFrames[previous] ?? initialFrame)
    }
  }
  return frames
}

/** Of two equally near the earlier one. */
function indexNearest(frames: readonly number[], target: number): number {
  const after = firstPlace(frames.length, (at) => frames[at]! >= target)
  if (after === frames.length) return frames.length - 1
  const isEarlierNearer = after > 0 && target - frames[after - 1]! <= frames[after]! - target
  return isEarlierNearer ? after - 1 : after
}
