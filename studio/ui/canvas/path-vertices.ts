/*
 * Edits Bézier paths whose positions are fractions of a layer box and whose handles are offsets
 * from their own vertex. Vertices can be inserted, smoothed or given another handle, and a whole
 * path can get a box that fits it. The fitting measures the path through the turning points of its
 * curves, then changes vertices and box together so that the picture stays put. Inputs are left
 * untouched: results are new arrays and vertices, which may share unchanged vertices with the old
 * ones.
 */
import { bezierAt } from '@/animation/values/bezier'
import { placePoint } from '@/animation/values/box-matrix'
import { clampUnit } from '@/base/clamp'
import { edgesOf } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import type { FractionPair, ItemTransform, PathVertex } from '@/document/records'
import { flippedLinearPart } from './layer-mapping'

export type HandleSide = 'in' | 'out'

/**
 * Both handles of an added corner share this one pair, so pairs have to be replaced, not changed
 * in place.
 */
const NO_HANDLE: FractionPair = [0, 0]
/** Of the way to the next vertex. */
const SMOOTH_HANDLE_SHARE = 1 / 3
/**
 * Also the limit below which a coefficient counts as zero and a pair is too short to have a
 * direction.
 */
const SAME_PARAMETER = 1e-8
/** px. */
const SMALLEST_PATH_BOX = 2

/** Another vertex on the segment after one, which keeps its course. */
export function insertVertexOnSegment(
  vertices: readonly PathVertex[],
  segment: number,
  parameter = 0.5,
): PathVertex[] {
  // The segment after the last vertex leads back to the first. An index without a vertex gives an
  // unchanged copy.
  const next = (segment + 1) % vertices.length
  const [from, to] = [vertices[segment], vertices[next]]
  if (!from || !to) return [...vertices]
  const t = clampUnit(parameter)
  const isCurved = hasLength(from.outHandle) || hasLength(to.inHandle)
  const controls = [
    from.position,
    plus(from.position, from.outHandle),
    plus(to.position, to.inHandle),
    to.position,
  ]
  // De Casteljau's construction: mixing neighbouring controls leaves three points, then two, then
  // the point on the curve. With 0, 0.2, 0.6, 1 along one axis and t = 0.5 these are 0.1, 0.4,
  // 0.8, then 0.25, 0.6, then 0.425.
  const [a, b, c] = between(controls, t) as [FractionPair, FractionPair, FractionPair]
  const [d, e] = between([a, b, c], t) as [FractionPair, FractionPair]
  const straight = mix(from.position, to.position, t)
  const position = isCurved ? mix(d, e, t) : straight
  // The position lies on the line from d to e, so the two handles are opposite in direction but
  // may differ in length.
  const added: PathVertex = isCurved
    ? { position, inHandle: minus(d, position), outHandle: minus(e, position), tangentMode: 'continuous' }
    : { position, inHandle: NO_HANDLE, outHandle: NO_HANDLE, tangentMode: 'corner' }
  // The outer handles shrink to a and c, without which the two parts would leave the old course.
  // In a path of one vertex both ends are the same vertex, and both changes apply to it.
  const split = vertices.map((vertex, at) => {
    if (!isCurved || (at !== segment && at !== next)) return vertex
    return {
      ...vertex,
      ...(at === segment && { outHandle: minus(a, from.position) }),
      ...(at === next && { inHandle: minus(c, to.position) }),
    }
  })
  return split.toSpliced(segment + 1, 0, added)
}

