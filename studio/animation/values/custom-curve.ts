import type { Point } from '@/base/geometry'
import { lastOf } from '@/base/known-entries'
import type { EasingConfig } from '@/document/records'
import { bezierAt } from './bezier'

type CurvePoint = NonNullable<EasingConfig['points']>[number]

/** The curve of a config without points. */
const DEFAULT_POINTS: readonly CurvePoint[] = [
  { x: 0, y: 0, out: { x: 0.33, y: 0 } },
  { x: 1, y: 1, in: { x: -0.33, y: 0 } },
]

/** Through every point, each pair joined by a cubic Bézier; a side without a handle runs straight at its neighbour. */
export function customCurveEase(progress: number, points: readonly CurvePoint[]): number {
  const curve = orderedPoints(points)
  const next = curve.findIndex((point) => point.x > progress)
  const to = curve[next]
  const from = curve[next - 1]
  if (!to) return lastOf(curve).y
  if (!from) return to.y
  const width = to.x - from.x
  const third = { x: width / 3, y: (to.y - from.y) / 3 }
  const leaving = from.out ? withinSegment(from.out, 0, width) : third
  const arriving = to.in ? withinSegment(to.in, -width, 0) : { x: -third.x, y: -third.y }
  const t = parameterAt(progress - from.x, leaving.x, width + arriving.x, width)
  return bezierAt(t, from.y, from.y + leaving.y, to.y + arriving.y, to.y)
}

const sorted = new WeakMap<readonly CurvePoint[], readonly CurvePoint[]>()

function orderedPoints(points: readonly CurvePoint[]): readonly CurvePoint[] {
  if (points.length === 0) return DEFAULT_POINTS
  const known = sorted.get(points)
  if (known) return known
  const ordered = points.toSorted((a, b) => a.x - b.x)
  sorted.set(points, ordered)
  return ordered
}

/** A handle that leaves its segment would turn the curve back in time. */
function withinSegment(handle: Point, low: number, high: number): Point {
  const x = Math.min(high, Math.max(low, handle.x))
  return { x, y: handle.x === 0 ? handle.y : (handle.y * x) / handle.x }
}

function parameterAt(x: number, x1: number, x2: number, width: number): number {
  let low = 0
  let high = 1
  for (let round = 0; round < 40; round++) {
    const middle = (low + high) / 2
    if (bezierAt(middle, 0, x1, x2, width) < x) low = middle
    else high = middle
  }
  return (low + high) / 2
}
