/*
 * Reshapes the vertex paths of an outline by a chain of operators, each fed with the result of the
 * one before. `applyShapeOperators` pays for a step from the shared budget and then picks the
 * function by type; a step that can't be paid is passed over. Twist, wiggle and zigzag cut edges
 * into points, move these and lay a new contour through them, while rounding and pucker work on
 * vertices and handles directly. Offset also draws on the filling part of the budget. Handles are
 * relative to their vertex.
 */
import { radians } from '@/animation/values/box-matrix'
import { valueNoise } from '@/animation/values/value-noise'
import { clampUnit } from '@/base/clamp'
import { type Point, pointOf, type Size, signedArea } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import type { FractionPair, PathVertex, ShapeOperator, ShapePath } from '@/document/records'
import { growPolygons } from '@/scene3d/extrusion/grown-polygons'
import { contourThrough, isCorner, subdivideContour } from './contour-edges'
import { type OutlineBudget, spend } from './outline-budget'
import { areaOfPaths } from './shape-areas'

type OperatorOf<Type extends ShapeOperator['type']> = Extract<ShapeOperator, { type: Type }>

/**
 * Counted before the disabled ones are dropped, so these use up places too.
 */
const MAX_OPERATORS = 12
/** Each edge of a grown outline may cross many others. */
const OFFSET_COST = 10
/** px between the points of a twisted edge. */
const TWIST_STEP_PX = 3
/**
 * Per edge, so one longer than 288 px gets pieces longer than `TWIST_STEP_PX`.
 */
const MOST_TWIST_STEPS = 96
/** Many edges are cut less finely. */
const MOST_TWISTED_POINTS = 10_000
/**
 * Coarser than the default of `sampleVertices`, which gives the filling fewer points to pay for.
 */
const OFFSET_FLATNESS_PX = 0.25

/** The paths after all operators that the budget allows, in their order; lengths are px of the box. */
export function applyShapeOperators(
  paths: readonly ShapePath[],
  operators: readonly ShapeOperator[],
  box: Size,
  seconds: number,
  budget: OutlineBudget,
): ShapePath[] {
  // The cost comes from the outline as it stands at that step, so points added earlier make later
  // operators dearer: a closed path of 4 vertices with 9 ridges costs 40, and an offset after it
  // 400 instead of 40. One that doesn't fit marks the budget as spent, yet cheaper ones after it
  // still run.
  return operators
    .slice(0, MAX_OPERATORS)
    .filter(({ enabled }) => enabled !== false)
    .reduce<ShapePath[]>(
      (current, operator) =>
        spend(budget, 'points', countPoints(current) * costPerPoint(operator))
          ? applyOperator(current, operator, box, seconds, budget)
          : current,
      [...paths],
    )
}

export function countPoints(paths: readonly ShapePath[]): number {
  return paths.reduce((sum, { vertices }) => sum + vertices.length, 0)
}

/**
 * 0 where the operator changes nothing, so that it passes even with no points left. With 3 ridges
 * an edge falls into 4 pieces, hence the 1 added for a zigzag.
 */
function costPerPoint(operator: ShapeOperator): number {
  switch (operator.type) {
    case 'offset':
      return operator.amount === 0 ? 0 : OFFSET_COST
    case 'zigZag':
      return operator.size === 0 ? 0 : Math.round(operator.ridges) + 1
    case 'wiggle':
      return operator.size === 0 ? 0 : Math.max(1, Math.round(operator.detail))
    case 'roundCorners':
      return 2
    // A twist makes more points than it pays for here; its own step limits hold them down.
    case 'twist':
    case 'puckerBloat':
      return 1
  }
}

function applyOperator(
  paths: ShapePath[],
  operator: ShapeOperator,
  box: Size,
  seconds: number,
  budget: OutlineBudget,
): ShapePath[] {
  switch (operator.type) {
    case 'offset':
      return offsetContours(paths, operator, budget)
    case 'roundCorners':
      return paths.map((path) => roundCorners(path, operator.radius))
    case 'zigZag':
      return paths.map((path) => zigZag(path, operator))
    case 'puckerBloat':
      return puckerBloat(paths, operator.amount / 100)
    case 'twist':
      return twistContours(paths, operator, box)
    case 'wiggle':
      return wiggleContours(paths, operator, seconds)
  }
}

