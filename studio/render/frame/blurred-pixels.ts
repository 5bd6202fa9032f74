/*
 * Adds up the pictures of a moving layer at several moments of the shutter, as premultiplied light
 * in floats, and packs the sum into 16-bit light and 32-bit words. A single picture that only
 * slides is added as differences between neighbouring pixels, which a running sum then turns into
 * values; turned, scaled or changing pictures are sampled pixel by pixel. Only the part of the
 * frame that the layer touches is held in memory. The buffers are borrowed: the sum goes back at
 * once, those of the result when its release is called.
 */
import { IDENTITY, invert } from '@/animation/values/box-matrix'
import { context2D } from '@/base/canvas-pool'
import { boundsOfPoints, type Matrix2D, type Point, type Rect, type Size } from '@/base/geometry'
import { firstOf, lookUp } from '@/base/known-entries'
import { giveBackBytes, takeBytes } from '@/base/spare-bytes'
import { partAround } from '../layers/frame-part'
import { type BlurSamples, quadMatrix, withBlurSamples } from '../layers/motion-blur'
import type { LayerDrawRequest, LayerPixels } from '../records'
import { BRIGHTEST, LIGHT_OF_CODE, softLightWord } from './light-mixing'

/** Premultiplied light, with a clear pixel all around that keeps the edges smooth. */
interface LightPicture extends Size {
  /**
   * Four floats to a pixel, in rows of width + 2 pixels, with height + 2 rows.
   */
  light: Float32Array
}

/** The picture moved by whole pixels, and its part of the whole. */
interface Step extends Point {
  share: number
}

/** By which a matrix may miss one that only moves. */
const SAME = 1e-6

/**
 * Stays the result if the layer moves but no samples are handed over.
 */
const NOTHING = { part: { x: 0, y: 0, width: 0, height: 0 }, opacity: 1, words: new Uint32Array(0) }

/** A moving layer over the open shutter, as light adds up; null for one that stands still. */
export async function blurredPixels(request: LayerDrawRequest): Promise<Omit<LayerPixels, 'look'> | null> {
  const { uploadPool, canvasSettings: frame } = request.rctx
  // A copy of the request that has the upload pool as its canvas pool, since the pictures are read
  // back with getImageData.
  const inMemory = { ...request, rctx: { ...request.rctx, canvasPool: uploadPool } }
  let pixels: Omit<LayerPixels, 'look'> = NOTHING
  const moves = await withBlurSamples(inMemory, IDENTITY, (samples) => {
    const corners = samples.quads.flatMap(({ p0, p1, p2, p3 }) => [p0, p1, p2, p3])
    const { x, y, width, height } = boundsOfPoints(corners)
    // One pixel more on each side, because mixing neighbours lets an edge reach past the corners
    // of the layer.
    const part = partAround({ x: x - 1, y: y - 1, width: width + 2, height: height + 2 }, frame)
    // Four channels of four bytes each. Borrowed bytes may hold old values, and all that follows
    // adds to them, so they must be cleared.
    const sum = takeBytes(part.width * part.height * 16).fill(0)
    const light = new Float32Array(sum.buffer)
    addSamples(light, part, samples, frame.colorSpace)
    pixels = pixelsOf(light, part)
    // Only after pixelsOf has copied the sum into buffers of its own.
    giveBackBytes(sum)
  })
  return moves ? pixels : null
}

function pixelsOf(sum: Float32Array, part: Rect): Omit<LayerPixels, 'look'> {
  const area = part.width * part.height
  const wordBytes = takeBytes(area * 4).fill(0)
  const lightBytes = takeBytes(area * 8).fill(0)
  const words = new Uint32Array(wordBytes.buffer)
  const light = new Uint16Array(lightBytes.buffer)
  for (let y = 0, pixel = 0; y < part.height; y++) {
    for (let x = 0; x < part.width; x++, pixel++) {
      const at = pixel * 4
      // Alpha that would round to 0 leaves the pixel clear, as the buffers were zeroed.
      if (sum[at + 3]! < 0.5) continue
      // Storing in 16 bits cuts the fraction off, so adding a half rounds: 12.6 becomes 13. A sum
      // that drifted just below 0 ends at 0.
      for (let channel = at; channel < at + 4; channel++) light[channel] = sum[channel]! + 0.5
      // Reads the light just stored at this place, so it has to come after the loop.
      words[pixel] = softLightWord(light, at, x, y)
    }
  }
  // Words and light must not be read after this, and it should be called once, since each call
  // gives both buffers back.
  const release = () => {
    giveBackBytes(wordBytes)
    giveBackBytes(lightBytes)
  }
  return { part, opacity: 1, words, light, release }
}

