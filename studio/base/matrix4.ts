/**
 * Multiplies and inverts 4 by 4 matrices and applies them to points. An entry stands at column * 4
 * + row, so a translation is at indexes 12 to 14 and the row that makes w at 3, 7, 11 and 15. The
 * functions answer new lists and leave their inputs as they are, so results can be chained and
 * constants shared.
 */
export type Vector3 = readonly [x: number, y: number, z: number]

/** 16 numbers, column by column. */
export type Matrix4 = readonly number[]

export const IDENTITY4: Matrix4 = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]

/** The matrix that applies `b` first, then `a`. */
export function multiply4(a: Matrix4, b: Matrix4): Matrix4 {
  const product: number[] = []
  for (let column = 0; column < 4; column++) {
    for (let row = 0; row < 4; row++) {
      let sum = 0
      // Row of `a` times column of `b`: k steps through `a` by 4 and through `b` by 1.
      for (let k = 0; k < 4; k++) sum += a[k * 4 + row]! * b[column * 4 + k]!
      product.push(sum)
    }
  }
  return product
}

/** Null when the matrix is singular. */
export function invert4(m: Matrix4): Matrix4 | null {
  const [m00, m01, m02, m03, m10, m11, m12, m13, m20, m21, m22, m23, m30, m31, m32, m33] = m as Sixteen
  // The 2 by 2 determinants of the first two columns (b00 to b05) and of the last two (b06 to
  // b11). The determinant and all cofactors below are built from them.
  const b00 = m00 * m11 - m01 * m10
  const b01 = m00 * m12 - m02 * m10
  const b02 = m00 * m13 - m03 * m10
  const b03 = m01 * m12 - m02 * m11
  const b04 = m01 * m13 - m03 * m11
  const b05 = m02 * m13 - m03 * m12
  const b06 = m20 * m31 - m21 * m30
  const b07 = m20 * m32 - m22 * m30
  const b08 = m20 * m33 - m23 * m30
  const b09 = m21 * m32 - m22 * m31
  const b10 = m21 * m33 - m23 * m31
  const b11 = m22 * m33 - m23 * m32
  const determinant = b00 * b11 - b01 * b10 + b02 * b09 + b03 * b08 - b04 * b07 + b05 * b06
  // Without a tolerance: only an exact 0 counts as singular. NaN or an overflow ends here too.
  if (determinant === 0 || !Number.isFinite(determinant)) return null
  return [
    m11 * b11 - m12 * b10 + m13 * b09,
    m02 * b10 - m01 * b11 - m03 * b09,
    m31 * b05 - m32 * b04 + m33 * b03,
    m22 * b04 - m21 * b05 - m23 * b03,
    m12 * b08 - m10 * b11 - m13 * b07,
    m00 * b11 - m02 * b08 + m03 * b07,
    m32 * b02 - m30 * b05 - m33 * b01,
    m20 * b05 - m22 * b02 + m23 * b01,
    m10 * b10 - m11 * b08 + m13 * b06,
    m01 * b08 - m00 * b10 - m03 * b06,
    m30 * b04 - m31 * b02 + m33 * b00,
    m21 * b02 - m20 * b04 - m23 * b00,
    m11 * b07 - m10 * b09 - m12 * b06,
    m00 * b09 - m01 * b07 + m02 * b06,
    m31 * b01 - m30 * b03 - m32 * b00,
    m20 * b03 - m21 * b01 + m22 * b00,
  ].map((value) => value / determinant)
}

/** Where the matrix puts a point, after the division by w. */
export function placePoint4(m: Matrix4, point: Vector3): Vector3 {
  const [x, y, z] = point
  // The point counts as (x, y, z, 1), so the entry of the last column is added whole.
  const row = (index: number) => m[index]! * x + m[index + 4]! * y + m[index + 8]! * z + m[index + 12]!
  const w = row(3)
  return w === 1 ? [row(0), row(1), row(2)] : [row(0) / w, row(1) / w, row(2) / w]
}

type N = number
type Sixteen = readonly [N, N, N, N, N, N, N, N, N, N, N, N, N, N, N, N]
