import { clampUnit } from '@/base/clamp'
import type { Rect, Size } from '@/base/geometry'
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
import loopsCode from './film-mixing.wat'
import { type Blend, BRIGHTEST, lightMixer, mixedCodes, sharedMixer } from './light-mixing'

/** Whole numbers of 1/4096 are added far faster than fractions. */
const LEVEL_UNIT = 1 << 12
/** Of the codes of a pixel, which come in 1/256. */
const LUMA_UNIT = 1 << 22
const [RED_SHARE, GREEN_SHARE, BLUE_SHARE] = mapTuple([RED_LUMA, GREEN_LUMA, BLUE_LUMA], (share) =>
  Math.round(((share * 219) / 255 / 256) * LUMA_UNIT),
)
/** For each pair of codes what they come to; there are far fewer than a picture has pixels. */
const PAIRS = 1 << 16
/** What the loops look up for each byte; half a level more, as they round down. */
const TABLES = {
  levels: LEVELS.map((level) => level + 0.5),
  redOfCr: RED_OF_CR,
  greenOfCr: GREEN_OF_CR,
  greenOfCb: GREEN_OF_CB,
  blueOfCb: BLUE_OF_CB,
}
const TABLE_BYTES = 256 * Int32Array.BYTES_PER_ELEMENT
const TABLES_START = PAIRS * Uint16Array.BYTES_PER_ELEMENT
const ROWS_START = TABLES_START + Object.keys(TABLES).length * TABLE_BYTES
/** The sum of the shares of four pixels, but for what rounding takes. */
const ALL_SHOWN = 4 - 1e-6
/** The alpha of a pixel whose share is told apart. */
const PARTLY = 0x01000000
/** Bytes that the loops may read and write past a row, at most. */
const VECTOR = 16

/** Planes in BT.709 of a part of the frame; its sides and corners lie on even pixels. */
export interface FilmPart {
  planes: Uint8Array
  box: Rect
  /** What the film covers of the box. */
  place: Rect
  opacity: number
  cover?: Cover
  blend?: Blend
}

/** How much of a layer shows at each pixel of the frame; 65,535 is all. */
export type Cover = Uint16Array

