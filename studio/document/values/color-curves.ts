/*
 * Evaluates the tone curves of colour channels and derives the two simple controls, shadow and
 * highlight, from stored effect values. Points are cleaned before a curve is evaluated: clamped,
 * sorted, thinned and extended to both ends. Tangents are then computed so that the curve keeps to
 * the direction of its points. The simple controls use their own numbers if one of them is set,
 * and otherwise read their levels off the drawn curve.
 */
import { clampUnit } from '@/base/clamp'
import type { Point } from '@/base/geometry'
import type { EffectValues } from '../records'

export const CURVE_CHANNELS = ['master', 'red', 'green', 'blue'] as const

type CurveChannel = (typeof CURVE_CHANNELS)[number]

/** Points closer than this in x are one. */
const NEAREST_X = 0.0005
const SHADOW_X = 0.25
const HIGHLIGHT_X = 0.75

/** Where the curve meets x, by a monotone cubic through its points; all within 0 and 1. */
export function evaluateColorCurve(points: readonly Point[] | undefined, x: number): number {
  const curve = cleanColorCurvePoints(points)
  const at = clampUnit(x)
  // The first point at or after x closes the segment, and the point before it opens it.
  const next = curve.findIndex((point) => point.x >= at)
  const end = curve[next === -1 ? curve.length - 1 : next]!
  const start = curve[next - 1]
  // No segment is left at x 0, nor beyond a last point that sits between 0.9999 and 1; the nearest
  // end's level holds there.
  if (!start || next === -1) return end.y
  const slopes = curveSlopes(curve)
  const width = end.x - start.x
  const t = (at - start.x) / width
  // Cubic Hermite form; slopes are per unit of x, hence the factor width. On the straight line
  // with t 0.25 the terms are 0 + 0.140625 + 0.15625 - 0.046875 = 0.25.
  const y =
    (2 * t ** 3 - 3 * t ** 2 + 1) * start.y +
    (t ** 3 - 2 * t ** 2 + t) * width * slopes[next - 1]! +
    (3 * t ** 2 - 2 * t ** 3) * end.y +
    (t ** 3 - t ** 2) * width * slopes[next]!
  return clampUnit(y)
}

/** In order, from x 0 to x 1; without points the straight line. */
export function cleanColorCurvePoints(points: readonly Point[] | undefined): Point[] {
  const sorted = (points ?? [])
    .map((point) => ({ x: clampUnit(point.x), y: clampUnit(point.y) }))
    .sort((a, b) => a.x - b.x)
  const kept: Point[] = []
  for (const point of sorted) {
    const last = kept.at(-1)
    // Of points too close together the leftmost stays. The gap also keeps the divisions by x
    // distance in curveSlopes from meeting zero.
    if (!last || point.x - last.x > NEAREST_X) kept.push(point)
  }
  const [first] = kept
  const last = kept.at(-1)
  if (!first || !last) return [0, 1].map((level) => ({ x: level, y: level }))
  // A point practically at 0 is moved there; otherwise a new one continues its level to the edge.
  if (first.x > 0.0001) kept.unshift({ x: 0, y: first.y })
  else kept[0] = { x: 0, y: first.y }
  if (last.x < 0.9999) kept.push({ x: 1, y: last.y })
  return kept
}

/** The points that the two simple controls of a channel move. */
export function curveShadowHighlightPoints(
  params: EffectValues,
  channel: CurveChannel,
): { shadow: Point; highlight: Point } {
  const own = (field: string) => {
    const value = params[`${channel}${field}`]
    return typeof value === 'number' && Number.isFinite(value) ? value : undefined
  }
  const fields = [own('ShadowX'), own('ShadowY'), own('HighlightX'), own('HighlightY')] as const
  const isSet = fields.some((value) => value !== undefined)
  // One moved control is enough to put the drawn curve aside, and the others then rest on the
  // straight line.
  const drawn = isSet ? undefined : drawnColorCurve(params, channel)
  const [shadowX = SHADOW_X, shadowY, highlightX = HIGHLIGHT_X, highlightY] = fields
  const restAt = (x: number) => (drawn ? evaluateColorCurve(drawn, x) : x)
  // Shadow stays left of highlight even if the controls were dragged past each other; the levels
  // are not swapped with them.
  const left = clampUnit(Math.min(shadowX, highlightX))
  const right = clampUnit(Math.max(shadowX, highlightX))
  return {
    shadow: { x: left, y: clampUnit(shadowY ?? restAt(SHADOW_X)) },
    highlight: { x: right, y: clampUnit(highlightY ?? restAt(HIGHLIGHT_X)) },
  }
}

/** The points drawn for a channel; undefined while there are none. */
export function drawnColorCurve(params: EffectValues, channel: CurveChannel): Point[] | undefined {
  const text = params[`${channel}Points`]
  if (typeof text !== 'string' || !text) return undefined
  try {
    const points: unknown = JSON.parse(text)
    // Single bad entries are dropped and the rest still makes a curve.
    const usable = Array.isArray(points) ? points.filter(isPoint) : []
    return usable.length > 0 ? usable : undefined
  } catch {
    return undefined
  }
}

/** Fritsch–Carlson tangents: the curve never overshoots its points. */
function curveSlopes(points: readonly Point[]): number[] {
  // Needs points with rising x, as cleanColorCurvePoints gives them.
  const secants = points.slice(1).map((point, at) => (point.y - points[at]!.y) / (point.x - points[at]!.x))
  const slopes = points.map((_, at) => {
    const before = secants[at - 1]
    const after = secants[at]
    // An end point has a secant on one side only and takes that one.
    if (before === undefined || after === undefined) return before ?? after ?? 0
    // Where the direction turns, or one side is level, the tangent is flat, so that a peak stays
    // at its point.
    return before * after > 0 ? (before + after) / 2 : 0
  })
  for (const [at, secant] of secants.entries()) {
    // A level segment needs flat tangents at both ends, and dividing by its secant would blow up.
    if (Math.abs(secant) < 1e-6) {
      slopes[at] = 0
      slopes[at + 1] = 0
      continue
    }
    // Tangents at 4 and 3 times the secant give 5, are scaled by 3 / 5 and end at 2.4 and 1.8.
    // Tangents only shrink here, so segments already done stay within the bound.
    const steepness = Math.hypot(slopes[at]! / secant, slopes[at + 1]! / secant)
    if (steepness <= 3) continue
    slopes[at]! *= 3 / steepness
    slopes[at + 1]! *= 3 / steepness
  }
  return slopes
}

function isPoint(value: unknown): value is Point {
  // The empty object lets null and undefined be taken apart and then fail the number check.
  const { x, y } = (value ?? {}) as Partial<Point>
  return Number.isFinite(x) && Number.isFinite(y)
}
