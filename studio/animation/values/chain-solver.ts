import { distanceBetween, edgesOf, type Point } from '@/base/geometry'
import { endsOf, lastOf } from '@/base/known-entries'
import type { RigIk } from '@/document/records'

type Bend = RigIk['bend']

const REACHING_ROUNDS = 32
/** px from the target at which the chain has arrived. */
const ARRIVED = 1e-4
/** px by which points may leave a line and still count as on it. */
const ON_LINE = 1e-6
/** Radians by which a straight chain is bent at each joint to begin with. */
const FIRST_BEND = 0.05

/** The joints of a chain that reaches for the target: straight at it where it is too far. */
export function solveChainPositions(points: readonly Point[], target: Point, bend: Bend): Point[] {
  const root = points[0]
  if (!root) return []
  const lengths = edgesOf(points, false).map(([from, to]) => distanceBetween(from, to))
  const reach = lengths.reduce((sum, length) => sum + length, 0)
  const way = distanceBetween(root, target)
  if (way >= reach) {
    const direction =
      way > 0 ? { x: (target.x - root.x) / way, y: (target.y - root.y) / way } : { x: 0, y: 0 }
    let along = 0
    return points.map((_, at) => {
      if (at > 0) along += lengths[at - 1]!
      return { x: root.x + direction.x * along, y: root.y + direction.y * along }
    })
  }
  const joints = bendChainToward(points, target, bend)
  if (way <= ON_LINE) return joints
  const last = joints.length - 1
  for (let round = 0; round < REACHING_ROUNDS; round++) {
    joints[last] = target
    for (let at = last - 1; at >= 0; at--) joints[at] = towards(joints[at + 1]!, joints[at]!, lengths[at]!)
    joints[0] = root
    for (let at = 1; at <= last; at++) joints[at] = towards(joints[at - 1]!, joints[at]!, lengths[at - 1]!)
    if (distanceBetween(joints[last], target) <= ARRIVED) break
  }
  return joints
}

/** The chain turned at its root so that it points at the target, bulging to the side of the bend. */
function bendChainToward(points: readonly Point[], target: Point, bend: Bend): Point[] {
  const [root, tip] = endsOf(points)
  const span = distanceBetween(root, tip)
  const aims = span > ON_LINE && distanceBetween(root, target) > ON_LINE
  const turn = aims ? angleFrom(root, target) - angleFrom(root, tip) : 0
  const isStraight = points.every((point) => distanceFromLine(point, root, tip) <= ON_LINE)
  const side = bend === 'clockwise' ? 1 : -1
  const turnedPoints = points.map((point, at) =>
    turnAbout(root, point, turn + (isStraight ? side * FIRST_BEND * (points.length - at) : 0)),
  )
  if (isStraight) return turnedPoints
  const end = lastOf(turnedPoints)
  const bulge = turnedPoints.reduce((sum, point) => sum + cross(root, end, point), 0)
  if (bulge * side >= 0) return turnedPoints
  const axis = 2 * angleFrom(root, aims ? target : end)
  return turnedPoints.map((point) => turnAbout(root, { x: point.x, y: 2 * root.y - point.y }, axis))
}

function towards(from: Point, to: Point, length: number): Point {
  const way = distanceBetween(from, to)
  if (way === 0) return { x: from.x + length, y: from.y }
  return { x: from.x + ((to.x - from.x) * length) / way, y: from.y + ((to.y - from.y) * length) / way }
}

function turnAbout(centre: Point, point: Point, angle: number): Point {
  const x = point.x - centre.x
  const y = point.y - centre.y
  const cos = Math.cos(angle)
  const sin = Math.sin(angle)
  return { x: centre.x + x * cos - y * sin, y: centre.y + x * sin + y * cos }
}

function distanceFromLine(point: Point, from: Point, to: Point): number {
  const length = distanceBetween(from, to)
  return length > ON_LINE ? Math.abs(cross(from, to, point)) / length : distanceBetween(from, point)
}

/** Above 0 where the point lies clockwise of the line. */
function cross(from: Point, to: Point, point: Point): number {
  return (to.x - from.x) * (point.y - from.y) - (to.y - from.y) * (point.x - from.x)
}

function angleFrom(from: Point, to: Point): number {
  return Math.atan2(to.y - from.y, to.x - from.x)
}
