import type { Size } from '@/base/geometry'
import type { GaussianFalloff } from '@/effects/blur/square-blurs'
import {
  BLUE_LUMA,
  BLUE_OF_CB,
  GREEN_LUMA,
  GREEN_OF_CB,
  GREEN_OF_CR,
  LEVELS,
  RED_LUMA,
  RED_OF_CR,
} from '@/media/export/bt709-frame'
import { emptyPlane, scalePlane } from '@/media/frames/plane-scaling'
import { CODE_OF_LIGHT, LIGHT_OF_CODE } from './light-mixing'

/** Pixels; narrower falloffs would show the steps in which light is gathered. */
const SMALLEST_SIGMA = 2.5
/** Steps that a falloff is at least wide. */
const STEPS_A_SIGMA = 2
/** The same for a disc, whose edge is sharper. */
const STEPS_A_RADIUS = 5
/** What gathering in steps and mixing between them blurs by itself, in squares of a step. */
const OWN_VARIANCE = 1 / 4
/** Of a pixel's codes, which come in 1/256. */
const CODE = 1 / 256
/** Planes hold colours that lie beyond black and white, by less than this. */
const BEYOND = 320
const ZERO = BEYOND + 0.5
/** By a level that counts from `ZERO`. */
const LIGHT_BEYOND = Float32Array.from({ length: 256 + 2 * BEYOND }, (_, at) => {
  return LIGHT_OF_CODE[Math.min(255, Math.max(0, at - BEYOND))]!
})

export function canBlurFilm({ sigma }: GaussianFalloff): boolean {
  return sigma >= SMALLEST_SIGMA
}

/** Blurs planes in BT.709 with even sides as light spreads, on a picture as small as the blur allows. */
export function blurFilm(
  planes: Uint8Array<ArrayBuffer>,
  size: Size,
  { sigma, reach }: GaussianFalloff,
): void {
  const step = stepWithin(sigma / STEPS_A_SIGMA)
  const weights = weightsOf(Math.sqrt((sigma / step) ** 2 - OWN_VARIANCE), reach / step)
  soften(planes, size, step, (light, small) => {
    const turned = { width: small.height, height: small.width }
    return blurRows(blurRows(light, small, weights), turned, weights)
  })
}

/** The same as a lens does that is out of focus: each point becomes a disc. */
export function defocusFilm(planes: Uint8Array<ArrayBuffer>, size: Size, radius: number): void {
  const step = stepWithin(radius / STEPS_A_RADIUS)
  soften(planes, size, step, (light, small) => spreadDiscs(light, small, radius / step))
}

function stepWithin(largest: number): number {
  let step = 2
  while (2 * step <= largest) step *= 2
  return step
}

function soften(
  planes: Uint8Array<ArrayBuffer>,
  { width, height }: Size,
  step: number,
  spread: (light: Float32Array, small: Size) => Float32Array,
): void {
  const small = { width: Math.ceil(width / step), height: Math.ceil(height / step) }
  const [reds, greens, blues] = gatherLight(planes, { width, height }, small, step).map((light) =>
    spread(light, small),
  )

  const [luma, cb, cr] = [emptyPlane(small), emptyPlane(small), emptyPlane(small)]
  for (let at = 0; at < reds!.length; at++) {
    const red = CODE_OF_LIGHT[reds![at]! | 0]! * CODE
    const blue = CODE_OF_LIGHT[blues![at]! | 0]! * CODE
    const grey = RED_LUMA * red + GREEN_LUMA * CODE_OF_LIGHT[greens![at]! | 0]! * CODE + BLUE_LUMA * blue
    luma.data[at] = 16.5 + (grey * 219) / 255
    cb.data[at] = 128.5 + ((blue - grey) * 224) / (510 * (1 - BLUE_LUMA))
    cr.data[at] = 128.5 + ((red - grey) * 224) / (510 * (1 - RED_LUMA))
  }
  // The last step may reach past the picture.
  const part = { x: 0, y: 0, width: width / step / small.width, height: height / step / small.height }
  let start = 0
  for (const [plane, source] of [luma, cb, cr].entries()) {
    const size = plane === 0 ? { width, height } : { width: width / 2, height: height / 2 }
    scalePlane(source, { ...size, data: planes.subarray(start) }, part)
    start += size.width * size.height
  }
}

