/*
 * Computes satin coverage: it blurs the layer's alpha once, then reads that one blurred field at
 * two shifted places for each pixel and keeps how far they differ.
 */
import type { Point } from '@/base/geometry'
import type { SatinStyle } from '@/document/records'
import { blurField, type PixelField } from './alpha-field'

/** The difference of two soft copies of the layer that lie apart by `offset`, px of the field. */
export function satinMask(
  alpha: PixelField,
  { invert }: Pick<SatinStyle, 'invert'>,
  { offset, size }: { offset: Point; size: number },
): Float32Array {
  const { width, height } = alpha
  const soft = blurField(alpha.values, alpha, size / 2)
  const read = sampler(soft, width, height)
  const values = new Float32Array(soft.length)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // Each copy moves by half the offset, which keeps the pattern centred: with an offset of (4,
      // 0), the pixel at x = 10 compares x = 8 with x = 12.
      const apart = Math.abs(
        read(x - offset.x / 2, y - offset.y / 2) - read(x + offset.x / 2, y + offset.y / 2),
      )
      // Far from the layer both readings are 0, so an inverted mask is 1 there and has to be
      // clipped to the layer.
      values[y * width + x] = invert ? 1 - apart : apart
    }
  }
  return values
}

/** Between pixels; 0 outside. */
function sampler(values: Float32Array, width: number, height: number): (x: number, y: number) => number {
  const at = (x: number, y: number) =>
    x < 0 || y < 0 || x >= width || y >= height ? 0 : values[y * width + x]!
  return (x, y) => {
    const left = Math.floor(x)
    const top = Math.floor(y)
    // At x = 2.25 the share is 0.25, so column 2 counts for 0.75 and column 3 for 0.25.
    const across = x - left
    const upper = at(left, top) + (at(left + 1, top) - at(left, top)) * across
    const lower = at(left, top + 1) + (at(left + 1, top + 1) - at(left, top + 1)) * across
    return upper + (lower - upper) * (y - top)
  }
}