function addSamples(
  sum: Float32Array,
  part: Rect,
  { rasters, quads }: BlurSamples,
  colorSpace: PredefinedColorSpace,
): void {
  const ways = quads.flatMap((quad, index) => {
    // If there are fewer pictures than moments, the last picture serves for the rest.
    const { canvas } = rasters[Math.min(index, rasters.length - 1)]!
    const toPicture = invert(quadMatrix(quad, canvas))
    // A quad squeezed flat has no inverse and adds nothing, yet it still counts in the divisor, so
    // the layer gets fainter by that moment's share. With 16 moments and an opacity of 0.8, each
    // has a share of 0.05.
    return toPicture ? [{ canvas, toPicture, share: quad.opacity / quads.length }] : []
  })
  if (rasters.length === 1 && ways.every(({ toPicture }) => isSlide(toPicture))) {
    addSlides(sum, part, firstOf(rasters).canvas, stepsOf(ways), colorSpace)
    return
  }
  // Each canvas is converted once, however many moments use it.
  const pictures = new Map(rasters.map(({ canvas }) => [canvas, lightPictureOf(canvas, colorSpace)]))
  for (const { canvas, toPicture, share } of ways) {
    addPicture(sum, part, lookUp(pictures, canvas), toPicture, share)
  }
}

function isSlide({ a, b, c, d }: Matrix2D): boolean {
  return Math.max(Math.abs(a - 1), Math.abs(b), Math.abs(c), Math.abs(d - 1)) < SAME
}

/** A layer that only slides meets the same pixels at many moments, and needs each but once. */
function stepsOf(ways: readonly { toPicture: Matrix2D; share: number }[]): Step[] {
  const steps = new Map<string, Step>()
  for (const { toPicture, share } of ways) {
    const [x, y] = [Math.floor(toPicture.e), Math.floor(toPicture.f)]
    // A place between pixels is split over the four around it. With e at -2.25 and f at 0, x is -3
    // and right is 0.75, so the step to -3 gets a quarter of the share and the one to -2 three
    // quarters. Steps that several moments have in common are added together.
    const [right, lower] = [toPicture.e - x, toPicture.f - y]
    for (const [across, down, rest] of [
      [0, 0, (1 - right) * (1 - lower)],
      [1, 0, right * (1 - lower)],
      [0, 1, (1 - right) * lower],
      [1, 1, right * lower],
    ] as const) {
      const step = { x: x + across, y: y + down }
      const key = `${step.x} ${step.y}`
      if (rest > 0) steps.set(key, { ...step, share: (steps.get(key)?.share ?? 0) + rest * share })
    }
  }
  return [...steps.values()]
}

/** Adds up by how much each pixel differs from the one to its left: inside of shapes and letters none does. */
function addSlides(
  sum: Float32Array,
  part: Rect,
  canvas: OffscreenCanvas,
  steps: readonly Step[],
  colorSpace: PredefinedColorSpace,
): void {
  const { width, height } = canvas
  const { data } = context2D(canvas).getImageData(0, 0, width, height, { colorSpace })
  const words = new Uint32Array(data.buffer)
  for (let line = 0; line < height; line++) {
    const hit = steps.flatMap(({ x, y, share }) => {
      const row = line - y - part.y
      return row >= 0 && row < part.height ? [{ start: row * part.width, left: x + part.x, share }] : []
    })
    if (hit.length === 0) continue
    // Each line starts from clear, so its first visible pixel enters as a full difference.
    let before = 0
    let [red, green, blue, alpha] = [0, 0, 0, 0]
    // Goes one column past the picture, where a clear pixel takes the light back to 0. Without it
    // the last colour would smear on to the end of the row.
    for (let column = 0; column <= width; column++) {
      const word = column < width ? words[line * width + column]! : 0
      if (word === before) continue
      before = word
      // Canvas pixels come with colour not yet multiplied by alpha, so it is done here, after the
      // code is turned into light.
      const cover = (word >>> 24) / 255
      const redStep = LIGHT_OF_CODE[word & 255]! * cover - red
      const greenStep = LIGHT_OF_CODE[(word >> 8) & 255]! * cover - green
      const blueStep = LIGHT_OF_CODE[(word >> 16) & 255]! * cover - blue
      const alphaStep = BRIGHTEST * cover - alpha
      red += redStep
      green += greenStep
      blue += blueStep
      alpha += alphaStep
      for (const { start, left, share } of hit) {
        if (column - left >= part.width) continue
        // Changes to the left of the part all land in its first column, where they add up to the
        // colour that the row begins with.
        const at = (start + Math.max(0, column - left)) * 4
        sum[at]! += redStep * share
        sum[at + 1]! += greenStep * share
        sum[at + 2]! += blueStep * share
        sum[at + 3]! += alphaStep * share
      }
    }
  }
  // Turns differences into values: 5, 0, -5 becomes 5, 5, 0. It starts at the second pixel of each
  // row, so nothing carries over from the row above. It runs over the whole buffer, which
  // therefore may hold nothing but differences.
  for (let row = 0, at = 0; row < part.height; row++) {
    const end = at + part.width * 4
    for (at += 4; at < end; at++) sum[at]! += sum[at - 4]!
  }
}