/** Turns the middle by the whole angle, and what lies further out by less. */
function twistContours(
  paths: readonly ShapePath[],
  { angle, centerX = 50, centerY = 50 }: OperatorOf<'twist'>,
  { width, height }: Size,
): ShapePath[] {
  if (angle === 0) return [...paths]
  const center = { x: (centerX / 100) * width, y: (centerY / 100) * height }
  const distanceOf = ({ x, y }: Point) => Math.hypot(x - center.x, y - center.y)
  // Starts just above 0, as the distance is divided by it even when all vertices lie on the
  // centre.
  const reach = paths
    .flatMap(({ vertices }) => vertices)
    .reduce((farthest, vertex) => Math.max(farthest, distanceOf(pointOf(vertex.position))), 1e-6)
  // The finer the outline already is, the fewer steps an edge gets: 200 vertices leave 50 for
  // each, 10,000 or more leave 1.
  const mostSteps = Math.min(
    MOST_TWIST_STEPS,
    Math.max(1, Math.floor(MOST_TWISTED_POINTS / countPoints(paths))),
  )
  const parts = (length: number) => Math.min(mostSteps, Math.max(2, Math.ceil(length / TWIST_STEP_PX)))
  return paths.map((path) => {
    const turned = subdivideContour(path, parts).map((point) => {
      // Falls evenly from the centre to the farthest vertex: at an angle of 90 and a reach of 100
      // px, a point 50 px out turns by 45 degrees. Curves may bulge past that vertex, where the
      // share would drop below 0 and turn them backwards.
      const turn = radians(angle) * Math.max(0, 1 - distanceOf(point) / reach)
      const [dx, dy] = [point.x - center.x, point.y - center.y]
      return {
        x: center.x + dx * Math.cos(turn) - dy * Math.sin(turn),
        y: center.y + dx * Math.sin(turn) + dy * Math.cos(turn),
      }
    })
    return contourThrough(turned, path.closed)
  })
}

/** Moves the points by a noise that is the same for the same seed and time. */
function wiggleContours(
  paths: readonly ShapePath[],
  { size, detail, speed, correlation = 50, seed = 1, smooth = false }: OperatorOf<'wiggle'>,
  seconds: number,
): ShapePath[] {
  if (size === 0) return [...paths]
  const time = seconds * speed
  const follows = clampUnit(correlation / 100)
  // Both run on across the paths, so the order of the paths matters and the first point of one
  // follows the last point of the one before.
  let index = 0
  let previous: Point | null = null
  return paths.map((path) => {
    const moved = subdivideContour(path, () => Math.max(1, Math.round(detail))).map((point) => {
      // Two noise seeds for each point, one per axis: seed 1 gives 7919 and 7920, then 7921 and
      // 7922. `| 0` keeps them whole 32-bit numbers.
      const first = Math.trunc(seed * 7919 + 2 * index)
      const at = time + 0.37 * index
      const own = { x: valueNoise(first | 0, at), y: valueNoise((first + 1) | 0, at) }
      // At a correlation of 0 a point has its own push, at 50 it goes halfway to that of its
      // predecessor, and at 100 all points move like the first.
      const push: Point = previous
        ? { x: own.x + (previous.x - own.x) * follows, y: own.y + (previous.y - own.y) * follows }
        : own
      previous = push
      index++
      return { x: point.x + push.x * size, y: point.y + push.y * size }
    })
    return contourThrough(moved, path.closed, smooth)
  })
}

/** Grows or shrinks the filled area; open paths stay. */
function offsetContours(
  paths: ShapePath[],
  { amount, join = 'miter', miterLimit = 4 }: OperatorOf<'offset'>,
  budget: OutlineBudget,
): ShapePath[] {
  // Nothing to fill without a closed path, so no filling is spent.
  if (amount === 0 || paths.every((path) => !path.closed)) return paths
  const area = areaOfPaths(paths, 'nonzero', budget, OFFSET_FLATNESS_PX)
  const hasTime = (cost: number) => spend(budget, 'filling', cost)
  // Growing asks for more of the same budget as it goes. What was spent stays spent even if it
  // gives up, and the paths then come back unchanged.
  const grown = area && growPolygons(area, { px: amount, join, miterLimit }, hasTime)
  if (!grown) return paths
  // The closed paths are replaced by rings of the grown area, and the open ones move behind them,
  // so the order of the paths may change.
  return [...grown.map((ring) => contourThrough(ring, true)), ...paths.filter((path) => !path.closed)]
}

