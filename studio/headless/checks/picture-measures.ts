/*
 * Measures and copies pictures for the checks. The measures work on RGBA bytes as `pixelsOf`
 * returns them, and those that compare two pictures need both in the same size.
 */
import { encodeBase64 } from '@/base/base64'
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'

/** Of a distribution over the places of the list. */
export function deviationOf(weights: readonly number[]): number {
  // Weights 1, 2, 1 have their mean at place 1 and a deviation of about 0.71. Weights that sum to
  // 0 give NaN.
  const total = weights.reduce((sum, weight) => sum + weight, 0)
  const mean = weights.reduce((sum, weight, at) => sum + weight * at, 0) / total
  return Math.sqrt(weights.reduce((sum, weight, at) => sum + weight * (at - mean) ** 2, 0) / total)
}

/** The pipelines draw into the same canvas again. */
export function copyOf(picture: OffscreenCanvas): OffscreenCanvas {
  return resized(picture, picture)
}

/**
 * Stretches the picture to the new size without keeping its proportions.
 */
export function resized(picture: CanvasImageSource, { width, height }: Size): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height)
  context2D(canvas, { willReadFrequently: true }).drawImage(picture, 0, 0, width, height)
  return canvas
}

export function pixelsOf(canvas: OffscreenCanvas): Uint8ClampedArray {
  return context2D(canvas).getImageData(0, 0, canvas.width, canvas.height).data
}

export function lightOf(pixels: Uint8ClampedArray): { mean: number; deviation: number } {
  const count = pixels.length / 4
  let sum = 0
  let squares = 0
  for (let at = 0; at < pixels.length; at += 4) {
    const light = (0.2126 * pixels[at]! + 0.7152 * pixels[at + 1]! + 0.0722 * pixels[at + 2]!) / 255
    sum += light
    squares += light * light
  }
  const mean = sum / count
  // Rounding can take the variance of a flat picture just below 0, where the root would be NaN.
  return { mean, deviation: Math.sqrt(Math.max(0, squares / count - mean * mean)) }
}

/**
 * From 0 to 1, with alpha counted as a fourth channel.
 */
export function differenceOf(first: Uint8ClampedArray, second: Uint8ClampedArray): number {
  return first.reduce((sum, value, at) => sum + Math.abs(value - second[at]!), 0) / first.length / 255
}

export function psnrOf(first: Uint8ClampedArray, second: Uint8ClampedArray): number {
  const squares = first.reduce((sum, value, at) => sum + (value - second[at]!) ** 2, 0) / first.length
  // Equal pictures give infinity, bytes that are each off by 1 about 48 dB.
  return 10 * Math.log10(255 ** 2 / squares)
}

export async function encodePicture(picture: OffscreenCanvas, type: string): Promise<string> {
  // The quality matters for lossy types such as JPEG; PNG ignores it.
  const blob = await picture.convertToBlob({ type, quality: 0.78 })
  return encodeBase64(new Uint8Array(await blob.arrayBuffer()))
}
