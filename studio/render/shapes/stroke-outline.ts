/*
 * Turns sampled stroke lines into filled rings, with the width taken at each point from the taper.
 * Repeated points go first, because the directions between neighbours drive all that follows. Each
 * line then yields one trapezium per edge, a join at each real bend, and either a join at the seam
 * of a loop or a cap at both ends. The rings share one winding, so overlaps add up under the
 * nonzero rule instead of cancelling out.
 */
import type { Point } from '@/base/geometry'
import type { PathPoint } from './path-sampling'
import type { StrokeFields } from './stroke-pieces'
import { taperScaleAt } from './taper'

type Ring = Point[]

/** px between the corners of a round join or cap. */
const ARC_STEP_PX = 1
const MAX_ARC_STEPS = 64
/** Rings that only touch leave specks between them. */
const OVERLAP_PX = 0.5

/**
 * What a stroke of changing width covers, as rings of one direction that overlap: fill them `nonzero`. Each straight
 * piece, join and cap is a ring of its own, so that no bend tighter than the stroke turns a part inside out.
 */
export function strokeOutlineRings(pieces: readonly (readonly PathPoint[])[], stroke: StrokeFields): Ring[] {
  const width = stroke.strokeWidth ?? 0
  if (!(width > 0)) return []
  return pieces.flatMap((points) => {
    const line = withoutRepeats(points)
    const halfWidths = line.map(({ progress }) => (width * taperScaleAt(progress, stroke)) / 2)
    return line.length < 2 ? [] : outlineOf(line, halfWidths, stroke)
  })
}

function outlineOf(line: readonly Point[], halfWidths: readonly number[], stroke: StrokeFields): Ring[] {
  const directions = line.slice(1).map((point, at) => directionTo(line[at]!, point))
  const rings = directions.map((direction, at) => {
    const isFirst = at === 0
    const isLast = at === directions.length - 1
    // Inner ends reach 0.5 px into the neighbouring edge, while the two outer ends stay exact so
    // that a butt cap adds no length.
    const from = along(line[at]!, direction, isFirst ? 0 : -OVERLAP_PX)
    const to = along(line[at + 1]!, direction, isLast ? 0 : OVERLAP_PX)
    return trapezium(from, to, direction, halfWidths[at]!, halfWidths[at + 1]!)
  })
  for (let at = 1; at < directions.length; at++) {
    const join = joinRing(line[at]!, directions[at - 1]!, directions[at]!, halfWidths[at]!, stroke)
    if (join) rings.push(join)
  }
  const first = directions[0]!
  const last = directions.at(-1)!
  // More than three points are needed, since the last repeats the first and a loop has at least
  // three places.
  const isLoop = line.length > 3 && isSamePlace(line[0]!, line.at(-1)!)
  if (isLoop) {
    // A taper can leave the seam with two different widths; the smaller one keeps the join from
    // sticking out.
    const join = joinRing(line[0]!, last, first, Math.min(halfWidths[0]!, halfWidths.at(-1)!), stroke)
    if (join) rings.push(join)
  } else {
    const cap = stroke.strokeLineCap ?? 'butt'
    rings.push(...capRing(line[0]!, { x: -first.x, y: -first.y }, halfWidths[0]!, cap))
    rings.push(...capRing(line.at(-1)!, last, halfWidths.at(-1)!, cap))
  }
  return rings
}

function trapezium(from: Point, to: Point, direction: Point, startHalf: number, endHalf: number): Ring {
  // Clockwise on screen: from (0, 0) to (10, 0) with halves of 5 the corners are (0, 5), (0, -5),
  // (10, -5), (10, 5). Joins and caps must keep to this direction.
  return [
    beside(from, direction, startHalf),
    beside(from, direction, -startHalf),
    beside(to, direction, -endHalf),
    beside(to, direction, endHalf),
  ]
}

