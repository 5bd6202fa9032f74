import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { firstPlace } from '@/base/binary-search'
import { clamp, clampUnit } from '@/base/clamp'
import type { Point } from '@/base/geometry'
import { firstOf, lastOf } from '@/base/known-entries'
import type {
  Canvas,
  DiscreteKeyframe,
  DiscreteValue,
  EasingConfig,
  ItemKeyframes,
  Keyframe,
  TemporalHandle,
  TimelineItem,
  VectorKeyframe,
  VectorProperty,
  VectorValue,
} from '@/document/records'
import { propertyAccess } from '../properties/property-access'
import { type ColorSpace, mixColors, normalizeColor } from './color-mix'
import { cubicBezierEase, evaluateEasing } from './easing'
import { lastKeyAt } from './key-search'
import { laneIndexOf } from './lane-index'
import { distanceInSpace, mixPoints, pathSegment } from './motion-path'

/** Percent, of a handle that is not set. */
const DEFAULT_INFLUENCE = 33.3
/** From key to key; of very many keys a graph has room for some alone. */
const SPEED_SAMPLES = { most: 24, least: 2, all: 600 }

interface SegmentTiming {
  progress: number
  easing: Keyframe['easing']
  easingConfig?: EasingConfig
  outgoing?: TemporalHandle
  incoming?: TemporalHandle
  frameDuration: number
  valueDistance: number
  fps: number
}

/** A number lane at a frame of the clip: the first value before its first key, the last after its last. */
export function evaluateLane(
  keys: readonly Keyframe[],
  frame: number,
  fallback: number,
  fps: number,
): number {
  const at = lastKeyAt(keys, frame)
  const key = keys[Math.max(0, at)]
  if (!key) return fallback
  const next = keys[at + 1]
  return at < 0 || !next ? Number(key.value) : interpolateKeyPair(key, next, frame, fps)
}

/** The easing of the first key governs the way to the second. */
export function interpolateKeyPair(a: Keyframe, b: Keyframe, frame: number, fps: number): number {
  const from = Number(a.value)
  const distance = Number(b.value) - from
  return distance === 0 ? from : from + distance * segmentProgress(a, b, frame, distance, fps)
}

/** With handles, speed and influence at both keys make the curve; without, the plain easing does. */
export function temporalEaseProgress(timing: SegmentTiming): number {
  const { progress, easing, easingConfig, outgoing, incoming } = timing
  const seconds = timing.frameDuration / Math.max(1, timing.fps)
  const distance = Math.abs(timing.valueDistance)
  if ((!outgoing && !incoming) || seconds <= 0 || distance <= Number.EPSILON) {
    return evaluateEasing(progress, easingConfig ?? easing)
  }
  const average = distance / seconds
  const reach = (handle?: TemporalHandle) =>
    Math.min(100, Math.max(0.1, handle?.influence ?? DEFAULT_INFLUENCE)) / 100
  const slope = (handle?: TemporalHandle) => (handle ? Math.max(0, handle.speed) / average : 1)
  const leaving = reach(outgoing)
  const arriving = reach(incoming)
  return cubicBezierEase(clampUnit(progress), {
    x1: leaving,
    y1: slope(outgoing) * leaving,
    x2: 1 - arriving,
    y2: 1 - slope(incoming) * arriving,
  })
}

/** A vector lane at a frame of the clip; positions travel along their path. */
export function interpolateLane(
  property: VectorProperty,
  keys: readonly VectorKeyframe[],
  frame: number,
  fallback: Point,
  fps: number,
): VectorValue {
  const placed = retimeRovingKeys(property, keys, fps)
  const first = placed[0]
  if (!first) return fallback
  if (frame <= first.frame) return first.value
  const at = lastKeyAt(placed, frame)
  const key = placed[at]!
  const next = placed[at + 1]
  if (!next) return key.value
  if (property !== 'position') {
    return mixPoints(
      key.value,
      next.value,
      segmentProgress(key, next, frame, distanceInSpace(key.value, next.value), fps),
    )
  }
  const [start, end] = rovingRun(placed, at)
  if (end - start > 1) return interpolateRovingRun(placed, start, end, frame, fps)
  const path = pathSegment(key, next)
  const eased = segmentProgress(key, next, frame, path.length, fps)
  return path.length > 0 ? path.pointAt(eased * path.length) : mixPoints(key.value, next.value, eased)
}

