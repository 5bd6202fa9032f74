import type { Size } from '@/base/geometry'

export interface GreyPicture extends Size {
  /** From 0, black, to 255, row by row. */
  values: Float32Array
}

/** Each level has half the size of the one before: its places are those of the first, halved as often. */
export type Pyramid = readonly [GreyPicture, ...GreyPicture[]]

const LEVELS = 4
/** Smaller than a tracked window, a picture says nothing. */
const SMALLEST_SIDE = 16

export function greyPictureOf(rgba: Uint8ClampedArray, width: number, height: number): GreyPicture {
  const values = new Float32Array(width * height)
  for (let pixel = 0, at = 0; pixel < values.length; pixel++, at += 4) {
    values[pixel] = 0.299 * rgba[at]! + 0.587 * rgba[at + 1]! + 0.114 * rgba[at + 2]!
  }
  return { width, height, values }
}

export function buildPyramid(picture: GreyPicture): Pyramid {
  const levels: [GreyPicture, ...GreyPicture[]] = [picture]
  let last = picture
  while (levels.length < LEVELS && Math.min(last.width, last.height) >= 2 * SMALLEST_SIDE) {
    last = halve(last)
    levels.push(last)
  }
  return levels
}

/** The square of pixels around a place, read between the pixels; past its edge the picture repeats it. */
export function readPatch(
  { width, height, values }: GreyPicture,
  x: number,
  y: number,
  reach: number,
  patch: Float32Array,
): void {
  const left = Math.floor(x)
  const top = Math.floor(y)
  const [shareX, shareY] = [x - left, y - top]
  const side = 2 * reach + 1
  const isInside = left >= reach && top >= reach && left + reach + 1 < width && top + reach + 1 < height
  for (let row = 0; row < side; row++) {
    const upper = clampIndex(top - reach + row, height) * width
    const lower = clampIndex(top - reach + row + 1, height) * width
    for (let column = 0; column < side; column++) {
      const place = left - reach + column
      const near = isInside ? place : clampIndex(place, width)
      const far = isInside ? place + 1 : clampIndex(place + 1, width)
      const above = values[upper + near]! * (1 - shareX) + values[upper + far]! * shareX
      const below = values[lower + near]! * (1 - shareX) + values[lower + far]! * shareX
      patch[row * side + column] = above * (1 - shareY) + below * shareY
    }
  }
}

/** Each pixel is the middle of three by three, so that it lies where twice its place did. */
function halve({ width, height, values }: GreyPicture): GreyPicture {
  const half = { width: Math.ceil(width / 2), height: Math.ceil(height / 2) }
  const rows = new Float32Array(half.width * height)
  for (let y = 0, to = 0; y < height; y++) {
    const start = y * width
    for (let x = 0; x < width; x += 2, to++) {
      const left = values[start + (x > 0 ? x - 1 : 0)]!
      const right = values[start + (x + 1 < width ? x + 1 : x)]!
      rows[to] = (left + 2 * values[start + x]! + right) / 4
    }
  }
  const halved = new Float32Array(half.width * half.height)
  for (let y = 0, to = 0; y < height; y += 2) {
    const middle = y * half.width
    const above = y > 0 ? middle - half.width : middle
    const below = y + 1 < height ? middle + half.width : middle
    for (let x = 0; x < half.width; x++, to++) {
      halved[to] = (rows[above + x]! + 2 * rows[middle + x]! + rows[below + x]!) / 4
    }
  }
  return { ...half, values: halved }
}

function clampIndex(index: number, length: number): number {
  return index < 0 ? 0 : index >= length ? length - 1 : index
}
