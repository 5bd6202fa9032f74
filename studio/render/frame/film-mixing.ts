import { clampUnit } from '@/base/clamp'
import type { Rect, Size } from '@/base/geometry'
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
export const ZERO = BEYOND + 0.5
/** By a level that counts from `ZERO`. */
export const LIGHT_BEYOND = Float32Array.from({ length: 256 + 2 * BEYOND }, (_, at) => {
  return LIGHT[Math.min(255, Math.max(0, at - BEYOND))]!
})
/** Of the codes of a pixel, which come in 1/256. */
const LUMA_UNIT = 219 / 255 / 256
const CB_UNIT = 224 / 510 / 256 / (1 - BLUE_LUMA) / 4
const CR_UNIT = 224 / 510 / 256 / (1 - RED_LUMA) / 4

/** Planes in BT.709 of a part of the frame; its sides and corners lie on even pixels. */
export interface FilmPart {
  planes: Uint8Array
  box: Rect
  /** What the film covers of the box. */
  place: Rect
  opacity: number
}

/** Lays a film over another one, which fills the frame and takes the result, as light mixes. */
export function mixFilms(
  below: Uint8Array,
  { width, height }: Size,
  { planes: above, box, place, opacity }: FilmPart,
): void {
  const columns = coverOf(box.x, box.width, place.x, place.width)
  const rows = coverOf(box.y, box.height, place.y, place.height)
  const chromaSize = (width * height) / 4
  const upperChromaSize = (box.width * box.height) / 4
  let upperCb = box.width * box.height
  for (let y = 0; y < box.height; y += 2) {
    for (let x = 0; x < box.width; x += 2, upperCb++) {
      const isOutside = columns[x]! + columns[x + 1]! === 0 || rows[y]! + rows[y + 1]! === 0
      if (isOutside) continue
      const upperCr = upperCb + upperChromaSize
      const start = (box.y + y) * width + box.x + x
      const cb = width * height + ((box.y + y) / 2) * (width / 2) + (box.x + x) / 2
      const cr = cb + chromaSize
      const upperStart = y * box.width + x
      if (opacity * rows[y]! * rows[y + 1]! * columns[x]! * columns[x + 1]! === 1) {
        below[start] = above[upperStart]!
        below[start + 1] = above[upperStart + 1]!
        below[start + width] = above[upperStart + box.width]!
        below[start + width + 1] = above[upperStart + box.width + 1]!
        below[cb] = above[upperCb]!
        below[cr] = above[upperCr]!
        continue
      }
      const lowerRed = ZERO + RED_OF_CR[below[cr]!]!
      const lowerGreen = ZERO + GREEN_OF_CR[below[cr]!]! + GREEN_OF_CB[below[cb]!]!
      const lowerBlue = ZERO + BLUE_OF_CB[below[cb]!]!
      const upperRed = ZERO + RED_OF_CR[above[upperCr]!]!
      const upperGreen = ZERO + GREEN_OF_CR[above[upperCr]!]! + GREEN_OF_CB[above[upperCb]!]!
      const upperBlue = ZERO + BLUE_OF_CB[above[upperCb]!]!
      let [reds, greens, blues] = [0, 0, 0]
      for (let pixel = 0; pixel < 4; pixel++) {
        const [right, down] = [pixel & 1, pixel >> 1]
        const at = start + right + down * width
        const share = opacity * columns[x + right]! * rows[y + down]!
        const dark = LEVELS[below[at]!]!
        const bright = LEVELS[above[upperStart + right + down * box.width]!]!
        const red = mixCodes(dark + lowerRed, bright + upperRed, share)
        const green = mixCodes(dark + lowerGreen, bright + upperGreen, share)
        const blue = mixCodes(dark + lowerBlue, bright + upperBlue, share)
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

/** How much of each row or column of a box the film covers. */
function coverOf(from: number, length: number, start: number, size: number): Float64Array {
  return Float64Array.from({ length }, (_, at) =>
    clampUnit(Math.min(from + at + 1, start + size) - Math.max(from + at, start)),
  )
}
