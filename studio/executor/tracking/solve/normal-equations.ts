import { BandedMatrix } from '@/animation/puppet/banded-matrix'

/** A step of least squares: the diagonal grows by a share, so that it stays short; null where nothing is settled. */
export function solveDamped(
  matrix: readonly ArrayLike<number>[],
  right: ArrayLike<number>,
  damping: number,
): number[] | null {
  const size = matrix.length
  const damped = new BandedMatrix(size, size - 1)
  for (const [i, row] of matrix.entries()) {
    for (let j = 0; j <= i; j++) damped.add(i, j, i === j ? row[j]! * (1 + damping) : row[j]!)
  }
  return damped.factor() ? [...damped.solve(Float64Array.from(right))] : null
}
