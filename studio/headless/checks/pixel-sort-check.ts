/*
 * Makes a repeatable test picture and judges a pixel sort by its input and output. The judgement
 * goes stretch by stretch along each row and adds up three kinds of error, which the verdict then
 * weighs.
 */
import { context2D } from '@/base/canvas-pool'

/**
 * The longest stretch that is sorted by itself, in pixels.
 */
const SEGMENT = 256

/** Bands of noise, of one flat tone and of noise again, the same every time. */
export function noiseStripeCanvas(width: number, height: number, low = 0, high = 255): OffscreenCanvas {
  // A fixed start other than 0, as these shifts would turn 0 into 0 for ever.
  let state = 2_654_435_769 | 0
  const draw = () => {
    state ^= state << 13
    state ^= state >>> 17
    state ^= state << 5
    return (state >>> 0) / 2 ** 32
  }
  const picture = new ImageData(width, height)
  for (let at = 0; at < picture.data.length; at++) {
    // Bands are 8 rows high: rows 0 to 7 are noise, 8 to 15 flat, 16 to 23 noise.
    const band = Math.floor(at / 4 / width / 8) % 3
    const share = at % 4 === 3 ? 0 : band === 1 ? 0.2 : draw()
    picture.data[at] = at % 4 === 3 ? 255 : Math.round(low + (high - low) * share)
  }
  const canvas = new OffscreenCanvas(width, height)
  context2D(canvas, { willReadFrequently: true }).putImageData(picture, 0, 0)
  return canvas
}

/** Whether the mid-tones of each stretch of a row are in order, with nothing lost and all else in its place. */
export function pixelSortCheck(
  input: Uint8ClampedArray,
  output: Uint8ClampedArray,
  width: number,
  height: number,
  low: number,
  high: number,
): { ok: boolean; detail: string } {
  const colorAt = (pixels: Uint8ClampedArray, at: number) =>
    (pixels[at * 4]! << 16) | (pixels[at * 4 + 1]! << 8) | pixels[at * 4 + 2]!
  const lightAt = (pixels: Uint8ClampedArray, at: number) =>
    (0.2126 * pixels[at * 4]! + 0.7152 * pixels[at * 4 + 1]! + 0.0722 * pixels[at * 4 + 2]!) / 255
  // Tones within 0.02 of a limit are not judged, as rounding may put them on either side. For
  // limits 0.1 and 0.9, order counts between 0.12 and 0.88, and staying in place below 0.08 or
  // above 0.92.
  const isBetween = (light: number) => light > low + 0.02 && light < high - 0.02
  const descends = (pixels: Uint8ClampedArray, at: number) => {
    const [left, right] = [lightAt(pixels, at), lightAt(pixels, at + 1)]
    return isBetween(left) && isBetween(right) && left - right > 0.01
  }
  let [changed, moved, before, after] = [0, 0, 0, 0]
  for (let start = 0; start < width * height; ) {
    // Ends at the row's end at the latest: a width of 600 gives stretches of 256, 256 and 88.
    const end = start + Math.min(SEGMENT, width - (start % width))
    const colorsOf = (pixels: Uint8ClampedArray) =>
      Uint32Array.from({ length: end - start }, (_, at) => colorAt(pixels, start + at)).sort()
    const colors = colorsOf(output)
    // Both lists are sorted by number, so they differ just when a colour was lost, added or
    // altered.
    if (colorsOf(input).some((color, at) => color !== colors[at])) changed++
    for (let at = start; at < end; at++) {
      const light = lightAt(input, at)
      const isFixed = light < low - 0.02 || light > high + 0.02
      if (isFixed && colorAt(input, at) !== colorAt(output, at)) moved++
      // The right neighbour of the last pixel belongs to another stretch, where the order starts
      // anew.
      if (at + 1 === end) continue
      if (descends(input, at)) before++
      if (descends(output, at)) after++
    }
    start = end
  }
  // An input with 100 descents or fewer fails, as it would prove little. Of 200 descents at most 4
  // may remain.
  return {
    ok: changed === 0 && moved === 0 && before > 100 && after <= 0.02 * before,
    detail: `segments not permutations ${changed}; fixed pixels moved ${moved}; descents ${before} -> ${after}`,
  }
}
