import type { Size } from '@/base/geometry'
import {
  BLUE_LUMA,
  BLUE_OF_CB,
  colorOf,
  GREEN_LUMA,
  GREEN_OF_CB,
  GREEN_OF_CR,
  LEVELS,
  RED_LUMA,
  RED_OF_CR,
} from './bt709-frame'

/** Chroma is looked up in steps of so many codes and mixed between them; luma has a place for each of its codes. */
const STEP = 8
const STEPS = 256 / STEP + 1
const LUMAS = 256
/** To the next step of the blue chroma. */
const ROW = STEPS * LUMAS
/** Of a code, so that what is mixed isn't rounded twice. */
const PARTS = 256
const SHIFT = Math.log2(STEP * STEP * PARTS)
const HALF = 1 << (SHIFT - 1)

/** The colours that are graded: few, as a correction with keys has another table in each frame. */
const LUMA_STEP = 5
const LUMA_STEPS = 255 / LUMA_STEP + 1
/** Codes by which a colour may lie off the middle of its neighbours, and how many of a thousand may lie further. */
const MOST_BEND = 16
const BENT = 1

/** What a colour correction makes of each colour of a film. */
export interface Bt709Grade {
  luma: Uint16Array
  cb: Uint16Array
  cr: Uint16Array
}

/** Null when the correction gives nothing, or has edges so hard that a table would blur them. */
export function bakeBt709Grade(grade: (pixels: ImageData) => ImageData | null): Bt709Grade | null {
  const pixels = new ImageData(LUMA_STEPS, STEPS * STEPS)
  const words = new Uint32Array(pixels.data.buffer)
  forEachPoint((at, luma, cb, cr) => {
    words[at] = colorOf(luma, cb, cr)
  })
  const before = pixels.data
  const after = grade(pixels)?.data
  if (!after) return null

  const size = words.length
  const points = { luma: new Float32Array(size), cb: new Float32Array(size), cr: new Float32Array(size) }
  const shown: number[] = []
  forEachPoint((at, luma, cb, cr) => {
    // What 8 bits lose of a colour, and what lies beyond them, stays as it was.
    const lostRed = LEVELS[luma]! + RED_OF_CR[cr]! - before[4 * at]!
    const lostGreen = LEVELS[luma]! + GREEN_OF_CR[cr]! + GREEN_OF_CB[cb]! - before[4 * at + 1]!
    const lostBlue = LEVELS[luma]! + BLUE_OF_CB[cb]! - before[4 * at + 2]!
    const [red, blue] = [after[4 * at]! + lostRed, after[4 * at + 2]! + lostBlue]
    const grey = RED_LUMA * red + GREEN_LUMA * (after[4 * at + 1]! + lostGreen) + BLUE_LUMA * blue
    points.luma[at] = toParts(16 + (grey * 219) / 255)
    points.cb[at] = toParts(128 + ((blue - grey) * 224) / (510 * (1 - BLUE_LUMA)))
    points.cr[at] = toParts(128 + ((red - grey) * 224) / (510 * (1 - RED_LUMA)))
    if (Math.max(Math.abs(lostRed), Math.abs(lostGreen), Math.abs(lostBlue)) < 1) shown.push(at)
  })
  const planes = Object.values(points)
  const bent = shown.filter((at) => planes.some((plane) => isBent(plane, at)))
  if (bent.length * 1000 > shown.length * BENT) return null
  return { luma: withAllLumas(points.luma), cb: withAllLumas(points.cb), cr: withAllLumas(points.cr) }
}

/** Grades planes whose sides are all even. */
export function gradeBt709(planes: Uint8Array, { width, height }: Size, grade: Bt709Grade): void {
  const { luma, cb, cr } = grade
  const chromaSize = (width * height) / 4
  let chroma = width * height
  for (let row = 0; row < height; row += 2) {
    for (let at = row * width; at < (row + 1) * width; at += 2, chroma++) {
      const [blueness, redness] = [planes[chroma]!, planes[chroma + chromaSize]!]
      const place = ((blueness / STEP) | 0) * ROW + ((redness / STEP) | 0) * LUMAS
      const [down, right] = [blueness % STEP, redness % STEP]
      const fourth = down * right
      const third = down * STEP - fourth
      const second = right * STEP - fourth
      const first = STEP * STEP - second - third - fourth
      const below = at + width
      const mean = (planes[at]! + planes[at + 1]! + planes[below]! + planes[below + 1]! + 2) >> 2
      planes[at] = lookUp(luma, place + planes[at]!, first, second, third, fourth)
      planes[at + 1] = lookUp(luma, place + planes[at + 1]!, first, second, third, fourth)
      planes[below] = lookUp(luma, place + planes[below]!, first, second, third, fourth)
      planes[below + 1] = lookUp(luma, place + planes[below + 1]!, first, second, third, fourth)
      planes[chroma] = lookUp(cb, place + mean, first, second, third, fourth)
      planes[chroma + chromaSize] = lookUp(cr, place + mean, first, second, third, fourth)
    }
  }
}

/** Between four steps of chroma, by the shares of each. */
function lookUp(
  table: Uint16Array,
  at: number,
  first: number,
  second: number,
  third: number,
  fourth: number,
): number {
  const sum =
    first * table[at]! +
    second * table[at + LUMAS]! +
    third * table[at + ROW]! +
    fourth * table[at + ROW + LUMAS]!
  return (sum + HALF) >> SHIFT
}

function forEachPoint(visit: (at: number, luma: number, cb: number, cr: number) => void): void {
  for (let at = 0; at < LUMA_STEPS * STEPS * STEPS; at++) {
    const step = Math.floor(at / LUMA_STEPS)
    const cb = Math.min(255, Math.floor(step / STEPS) * STEP)
    const cr = Math.min(255, (step % STEPS) * STEP)
    visit(at, (at % LUMA_STEPS) * LUMA_STEP, cb, cr)
  }
}

function isBent(points: Float32Array, at: number): boolean {
  return [LUMA_STEPS * STEPS, LUMA_STEPS, 1].some((step) => {
    const middle = (points[at - step]! + points[at + step]!) / 2
    return Math.abs(points[at]! - middle) > MOST_BEND * PARTS
  })
}

function withAllLumas(points: Float32Array): Uint16Array {
  const table = new Uint16Array(ROW * STEPS)
  for (let at = 0; at < table.length; at++) {
    const luma = at % LUMAS
    const point = Math.floor(at / LUMAS) * LUMA_STEPS + Math.floor(luma / LUMA_STEP)
    const share = (luma % LUMA_STEP) / LUMA_STEP
    const lower = points[point]!
    table[at] = lower + ((points[point + 1] ?? lower) - lower) * share + 0.5
  }
  return table
}

function toParts(code: number): number {
  return Math.round(Math.min(255, Math.max(0, code)) * PARTS)
}
