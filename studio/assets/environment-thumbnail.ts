/*
 * Draws a thumbnail of fixed size from a half-float picture by taking the nearest source pixel, so
 * another aspect ratio is stretched. Each half's 16 bits index a table of sRGB bytes.
 */
import { srgbByteTable } from './half-float'
import type { EnvironmentImage } from './records'

const WIDTH = 640
const HEIGHT = 320

/** 640 × 320 px of RGBA bytes; light above white is cut off. */
export function encodeThumbnail({ width, height, data }: EnvironmentImage): Uint8Array {
  const byteOf = srgbByteTable()
  // Filled with 255 for the alpha, which the loop leaves alone.
  const pixels = new Uint8Array(WIDTH * HEIGHT * 4).fill(255)
  for (let row = 0; row < HEIGHT; row++) {
    // Samples at pixel centres: with 512 source rows, row 1 reads 1.5 × 1.6 = 2.4, so row 2.
    const sourceRow = Math.min(height - 1, Math.floor(((row + 0.5) * height) / HEIGHT))
    for (let column = 0; column < WIDTH; column++) {
      const sourceColumn = Math.min(width - 1, Math.floor(((column + 0.5) * width) / WIDTH))
      const source = (sourceRow * width + sourceColumn) * 4
      const target = (row * WIDTH + column) * 4
      for (let channel = 0; channel < 3; channel++) {
        pixels[target + channel] = byteOf[data[source + channel]!]!
      }
    }
  }
  return pixels
}