/** Lays a film over a frame, which takes the result, as light mixes. */
export function mixFilms(frame: Bt709Picture, part: FilmPart): void {
  const { planes, box, place, opacity, blend } = part
  const columns = coverOf(box.x, box.width, place.x, place.width)
  const rows = coverOf(box.y, box.height, place.y, place.height)
  const inside = insideOf(columns, rows)
  const isWhole = inside.width === box.width && inside.height === box.height
  if (part.cover || typeof blend === 'object' || (blend && !isWhole)) {
    mixEach(frame, part, columns, rows)
    return
  }
  if (opacity < 1 || blend) mixInside(frame, part, mixedCodes(opacity, blend), inside)
  else copyInside(frame, part, inside)

  if (isWhole) return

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

/** Each pixel by its own share. Those that hide what lies below are copied. */
function mixEach(
  frame: Bt709Picture,
  { planes, box, opacity, cover = wholeCover(frame), blend }: FilmPart,
  columns: Float64Array,
  rows: Float64Array,
): void {
  const { width, height, planes: below } = frame
  const words = new Uint32Array(2 * box.width)
  const shares = new Float32Array(2 * box.width)
  const [upperChroma, lowerChroma] = [box.width * box.height, width * height]
  for (let y = 0; y < box.height; y += 2) {
    let isMixed = false
    const [upperRow, lowerRow] = [rows[y]! * opacity, rows[y + 1]! * opacity]
    for (let x = 0; x < box.width; x += 2) {
      const lower = (box.y + y) * width + box.x + x
      const upper = y * box.width + x
      const [left, right] = [columns[x]! / BRIGHTEST, columns[x + 1]! / BRIGHTEST]
      const topLeft = cover[lower]! * left * upperRow
      const topRight = cover[lower + 1]! * right * upperRow
      const bottomLeft = cover[lower + width]! * left * lowerRow
      const bottomRight = cover[lower + width + 1]! * right * lowerRow
      const sum = topLeft + topRight + bottomLeft + bottomRight
      const cb = upperChroma + (y * box.width) / 4 + x / 2
      const cr = cb + upperChroma / 4
      if (sum === 0 || (sum > ALL_SHOWN && !blend)) {
        words[x] = 0
        words[x + 1] = 0
        words[box.width + x] = 0
        words[box.width + x + 1] = 0
        if (sum === 0) continue
        below[lower] = planes[upper]!
        below[lower + 1] = planes[upper + 1]!
        below[lower + width] = planes[upper + box.width]!
        below[lower + width + 1] = planes[upper + box.width + 1]!
        const chroma = lowerChroma + ((box.y + y) * width) / 4 + (box.x + x) / 2
        below[chroma] = planes[cb]!
        below[chroma + lowerChroma / 4] = planes[cr]!
        continue
      }
      isMixed = true
      shares[x] = topLeft
      shares[x + 1] = topRight
      shares[box.width + x] = bottomLeft
      shares[box.width + x + 1] = bottomRight
      for (let pixel = 0; pixel < 4; pixel++) {
        const at = (pixel >> 1) * box.width + (pixel & 1)
        words[x + at] = (colorOf(planes[upper + at]!, planes[cb]!, planes[cr]!) & 0xffffff) | PARTLY
      }
    }
    if (!isMixed) continue
    const row = { x: box.x, y: box.y + y, width: box.width, height: 2 }
    drawOnBt709(frame, row, words, 1, sharedMixer(shares, box.width, y, blend))
  }
}

let whole: Cover = new Uint16Array(0)

function wholeCover({ width, height }: Size): Cover {
  if (whole.length !== width * height) whole = new Uint16Array(width * height).fill(BRIGHTEST)
  return whole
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

/** Those of `film-mixing.wat`; they take places in their memory. */
interface Loops {
  memory: WebAssembly.Memory
  mixRows(below: number, above: number, stride: number, end: number): void
}

let loops: Loops | undefined

function openLoops(): Loops {
  const names = Object.keys(TABLES)
  const { exports } = new WebAssembly.Instance(new WebAssembly.Module(loopsCode), {
    tables: Object.fromEntries(names.map((name, at) => [name, TABLES_START + at * TABLE_BYTES])),
    luma: { red: RED_SHARE, green: GREEN_SHARE, blue: BLUE_SHARE, start: 16.5 * LUMA_UNIT },
    grey: { red: RED_LUMA, green: GREEN_LUMA, blue: BLUE_LUMA },
    chroma: { cb: 224 / 510 / 256 / (1 - BLUE_LUMA) / 4, cr: 224 / 510 / 256 / (1 - RED_LUMA) / 4 },
  })
  const opened = exports as unknown as Loops
  const words = Object.values(TABLES).flatMap((levels) => [...levels])
  new Int32Array(opened.memory.buffer, TABLES_START).set(words.map((level) => Math.round(level * LEVEL_UNIT)))
  return opened
}

function mixInside(frame: Bt709Picture, { planes, box }: FilmPart, codes: Uint16Array, inside: Rect): void {
  loops ??= openLoops()
  const { memory, mixRows } = loops
  const mixed = new Uint16Array(memory.buffer, 0, PAIRS)
  for (let pair = 0; pair < PAIRS; pair++) mixed[pair] = codes[((pair & 255) << 8) | (pair >> 8)]!
  const bytes = new Uint8Array(memory.buffer)
  const { width } = inside
  const stride = (width + 2 * VECTOR) & -VECTOR
  const above = ROWS_START + 4 * stride
  for (let y = inside.y; y < inside.y + inside.height; y += 2) {
    const rows = rowsOf(frame.planes, frame, box.x + inside.x, box.y + y, width)
    const upperRows = rowsOf(planes, box, inside.x, y, width)
    for (let row = 0; row < rows.length; row++) {
      bytes.set(rows[row]!, ROWS_START + row * stride)
      bytes.set(upperRows[row]!, above + row * stride)
    }
    mixRows(ROWS_START, above, stride, ROWS_START + width)
    for (const [at, row] of rows.entries()) {
      const start = ROWS_START + at * stride
      row.set(bytes.subarray(start, start + row.length))
    }
  }
}

/** Parts of two rows of luma, and of those of their chroma. */
function rowsOf(
  planes: Uint8Array,
  { width, height }: Size,
  x: number,
  y: number,
  length: number,
): Uint8Array[] {
  const luma = y * width + x
  const cb = width * height + (y * width) / 4 + x / 2
  const cr = cb + (width * height) / 4
  return [
    planes.subarray(luma, luma + length),
    planes.subarray(luma + width, luma + width + length),
    planes.subarray(cb, cb + length / 2),
    planes.subarray(cr, cr + length / 2),
  ]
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

/** How much of each row or column of a box the film covers. */
function coverOf(from: number, length: number, start: number, size: number): Float64Array {
  return Float64Array.from({ length }, (_, at) =>
    clampUnit(Math.min(from + at + 1, start + size) - Math.max(from + at, start)),
  )
}
