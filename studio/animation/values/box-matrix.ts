import type { Matrix2D, Point } from '@/base/geometry'
import type { ItemTransform } from '@/document/records'

export { invertMatrix2D as invert } from '@/base/geometry'

export const IDENTITY: Readonly<Matrix2D> = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 }

/** Far below a pixel; keeps divisions by a size sound. */
export const SMALLEST_SIZE = 1e-6

type Box = Pick<ItemTransform, 'x' | 'y' | 'width' | 'height' | 'rotation'> &
  Partial<Pick<ItemTransform, 'anchorX' | 'anchorY' | 'skew' | 'skewAxis'>>

/** The pivot in units of the box, from its centre. */
export function normalizedAnchor({ width, height, anchorX, anchorY }: Box): Point {
  return {
    x: anchorX === undefined ? 0 : anchorX / Math.max(SMALLEST_SIZE, width) - 0.5,
    y: anchorY === undefined ? 0 : anchorY / Math.max(SMALLEST_SIZE, height) - 0.5,
  }
}

/** Where the pivot lies, from the centre of the parent's space. */
export function pivotOf({ x, y, width, height, anchorX, anchorY }: Box): Point {
  return { x: x - width / 2 + (anchorX ?? width / 2), y: y - height / 2 + (anchorY ?? height / 2) }
}

/** From the unit box around 0 to the parent's px. */
export function boxMatrixOf(box: Box): Matrix2D {
  const width = Math.max(SMALLEST_SIZE, box.width)
  const height = Math.max(SMALLEST_SIZE, box.height)
  const { a, b, c, d } = linearPart(box)
  const anchor = normalizedAnchor(box)
  const pivot = pivotOf(box)
  const matrix = { a: a * width, b: b * width, c: c * height, d: d * height, e: 0, f: 0 }
  matrix.e = pivot.x - matrix.a * anchor.x - matrix.c * anchor.y
  matrix.f = pivot.y - matrix.b * anchor.x - matrix.d * anchor.y
  return matrix
}

/** Skew along its axis, then rotation. */
export function linearPart({
  rotation,
  skew = 0,
  skewAxis = 0,
}: Pick<Box, 'rotation' | 'skew' | 'skewAxis'>) {
  const turn = radians(rotation)
  const cos = Math.cos(turn)
  const sin = Math.sin(turn)
  if (skew === 0) return { a: cos, b: sin, c: -sin, d: cos }
  const axis = radians(skewAxis)
  const along = Math.cos(axis)
  const across = Math.sin(axis)
  const shear = Math.tan(radians(-skew))
  // The shear x += shear · y, seen from axes turned by the skew axis.
  const xx = 1 + shear * along * across
  const xy = shear * along * along
  const yx = -shear * across * across
  const yy = 1 - shear * along * across
  return {
    a: cos * xx - sin * yx,
    b: sin * xx + cos * yx,
    c: cos * xy - sin * yy,
    d: sin * xy + cos * yy,
  }
}

/** The matrix that applies `second` first. */
export function multiply(first: Readonly<Matrix2D>, second: Readonly<Matrix2D>): Matrix2D {
  return {
    a: first.a * second.a + first.c * second.b,
    b: first.b * second.a + first.d * second.b,
    c: first.a * second.c + first.c * second.d,
    d: first.b * second.c + first.d * second.d,
    e: first.a * second.e + first.c * second.f + first.e,
    f: first.b * second.e + first.d * second.f + first.f,
  }
}

export function placePoint({ a, b, c, d, e, f }: Readonly<Matrix2D>, { x, y }: Point): Point {
  return { x: a * x + c * y + e, y: b * x + d * y + f }
}

export function radians(degrees: number): number {
  return (degrees * Math.PI) / 180
}

export function degrees(angle: number): number {
  return (angle * 180) / Math.PI
}
