/** Below it a pivot is taken for 0. */
const SMALLEST_PIVOT = 1e-12

/** Symmetric, with entries only near its diagonal: the lower half is kept, row by row. */
export class BandedMatrix {
  private readonly entries: Float64Array

  constructor(
    readonly size: number,
    readonly band: number,
  ) {
    this.entries = new Float64Array(size * (band + 1))
  }

  /** Also to the entry mirrored at the diagonal. */
  add(i: number, j: number, value: number): void {
    if (Math.abs(i - j) > this.band) throw new Error(`Entry ${i}, ${j} lies outside the band`)
    const at = this.placeOf(Math.max(i, j), Math.min(i, j))
    this.entries[at] = this.entries[at]! + value
  }

  get(i: number, j: number): number {
    return Math.abs(i - j) > this.band ? 0 : this.entries[this.placeOf(Math.max(i, j), Math.min(i, j))]!
  }

  /** Cholesky in place, for `solve`; false when the matrix is not positive definite. */
  factor(): boolean {
    const { size, band, entries } = this
    for (let row = 0; row < size; row++) {
      for (let column = Math.max(0, row - band); column <= row; column++) {
        let rest = entries[this.placeOf(row, column)]!
        for (let k = Math.max(0, row - band, column - band); k < column; k++) {
          rest -= entries[this.placeOf(row, k)]! * entries[this.placeOf(column, k)]!
        }
        if (column === row) {
          if (!(rest > SMALLEST_PIVOT)) return false
          entries[this.placeOf(row, row)] = Math.sqrt(rest)
        } else {
          entries[this.placeOf(row, column)] = rest / entries[this.placeOf(column, column)]!
        }
      }
    }
    return true
  }

  /** Once factored. */
  solve(right: Float64Array): Float64Array {
    const { size, band, entries } = this
    const solution = Float64Array.from(right)
    for (let row = 0; row < size; row++) {
      let rest = solution[row]!
      for (let k = Math.max(0, row - band); k < row; k++)
        rest -= entries[this.placeOf(row, k)]! * solution[k]!
      solution[row] = rest / entries[this.placeOf(row, row)]!
    }
    for (let row = size - 1; row >= 0; row--) {
      let rest = solution[row]!
      const last = Math.min(size - 1, row + band)
      for (let k = row + 1; k <= last; k++) rest -= entries[this.placeOf(k, row)]! * solution[k]!
      solution[row] = rest / entries[this.placeOf(row, row)]!
    }
    return solution
  }

  private placeOf(row: number, column: number): number {
    return row * (this.band + 1) + (row - column)
  }
}
