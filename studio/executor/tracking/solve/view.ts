import type { Point } from '@/base/geometry'
import type { Vector3 } from '@/base/matrix4'
import { type Matrix3, multiply3 } from './eigen'

/** From world to camera: x is right, y down and z ahead. */
export interface View {
  rotation: Matrix3
  translation: Vector3
}

/** Nearer than that nothing shows. */
export const LEAST_DEPTH = 1e-9

/** px, for a point behind the camera. */
const MISS_BEHIND = 100

export const FIRST_VIEW: View = { rotation: [1, 0, 0, 0, 1, 0, 0, 0, 1], translation: [0, 0, 0] }

export function intoView({ rotation: r, translation: t }: View, [x, y, z]: Vector3): Vector3 {
  return [
    r[0]! * x + r[1]! * y + r[2]! * z + t[0],
    r[3]! * x + r[4]! * y + r[5]! * z + t[1],
    r[6]! * x + r[7]! * y + r[8]! * z + t[2],
  ]
}

/** How far a point shows from where it was seen, in px from the picture's centre. */
export function missOf(view: View, point: Vector3, seen: Point, focal: number): number {
  const [x, y, depth] = intoView(view, point)
  return depth > LEAST_DEPTH
    ? Math.hypot((focal * x) / depth - seen.x, (focal * y) / depth - seen.y)
    : MISS_BEHIND
}

export function centreOf({ rotation: r, translation: t }: View): Vector3 {
  const along = (column: 0 | 1 | 2) => -(r[column]! * t[0] + r[column + 3]! * t[1] + r[column + 6]! * t[2])
  return [along(0), along(1), along(2)]
}

/** Turned by a small rotation, as an axis as long as its angle, and moved. */
export function nudgeView(view: View, change: ArrayLike<number>, at = 0): View {
  const [x, y, z] = view.translation
  return {
    rotation: multiply3(rotationOf(change[at]!, change[at + 1]!, change[at + 2]!), view.rotation),
    translation: [x + change[at + 3]!, y + change[at + 4]!, z + change[at + 5]!],
  }
}

/** After Rodrigues. */
export function rotationOf(x: number, y: number, z: number): number[] {
  const angle = Math.hypot(x, y, z)
  const sine = angle < 1e-9 ? 1 : Math.sin(angle) / angle
  const rest = angle < 1e-9 ? 0.5 : (1 - Math.cos(angle)) / angle ** 2
  return [
    ...[1 - rest * (y * y + z * z), rest * x * y - sine * z, rest * x * z + sine * y],
    ...[rest * x * y + sine * z, 1 - rest * (x * x + z * z), rest * y * z - sine * x],
    ...[rest * x * z - sine * y, rest * y * z + sine * x, 1 - rest * (x * x + y * y)],
  ]
}
