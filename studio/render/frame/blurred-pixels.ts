import { IDENTITY, invert } from '@/animation/values/box-matrix'
import { context2D } from '@/base/canvas-pool'
import { boundsOfPoints, type Matrix2D, type Point, type Rect, type Size } from '@/base/geometry'
import { partAround } from '../layers/frame-part'
import { type BlurSamples, quadMatrix, withBlurSamples } from '../layers/motion-blur'
import type { LayerDrawRequest, LayerPixels } from '../records'
import { BRIGHTEST, COVERED, LIGHT_OF_CODE } from './light-mixing'

/** Premultiplied light, with a clear pixel all around that keeps the edges smooth. */
interface LightPicture extends Size {
  light: Float32Array
}

/** By which a matrix may miss one that only moves. */
const SAME = 1e-6

/** A moving layer over the open shutter, as light adds up; null for one that stands still. */
export async function blurredPixels(request: LayerDrawRequest): Promise<Omit<LayerPixels, 'look'> | null> {
  const { uploadPool, canvasSettings: frame } = request.rctx
  const inMemory = { ...request, rctx: { ...request.rctx, canvasPool: uploadPool } }
  const blurred = { part: partAround({ x: 0, y: 0, width: 0, height: 0 }, frame), sum: new Float32Array(0) }
  const moves = await withBlurSamples(inMemory, IDENTITY, (samples) => {
    const corners = samples.quads.flatMap(({ p0, p1, p2, p3 }) => [p0, p1, p2, p3])
    const { x, y, width, height } = boundsOfPoints(corners)
    blurred.part = partAround({ x: x - 1, y: y - 1, width: width + 2, height: height + 2 }, frame)
    blurred.sum = sumOf(samples, blurred.part, frame.colorSpace)
  })
  if (!moves) return null
  const { part, sum } = blurred
  const words = new Uint32Array(part.width * part.height)
  const light = new Uint16Array(sum.length)
  for (let pixel = 0, at = 0; pixel < words.length; pixel++, at += 4) {
    if (sum[at + 3] === 0) continue
    words[pixel] = COVERED
    for (let channel = at; channel < at + 4; channel++) light[channel] = sum[channel]! + 0.5
  }
  return { part, opacity: 1, words, light }
}

function sumOf(
  { rasters, quads }: BlurSamples,
  part: Rect,
  colorSpace: PredefinedColorSpace,
): Float32Array<ArrayBuffer> {
  const sum = new Float32Array(part.width * part.height * 4)
  const pictures = rasters.map(({ canvas }) => lightPictureOf(canvas, colorSpace))
  // A layer that only slides meets the same pixels at many moments, and needs each but once.
  const steps = new Map<string, Point & { share: number }>()
  for (const [index, quad] of quads.entries()) {
    const picture = pictures[Math.min(index, pictures.length - 1)]!
    const toPicture = invert(quadMatrix(quad, picture))
    const share = quad.opacity / quads.length
    if (!toPicture) continue
    if (pictures.length > 1 || !isSlide(toPicture)) {
      addPicture(sum, part, picture, toPicture, share)
      continue
    }
    const [x, y] = [Math.floor(toPicture.e), Math.floor(toPicture.f)]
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
  for (const { x, y, share } of steps.values()) addStep(sum, part, pictures[0]!, { x, y }, share)
  return sum
}

function isSlide({ a, b, c, d }: Matrix2D): boolean {
  return Math.max(Math.abs(a - 1), Math.abs(b), Math.abs(c), Math.abs(d - 1)) < SAME
}

/** Adds the picture moved by whole pixels. */
function addStep(
  sum: Float32Array,
  part: Rect,
  { width, height, light }: LightPicture,
  step: Point,
  share: number,
): void {
  const left = Math.max(0, -step.x - part.x)
  const right = Math.min(part.width, width - step.x - part.x)
  for (let y = 0; y < part.height; y++) {
    const line = part.y + y + step.y
    if (line < 0 || line >= height) continue
    const end = (y * part.width + right) * 4
    let from = ((line + 1) * (width + 2) + part.x + left + step.x + 1) * 4
    for (let to = (y * part.width + left) * 4; to < end; to++, from++) sum[to]! += light[from]! * share
  }
}

function lightPictureOf(canvas: OffscreenCanvas, colorSpace: PredefinedColorSpace): LightPicture {
  const { width, height } = canvas
  const { data } = context2D(canvas).getImageData(0, 0, width, height, { colorSpace })
  const light = new Float32Array((width + 2) * (height + 2) * 4)
  for (let y = 0, from = 0; y < height; y++) {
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
    const [first, end] = overlap(overlap([0, part.width], left, a, width + 1), top, b, height + 1)
    for (let x = first, to = (y * part.width + first) * 4; x < end; x++, to += 4) {
      const across = left + a * x
      const down = top + b * x
      const column = across | 0
      const line = down | 0
      const right = across - column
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
  if (Math.abs(step) < 1e-9) return start >= 0 && start < limit ? [first, end] : [0, 0]
  const [one, other] = [-start / step, (limit - start) / step]
  return [
    Math.max(first, Math.ceil(Math.min(one, other) + 1e-6)),
    Math.min(end, Math.ceil(Math.max(one, other) - 1e-6)),
  ]
}