/** Leads the path smoothly through a vertex. */
export function smoothVertex(vertices: readonly PathVertex[], index: number, closed = true): PathVertex[] {
  const vertex = vertices[index]
  if (!vertex || vertices.length < 2) return [...vertices]
  // Counting from the end lets the first vertex of a closed path find the last one. Past the end
  // of an open path the vertex stands in for its own neighbour, at distance zero.
  const neighbour = (step: number) =>
    (closed ? vertices.at((index + step) % vertices.length) : vertices[index + step]) ?? vertex
  const [previous, next] = [neighbour(-1), neighbour(1)]
  const { position, inHandle, outHandle } = vertex
  const reachTo = (other: PathVertex) => lengthOf(minus(other.position, position)) * SMOOTH_HANDLE_SHARE
  const backwards = unit(scaled(inHandle, -1))
  const forwards = unit(outHandle)
  // Handles that exist decide first, by the bisector of their directions. They cancel out where
  // the path doubles back on itself, and then the out handle wins. Without handles the line
  // between the neighbours counts; in a closed path of two vertices those are the same one, so the
  // line to the next is taken.
  const direction =
    (backwards && forwards && unit(plus(backwards, forwards))) ||
    forwards ||
    backwards ||
    unit(minus(next.position, previous.position)) ||
    unit(minus(next.position, position))
  if (!direction) return [...vertices]
  // A handle that has a length keeps it; an empty one gets a third of the way to its neighbour.
  const smooth: PathVertex = {
    ...vertex,
    inHandle: scaled(direction, -(lengthOf(inHandle) || reachTo(previous))),
    outHandle: scaled(direction, lengthOf(outHandle) || reachTo(next)),
    tangentMode: 'continuous',
  }
  return vertices.with(index, smooth)
}

/** The vertex with one handle elsewhere; the other follows as the tangent mode has it, unless the two are broken. */
export function withVertexHandle(
  vertex: PathVertex,
  side: HandleSide,
  handle: FractionPair,
  isBroken = false,
): PathVertex {
  const [own, other] =
    side === 'in' ? (['inHandle', 'outHandle'] as const) : (['outHandle', 'inHandle'] as const)
  const { tangentMode = 'corner' } = vertex
  // Storing the broken mode makes later pulls leave the other handle alone too.
  if (isBroken) return { ...vertex, [own]: handle, tangentMode: 'broken' }
  if (tangentMode === 'broken' || tangentMode === 'corner') return { ...vertex, [own]: handle }
  const length = lengthOf(handle)
  // The other handle turns to the opposite side at its own length: [0.3, 0] against a length of
  // 0.1 gives [-0.1, 0]. The length check avoids dividing by zero.
  if (tangentMode === 'continuous' && length > Number.EPSILON) {
    return { ...vertex, [own]: handle, [other]: scaled(handle, -lengthOf(vertex[other]) / length) }
  }
  return { ...vertex, [own]: handle, [other]: scaled(handle, -1), tangentMode: 'smooth' }
}

/** Where a curve turns round in one coordinate, between its ends. */
export function bezierExtremaParameters(p0: number, p1: number, p2: number, p3: number): number[] {
  // Coefficients of the derivative, at² + bt + c. The values 0, 2, -1, 1 give 30, -30 and 6, with
  // roots near 0.724 and 0.276.
  const a = 3 * (-p0 + 3 * p1 - 3 * p2 + p3)
  const b = 2 * (3 * p0 - 6 * p1 + 3 * p2)
  const c = -3 * p0 + 3 * p1
  const isInside = (t: number) => t > 0 && t < 1
  // Without a square term the slope is linear and has one root at most; without a linear term
  // either, it never changes sign.
  if (Math.abs(a) < SAME_PARAMETER) return Math.abs(b) < SAME_PARAMETER ? [] : [-c / b].filter(isInside)
  const discriminant = b * b - 4 * a * c
  if (discriminant < 0) return []
  const root = Math.sqrt(discriminant)
  const [first, second] = [(-b + root) / (2 * a), (-b - root) / (2 * a)] as const
  return (Math.abs(first - second) < SAME_PARAMETER ? [first] : [first, second]).filter(isInside)
}

interface PathBounds {
  minX: number
  minY: number
  maxX: number
  maxY: number
}

/** What the closed path reaches, its curves included; null without vertices. */
function pathBounds(vertices: readonly PathVertex[]): PathBounds | null {
  if (vertices.length === 0) return null
  const [across, down] = mapTuple([0, 1], (axis) =>
    vertices.flatMap((vertex, at) => {
      // The closing segment is measured as well, even if the path is later shown open.
      const next = vertices[(at + 1) % vertices.length]!
      const [p0, p3] = [vertex.position[axis], next.position[axis]]
      if (vertices.length === 1) return [p0]
      const [p1, p2] = [p0 + vertex.outHandle[axis], p3 + next.inHandle[axis]]
      const curveAt = (t: number) => bezierAt(t, p0, p1, p2, p3)
      // Controls may lie far outside the curve, so only its ends and turning points are measured.
      return [p0, p3, ...bezierExtremaParameters(p0, p1, p2, p3).map(curveAt)]
    }),
  )
  return {
    minX: Math.min(...across),
    minY: Math.min(...down),
    maxX: Math.max(...across),
    maxY: Math.max(...down),
  }
}

