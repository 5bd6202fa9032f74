/*
 * Turns runs of cubic curves into vertex paths, measures the box such paths cover, and rescales
 * them to fractions of a box. A vertex keeps its handles as offsets from its own position, so
 * moving a path touches positions alone, while scaling it touches handles too. The steps share one
 * coordinate space until `verticesInBox` divides by the size of the box.
 */
import type { PathCurve, Point, Rect } from '@/base/geometry'
import type { FractionPair, PathVertex, ShapeGeometry, ShapePath } from '../records'

/** More than that no shape draws. */
export const MAX_SHAPE_VERTICES = 20_000

/**
 * Taken per axis, so that rounding in the curve ends does not split one corner into two vertices.
 */
const SAME_PLACE_PX = 1e-6

/** Curves that follow each other; a closed path that ends elsewhere than it started gets a straight last side. */
export function shapePathOfCurves(curves: readonly PathCurve[], closed: boolean): ShapePath {
  const first = curves[0]
  const last = curves.at(-1)
  if (!first || !last) return { vertices: [], closed }
  // A joined path has one vertex per curve, since the last end is the first start again. A single
  // curve does not count as joined even if it returns to its start: it keeps two vertices.
  const isJoined = closed && curves.length > 1 && isSamePlace(last.to, first.from)
  const vertices = curves.map(({ from, control1 }, at): PathVertex => {
    // The handle that leads into a vertex belongs to the curve before it. On a joined path the
    // first vertex gets it from the last curve.
    const before = curves[at - 1] ?? (isJoined ? last : undefined)
    return {
      position: [from.x, from.y],
      inHandle: before ? offset(from, before.control2) : [0, 0],
      outHandle: offset(from, control1),
    }
  })
  // The end point needs a vertex of its own here. Its zero out handle and the zero in handle of
  // the first vertex make the closing side straight.
  if (!isJoined) {
    const { to, control2 } = last
    vertices.push({ position: [to.x, to.y], inHandle: offset(to, control2), outHandle: [0, 0] })
  }
  return { vertices, closed }
}

/** Null without a vertex; handles count as far as their curves reach. */
export function boundsOfPaths(paths: readonly ShapePath[]): Rect | null {
  const [left, right] = rangeOfPaths(paths, 0)
  const [top, bottom] = rangeOfPaths(paths, 1)
  // Without a vertex the ranges stay at Infinity to -Infinity, which fails this test. A lone point
  // passes and gives a box of size zero.
  return left <= right && top <= bottom
    ? { x: left, y: top, width: right - left, height: bottom - top }
    : null
}

/** The outline of a shape layer that has this box in the space of the paths. */
export function pathGeometryInBox(
  paths: readonly ShapePath[],
  box: Rect,
): Pick<ShapeGeometry, 'shapeType' | 'pathVertices' | 'pathClosed' | 'pathSubpaths'> {
  const [first, ...others] = paths.map(({ vertices, closed }) => ({
    vertices: verticesInBox(vertices, box),
    closed,
  }))
  return {
    shapeType: 'path',
    pathVertices: first?.vertices ?? [],
    pathClosed: first?.closed ?? true,
    ...(others.length > 0 && { pathSubpaths: others }),
  }
}

/** As fractions of the box. */
export function verticesInBox(vertices: readonly PathVertex[], { x, y, width, height }: Rect): PathVertex[] {
  // In a box with x 100 and width 200, a vertex at 150 lands at 0.25. A handle of 50 also becomes
  // 0.25, without the shift, because it is already relative.
  const share = ([dx, dy]: FractionPair): FractionPair => [dx / width, dy / height]
  return vertices.map((vertex) => ({
    ...vertex,
    position: share([vertex.position[0] - x, vertex.position[1] - y]),
    inHandle: share(vertex.inHandle),
    outHandle: share(vertex.outHandle),
  }))
}

function rangeOfPaths(paths: readonly ShapePath[], axis: 0 | 1): [low: number, high: number] {
  let low = Number.POSITIVE_INFINITY
  let high = Number.NEGATIVE_INFINITY
  for (const { vertices, closed } of paths) {
    for (const [at, vertex] of vertices.entries()) {
      const next = vertices[at + 1] ?? (closed ? vertices[0]! : vertex)
      const start = vertex.position[axis]
      const end = next.position[axis]
      // Handles are added to their own vertex to get the control points the cubic needs.
      const reached = extremesOf(start, start + vertex.outHandle[axis], end + next.inHandle[axis], end)
      low = Math.min(low, start, ...reached)
      high = Math.max(high, start, ...reached)
    }
  }
  return [low, high]
}

/** Where a cubic curve turns back within its ends. */
function extremesOf(from: number, control1: number, control2: number, to: number): number[] {
  // A cubic stays within the hull of its four points, so with both controls between the ends it
  // cannot pass them and needs no further work.
  const isBetween = (value: number) => value >= Math.min(from, to) && value <= Math.max(from, to)
  if (isBetween(control1) && isBetween(control2)) return []
  // The derivative is 3 (a t² + b t + c).
  const a = to - 3 * control2 + 3 * control1 - from
  const b = 2 * (control2 - 2 * control1 + from)
  const c = control1 - from
  const root = Math.sqrt(b * b - 4 * a * c)
  // Without a cubic term the derivative is linear, and the quadratic formula would divide by
  // almost zero. From 0 over 30 and 30 back to 0, a is 0, b is -60 and c is 30: the turn is at t
  // 0.5 and reaches 22.5, not 30.
  const turns = Math.abs(a) < 1e-9 ? [-c / b] : [(-b + root) / (2 * a), (-b - root) / (2 * a)]
  // This also removes the NaN of a negative root and the infinity of a division by zero, as both
  // fail the comparisons.
  return turns
    .filter((t) => t > 0 && t < 1)
    .map((t) => {
      const s = 1 - t
      return s ** 3 * from + 3 * s * s * t * control1 + 3 * s * t * t * control2 + t ** 3 * to
    })
}

function offset(from: Point, to: Point): FractionPair {
  return [to.x - from.x, to.y - from.y]
}

function isSamePlace(a: Point, b: Point): boolean {
  return Math.abs(a.x - b.x) < SAME_PLACE_PX && Math.abs(a.y - b.y) < SAME_PLACE_PX
}
