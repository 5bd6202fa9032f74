import type { Vector3 } from '@/base/matrix4'

/** More polygons than this aren't cut, in or out. */
const PLANE_SPLIT_CAP = 4096

/** In camera space: the viewer at the origin, z away from it. `source` tells the layer. */
export interface PlanePolygon {
  points: readonly Vector3[]
  source: number
}

export interface PlaneFragment extends PlanePolygon {
  /** False for a piece of the polygon. */
  whole: boolean
}

interface Plane {
  normal: Vector3
  offset: number
}

interface PlaneNode {
  plane: Plane
  coplanar: PlaneFragment[]
  front: PlaneNode | null
  back: PlaneNode | null
}

/**
 * Cuts polygons where they cross and lists the pieces back to front. Beyond the cap they come whole, the
 * farthest first by their mean depth.
 */
export function splitPlanes(
  polygons: readonly PlanePolygon[],
  epsilon: number,
  cap = PLANE_SPLIT_CAP,
): { fragments: PlaneFragment[]; capped: boolean } {
  const whole = polygons
    .filter(({ points }) => planeOf(points) !== null)
    .map(({ points, source }) => ({ points: [...points], source, whole: true }))
  const budget = { splits: cap - whole.length }
  const tree = budget.splits < 0 ? null : buildPlaneTree(whole, epsilon, budget)
  if (budget.splits < 0) return { fragments: byMeanDepth(whole), capped: true }
  const fragments: PlaneFragment[] = []
  collectBackToFront(tree, fragments)
  return { fragments, capped: false }
}

/** Gives up, with the budget below zero, when there are more cuts than it allows. */
function buildPlaneTree(
  polygons: readonly PlaneFragment[],
  epsilon: number,
  budget: { splits: number },
): PlaneNode | null {
  const [first, ...rest] = polygons
  if (!first) return null
  const plane = planeOf(first.points)
  if (!plane) return buildPlaneTree(rest, epsilon, budget)
  const coplanar = [first]
  const front: PlaneFragment[] = []
  const back: PlaneFragment[] = []
  for (const polygon of rest) {
    const distances = polygon.points.map((point) => distanceTo(plane, point))
    const reachesFront = distances.some((distance) => distance > epsilon)
    const reachesBack = distances.some((distance) => distance < -epsilon)
    if (reachesFront && reachesBack) {
      if (--budget.splits < 0) return null
      const pieces = splitPolygon(polygon, distances, epsilon)
      front.push(pieces.front)
      back.push(pieces.back)
    } else if (reachesFront) front.push(polygon)
    else if (reachesBack) back.push(polygon)
    else coplanar.push(polygon)
  }
  return {
    plane,
    coplanar,
    front: buildPlaneTree(front, epsilon, budget),
    back: budget.splits < 0 ? null : buildPlaneTree(back, epsilon, budget),
  }
}

function splitPolygon(
  { points, source }: PlaneFragment,
  distances: readonly number[],
  epsilon: number,
): { front: PlaneFragment; back: PlaneFragment } {
  const front: Vector3[] = []
  const back: Vector3[] = []
  for (const [index, point] of points.entries()) {
    const next = (index + 1) % points.length
    const own = distances[index]!
    const following = distances[next]!
    if (own >= -epsilon) front.push(point)
    if (own <= epsilon) back.push(point)
    if (Math.abs(own) > epsilon && Math.abs(following) > epsilon && own > 0 !== following > 0) {
      const share = own / (own - following)
      const crossing = between(point, points[next]!, share)
      front.push(crossing)
      back.push(crossing)
    }
  }
  return { front: { points: front, source, whole: false }, back: { points: back, source, whole: false } }
}

/** What lies on the viewer's side of a plane covers the plane, and that covers the far side. */
function collectBackToFront(node: PlaneNode | null, fragments: PlaneFragment[]): void {
  if (!node) return
  const viewerInFront = node.plane.offset < 0
  collectBackToFront(viewerInFront ? node.back : node.front, fragments)
  fragments.push(...node.coplanar)
  collectBackToFront(viewerInFront ? node.front : node.back, fragments)
}

function byMeanDepth(polygons: readonly PlaneFragment[]): PlaneFragment[] {
  const depthOf = ({ points }: PlaneFragment) =>
    points.reduce((sum, point) => sum + point[2], 0) / points.length
  return polygons
    .map((polygon) => ({ polygon, depth: depthOf(polygon) }))
    .sort((a, b) => b.depth - a.depth)
    .map(({ polygon }) => polygon)
}

/** By Newell's method; null when the points lie on a line. */
function planeOf(points: readonly Vector3[]): Plane | null {
  let [a, b, c, reach] = [0, 0, 0, 0]
  for (const [index, [x, y, z]] of points.entries()) {
    const [nextX, nextY, nextZ] = points[(index + 1) % points.length]!
    a += (y - nextY) * (z + nextZ)
    b += (z - nextZ) * (x + nextX)
    c += (x - nextX) * (y + nextY)
    reach = Math.max(reach, Math.hypot(nextX - x, nextY - y, nextZ - z))
  }
  const length = Math.hypot(a, b, c)
  if (length <= reach * reach * 1e-9) return null
  const normal: Vector3 = [a / length, b / length, c / length]
  return { normal, offset: dot(normal, points[0]!) }
}

function between(a: Vector3, b: Vector3, share: number): Vector3 {
  return [a[0] + (b[0] - a[0]) * share, a[1] + (b[1] - a[1]) * share, a[2] + (b[2] - a[2]) * share]
}

function distanceTo(plane: Plane, point: Vector3): number {
  return dot(plane.normal, point) - plane.offset
}

function dot(a: Vector3, b: Vector3): number {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
}
