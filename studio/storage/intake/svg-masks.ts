import { bezierAt } from '@/animation/values/bezier'
import { cornersOfRect, edgesOf, isInPolygon, type Point, type Rect, signedArea } from '@/base/geometry'
import { firstOf } from '@/base/known-entries'
import type { ShapePath } from '@/document/records'
import { boundsOfPaths } from '@/document/values/shape-path'

/** One step of a clip path or mask, in pixels of the document; the first one adds. */
export interface SvgMaskOperation {
  path: ShapePath
  mode: 'add' | 'subtract'
  opacity: number
}

interface Outline {
  path: ShapePath
  points: readonly Point[]
  bounds: Rect
  /** 1 clockwise, -1 against it. */
  winding: number
}

const POINTS_PER_CURVE = 8
const MAX_OUTLINES = 100
/** Of all outlines of an area: each side is compared with every other. */
const MAX_POINTS = 2000
const TOLERANCE = 1e-6

/**
 * The area of a filled element as outlines that add and take away, from the outermost in. Null where they cross in a way
 * that no such list describes.
 */
export function maskOperationsOf(
  paths: readonly ShapePath[],
  rule: CanvasFillRule,
): SvgMaskOperation[] | null {
  const outlines = paths.filter(({ vertices }) => vertices.length > 1).map(readOutline)
  const add = ({ path }: Outline): SvgMaskOperation => ({ path, mode: 'add', opacity: 1 })
  if (rule === 'nonzero' && outlines.length === 1) return outlines.map(add)
  const pointCount = outlines.reduce((sum, { points }) => sum + points.length, 0)
  if (outlines.length > MAX_OUTLINES || pointCount > MAX_POINTS) return null
  if (rule === 'evenodd' && outlines.some(crossesItself)) return null
  const isCrossing = outlines.some((outline, at) =>
    outlines.slice(at + 1).some((other) => touches(outline, other)),
  )
  if (isCrossing) {
    // Areas that run the same way only grow together.
    const isUnion =
      rule === 'nonzero' && outlines.every(({ winding }) => winding === firstOf(outlines).winding)
    return isUnion ? outlines.map(add) : null
  }
  const steps = outlines.map((outline) => {
    const around = outlines.filter((other) => other !== outline && isInside(outline, other))
    const turns = around.reduce((sum, { winding }) => sum + winding, 0)
    const isFilled = (count: number, winding: number) =>
      rule === 'evenodd' ? count % 2 === 1 : winding !== 0
    const outside = isFilled(around.length, turns)
    const inside = isFilled(around.length + 1, turns + outline.winding)
    return {
      outline,
      depth: around.length,
      mode: inside ? 'add' : 'subtract',
      changes: inside !== outside,
    } as const
  })
  return steps
    .filter(({ changes }) => changes)
    .sort((a, b) => a.depth - b.depth)
    .map(({ outline, mode }) => ({ path: outline.path, mode, opacity: 1 }))
}

/** All areas together; null when two of them have holes, as each would cut the other. */
export function uniteMaskOperations(areas: readonly SvgMaskOperation[][]): SvgMaskOperation[] | null {
  const holed = areas.filter((area) => area.some(({ mode }) => mode === 'subtract'))
  const whole = areas.filter((area) => !holed.includes(area))
  return holed.length > 1 ? null : [...holed, ...whole].flat()
}

/** It can cut what other masks leave: one area, from which the others take away. */
export function isSingleArea(operations: readonly SvgMaskOperation[]): boolean {
  return operations.slice(1).every(({ mode }) => mode === 'subtract')
}

/** Nothing within the bounds is cut, so the mask can go. */
export function leavesWhole(operations: readonly SvgMaskOperation[], bounds: Rect): boolean {
  const [only] = operations
  if (!only || operations.length > 1 || only.opacity < 1) return false
  const { points, bounds: outer } = readOutline(only.path)
  const { x, y, width, height } = bounds
  const isWithinBox =
    x >= outer.x - TOLERANCE &&
    y >= outer.y - TOLERANCE &&
    x + width <= outer.x + outer.width + TOLERANCE &&
    y + height <= outer.y + outer.height + TOLERANCE
  if (!isWithinBox) return false
  const isUpright = points.length === 4 && edgesOf(points).every(([a, b]) => a.x === b.x || a.y === b.y)
  return isUpright || rectangleInsidePolygon(bounds, points)
}

/** The pixels of the rectangle count by their middles. */
function rectangleInsidePolygon(rect: Rect, polygon: readonly Point[]): boolean {
  const inset = (length: number) => Math.min(0.5, length / 2)
  const [dx, dy] = [inset(rect.width), inset(rect.height)]
  const corners = cornersOfRect({
    x: rect.x + dx,
    y: rect.y + dy,
    width: rect.width - 2 * dx,
    height: rect.height - 2 * dy,
  })
  return (
    corners.every((corner) => isInPolygon(corner, polygon)) &&
    !edgesOf(polygon).some((side) => edgesOf(corners).some((edge) => crosses(side, edge)))
  )
}

function readOutline(path: ShapePath): Outline {
  const points = pointsAlong(path)
  return { path, points, bounds: boundsOfPaths([path])!, winding: signedArea(points) < 0 ? -1 : 1 }
}

/** Closed, without the first point again; straight sides have no points between their ends. */
function pointsAlong({ vertices }: ShapePath): Point[] {
  return edgesOf(vertices).flatMap(([from, to], at) => {
    const isStraight = [...from.outHandle, ...to.inHandle].every((length) => length === 0)
    const along = (axis: 0 | 1, t: number) => {
      const [start, end] = [from.position[axis], to.position[axis]]
      return bezierAt(t, start, start + from.outHandle[axis], end + to.inHandle[axis], end)
    }
    const isClosingPoint = at === vertices.length - 1 && samePlace(from.position, to.position)
    if (isClosingPoint) return []
    return Array.from({ length: isStraight ? 1 : POINTS_PER_CURVE }, (_, step) => {
      const t = step / POINTS_PER_CURVE
      return { x: along(0, t), y: along(1, t) }
    })
  })
}

function samePlace(a: readonly [number, number], b: readonly [number, number]): boolean {
  return Math.abs(a[0] - b[0]) < TOLERANCE && Math.abs(a[1] - b[1]) < TOLERANCE
}

type Side = readonly [Point, Point]

function touches(outline: Outline, other: Outline): boolean {
  const [a, b] = [outline.bounds, other.bounds]
  const isApart = a.x + a.width < b.x || b.x + b.width < a.x || a.y + a.height < b.y || b.y + b.height < a.y
  if (isApart) return false
  const sides = edgesOf(other.points)
  return edgesOf(outline.points).some((side) => sides.some((edge) => crosses(side, edge)))
}

function crossesItself({ points }: Outline): boolean {
  const sides = edgesOf(points)
  return sides.some((side, at) =>
    sides.some((other, index) => index > at + 1 && index - at < sides.length - 1 && crosses(side, other)),
  )
}

function crosses([a, b]: Side, [c, d]: Side): boolean {
  const turn = (p: Point, q: Point, r: Point) =>
    Math.sign((q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x))
  return turn(a, b, c) * turn(a, b, d) < 0 && turn(c, d, a) * turn(c, d, b) < 0
}

function isInside(inner: Outline, outer: Outline): boolean {
  return isInPolygon(inner.points[0]!, outer.points)
}