/** A run of roving keys moves along its whole path as one eased move. */
function interpolateRovingRun(
  keys: readonly VectorKeyframe[],
  firstIndex: number,
  lastIndex: number,
  frame: number,
  fps: number,
): VectorValue {
  const first = keys[firstIndex]!
  const last = keys[lastIndex]!
  const paths = keys
    .slice(firstIndex, lastIndex)
    .map((key, at) => pathSegment(key, keys[firstIndex + at + 1]!))
  const total = paths.reduce((sum, path) => sum + path.length, 0)
  if (last.frame <= first.frame || total <= Number.EPSILON) return first.value
  let distance = total * segmentProgress(first, last, frame, total, fps)
  for (const path of paths.slice(0, -1)) {
    if (distance <= path.length) return path.pointAt(distance)
    distance -= path.length
  }
  return lastOf(paths).pointAt(distance)
}

const retimed = new WeakMap<readonly VectorKeyframe[], { fps: number; keys: readonly VectorKeyframe[] }>()

/** Roving keys at the frames that the path gives them; the same list without any. */
export function retimeRovingKeys(
  property: VectorProperty,
  keys: readonly VectorKeyframe[],
  fps: number,
): readonly VectorKeyframe[] {
  if (property !== 'position') return keys
  const known = retimed.get(keys)
  if (known?.fps === fps) return known.keys
  const placed = keys.some((key) => key.roving) ? placeAllRovingKeys(keys, fps) : keys
  retimed.set(keys, { fps, keys: placed })
  return placed
}

/** Units a second along the lane between two frames, for the speed graph; shared keys appear once. */
export function sampleLaneSpeed(
  property: VectorProperty,
  keys: readonly VectorKeyframe[],
  fps: number,
  { from: start, to: end } = { from: Number.NEGATIVE_INFINITY, to: Number.POSITIVE_INFINITY },
): { frame: number; speed: number }[] {
  const placed = retimeRovingKeys(property, keys, fps)
  const first = Math.max(0, lastKeyAt(placed, start))
  const last = firstPlace(placed.length, (at) => placed[at]!.frame >= end)
  const { most, least, all } = SPEED_SAMPLES
  const count = clamp(Math.floor(all / (last - first)), least, most)
  const stride = Math.ceil(((last - first) * count) / all)
  const samples: { frame: number; speed: number }[] = []
  for (let at = first; at < last; at += stride) {
    const key = placed[at]!
    const next = placed[at + 1]
    const duration = next ? next.frame - key.frame : 0
    if (!next || duration <= 0) continue
    for (let index = samples.length === 0 ? 0 : 1; index <= count; index++) {
      const frame = key.frame + (duration * index) / count
      const step = Math.min(0.01, duration / count / 2)
      const from = Math.max(key.frame, frame - step)
      const to = Math.min(next.frame, frame + step)
      const seconds = (to - from) / Math.max(1, fps)
      const valueAt = (time: number) => interpolateLane(property, keys, time, key.value, fps)
      samples.push({
        frame,
        speed: seconds <= Number.EPSILON ? 0 : distanceInSpace(valueAt(from), valueAt(to)) / seconds,
      })
    }
  }
  return samples
}

/** A colour lane at a frame of the clip, as `#rrggbb` or `#rrggbbaa`. */
export function interpolateColorKeyframes(
  keys: readonly Keyframe[],
  frame: number,
  fallback: string,
  space: ColorSpace = 'oklch',
): string {
  const at = lastKeyAt(keys, frame)
  const key = keys[Math.max(0, at)]
  if (!key) return normalizeColor(fallback)
  const next = keys[at + 1]
  const from = String(key.value)
  if (at < 0 || !next || frame <= firstOf(keys).frame) return normalizeColor(from)
  const progress = (frame - key.frame) / (next.frame - key.frame)
  const eased = evaluateEasing(progress, key.easingConfig ?? key.easing)
  return eased === 0 ? normalizeColor(from) : mixColors(from, String(next.value), eased, space)
}

/** Holds each value from its key on; before the first one the layer's own value shows. */
export function discreteValueAt(
  keys: readonly DiscreteKeyframe[],
  frame: number,
  base: DiscreteValue,
): DiscreteValue {
  return keys[lastKeyAt(keys, frame)]?.value ?? base
}

type AnyKeys = readonly (Keyframe | VectorKeyframe | DiscreteKeyframe)[]
type AnyValue = DiscreteValue | VectorValue

