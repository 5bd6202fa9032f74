import type { FrameRange } from '@/editing/records'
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
  /** New frames by key id; null when nothing moves. */
  previewFrames: ReadonlyMap<string, number> | null
  appliedDelta: number
}

/** All keys move by the same number of frames: as far as the one that gets least far. */
export function planSelectedKeyframeMove({
  selectedIds,
  deltaFrames,
  metaById,
  isLocked,
  keysByProperty,
  ...bounds
}: KeyBounds & {
  selectedIds: Iterable<string>
  deltaFrames: number
  metaById: ReadonlyMap<string, KeyMeta>
  isLocked(property: string): boolean
  keysByProperty: ReadonlyMap<string, readonly RowKey[]>
}): KeyMovePlan {
  const metas = [...selectedIds].flatMap((id) => metaById.get(id) ?? [])
  const movable = metas.filter(({ property, keyframe }) => !isLocked(property) && !keyframe.roving)
  const [first] = movable
  if (!first || deltaFrames === 0) return { previewFrames: null, appliedDelta: 0 }
  const shift = clampSelectedKeyframeShift({
    selectedIds: new Set(movable.map(({ keyframe }) => keyframe.id)),
    keysByProperty,
    deltaFrames,
    totalFrames: bounds.totalFrames,
    anchorFrame: first.keyframe.frame,
  })
  const reachOf = (delta: number) => {
    const deltas = movable.map(
      ({ keyframe: { frame } }) => placeKeyFrame(frame + delta, frame, bounds) - frame,
    )
    return shift > 0 ? Math.min(...deltas) : Math.max(...deltas)
  }
  let appliedDelta = reachOf(shift)
  // A way that one key cuts short can end inside a transition for another.
  for (let next = reachOf(appliedDelta); Math.abs(next) < Math.abs(appliedDelta); ) {
    appliedDelta = next
    next = reachOf(appliedDelta)
  }
  const previewFrames = new Map(
    movable.map(({ keyframe }) => [keyframe.id, keyframe.frame + appliedDelta] as const),
  )
  return { previewFrames: appliedDelta === 0 ? null : previewFrames, appliedDelta }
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

/** A key never passes nor meets one of its row that stays. */
function clampSelectedKeyframeShift({
  selectedIds,
  keysByProperty,
  deltaFrames,
  totalFrames,
  anchorFrame,
}: {
  selectedIds: ReadonlySet<string>
  keysByProperty: ReadonlyMap<string, readonly RowKey[]>
  deltaFrames: number
  totalFrames: number
  /** Comes to stand on a whole frame. */
  anchorFrame?: number
}): number {
  const lastFrame = Math.max(0, Math.round(totalFrames) - 1)
  let lowest = Number.NEGATIVE_INFINITY
  let highest = Number.POSITIVE_INFINITY
  for (const keys of keysByProperty.values()) {
    const placed = keys.filter((key) => !key.roving).sort((a, b) => a.frame - b.frame)
    let standing = Number.NEGATIVE_INFINITY
    let moving = Number.NEGATIVE_INFINITY
    for (const { id, frame } of placed) {
      if (selectedIds.has(id)) {
        lowest = Math.max(lowest, -frame, standing + 1 - frame)
        highest = Math.min(highest, lastFrame - frame)
        moving = frame
      } else {
        highest = Math.min(highest, frame - 1 - moving)
        standing = frame
      }
    }
  }
  if (lowest === Number.NEGATIVE_INFINITY) return 0
  const requested =
    anchorFrame === undefined ? Math.round(deltaFrames) : Math.round(anchorFrame + deltaFrames) - anchorFrame
  return Math.max(lowest, Math.min(highest, requested))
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
