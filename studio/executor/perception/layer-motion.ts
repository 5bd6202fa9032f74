import { evaluateLane } from '@/animation/values/interpolation'
import { lastOf } from '@/base/known-entries'
import { propertyTracks } from '@/document/core/keyframe-lanes'
import type { ItemKeyframes, Keyframe, VectorKeyframe } from '@/document/records'

export type FrameSpan = [start: number, end: number]

const PLACING_PROPERTIES = new Set([
  ...['x', 'y', 'width', 'height', 'rotation', 'skew', 'skewAxis', 'layerScale', 'anchorX', 'anchorY'],
  ...['position', 'scale', 'anchor', 'z', 'rotationX', 'rotationY'],
])

/** Where a small value hides a part of the layer, and where a large one does. */
const GROWS_TO_REVEAL = new Set(['opacity', 'trimPathEnd', 'width', 'height', 'layerScale'])
const SHRINKS_TO_REVEAL = new Set(['trimPathStart', 'cropLeft', 'cropRight', 'cropTop', 'cropBottom'])
const REVEALS_BY_NAME = /reveal|wipe|completion|progress/i

/** The share of the way to its last value at which a layer counts as shown. */
const REVEAL_TOLERANCE = 0.02

/** The frames of the layer in which its place, size or turn changes, in order. */
function movingSpans(keyframes: ItemKeyframes | undefined): FrameSpan[] {
  const spans = propertyTracks(keyframes)
    .filter((lane) => PLACING_PROPERTIES.has(lane.property))
    .flatMap((lane) => changingSpans(lane.keyframes))
  return mergeSpans(spans)
}

/** In order, and none touches the next. */
export function mergeSpans(spans: readonly FrameSpan[]): FrameSpan[] {
  const merged: FrameSpan[] = []
  for (const [start, end] of spans.toSorted((a, b) => a[0] - b[0])) {
    const last = merged.at(-1)
    if (last && start <= last[1]) last[1] = Math.max(last[1], end)
    else merged.push([start, end])
  }
  return merged
}

/** A frame in the middle of the longest stretch in which the layer stands still; nothing when it never does. */
export function stillFrameOf(
  keyframes: ItemKeyframes | undefined,
  durationInFrames: number,
): number | undefined {
  let still: FrameSpan = [0, 0]
  let from = 0
  for (const [start, end] of [...movingSpans(keyframes), [durationInFrames, durationInFrames] as const]) {
    const until = Math.min(start, durationInFrames)
    if (until - from > still[1] - still[0]) still = [from, until]
    from = Math.max(from, end)
  }
  const middle = Math.floor((still[0] + still[1]) / 2)
  return still[1] > still[0] ? middle : undefined
}

export function isMovingAt(keyframes: ItemKeyframes | undefined, frame: number): boolean {
  return movingSpans(keyframes).some(([start, end]) => frame > start && frame < end)
}

/** Whether an animation still hides a part of the layer. */
export function isRevealing(keyframes: ItemKeyframes | undefined, frame: number, fps: number): boolean {
  return (keyframes?.properties ?? []).some(({ property, keyframes: keys }) => {
    const values = keys.map(({ value }) => value).filter((value) => typeof value === 'number')
    if (values.length < 2 || values.length < keys.length) return false
    const [low, high] = [Math.min(...values), Math.max(...values)]
    const tolerance = (high - low) * REVEAL_TOLERANCE
    if (tolerance === 0) return false
    const value = evaluateLane(keys, frame, high, fps)
    if (GROWS_TO_REVEAL.has(property)) return value < high - tolerance
    if (SHRINKS_TO_REVEAL.has(property)) return value > low + tolerance
    return REVEALS_BY_NAME.test(property) && frame <= lastOf(keys).frame
  })
}

export function changingSpans(keys: readonly (Keyframe | VectorKeyframe)[]): FrameSpan[] {
  return keys.slice(1).flatMap((key, index): FrameSpan[] => {
    const previous = keys[index]!
    const isStill = JSON.stringify(previous.value) === JSON.stringify(key.value)
    return isStill ? [] : [[previous.frame, key.frame]]
  })
}
