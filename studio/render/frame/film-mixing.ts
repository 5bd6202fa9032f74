import { clampUnit } from '@/base/clamp'
import type { Rect, Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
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
/** The code of such a level. */
const CODE_BEYOND = Uint8Array.from({ length: 256 + 2 * BEYOND }, (_, at) => {
  return Math.min(255, Math.max(0, at - BEYOND))
})
/** Whole numbers of 1/4096 are added far faster than fractions. */
const LEVEL_BITS = 12
const LEVEL = wholeLevels(LEVELS, ZERO)
const RED = wholeLevels(RED_OF_CR)
const BLUE = wholeLevels(BLUE_OF_CB)
const GREEN_CR = wholeLevels(GREEN_OF_CR)
const GREEN_CB = wholeLevels(GREEN_OF_CB)
/** Of the codes of a pixel, which come in 1/256. */
const LUMA_BITS = 22
const LUMA_START = 16.5 * 2 ** LUMA_BITS
const [RED_SHARE, GREEN_SHARE, BLUE_SHARE] = mapTuple([RED_LUMA, GREEN_LUMA, BLUE_LUMA], (share) =>
  Math.round(((share * 219) / 255 / 256) * 2 ** LUMA_BITS),
)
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
  const mixed = opacity < 1 ? mixedCodes(opacity) : null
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
      const isInside = rows[y]! * rows[y + 1]! * columns[x]! * columns[x + 1]! === 1
      if (isInside && !mixed) {
        below[start] = above[upperStart]!
        below[start + 1] = above[upperStart + 1]!
        below[start + width] = above[upperStart + box.width]!
        below[start + width + 1] = above[upperStart + box.width + 1]!
        below[cb] = above[upperCb]!
        below[cr] = above[upperCr]!
        continue
      }
      const lowerRed = RED[below[cr]!]!
      const lowerGreen = GREEN_CR[below[cr]!]! + GREEN_CB[below[cb]!]!
      const lowerBlue = BLUE[below[cb]!]!
      const upperRed = RED[above[upperCr]!]!
      const upperGreen = GREEN_CR[above[upperCr]!]! + GREEN_CB[above[upperCb]!]!
      const upperBlue = BLUE[above[upperCb]!]!
      let [reds, greens, blues] = [0, 0, 0]
      for (let pixel = 0; pixel < 4; pixel++) {
        const [right, down] = [pixel & 1, pixel >> 1]
        const at = start + right + down * width
        const dark = LEVEL[below[at]!]!
        const bright = LEVEL[above[upperStart + right + down * box.width]!]!
        const red = pairOf(dark + lowerRed, bright + upperRed)
        const green = pairOf(dark + lowerGreen, bright + upperGreen)
        const blue = pairOf(dark + lowerBlue, bright + upperBlue)
        let [mixedRed, mixedGreen, mixedBlue] = [0, 0, 0]
        if (isInside && mixed) {
          mixedRed = mixed[red]!
          mixedGreen = mixed[green]!
          mixedBlue = mixed[blue]!
        } else {
          const share = opacity * columns[x + right]! * rows[y + down]!
          mixedRed = mixPair(red, share)
          mixedGreen = mixPair(green, share)
          mixedBlue = mixPair(blue, share)
        }
        below[at] =
          (RED_SHARE * mixedRed + GREEN_SHARE * mixedGreen + BLUE_SHARE * mixedBlue + LUMA_START) >> LUMA_BITS
        reds += mixedRed
        greens += mixedGreen
        blues += mixedBlue
      }
      const greys = RED_LUMA * reds + GREEN_LUMA * greens + BLUE_LUMA * blues
      below[cb] = 128.5 + (blues - greys) * CB_UNIT
      below[cr] = 128.5 + (reds - greys) * CR_UNIT
    }
  }
}

/** The codes of two levels in one number. */
function pairOf(below: number, above: number): number {
  return (CODE_BEYOND[below >> LEVEL_BITS]! << 8) | CODE_BEYOND[above >> LEVEL_BITS]!
}

/** In 1/256 of a code. */
function mixPair(pair: number, share: number): number {
  const dark = LIGHT[pair >> 8]!
  return CODES[(dark + (LIGHT[pair & 255]! - dark) * share) | 0]!
}

/** Of all pairs: far fewer than a picture has pixels. */
function mixedCodes(share: number): Uint16Array {
  const codes = new Uint16Array(1 << 16)
  for (let pair = 0; pair < codes.length; pair++) codes[pair] = mixPair(pair, share)
  return codes
}

function wholeLevels(levels: Float64Array, start = 0): Int32Array {
  return Int32Array.from(levels, (level) => Math.round((level + start) * 2 ** LEVEL_BITS))
}

/** How much of each row or column of a box the film covers. */
function coverOf(from: number, length: number, start: number, size: number): Float64Array {
  return Float64Array.from({ length }, (_, at) =>
    clampUnit(Math.min(from + at + 1, start + size) - Math.max(from + at, start)),
  )
}