function lightPictureOf(canvas: OffscreenCanvas, colorSpace: PredefinedColorSpace): LightPicture {
  const { width, height } = canvas
  const { data } = context2D(canvas).getImageData(0, 0, width, height, { colorSpace })
  const light = new Float32Array((width + 2) * (height + 2) * 4)
  for (let y = 0, from = 0; y < height; y++) {
    // Skips the clear row on top and the clear pixel at the left: in a picture 3 wide, the first
    // pixel goes to (5 + 1) * 4 = 24.
    for (let x = 0, to = ((y + 1) * (width + 2) + 1) * 4; x < width; x++, from += 4, to += 4) {
      const alpha = data[from + 3]! / 255
      if (alpha === 0) continue
      light[to] = LIGHT_OF_CODE[data[from]!]! * alpha
      light[to + 1] = LIGHT_OF_CODE[data[from + 1]!]! * alpha
      light[to + 2] = LIGHT_OF_CODE[data[from + 2]!]! * alpha
      light[to + 3] = BRIGHTEST * alpha
    }
  }
  return { width, height, light }
}

/** Mixes each pixel of the part of the four around its place in the picture. */
function addPicture(
  sum: Float32Array,
  part: Rect,
  { width, height, light }: LightPicture,
  { a, b, c, d, e, f }: Matrix2D,
  weight: number,
): void {
  const row = (width + 2) * 4
  for (let y = 0; y < part.height; y++) {
    const below = part.y + y + 0.5
    // Counted from the clear pixels at the top left.
    const left = a * (part.x + 0.5) + c * below + e + 0.5
    const top = b * (part.x + 0.5) + d * below + f + 0.5
    // Keeps both the pixel and its right and lower neighbours inside the bordered picture, so the
    // loop needs no checks of its own.
    const [first, end] = overlap(overlap([0, part.width], left, a, width + 1), top, b, height + 1)
    for (let x = first, to = (y * part.width + first) * 4; x < end; x++, to += 4) {
      const across = left + a * x
      const down = top + b * x
      const column = across | 0
      const line = down | 0
      const right = across - column
      // The share is worked in here, so the four weights add up to it: with a weight of 0.1, a
      // quarter across and half down, they are 0.0375, 0.0125, 0.0375 and 0.0125.
      const lower = (down - line) * weight
      const upper = weight - lower
      const at = line * row + column * 4
      const one = upper * (1 - right)
      const two = upper * right
      const three = lower * (1 - right)
      const four = lower * right
      for (let channel = 0; channel < 4; channel++) {
        const from = at + channel
        sum[to + channel]! +=
          light[from]! * one +
          light[from + 4]! * two +
          light[from + row]! * three +
          light[from + row + 4]! * four
      }
    }
  }
}

/** The steps of a range from which `start + step · x` lies within 0 and the limit. */
function overlap(
  [first, end]: readonly [number, number],
  start: number,
  step: number,
  limit: number,
): [number, number] {
  // Along a row where this coordinate hardly changes, either all steps fit or none, and dividing
  // by the step would fail.
  if (Math.abs(step) < 1e-9) return start >= 0 && start < limit ? [first, end] : [0, 0]
  const [one, other] = [-start / step, (limit - start) / step]
  // A negative step swaps the two bounds, hence min and max. From -2 by 0.5 with a limit of 10
  // they are 4 and 24, giving 5 up to but not including 24. The small margins keep rounding errors
  // from reaching past the limit; the dropped step 4 lies exactly on the clear border.
  return [
    Math.max(first, Math.ceil(Math.min(one, other) + 1e-6)),
    Math.min(end, Math.ceil(Math.max(one, other) - 1e-6)),
  ]
}
