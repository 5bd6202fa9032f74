import type { FrameRange } from '@/editing/records'
import type { ByKeyId } from './editor-store'
import type { RowKey } from './key-rows'

/** What a key is of, by its id. */
export interface KeyMeta {
  property: string
  keyframe: RowKey
}

interface KeyBounds {
  totalFrames: number
  /** Where transitions cover the clip. */
  blockedRanges: readonly FrameRange[]
}

interface KeyMovePlan {
  /** Null when nothing moves. */
  previewFrames: ByKeyId<number> | null
  appliedDelta: number
}

/** All keys move by the same number of frames: as far as the one that gets least far. Answers the plan of each way. */
export function planSelectedKeyframeMove({
  selectedIds,
  metaById,
  isLocked,
  keysByProperty,
  ...bounds
}: KeyBounds & {
  selectedIds: ReadonlySet<string>
  metaById: ReadonlyMap<string, KeyMeta>
  isLocked(property: string): boolean
  keysByProperty: ReadonlyMap<string, readonly RowKey[]>
}): (deltaFrames: number) => KeyMovePlan {
  const frames = new Set<number>()
  // None passes nor meets a key of its row that stays.
  const lastFrame = Math.max(0, Math.round(bounds.totalFrames) - 1)
  let lowest = Number.NEGATIVE_INFINITY
  let highest = Number.POSITIVE_INFINITY
  for (const [property, keys] of keysByProperty) {
    let standing = Number.NEGATIVE_INFINITY
    let moving = Number.NEGATIVE_INFINITY
    for (const { id, frame, roving } of keys) {
      if (roving) continue
      if (selectedIds.has(id) && !isLocked(property)) {
        lowest = Math.max(lowest, -frame, standing + 1 - frame)
        highest = Math.min(highest, lastFrame - frame)
        moving = frame
        frames.add(frame)
      } else {
        highest = Math.min(highest, frame - 1 - moving)
        standing = frame
      }
    }
  }
  const [first] = frames
  const reachOf = (delta: number, shorterOf: typeof Math.min) => {
    let reach = shorterOf()
    for (const frame of frames) reach = shorterOf(reach, placeKeyFrame(frame + delta, frame, bounds) - frame)
    return reach
  }
  return (deltaFrames) => {
    if (first === undefined || deltaFrames === 0) return { previewFrames: null, appliedDelta: 0 }
    // The first key comes to stand on a whole frame.
    const wanted = Math.round(first + deltaFrames) - first
    const shift = Math.max(lowest, Math.min(highest, wanted))
    const shorterOf = shift > 0 ? Math.min : Math.max
    let appliedDelta = reachOf(shift, shorterOf)
    // A way that one key cuts short can end inside a transition for another.
    for (let next = reachOf(appliedDelta, shorterOf); Math.abs(next) < Math.abs(appliedDelta); ) {
      appliedDelta = next
      next = reachOf(appliedDelta, shorterOf)
    }
    if (appliedDelta === 0) return { previewFrames: null, appliedDelta }
    const get = (id: string) => {
      const meta = selectedIds.has(id) ? metaById.get(id) : undefined
      const isMoving = meta && !meta.keyframe.roving && !isLocked(meta.property)
      return isMoving ? meta.keyframe.frame + appliedDelta : undefined
    }
    const movingIds = () => [...selectedIds].filter((id) => get(id) !== undefined)
    return { previewFrames: { get, keys: movingIds }, appliedDelta }
  }
}

/**
 * Spreads the keys between a fixed and a dragged frame. Null where two keys would meet or one that stays would be
 * passed.
 */
export function planKeyStretch({
  selectedIds,
  fixedFrame,
  draggedFrame,
  toFrame,
  isLocked,
  keysByProperty,
  ...bounds
}: KeyBounds & {
  selectedIds: ReadonlySet<string>
  fixedFrame: number
  draggedFrame: number
  toFrame: number
  isLocked(property: string): boolean
  keysByProperty: ReadonlyMap<string, readonly RowKey[]>
}): ReadonlyMap<string, number> | null {
  const factor = (clampFrame(toFrame, bounds.totalFrames) - fixedFrame) / (draggedFrame - fixedFrame)
  const frames = new Map<string, number>()
  for (const [property, keys] of keysByProperty) {
    if (isLocked(property)) continue
    let previous = Number.NEGATIVE_INFINITY
    for (const { id, frame, roving } of keys) {
      if (roving) continue
      const next = selectedIds.has(id)
        ? placeKeyFrame(fixedFrame + (frame - fixedFrame) * factor, frame, bounds)
        : frame
      if (next <= previous) return null
      previous = next
      if (selectedIds.has(id)) frames.set(id, next)
    }
  }
  return frames
}

/** A whole frame of the clip outside its transitions, for a key that comes from `fromFrame`. */
export function placeKeyFrame(
  frame: number,
  fromFrame: number,
  { totalFrames, blockedRanges }: KeyBounds,
): number {
  const free = clampToAvoidBlockedRanges(clampFrame(frame, totalFrames), fromFrame, blockedRanges)
  return clampFrame(free, totalFrames)
}

/** Stops before the range; a key that stands inside leaves it by the nearer side. */
export function clampToAvoidBlockedRanges(
  frame: number,
  fromFrame: number,
  blockedRanges: readonly FrameRange[],
): number {
  const range = blockedRanges.find(({ start, end }) => frame >= start && frame < end)
  if (!range) return frame
  const { start, end } = range
  if (fromFrame < start) return start - 1
  if (fromFrame >= end) return end
  return frame - start < end - frame ? start - 1 : end
}

export function clampFrame(frame: number, totalFrames: number): number {
  return Math.max(0, Math.min(Math.round(totalFrames) - 1, Math.round(frame)))
}
