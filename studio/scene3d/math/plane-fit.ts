/*
 * Finds a plane through scattered points in two stages: random triples propose planes and the one
 * with the most points near it wins, then a least-squares fit through those points alone gives the
 * result, so strays don't tilt it.
 */
import type { Vector3 } from '@/base/matrix4'
import { seededRandom } from '@/base/seeded-random'
import { add3, cross3, dot3, normalize3, scale3, subtract3 } from './vectors'

export interface Plane {
  /** On the plane, amid its points. */
  centre: Vector3
  normal: Vector3
}

const ATTEMPTS = 400
/**
 * A fixed seed makes the same points give the same plane each time.
 */
const SEED = 1

/** The plane that most of the points lie on, within the tolerance; null where they span none. */
export function fitPlane(points: readonly Vector3[], tolerance: number): Plane | null {
  const random = seededRandom(SEED)
  const pick = () => points[Math.floor(random() * points.length)]!
  let best: Vector3[] = []
  for (let attempt = 0; attempt < ATTEMPTS && points.length >= 3; attempt++) {
    // Picks may repeat or lie in line; they span no plane, and the attempt is skipped.
    const [a, b, c] = [pick(), pick(), pick()]
    const normal = normalize3(cross3(subtract3(b, a), subtract3(c, a)))
    if (!normal) continue
    const near = points.filter((point) => Math.abs(dot3(subtract3(point, a), normal)) <= tolerance)
    if (near.length > best.length) best = near
  }
  return best.length >= 3 ? leastSquaresPlane(best) : null
}

/** Solved along the axis on which the points spread least. */
function leastSquaresPlane(points: readonly Vector3[]): Plane | null {
  const centre = scale3(points.reduce(add3, [0, 0, 0]), 1 / points.length)
  const spread = (a: 0 | 1 | 2, b: 0 | 1 | 2) =>
    points.reduce((sum, point) => sum + (point[a] - centre[a]) * (point[b] - centre[b]), 0)
  const [xx, xy, xz] = [spread(0, 0), spread(0, 1), spread(0, 2)]
  const [yy, yz, zz] = [spread(1, 1), spread(1, 2), spread(2, 2)]
  // Each candidate solves for the normal along one axis; the largest determinant is the steadiest.
  const candidates: [number, Vector3][] = [
    [yy * zz - yz * yz, [yy * zz - yz * yz, xz * yz - xy * zz, xy * yz - xz * yy]],
    [xx * zz - xz * xz, [xz * yz - xy * zz, xx * zz - xz * xz, xy * xz - yz * xx]],
    [xx * yy - xy * xy, [xy * yz - xz * yy, xy * xz - yz * xx, xx * yy - xy * xy]],
  ]
  const [, steepest] = candidates.reduce((most, candidate) => (candidate[0] > most[0] ? candidate : most))
  const largest = Math.max(...steepest.map(Math.abs))
  // Scaling first keeps tiny or huge products within range; all zeros mean points in a line. The
  // normal may point to either side.
  const normal = largest > 0 ? normalize3(scale3(steepest, 1 / largest)) : null
  return normal && { centre, normal }
}
