import { evaluateEasing } from '@/animation/values/easing'
import { temporalEaseProgress } from '@/animation/values/interpolation'
import { clamp } from '@/base/clamp'
import type { Point } from '@/base/geometry'
import type { EasingConfig, TemporalHandle } from '@/document/records'
import type { RowKey } from './key-rows'

export interface ValueRange {
  min: number
  max: number
}

interface GraphDimensions {
  graphWidth: number
  graphHeight: number
  /** What is seen, in frames and in values. */
  frameRange: number
  valueRange: number
}

/** A key where the graph shows it. */
export interface GraphPoint extends Point {
  keyframe: RowKey
  /** Of a vector, the way in the plane. */
  temporalValueDistance?: number
}

export const SNAP_PX = 8
/** A narrower range of values has no room for a curve. */
const MIN_VALUE_SPAN = 1e-3
const LEAST_INFLUENCE = 0.1

/** The eased share of the way from one point to the next. */
export function graphCurveProgress(
  progress: number,
  from: GraphPoint,
  to: GraphPoint,
  easingConfig: EasingConfig | undefined,
  fps: number,
): number {
  const { easing, temporalEase, frame, value } = from.keyframe
  if (easing === 'hold') return 0
  const outgoing = temporalEase?.out
  const incoming = to.keyframe.temporalEase?.in
  if (!outgoing && !incoming) return evaluateEasing(progress, easingConfig ?? { type: 'linear' })
  return temporalEaseProgress({
    progress,
    easing,
    easingConfig,
    outgoing,
    incoming,
    frameDuration: to.keyframe.frame - frame,
    valueDistance: from.temporalValueDistance ?? Number(to.keyframe.value) - Number(value),
    fps,
  })
}

/** On the line to the neighbour at its average speed, level at none. */
export function temporalEaseHandlePosition(
  point: GraphPoint,
  other: GraphPoint,
  side: 'in' | 'out',
  { influence, speed }: TemporalHandle,
  fps: number,
): Point {
  const direction = side === 'out' ? 1 : -1
  const reach = Math.min(100, Math.max(LEAST_INFLUENCE, influence)) / 100
  const steepness = Math.max(0, speed) / averageSpeed(point, other, fps)
  return {
    x: point.x + direction * reach * Math.max(1, Math.abs(other.x - point.x)),
    y: point.y + reach * steepness * (other.y - point.y),
  }
}

/** The handle under a place of the graph: the way back from `temporalEaseHandlePosition`. */
export function temporalHandleAt(
  place: Point,
  point: GraphPoint,
  other: GraphPoint,
  fps: number,
): TemporalHandle {
  const gap = Math.max(1, Math.abs(other.x - point.x))
  const reach = Math.min(1, Math.max(LEAST_INFLUENCE / 100, Math.abs(place.x - point.x) / gap))
  const rise = other.y - point.y
  const steepness = rise === 0 ? 0 : Math.max(0, (place.y - point.y) / rise / reach)
  return { influence: reach * 100, speed: steepness * averageSpeed(point, other, fps) }
}

/** Units a second between two keys, never 0. */
function averageSpeed(point: GraphPoint, other: GraphPoint, fps: number): number {
  const frames = Math.abs(other.keyframe.frame - point.keyframe.frame) || 1
  const distance = Math.abs(Number(other.keyframe.value) - Number(point.keyframe.value))
  return Math.max(Number.EPSILON, distance / (frames / Math.max(1, fps)))
}

export function snapThresholds({ graphWidth, graphHeight, frameRange, valueRange }: GraphDimensions) {
  return {
    frameThreshold: (SNAP_PX / Math.max(1, graphWidth)) * frameRange,
    valueThreshold: (SNAP_PX / Math.max(1, graphHeight)) * valueRange,
  }
}

/** The nearest target within the threshold. */
export function snapToTargets(
  value: number,
  targets: readonly number[],
  threshold: number,
): { snapped: number; didSnap: boolean } {
  let nearest: number | null = null
  for (const target of targets) {
    const distance = Math.abs(target - value)
    if (distance > threshold) continue
    if (nearest === null || distance < Math.abs(nearest - value)) nearest = target
  }
  return { snapped: nearest ?? value, didSnap: nearest !== null }
}

/** What the property allows, or where that has no end, what it shows with room around. */
export function propertyValueRange(
  definition: Partial<ValueRange> | undefined,
  values: readonly number[],
  fallback: ValueRange,
): ValueRange {
  const { min = 0, max = 1 } = definition ?? {}
  if (Number.isFinite(min) && Number.isFinite(max)) return { min, max }
  const shown = values.filter(Number.isFinite)
  const low = shown.length > 0 ? Math.min(...shown) : fallback.min
  const high = shown.length > 0 ? Math.max(...shown) : fallback.max
  const margin = Math.max(1, 0.12 * (high - low))
  return {
    min: Number.isFinite(min) ? min : Math.min(low - margin, max - 2 * margin),
    max: Number.isFinite(max) ? max : Math.max(high + margin, min + 2 * margin),
  }
}

/** The values of the keys with some room, inside the bounds. */
export function fitGraphValueRange(
  range: ValueRange,
  values: readonly number[],
  bounds: ValueRange = range,
): ValueRange {
  const low = Math.min(...values)
  const high = Math.max(...values)
  if (!Number.isFinite(low) || !Number.isFinite(high)) return range
  const span = Math.max(MIN_VALUE_SPAN, range.max - range.min)
  const dataSpan = high - low
  const margin =
    dataSpan > MIN_VALUE_SPAN ? Math.max(0.12 * dataSpan, 0.01 * span) : Math.max(0.05 * span, MIN_VALUE_SPAN)
  const keepInside = (value: number) => clamp(value, bounds.min, bounds.max)
  let min = keepInside(low - margin)
  let max = keepInside(high + margin)
  if (max - min < MIN_VALUE_SPAN) {
    const middle = (low + high) / 2
    const half = Math.max(0.02 * span, MIN_VALUE_SPAN / 2)
    const shift = Math.max(0, bounds.min - (middle - half)) - Math.max(0, middle + half - bounds.max)
    min = keepInside(middle - half + shift)
    max = keepInside(middle + half + shift)
  }
  return { min, max: Math.max(max, min + MIN_VALUE_SPAN) }
}
