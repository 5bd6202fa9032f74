/*
 * Does plain arithmetic on three-number vectors and places the corners of boxes. The functions
 * return new tuples and leave their arguments alone, so calls can be nested freely.
 */
import { type Matrix4, placePoint4, type Vector3 } from '@/base/matrix4'

export function add3([ax, ay, az]: Vector3, [bx, by, bz]: Vector3): Vector3 {
  return [ax + bx, ay + by, az + bz]
}

export function subtract3([ax, ay, az]: Vector3, [bx, by, bz]: Vector3): Vector3 {
  return [ax - bx, ay - by, az - bz]
}

export function scale3([x, y, z]: Vector3, factor: number): Vector3 {
  return [x * factor, y * factor, z * factor]
}

export function dot3([ax, ay, az]: Vector3, [bx, by, bz]: Vector3): number {
  return ax * bx + ay * by + az * bz
}

/**
 * The order of the arguments sets the sign: x [1, 0, 0] with y [0, 1, 0] gives z [0, 0, 1], and
 * swapped it gives [0, 0, -1].
 */
export function cross3([ax, ay, az]: Vector3, [bx, by, bz]: Vector3): Vector3 {
  return [ay * bz - az * by, az * bx - ax * bz, ax * by - ay * bx]
}

export function length3(vector: Vector3): number {
  return Math.hypot(...vector)
}

/** Null for a vector without a direction. */
export function normalize3(vector: Vector3): Vector3 | null {
  const length = length3(vector)
  return length > 1e-9 ? scale3(vector, 1 / length) : null
}

/** Of a placed rectangle at each of these depths, clockwise from the top left. */
export function placedCorners(
  placement: Matrix4,
  [left, top, right, bottom]: readonly [left: number, top: number, right: number, bottom: number],
  depths: readonly number[],
): Vector3[] {
  // The four corners of one depth stay together, so two depths give eight corners with the first
  // depth at 0 to 3.
  const corners = depths.flatMap((z): Vector3[] => [
    [left, top, z],
    [right, top, z],
    [right, bottom, z],
    [left, bottom, z],
  ])
  return corners.map((corner) => placePoint4(placement, corner))
}
