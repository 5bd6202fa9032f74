import { bezierAt } from '@/animation/values/bezier'
import { type Point, pointOf } from '@/base/geometry'
import type { FractionPair, PathVertex, ShapePath } from '@/document/records'

const NO_HANDLE: FractionPair = [0, 0]
/** Of the way between the neighbours of a point: the curve then runs evenly through all of them. */
const SMOOTH_HANDLE = 1 / 6

function cornerVertex({ x, y }: Point): PathVertex {
  return { position: [x, y], inHandle: NO_HANDLE, outHandle: NO_HANDLE }
}

export function isCorner({ inHandle, outHandle }: PathVertex): boolean {
  return [...inHandle, ...outHandle].every((part) => part === 0)
}

/** The points on every edge, each cut into equal parts; the last point of an open path comes last. */
export function subdivideContour(
  { vertices, closed }: ShapePath,
  partsOf: (length: number) => number,
): Point[] {
  const last = closed ? vertices.length : vertices.length - 1
  const points: Point[] = []
  for (let at = 0; at < last; at++) {
    const from = vertices[at]!
    const to = vertices[(at + 1) % vertices.length]!
    const [x0, y0] = from.position
    const [x3, y3] = to.position
    const parts = partsOf(Math.hypot(x3 - x0, y3 - y0))
    const curve = (axis: 0 | 1, t: number) =>
      bezierAt(
        t,
        from.position[axis],
        from.position[axis] + from.outHandle[axis],
        to.position[axis] + to.inHandle[axis],
        to.position[axis],
      )
    const isStraight = [...from.outHandle, ...to.inHandle].every((part) => part === 0)
    for (let part = 0; part < parts; part++) {
      const t = part / parts
      points.push(
        isStraight ? { x: x0 + (x3 - x0) * t, y: y0 + (y3 - y0) * t } : { x: curve(0, t), y: curve(1, t) },
      )
    }
  }
  const end = vertices.at(-1)
  if (!closed && end) points.push(pointOf(end.position))
  return points
}

/** Joined by straight lines, or by a curve through all of them. */
export function contourThrough(points: readonly Point[], closed: boolean, isSmooth = false): ShapePath {
  if (!isSmooth) return { vertices: points.map(cornerVertex), closed }
  const vertices = points.map((point, at): PathVertex => {
    const isEnd = !closed && (at === 0 || at === points.length - 1)
    if (isEnd) return cornerVertex(point)
    const before = points.at(at - 1)!
    const after = points[(at + 1) % points.length]!
    const handle: FractionPair = [(after.x - before.x) * SMOOTH_HANDLE, (after.y - before.y) * SMOOTH_HANDLE]
    return { position: [point.x, point.y], inHandle: [-handle[0], -handle[1]], outHandle: handle }
  })
  return { vertices, closed }
}
