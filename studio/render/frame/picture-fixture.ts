import { FRAME } from './frame-fixture'

const BLOCK = 10

/** For tests alone, as all here. */
export async function pixelsOf(picture: ImageBitmapSource): Promise<Uint8ClampedArray> {
  const context = new OffscreenCanvas(FRAME.width, FRAME.height).getContext('2d', { alpha: false })!
  context.drawImage(await createImageBitmap(picture), 0, 0)
  return context.getImageData(0, 0, FRAME.width, FRAME.height).data
}

/** Means of squares, in which the edges and the grain that a film file loses hardly show. */
export function blocksOf(pixels: Uint8ClampedArray): Uint8ClampedArray {
  const columns = FRAME.width / BLOCK
  const sums = Array<number>(columns * Math.ceil(FRAME.height / BLOCK) * 4).fill(0)
  for (const [at, value] of pixels.entries()) {
    const [x, y] = [(at >> 2) % FRAME.width, Math.floor((at >> 2) / FRAME.width)]
    sums[(Math.floor(y / BLOCK) * columns + Math.floor(x / BLOCK)) * 4 + (at & 3)]! += value / BLOCK ** 2
  }
  return Uint8ClampedArray.from(sums)
}

export function largestDifference(one: Uint8ClampedArray, other: Uint8ClampedArray): number {
  return one.reduce((largest, value, at) => Math.max(largest, Math.abs(value - other[at]!)), 0)
}