/** A lane of any kind at a frame of the clip. */
export function valueAtFrame<Value extends AnyValue>(
  property: string,
  keys: AnyKeys,
  frame: number,
  base: Value,
  fps: number,
  colorInterpolation?: 'srgb',
): Value {
  const kind = parsePropertyKey(property)?.kind
  const value = (): AnyValue => {
    if (kind === 'vector') {
      return interpolateLane(property as VectorProperty, keys as VectorKeyframe[], frame, base as Point, fps)
    }
    if (kind === 'discrete') return discreteValueAt(keys as DiscreteKeyframe[], frame, base as DiscreteValue)
    const eased = keys as readonly Keyframe[]
    return areColorKeys(eased) || typeof base === 'string'
      ? interpolateColorKeyframes(eased, frame, String(base), colorInterpolation)
      : evaluateLane(eased, frame, Number(base), fps)
  }
  return value() as Value
}

/** The value without animation; undefined where the layer has none. */
export function baseValueOf(item: TimelineItem, property: string, canvas: Canvas): AnyValue | undefined {
  return propertyAccess(property)?.read(item, canvas)
}

/** Also those of an effect's colour, which the name of the lane does not tell. */
export function areColorKeys(keys: readonly Keyframe[]): boolean {
  return typeof keys[0]?.value === 'string'
}

/** The keys of a number or colour lane; empty when it is not keyed. */
export function propertyKeysOf(keyframes: ItemKeyframes | undefined, property: string): readonly Keyframe[] {
  return (keyframes && laneIndexOf(keyframes).lanes.get(property)?.keyframes) ?? NO_KEYS
}

const NO_KEYS: readonly Keyframe[] = []

type TimedKey = Pick<Keyframe, 'frame' | 'easing' | 'easingConfig' | 'temporalEase'>

function segmentProgress(a: TimedKey, b: TimedKey, frame: number, distance: number, fps: number): number {
  const frameDuration = b.frame - a.frame
  if (frameDuration <= 0 || a.easing === 'hold') return 0
  const progress = (frame - a.frame) / frameDuration
  if (!a.temporalEase?.out && !b.temporalEase?.in) {
    return evaluateEasing(progress, a.easingConfig ?? a.easing)
  }
  return temporalEaseProgress({
    progress,
    easing: a.easing,
    easingConfig: a.easingConfig,
    outgoing: a.temporalEase?.out,
    incoming: b.temporalEase?.in,
    frameDuration,
    valueDistance: distance,
    fps,
  })
}

/** The fixed keys on both sides of the segment that begins at `at`. */
function rovingRun(keys: readonly VectorKeyframe[], at: number): [first: number, last: number] {
  let first = at
  while (first > 0 && keys[first]!.roving) first--
  let last = at + 1
  while (last < keys.length - 1 && keys[last]!.roving) last++
  return [first, last]
}

function placeAllRovingKeys(keys: readonly VectorKeyframe[], fps: number): VectorKeyframe[] {
  const next = [...keys]
  for (let start = 0; start < keys.length - 1; ) {
    const [, end] = rovingRun(keys, start)
    placeRovingKeys(next, start, end, fps)
    start = end
  }
  return next
}

function placeRovingKeys(keys: VectorKeyframe[], start: number, end: number, fps: number): void {
  if (end - start < 2) return
  const first = keys[start]!
  const last = keys[end]!
  const span = last.frame - first.frame
  const lengths = keys.slice(start, end).map((key, at) => pathSegment(key, keys[start + at + 1]!).length)
  const total = lengths.reduce((sum, length) => sum + length, 0)
  let travelled = 0
  const places = lengths.slice(0, -1).map((length, at) => {
    travelled += length
    const share = total > 0 ? travelled / total : (at + 1) / lengths.length
    return first.frame + span * progressAtShare(first, last, share, total, fps)
  })
  for (const [at, frame] of places.entries()) keys[start + at + 1] = { ...keys[start + at + 1]!, frame }
}

/** The moment at which an eased move first has that share of its way behind it. */
function progressAtShare(first: TimedKey, last: TimedKey, share: number, total: number, fps: number): number {
  const span = last.frame - first.frame
  const shareAt = (progress: number) =>
    segmentProgress(first, last, first.frame + span * progress, total, fps)
  const steps = 64
  let high = 1
  for (let index = 1; index <= steps; index++) {
    if (shareAt(index / steps) < share) continue
    high = index / steps
    break
  }
  let low = high - 1 / steps
  for (let round = 0; round < 30; round++) {
    const middle = (low + high) / 2
    if (shareAt(middle) < share) low = middle
    else high = middle
  }
  return high
}
