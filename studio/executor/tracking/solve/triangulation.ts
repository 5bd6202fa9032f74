/*
 * Finds the point nearest to several sight lines by a linear least-squares solve in homogeneous
 * coordinates.
 */
import type { Point } from '@/base/geometry'
import type { Vector3 } from '@/base/matrix4'
import { symmetricEigen } from './eigen'
import type { View } from './view'

const LEAST_SCALE = 1e-12

/** The point that several views show at these places, in px from the picture's centre. */
export function triangulatePoint(
  sightings: readonly { view: View; place: Point }[],
  focal: number,
): Vector3 | null {
  const sums = Array.from({ length: 4 }, () => [0, 0, 0, 0])
  for (const { view, place } of sightings) {
    const { rotation: r, translation: t } = view
    const rowOf = (axis: 0 | 1, value: number) =>
      [0, 1, 2, 3].map((column) => {
        const entry = (row: 0 | 1 | 2) => (column < 3 ? r[3 * row + column]! : t[row])
        // Where the view shows the point at `value`, across equals `value` times depth, so this
        // row times the point gives 0.
        return value * entry(2) - entry(axis)
      })
    for (const row of [rowOf(0, place.x / focal), rowOf(1, place.y / focal)]) {
      for (let i = 0; i < 4; i++) for (let j = 0; j < 4; j++) sums[i]![j]! += row[i]! * row[j]!
    }
  }
  // The unit vector that leaves the smallest sum of squares over the rows.
  const [x, y, z, scale] = symmetricEigen(sums)[0]!.vector as [number, number, number, number]
  // A scale near 0 means a point at infinity, as from parallel sight lines.
  return Math.abs(scale) < LEAST_SCALE ? null : [x / scale, y / scale, z / scale]
}