/** Cuts each corner at the radius, at most halfway to the next one, and bends it. */
function roundCorners({ vertices, closed }: ShapePath, radius: number): ShapePath {
  // Written this way round so that NaN also leaves the path alone.
  if (!(radius > 0)) return { vertices, closed }
  const count = vertices.length
  const rounded = vertices.flatMap((vertex, at): PathVertex[] => {
    const before = vertices.at(at - 1)!
    const after = vertices[(at + 1) % count]!
    const isEnd = !closed && (at === 0 || at === count - 1)
    // The neighbours' handles bend these sides as well, and the cut is measured along a straight
    // line.
    const hasStraightSides = [...before.outHandle, ...after.inHandle].every((part) => part === 0)
    if (isEnd || !isCorner(vertex) || !hasStraightSides) return [vertex]
    const corner = pointOf(vertex.position)
    const side = (other: PathVertex) => {
      const [dx, dy] = [other.position[0] - corner.x, other.position[1] - corner.y]
      return { dx, dy, length: Math.hypot(dx, dy) }
    }
    const [arriving, leaving] = [side(before), side(after)]
    // Half of each side at most, so the cuts of two neighbouring corners can meet but not overlap:
    // a radius of 30 between sides of 40 and 100 px cuts 20.
    const cut = Math.min(radius, arriving.length / 2, leaving.length / 2)
    // A neighbour at the same place gives a side of length 0, by which `on` would divide.
    if (!(cut > 0)) return [vertex]
    const on = ({ dx, dy, length }: typeof arriving): FractionPair => [
      corner.x + (dx / length) * cut,
      corner.y + (dy / length) * cut,
    ]
    // Two thirds of the way to the corner: the quadratic curve that has it as its control point.
    const handle = ([x, y]: FractionPair): FractionPair => [
      ((corner.x - x) * 2) / 3,
      ((corner.y - y) * 2) / 3,
    ]
    const [start, end] = [on(arriving), on(leaving)]
    return [
      { position: start, inHandle: [0, 0], outHandle: handle(start) },
      { position: end, inHandle: handle(end), outHandle: [0, 0] },
    ]
  })
  return { vertices: rounded, closed }
}

/** Ridges point outward and inward in turn, and the vertices stay. */
function zigZag(path: ShapePath, { size, ridges, smooth = false }: OperatorOf<'zigZag'>): ShapePath {
  const count = Math.round(ridges)
  if (size === 0 || count < 1) return path
  // The points come edge by edge, `count + 1` to each, so the vertices sit at multiples of that
  // number: with 2 ridges at 0, 3 and 6, with one outward and one inward point between.
  const points = subdivideContour(path, () => count + 1)
  // The side that is outward depends on which way round the path runs.
  const outward = signedArea(points) >= 0 ? 1 : -1
  const moved = points.map((point, at) => {
    const place = at % (count + 1)
    if (place === 0) return point
    const before = points[at - 1]!
    const after = points[(at + 1) % points.length]!
    const length = Math.hypot(after.x - before.x, after.y - before.y) || 1
    // Divided by the length because the normal below is as long as the line between the
    // neighbours. With these at (0, 0) and (10, 0), size 4 gives 0.4 and moves the point by
    // exactly 4 px.
    const push = (size * outward * (place % 2 === 1 ? 1 : -1)) / length
    return { x: point.x + (after.y - before.y) * push, y: point.y - (after.x - before.x) * push }
  })
  return contourThrough(moved, path.closed, smooth)
}

/** Draws the vertices towards the middle and bends the edges away from it, or the other way round below 0. */
function puckerBloat(paths: ShapePath[], amount: number): ShapePath[] {
  const vertices = paths.flatMap((path) => path.vertices)
  if (amount === 0 || vertices.length === 0) return paths
  // One centre for all paths together, so that they are drawn towards the same place.
  const mean = (axis: 0 | 1) =>
    vertices.reduce((sum, { position }) => sum + position[axis], 0) / vertices.length
  const center = [mean(0), mean(1)] as const
  const bend = (vertex: PathVertex): PathVertex => {
    // Without a handle this moves the vertex itself. A handle of zero length ends on the vertex
    // but moves the opposite way, which is how straight edges come to bend: at 0.5, a vertex 100
    // px from the centre goes to 50 and its handle ends to 150.
    const move = (handle: FractionPair | null, share: number): FractionPair => {
      const place = (axis: 0 | 1) => vertex.position[axis] + (handle?.[axis] ?? 0)
      return mapTuple([0, 1], (axis) => {
        const at = place(axis as 0 | 1)
        return at + (at - center[axis as 0 | 1]) * share
      })
    }
    const position = move(null, -amount)
    // Handle ends were moved as places in the box and must be relative to the moved vertex again.
    const from = ([x, y]: FractionPair): FractionPair => [x - position[0], y - position[1]]
    return {
      position,
      inHandle: from(move(vertex.inHandle, amount)),
      outHandle: from(move(vertex.outHandle, amount)),
    }
  }
  return paths.map((path) => ({ ...path, vertices: path.vertices.map(bend) }))
}
