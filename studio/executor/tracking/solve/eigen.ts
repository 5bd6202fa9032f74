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
  const values = found.map(({ value }) => Math.sqrt(Math.max(0, value)))
  const [first, second] = found.map(({ vector }) => vector) as [number[], number[]]
  const right = [first, second, cross(first, second)]
  const left = right.slice(0, 2).map((vector, at) => {
    const size = values[at]! > TINY ? values[at]! : 1
    return [0, 3, 6].map(
      (row) => (a[row]! * vector[0]! + a[row + 1]! * vector[1]! + a[row + 2]! * vector[2]!) / size,
    )
  }) as [number[], number[]]
  const main = unit(left[0])
  const along = main[0]! * left[1][0]! + main[1]! * left[1][1]! + main[2]! * left[1][2]!
  const side = unit(left[1].map((value, at) => value - along * main[at]!))
  return { u: fromColumns([main, side, cross(main, side)]), values, v: fromColumns(right) }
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
  const tangent = (slope < 0 ? -1 : 1) / (Math.abs(slope) + Math.hypot(slope, 1))
  const cosine = 1 / Math.hypot(tangent, 1)
  const sine = tangent * cosine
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

function offDiagonal(matrix: readonly (readonly number[])[]): number {
  let sum = 0
  for (const [i, row] of matrix.entries()) for (let j = i + 1; j < row.length; j++) sum += row[j]! ** 2
  return sum
}

function cross(a: readonly number[], b: readonly number[]): number[] {
  return [a[1]! * b[2]! - a[2]! * b[1]!, a[2]! * b[0]! - a[0]! * b[2]!, a[0]! * b[1]! - a[1]! * b[0]!]
}

function unit(vector: readonly number[]): number[] {
  const length = Math.hypot(...vector) || 1
  return vector.map((value) => value / length)
}

function fromColumns(columns: readonly (readonly number[])[]): number[] {
  return [0, 1, 2].flatMap((row) => columns.map((column) => column[row]!))
}