/** The box drawn close around its path, which stays where it is. */
export function normalizePathToBox<Box extends ItemTransform>(
  vertices: readonly PathVertex[],
  box: Box,
): { pathVertices: PathVertex[]; transform: Box } {
  const bounds = pathBounds(vertices)
  if (!bounds) return { pathVertices: [...vertices], transform: box }
  const { minX, minY, maxX, maxY } = bounds
  // A fraction of the old box. The lower limit also keeps the divisions below from zero when the
  // path is flat.
  const width = Math.max(maxX - minX, SMALLEST_PATH_BOX / Math.max(box.width, 1))
  const height = Math.max(maxY - minY, SMALLEST_PATH_BOX / Math.max(box.height, 1))
  // Only a box that turns about its middle takes its pivot along.
  const { anchorX, anchorY } = box
  // How far the middle of the box moves, before any turn. A path from 0.25 to 1.5 in a box 200
  // wide moves it by (0.25 + 0.625 - 0.5) * 200 = 75.
  const shift = {
    x: (minX + width / 2 - 0.5) * box.width,
    y: (minY + height / 2 - 0.5) * box.height,
  }
  // About its middle, a turned box moves along its own axes, so the shift is turned too. With an
  // anchor the shift is added unturned, and the anchor moves back by as much as the edge moves on,
  // which keeps the pivot in place.
  const turned = placePoint(flippedLinearPart(box), {
    x: anchorX === undefined ? shift.x : 0,
    y: anchorY === undefined ? shift.y : 0,
  })
  return {
    pathVertices: vertices.map((vertex) => ({
      ...vertex,
      position: [(vertex.position[0] - minX) / width, (vertex.position[1] - minY) / height],
      inHandle: [vertex.inHandle[0] / width, vertex.inHandle[1] / height],
      outHandle: [vertex.outHandle[0] / width, vertex.outHandle[1] / height],
    })),
    transform: {
      ...box,
      x: box.x + turned.x + (anchorX === undefined ? 0 : shift.x),
      y: box.y + turned.y + (anchorY === undefined ? 0 : shift.y),
      width: Math.max(box.width * width, SMALLEST_PATH_BOX),
      height: Math.max(box.height * height, SMALLEST_PATH_BOX),
      ...(anchorX !== undefined && { anchorX: anchorX - minX * box.width }),
      ...(anchorY !== undefined && { anchorY: anchorY - minY * box.height }),
    },
  }
}

export function plus([x, y]: FractionPair, [dx, dy]: FractionPair): FractionPair {
  return [x + dx, y + dy]
}

export function minus([x, y]: FractionPair, [dx, dy]: FractionPair): FractionPair {
  return [x - dx, y - dy]
}

export function hasLength([x, y]: FractionPair): boolean {
  return x !== 0 || y !== 0
}

function scaled([x, y]: FractionPair, factor: number): FractionPair {
  // Turns -0 into 0, which would otherwise come from negating an empty handle.
  return [x * factor || 0, y * factor || 0]
}

function lengthOf([x, y]: FractionPair): number {
  return Math.hypot(x, y)
}

function unit(pair: FractionPair): FractionPair | null {
  const length = lengthOf(pair)
  return length > SAME_PARAMETER ? scaled(pair, 1 / length) : null
}

function mix([x, y]: FractionPair, [otherX, otherY]: FractionPair, t: number): FractionPair {
  return [x + (otherX - x) * t, y + (otherY - y) * t]
}

function between(points: readonly FractionPair[], t: number): FractionPair[] {
  return edgesOf(points, false).map(([from, to]) => mix(from, to, t))
}
