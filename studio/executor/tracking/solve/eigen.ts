/*
 * Turns symmetric matrices until they are diagonal, and builds a singular value decomposition on
 * that. svd3 hands AᵀA to symmetricEigen, takes the roots of its eigenvalues as the values and its
 * vectors as the columns of v, then sends the first two through the matrix to get u. Work happens
 * in place on copies, so callers keep their input.
 */
import type { Vector3 } from '@/base/matrix4'
import { cross3, dot3, normalize3, scale3, subtract3 } from '@/scene3d/math/vectors'

/** Nine numbers row by row. */
export type Matrix3 = readonly number[]

const MAX_SWEEPS = 60
/** Squares off the diagonal, summed, that count as none. */
const SETTLED = 1e-30
const TINY = 1e-12

/** Of a symmetric matrix, in rows: eigenvalues from the least up, each with its vector. */
export function symmetricEigen(
  matrix: readonly (readonly number[])[],
): { value: number; vector: number[] }[] {
  const size = matrix.length
  const rest = matrix.map((row) => [...row])
  const vectors = matrix.map((_, at) => Array.from({ length: size }, (_, other) => (other === at ? 1 : 0)))
  // Turning one pair can refill an entry that an earlier turn cleared, so whole sweeps repeat
  // until the rest is negligible.
  for (let sweep = 0; sweep < MAX_SWEEPS && offDiagonal(rest) >= SETTLED; sweep++) {
    for (let i = 0; i < size; i++) for (let j = i + 1; j < size; j++) rotateAway(rest, vectors, i, j)
  }
  return vectors
    .map((vector, at) => ({ value: rest[at]![at]!, vector }))
    .sort((one, other) => one.value - other.value)
}

/** U · diag(values) · Vᵀ, both sides rotations; the values from the largest down. */
export function svd3(a: Matrix3): { u: Matrix3; values: number[]; v: Matrix3 } {
  const product = [0, 1, 2].map((i) =>
    [0, 1, 2].map((j) => a[i]! * a[j]! + a[3 + i]! * a[3 + j]! + a[6 + i]! * a[6 + j]!),
  )
  const found = symmetricEigen(product).reverse()
  // Rounding can push an eigenvalue near zero below it, and its root would be NaN.
  const values = found.map(({ value }) => Math.sqrt(Math.max(0, value)))
  const [first, second] = found.map(({ vector }) => vector) as unknown as [Vector3, Vector3]
  const imageOf = (vector: Vector3, size: number): Vector3 => {
    const row = (at: number) => dot3([a[at]!, a[at + 1]!, a[at + 2]!], vector) / (size > TINY ? size : 1)
    return [row(0), row(3), row(6)]
  }
  const main = normalize3(imageOf(first, values[0]!)) ?? [1, 0, 0]
  const image = imageOf(second, values[1]!)
  // What still leans along main is taken off first, so that the cross product below completes a
  // rotation. A matrix of rank one leaves nothing here, hence the fallback.
  const side = normalize3(subtract3(image, scale3(main, dot3(main, image)))) ?? acrossFrom(main)
  return {
    u: fromColumns([main, side, cross3(main, side)]),
    values,
    v: fromColumns([first, second, cross3(first, second)]),
  }
}

export function multiply3(a: Matrix3, b: Matrix3): number[] {
  return Array.from({ length: 9 }, (_, at) => {
    const row = at - (at % 3)
    const column = at % 3
    return a[row]! * b[column]! + a[row + 1]! * b[column + 3]! + a[row + 2]! * b[column + 6]!
  })
}

export function transpose3(a: Matrix3): number[] {
  return [a[0]!, a[3]!, a[6]!, a[1]!, a[4]!, a[7]!, a[2]!, a[5]!, a[8]!]
}

/** After Jacobi: turns the axes i and j until nothing links them; the vectors stand in rows. */
function rotateAway(rest: number[][], vectors: number[][], i: number, j: number): void {
  const link = rest[i]![j]!
  if (link === 0) return
  const slope = (rest[j]![j]! - rest[i]![i]!) / (2 * link)
  // The smaller root keeps the turn within 45 degrees. For rows 2 1 and 1 2 the slope is 0, which
  // must count as positive: tangent 1, and the diagonal becomes 1 and 3.
  const tangent = (slope < 0 ? -1 : 1) / (Math.abs(slope) + Math.hypot(slope, 1))
  const cosine = 1 / Math.hypot(tangent, 1)
  const sine = tangent * cosine
  // Columns and then rows, by the same angle, keep the matrix symmetric; the vectors need only the
  // row turn.
  for (const row of rest) turn(row, i, j, cosine, sine)
  turnRows(rest, i, j, cosine, sine)
  turnRows(vectors, i, j, cosine, sine)
}

function turn(row: number[], i: number, j: number, cosine: number, sine: number): void {
  const [one, other] = [row[i]!, row[j]!]
  row[i] = cosine * one - sine * other
  row[j] = sine * one + cosine * other
}

function turnRows(rows: number[][], i: number, j: number, cosine: number, sine: number): void {
  const [one, other] = [rows[i]!, rows[j]!]
  for (let at = 0; at < one.length; at++) {
    const [first, second] = [one[at]!, other[at]!]
    one[at] = cosine * first - sine * second
    other[at] = sine * first + cosine * second
  }
}

/**
 * Reads the upper half alone, which suffices while the matrix is symmetric.
 */
function offDiagonal(matrix: readonly (readonly number[])[]): number {
  let sum = 0
  for (const [i, row] of matrix.entries()) for (let j = i + 1; j < row.length; j++) sum += row[j]! ** 2
  return sum
}

/** At a right angle to a unit vector. */
export function acrossFrom(vector: Vector3): Vector3 {
  // The axis chosen is never near parallel to the vector: the cross product of a unit vector is at
  // least 0.6 long.
  return normalize3(cross3(vector, Math.abs(vector[0]) < 0.6 ? [1, 0, 0] : [0, 1, 0]))!
}

function fromColumns(columns: readonly (readonly number[])[]): number[] {
  return [0, 1, 2].flatMap((row) => columns.map((column) => column[row]!))
}
