import { clampUnit } from '@/base/clamp'
import type { Rect } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import {
  BLUE_LUMA,
  BLUE_OF_CB,
  type Bt709Picture,
  colorOf,
  drawOnBt709,
  GREEN_LUMA,
  GREEN_OF_CB,
  GREEN_OF_CR,
  LEVELS,
  RED_LUMA,
  RED_OF_CR,
} from '@/media/export/bt709-frame'
import { CODE_OF_LIGHT, LIGHT_OF_CODE, lightMixer } from './light-mixing'

/** Planes hold colours that lie beyond black and white, by less than this. */
const BEYOND = 320
export const ZERO = BEYOND + 0.5
/** By a level that counts from `ZERO`. */
export const LIGHT_BEYOND = Float32Array.from({ length: 256 + 2 * BEYOND }, (_, at) => {
  return LIGHT_OF_CODE[Math.min(255, Math.max(0, at - BEYOND))]!
})
/** The codes of such levels, as the second and the first byte of a pair. */
const ABOVE = Uint16Array.from({ length: 256 + 2 * BEYOND }, (_, at) => {
  return Math.min(255, Math.max(0, at - BEYOND))
})
const BELOW = ABOVE.map((code) => code << 8)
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
/** By pairs, of which there are far fewer than a picture has pixels. */
const MIXED = new Uint16Array(1 << 16)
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

/** Lays a film over a frame, which takes the result, as light mixes. */
export function mixFilms(frame: Bt709Picture, part: FilmPart): void {
  const { planes, box, place, opacity } = part
  const columns = coverOf(box.x, box.width, place.x, place.width)
  const rows = coverOf(box.y, box.height, place.y, place.height)
  const inside = insideOf(columns, rows)
  if (opacity < 1) mixInside(frame, part, inside)
  else copyInside(frame, part, inside)

  const mix = lightMixer(opacity)
  const edge = new Uint32Array(4)
  for (let y = 0; y < box.height; y += 2) {
    const isBeside = y >= inside.y && y < inside.y + inside.height
    for (let x = 0; x < box.width; x += 2) {
      if (isBeside && x === inside.x) x += inside.width
      if (!(columns[x]! + columns[x + 1]! > 0 && rows[y]! + rows[y + 1]! > 0)) continue
      const cb = box.width * box.height + (y / 2) * (box.width / 2) + x / 2
      const cr = cb + (box.width * box.height) / 4
      for (let pixel = 0; pixel < 4; pixel++) {
        const [column, row] = [x + (pixel & 1), y + (pixel >> 1)]
        const color = colorOf(planes[row * box.width + column]!, planes[cb]!, planes[cr]!)
        edge[pixel] = (color & 0xffffff) | (Math.round(255 * columns[column]! * rows[row]!) << 24)
      }
      drawOnBt709(frame, { x: box.x + x, y: box.y + y, width: 2, height: 2 }, edge, opacity, mix)
    }
  }
}

function copyInside(
  { planes: below, width, height }: Bt709Picture,
  { planes: above, box }: FilmPart,
  inside: Rect,
): void {
  let [lower, upper] = [0, 0]
  for (const unit of [1, 2, 2]) {
    for (let y = inside.y; y < inside.y + inside.height; y += unit) {
      const from = upper + (y / unit) * (box.width / unit) + inside.x / unit
      const to = lower + ((box.y + y) / unit) * (width / unit) + (box.x + inside.x) / unit
      below.set(above.subarray(from, from + inside.width / unit), to)
    }
    lower += (width * height) / unit ** 2
    upper += (box.width * box.height) / unit ** 2
  }
}

/** By itself, as this takes most of a crossfade's time. */
function mixInside(
  { planes: below, width, height }: Bt709Picture,
  { planes: above, box, opacity }: FilmPart,
  inside: Rect,
): void {
  for (let pair = 0; pair < MIXED.length; pair++) MIXED[pair] = mixPair(pair, opacity)
  const chromaSize = (width * height) / 4
  const upperChromaSize = (box.width * box.height) / 4
  for (let y = inside.y; y < inside.y + inside.height; y += 2) {
    let start = (box.y + y) * width + box.x + inside.x
    let upperStart = y * box.width + inside.x
    let cb = width * height + ((box.y + y) / 2) * (width / 2) + (box.x + inside.x) / 2
    let upperCb = box.width * box.height + (y / 2) * (box.width / 2) + inside.x / 2
    const end = start + inside.width
    for (; start < end; start += 2, upperStart += 2, cb++, upperCb++) {
      const cr = cb + chromaSize
      const upperCr = upperCb + upperChromaSize
      const lowerRed = RED[below[cr]!]!
      const lowerGreen = GREEN_CR[below[cr]!]! + GREEN_CB[below[cb]!]!
      const lowerBlue = BLUE[below[cb]!]!
      const upperRed = RED[above[upperCr]!]!
      const upperGreen = GREEN_CR[above[upperCr]!]! + GREEN_CB[above[upperCb]!]!
      const upperBlue = BLUE[above[upperCb]!]!
      let reds = 0
      let greens = 0
      let blues = 0
      for (let pixel = 0; pixel < 4; pixel++) {
        const at = start + (pixel & 1) + (pixel >> 1) * width
        const dark = LEVEL[below[at]!]!
        const bright = LEVEL[above[upperStart + (pixel & 1) + (pixel >> 1) * box.width]!]!
        const red = MIXED[pairOf(dark + lowerRed, bright + upperRed)]!
        const green = MIXED[pairOf(dark + lowerGreen, bright + upperGreen)]!
        const blue = MIXED[pairOf(dark + lowerBlue, bright + upperBlue)]!
        below[at] = (RED_SHARE * red + GREEN_SHARE * green + BLUE_SHARE * blue + LUMA_START) >> LUMA_BITS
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

/** Pairs of columns and rows that are covered as a whole. */
function insideOf(columns: Float64Array, rows: Float64Array): Rect {
  const [[left, right], [top, bottom]] = mapTuple([columns, rows], (cover) => {
    const first = cover.indexOf(1)
    const end = cover.lastIndexOf(1) + 1
    return first < 0 ? [0, 0] : [first + (first % 2), end - (end % 2)]
  })
  return { x: left!, y: top!, width: right! - left!, height: bottom! - top! }
}

/** The codes of two levels in one number. */
function pairOf(below: number, above: number): number {
  return BELOW[below >> LEVEL_BITS]! | ABOVE[above >> LEVEL_BITS]!
}

/** In 1/256 of a code. */
function mixPair(pair: number, share: number): number {
  const dark = LIGHT_OF_CODE[pair >> 8]!
  return CODE_OF_LIGHT[(dark + (LIGHT_OF_CODE[pair & 255]! - dark) * share) | 0]!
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
