import { edgesOf } from '@/base/geometry'
import type { Vector3 } from '@/base/matrix4'

/** More polygons than this aren't cut, in or out. */
const PLANE_SPLIT_CAP = 4096

/**
 * In camera space: the viewer at the origin, z away from it. `source` tells the layer. A single point finds
 * its place among the others and cuts none of them.
 */
export interface PlanePolygon {
  points: readonly Vector3[]
  source: number
}

export interface PlaneFragment extends PlanePolygon {
  /** False for a piece of the polygon. */
  whole: boolean
  /** How many pieces lie under it on the same plane. */
  level?: number
}

interface Plane {
  normal: Vector3
  offset: number
}

interface Division {
  front: PlaneFragment[]
  coplanar: PlaneFragment[]
  back: PlaneFragment[]
  cuts: number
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
  const whole: PlaneFragment[] = polygons
    .filter(({ points }) => points.length === 1 || planeOf(points) !== null)
    .map(({ points, source }) => ({ points: [...points], source, whole: true }))
  let cutsLeft = cap - whole.length
  const fragments: PlaneFragment[] = []
  const open = [{ polygons: whole, isSorted: false }]
  while (cutsLeft >= 0) {
    const next = open.pop()
    if (!next) return { fragments, capped: false }
    const { polygons, isSorted } = next
    if (isSorted) fragments.push(...polygons.map((polygon, level) => ({ ...polygon, level })))
    if (isSorted || polygons.length === 0) continue
    const flat = polygons.filter(({ points }) => points.length > 1)
    if (flat.length === 0) {
      fragments.push(...byMeanDepth(polygons))
      continue
    }
    // Layers often come in the order of their depth, which the middle one halves.
    const middle = flat[(flat.length - 1) >> 1]!
    const plane = planeOf(middle.points)
    if (!plane) {
      open.push({ polygons: polygons.filter((polygon) => polygon !== middle), isSorted: false })
      continue
    }
    const { front, coplanar, back, cuts } = divide(polygons, plane, epsilon)
    cutsLeft -= cuts
    // What lies on the viewer's side of a plane covers the plane, and that covers the far side.
    const [near, far] = plane.offset < 0 ? [front, back] : [back, front]
    open.push(
      { polygons: near, isSorted: false },
      { polygons: coplanar, isSorted: true },
      { polygons: far, isSorted: false },
    )
  }
  return { fragments: byMeanDepth(whole), capped: true }
}

function divide(polygons: readonly PlaneFragment[], plane: Plane, epsilon: number): Division {
  const division: Division = { front: [], coplanar: [], back: [], cuts: 0 }
  for (const polygon of polygons) {
    const distances = polygon.points.map((point) => distanceTo(plane, point))
    const reachesFront = distances.some((distance) => distance > epsilon)
    const reachesBack = distances.some((distance) => distance < -epsilon)
    if (reachesFront && reachesBack) {
      const pieces = splitPolygon(polygon, distances, epsilon)
      division.front.push(pieces.front)
      division.back.push(pieces.back)
      division.cuts++
    } else if (reachesFront) division.front.push(polygon)
    else if (reachesBack) division.back.push(polygon)
    else division.coplanar.push(polygon)
  }
  return division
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
  for (const [[x, y, z], [nextX, nextY, nextZ]] of edgesOf(points)) {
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
