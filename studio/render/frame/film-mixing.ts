import { clampUnit } from '@/base/clamp'
import type { Size } from '@/base/geometry'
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
import { CODES, LIGHT } from './light-mixing'

/** Planes hold colours that lie beyond black and white, by less than this. */
const BEYOND = 320
const ZERO = BEYOND + 0.5
const LIGHT_BEYOND = Float32Array.from({ length: 256 + 2 * BEYOND }, (_, at) => {
  return LIGHT[Math.min(255, Math.max(0, at - BEYOND))]!
})
/** Of the codes of a pixel, which come in 1/256. */
const LUMA_UNIT = 219 / 255 / 256
const CB_UNIT = 224 / 510 / 256 / (1 - BLUE_LUMA) / 4
const CR_UNIT = 224 / 510 / 256 / (1 - RED_LUMA) / 4

/**
 * Lays one film over another as light mixes: `share` of it, in a box of `scale` times the frame about its middle. Both are
 * planes in BT.709 with even sides; the lower one takes the result.
 */
export function mixFilms(
  below: Uint8Array,
  above: Uint8Array,
  { width, height }: Size,
  { share, scale }: { share: number; scale: number },
): void {
  const columns = coverOf(width, scale)
  const rows = coverOf(height, scale)
  const chromaSize = (width * height) / 4
  let cb = width * height
  for (let y = 0; y < height; y += 2) {
    for (let x = 0; x < width; x += 2, cb++) {
      const cr = cb + chromaSize
      const start = y * width + x
      const lowerRed = ZERO + RED_OF_CR[below[cr]!]!
      const lowerGreen = ZERO + GREEN_OF_CR[below[cr]!]! + GREEN_OF_CB[below[cb]!]!
      const lowerBlue = ZERO + BLUE_OF_CB[below[cb]!]!
      const upperRed = ZERO + RED_OF_CR[above[cr]!]!
      const upperGreen = ZERO + GREEN_OF_CR[above[cr]!]! + GREEN_OF_CB[above[cb]!]!
      const upperBlue = ZERO + BLUE_OF_CB[above[cb]!]!
      let [reds, greens, blues] = [0, 0, 0]
      for (let pixel = 0; pixel < 4; pixel++) {
        const [right, down] = [pixel & 1, pixel >> 1]
        const at = start + right + down * width
        const upper = share * columns[x + right]! * rows[y + down]!
        const dark = LEVELS[below[at]!]!
        const bright = LEVELS[above[at]!]!
        const red = mixCodes(dark + lowerRed, bright + upperRed, upper)
        const green = mixCodes(dark + lowerGreen, bright + upperGreen, upper)
        const blue = mixCodes(dark + lowerBlue, bright + upperBlue, upper)
        below[at] = 16.5 + (RED_LUMA * red + GREEN_LUMA * green + BLUE_LUMA * blue) * LUMA_UNIT
        reds += red
        greens += green
        blues += blue
      }
      const greys = RED_LUMA * reds + GREEN_LUMA * greens + BLUE_LUMA * blues
      below[cb] = 128.5 + (blues - greys) * CB_UNIT
      below[cr] = 128.5 + (reds - greys) * CR_UNIT
    }
  }
}

/** Of two levels that count from `BEYOND`. */
function mixCodes(below: number, above: number, share: number): number {
  const dark = LIGHT_BEYOND[below | 0]!
  return CODES[(dark + (LIGHT_BEYOND[above | 0]! - dark) * share) | 0]!
}

/** How much of each row or column the box covers. */
function coverOf(length: number, scale: number): Float64Array {
  const start = (length * (1 - scale)) / 2
  return Float64Array.from({ length }, (_, at) =>
    clampUnit(Math.min(at + 1, length - start) - Math.max(at, start)),
  )
}