/** The wedge on the outer side of a corner. */
function joinRing(
  corner: Point,
  arriving: Point,
  leaving: Point,
  half: number,
  { strokeLineJoin = 'miter', strokeMiterLimit = 4 }: StrokeFields,
): Ring | null {
  // The signed angle between both directions, positive for a right turn as y runs down. From (1,
  // 0) to (0, 1) it is π / 2, and the open wedge lies on the left, hence the negative side below.
  const turn = Math.atan2(
    arriving.x * leaving.y - arriving.y * leaving.x,
    arriving.x * leaving.x + arriving.y * leaving.y,
  )
  if (Math.abs(turn) < 1e-4 || half === 0) return null
  const side = turn > 0 ? -half : half
  const start = beside(corner, arriving, side)
  const end = beside(corner, leaving, side)
  const between: Point[] = []
  if (strokeLineJoin === 'round') between.push(...arcPoints(corner, start, turn, half))
  else if (strokeLineJoin === 'miter') {
    // How far the miter tip lies from the corner, in half widths: 1.41 at a right angle. It grows
    // without bound towards a full reversal, and past the limit the wedge stays flat like a bevel.
    const stretch = 1 / Math.cos(turn / 2)
    if (stretch <= strokeMiterLimit) {
      const middle = directionTo({ x: 0, y: 0 }, { x: arriving.x + leaving.x, y: arriving.y + leaving.y })
      between.push(beside(corner, middle, side * stretch))
    }
  }
  const wedge = [corner, start, ...between, end]
  return turn > 0 ? wedge : wedge.reverse()
}

function capRing(end: Point, outward: Point, half: number, cap: 'butt' | 'round' | 'square'): Ring[] {
  if (cap === 'butt' || half === 0) return []
  if (cap === 'square') {
    return [trapezium(along(end, outward, -OVERLAP_PX), along(end, outward, half), outward, half, half)]
  }
  const inside = along(end, outward, -OVERLAP_PX)
  const start = beside(end, outward, -half)
  // Runs from the left side through the outermost point to the right side; the positive half turn
  // makes it clockwise like the other rings.
  const arc = [start, ...arcPoints(end, start, Math.PI, half), beside(end, outward, half)]
  return [[beside(inside, outward, -half), ...arc, beside(inside, outward, half)]]
}

/** What lies between the ends of an arc. */
function arcPoints(center: Point, start: Point, turn: number, radius: number): Point[] {
  // A half turn at a radius of 10 is 31.4 px long, so it takes 32 steps and 31 points between its
  // ends. From a radius of about 20.4 on, such a turn stays at 64 steps.
  const steps = Math.min(MAX_ARC_STEPS, Math.ceil((Math.abs(turn) * radius) / ARC_STEP_PX))
  const from = Math.atan2(start.y - center.y, start.x - center.x)
  return Array.from({ length: Math.max(0, steps - 1) }, (_, at) => {
    const angle = from + (turn * (at + 1)) / steps
    return { x: center.x + Math.cos(angle) * radius, y: center.y + Math.sin(angle) * radius }
  })
}

/** Positive to the right of the direction, as y runs down. */
function beside({ x, y }: Point, direction: Point, distance: number): Point {
  return { x: x - direction.y * distance, y: y + direction.x * distance }
}

function along({ x, y }: Point, direction: Point, distance: number): Point {
  return { x: x + direction.x * distance, y: y + direction.y * distance }
}

function directionTo(from: Point, to: Point): Point {
  // Two equal points give a zero vector here instead of NaN.
  const length = Math.hypot(to.x - from.x, to.y - from.y) || 1
  return { x: (to.x - from.x) / length, y: (to.y - from.y) / length }
}

function withoutRepeats(points: readonly PathPoint[]): PathPoint[] {
  return points.filter((point, at) => at === 0 || !isSamePlace(point, points[at - 1]!))
}

function isSamePlace(a: Point, b: Point): boolean {
  return Math.abs(a.x - b.x) < 1e-6 && Math.abs(a.y - b.y) < 1e-6
}