/** The mean light of red, green and blue in squares of `step` pixels. */
function gatherLight(
  planes: Uint8Array,
  { width, height }: Size,
  small: Size,
  step: number,
): [Float32Array, Float32Array, Float32Array] {
  const size = small.width * small.height
  const [reds, greens, blues] = [new Float32Array(size), new Float32Array(size), new Float32Array(size)]
  const chromaSize = (width * height) / 4
  let cb = width * height
  for (let y = 0; y < height; y += 2) {
    const rows = Math.min(step, height - (y - (y % step)))
    for (let x = 0; x < width; x += 2, cb++) {
      const cr = cb + chromaSize
      const at = Math.floor(y / step) * small.width + Math.floor(x / step)
      const share = 1 / (rows * Math.min(step, width - (x - (x % step))))
      const redness = ZERO + RED_OF_CR[planes[cr]!]!
      const greenness = ZERO + GREEN_OF_CR[planes[cr]!]! + GREEN_OF_CB[planes[cb]!]!
      const blueness = ZERO + BLUE_OF_CB[planes[cb]!]!
      for (let pixel = 0; pixel < 4; pixel++) {
        const level = LEVELS[planes[(y + (pixel >> 1)) * width + x + (pixel & 1)]!]!
        reds[at]! += LIGHT_BEYOND[(level + redness) | 0]! * share
        greens[at]! += LIGHT_BEYOND[(level + greenness) | 0]! * share
        blues[at]! += LIGHT_BEYOND[(level + blueness) | 0]! * share
      }
    }
  }
  return [reds, greens, blues]
}

/** From the middle outwards; together with those of the other side they make 1. */
function weightsOf(sigma: number, reach: number): number[] {
  const weights = Array.from({ length: Math.round(reach) + 1 }, (_, at) => Math.exp(-((at / sigma) ** 2) / 2))
  const sum = weights.reduce((total, weight) => total + 2 * weight, -1)
  return weights.map((weight) => weight / sum)
}

/** The mean of the disc around each pixel, row by row of the disc. */
function spreadDiscs(light: Float32Array, { width, height }: Size, radius: number): Float32Array {
  const spread = new Float32Array(light.length)
  const reach = Math.floor(radius)
  // What lies to the left of each column, with the outermost pixels going on.
  const margin = reach + 2
  const sums = new Float64Array(width + 2 * margin + 1)
  const halves = Array.from({ length: reach + 1 }, (_, away) =>
    Math.max(0.5, Math.sqrt(radius ** 2 - away ** 2)),
  )
  const area = halves.reduce((sum, half, away) => sum + (away === 0 ? 2 : 4) * half, 0)
  for (let row = -reach; row < height + reach; row++) {
    const first = Math.min(height - 1, Math.max(0, row)) * width
    for (let x = 0; x < sums.length - 1; x++) {
      sums[x + 1] = sums[x]! + light[first + Math.min(width - 1, Math.max(0, x - margin))]!
    }
    const sumTo = (place: number) => {
      const at = place | 0
      return sums[at]! + (sums[at + 1]! - sums[at]!) * (place - at)
    }
    for (let away = -reach; away <= reach; away++) {
      const y = row + away
      if (y < 0 || y >= height) continue
      const half = halves[Math.abs(away)]!
      for (let x = 0; x < width; x++) {
        const middle = x + margin + 0.5
        spread[y * width + x]! += (sumTo(middle + half) - sumTo(middle - half)) / area
      }
    }
  }
  return spread
}

/** The answer has rows for columns, so that a second call blurs those and turns the picture back. */
function blurRows(light: Float32Array, { width, height }: Size, weights: readonly number[]): Float32Array {
  const blurred = new Float32Array(light.length)
  for (let y = 0; y < height; y++) {
    const first = y * width
    const last = first + width - 1
    for (let x = 0; x < width; x++) {
      const at = first + x
      let sum = light[at]! * weights[0]!
      for (let tap = 1; tap < weights.length; tap++) {
        sum += (light[Math.max(first, at - tap)]! + light[Math.min(last, at + tap)]!) * weights[tap]!
      }
      blurred[x * height + y] = sum
    }
  }
  return blurred
}
