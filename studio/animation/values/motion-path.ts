/*
 * Measures the way between two position keys and finds points on it by distance, so that a caller
 * can move along a curve at an even speed. Straight pairs are mixed directly. Curved ones are
 * sampled once into a table of running lengths, which `pointAt` searches to turn a distance into a
 * curve parameter. Segments are kept by their first key.
 */
import type { VectorKeyframe, VectorValue } from '@/document/records'
import { bezierAt } from './bezier'

/** The way from one position key to the next, in px. */
export interface PathSegment {
  length: number
  /** Beyond the ends it runs on straight. */
  pointAt(distance: number): VectorValue
}

/**
 * More samples would make curve lengths more exact at the price of a longer table for each
 * segment.
 */
const LENGTH_SAMPLES = 64

/** One segment a pair of keys, for as long as the keys stay. */
const segments = new WeakMap<VectorKeyframe, { next: VectorKeyframe; segment: PathSegment }>()

export function pathSegment(key: VectorKeyframe, next: VectorKeyframe): PathSegment {
  const known = segments.get(key)
  // The entry holds for one neighbour; another next key replaces it. Keys changed in place would
  // go on getting the old path.
  if (known?.next === next) return known.segment
  const segment = isStraight(key, next) ? straightSegment(key.value, next.value) : curvedSegment(key, next)
  segments.set(key, { next, segment })
  return segment
}

/**
 * A tangent of zeros counts as none, so such a pair avoids the sampling.
 */
function isStraight(key: VectorKeyframe, next: VectorKeyframe): boolean {
  const { outTangent } = key.spatial ?? {}
  const { inTangent } = next.spatial ?? {}
  return [outTangent, inTangent].every((tangent) => !(tangent?.x || tangent?.y || tangent?.z))
}

/**
 * With a depth on one side alone, that depth holds all the way; with none, the result has no `z`.
 * Amounts outside 0 to 1 run on along the line.
 */
export function mixPoints(from: VectorValue, to: VectorValue, amount: number): VectorValue {
  const x = from.x + (to.x - from.x) * amount
  const y = from.y + (to.y - from.y) * amount
  const near = from.z ?? to.z
  if (near === undefined) return { x, y }
  return { x, y, z: near + ((to.z ?? near) - near) * amount }
}

export function distanceInSpace(a: VectorValue, b: VectorValue): number {
  return Math.hypot(b.x - a.x, b.y - a.y, (b.z ?? a.z ?? 0) - (a.z ?? b.z ?? 0))
}

function straightSegment(from: VectorValue, to: VectorValue): PathSegment {
  const length = distanceInSpace(from, to)
  // Two keys at the same place have no direction, so every distance gives the first point instead
  // of a division by zero.
  return { length, pointAt: (distance) => (length > 0 ? mixPoints(from, to, distance / length) : from) }
}

function curvedSegment(key: VectorKeyframe, next: VectorKeyframe): PathSegment {
  const from = key.value
  const to = next.value
  const leaving = offset(from, key.spatial?.outTangent)
  const arriving = offset(to, next.spatial?.inTangent)
  const near = from.z ?? to.z
  const far = to.z ?? near
  const [leavingDepth, arrivingDepth] = [key.spatial?.outTangent?.z, next.spatial?.inTangent?.z]
  // Depth bends only if a tangent names a `z`; otherwise the linear depth from `mixPoints` stands.
  const isDepthBent = (leavingDepth ?? arrivingDepth) !== undefined
  const at = (t: number): VectorValue => ({
    ...mixPoints(from, to, t),
    x: bezierAt(t, from.x, leaving.x, arriving.x, to.x),
    y: bezierAt(t, from.y, leaving.y, arriving.y, to.y),
    ...(isDepthBent &&
      near !== undefined &&
      far !== undefined && {
        z: bezierAt(t, near, near + (leavingDepth ?? 0), far + (arrivingDepth ?? 0), far),
      }),
  })
  // Entry i is the length of the chords up to parameter i/64; entry 0 stays 0.
  const lengths = new Float64Array(LENGTH_SAMPLES + 1)
  let previous = from
  for (let index = 1; index <= LENGTH_SAMPLES; index++) {
    const point = at(index / LENGTH_SAMPLES)
    lengths[index] = lengths[index - 1]! + distanceInSpace(previous, point)
    previous = point
  }
  const length = lengths[LENGTH_SAMPLES]!
  return {
    length,
    pointAt(distance) {
      if (length <= 0) return from
      // The amount is negative here, which extends the first chord backwards past the start.
      // Beyond the end, the last chord is extended in the same way.
      if (distance < 0) return mixPoints(from, at(1 / LENGTH_SAMPLES), distance / lengths[1]!)
      const last = length - lengths[LENGTH_SAMPLES - 1]!
      if (distance > length) return mixPoints(to, at(1 - 1 / LENGTH_SAMPLES), (length - distance) / last)
      return at(parameterAt(lengths, distance))
    },
  }
}

/** The curve's parameter after a distance along it. */
function parameterAt(lengths: Float64Array, distance: number): number {
  // Halves the range while the distance stays between the lengths at `low` and `high`, until they
  // are neighbours.
  let low = 0
  let high = LENGTH_SAMPLES
  while (high - low > 1) {
    const middle = (low + high) >>> 1
    if (lengths[middle]! <= distance) low = middle
    else high = middle
  }
  // Linear between two samples: halfway from sample 31 to 32 gives 31.5/64, about 0.492. A step
  // without length stays at `low`.
  const step = lengths[high]! - lengths[low]!
  return (low + (step > 0 ? (distance - lengths[low]!) / step : 0)) / LENGTH_SAMPLES
}

/**
 * Tangents are relative to their key. The depth is left out here because `curvedSegment` bends it
 * separately.
 */
function offset(value: VectorValue, tangent: VectorValue | undefined): VectorValue {
  return tangent ? { x: value.x + tangent.x, y: value.y + tangent.y } : value
}
