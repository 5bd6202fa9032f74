/*
 * Reads single pixels off a canvas, and carries pictures over as plain data: a blob becomes a data
 * URL, and a list of bytes becomes a canvas.
 */
import { encodeBase64 } from '@/base/base64'
import { type Canvas2D, context2D } from '@/base/canvas-pool'
import type { PixelProbe, ProbedPixels } from '../records'

/** As it crosses into the page and back. */
export interface PixelPicture {
  width: number
  height: number
  /** Four bytes a pixel. */
  data: readonly number[]
}

export function readPixels(
  context: Canvas2D,
  probes: readonly PixelProbe[],
  colorSpace?: PredefinedColorSpace,
): ProbedPixels {
  return Object.fromEntries(
    probes.map(({ name, x, y }) => {
      // A point outside the canvas reads as four zeros, like a transparent one.
      const [r = 0, g = 0, b = 0, a = 0] = context.getImageData(x, y, 1, 1, { colorSpace }).data
      return [name, [r, g, b, a]]
    }),
  )
}

export async function dataAddressOf(picture: Blob): Promise<string> {
  return `data:${picture.type};base64,${encodeBase64(new Uint8Array(await picture.arrayBuffer()))}`
}

export function canvasOf({ width, height, data }: PixelPicture): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height)
  // `ImageData` throws unless the length fits the size: 2 × 2 pixels need 16 numbers.
  context2D(canvas).putImageData(new ImageData(new Uint8ClampedArray(data), width, height), 0, 0)
  return canvas
}
