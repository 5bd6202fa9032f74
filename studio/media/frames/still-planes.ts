import type { Rect, Size } from '@/base/geometry'
import { lastOf } from '@/base/known-entries'
import { LruCache } from '@/base/lru-cache'
import { mapTuple } from '@/base/map-tuple'
import { createBt709Packer } from '../export/bt709-frame'
import { emptyPlane, PAIR, PAIR_ROUNDING, type Plane } from './film-planes'

const MAX_BYTES = 256 * 1024 ** 2
/** Rows that are read at once, as a photo has many millions of pixels. */
const STRIP_ROWS = 256
/** That each sample is mixed of, in a row and in a column. */
const TAPS = 4
/** Their shares together; a slow zoom moves a picture by far less than a pixel. */
const UNIT = 256
const ROUNDING = UNIT / 2
/** Source pixels for each drawn one, below which a picture is enlarged. */
const ENLARGED = 0.99
/** From one copy of a picture to the next smaller one. */
const STEP = Math.SQRT2
/** Source pixels for each drawn one that a copy has at least. Fewer would blur it, and more need further taps. */
const LEAST_REDUCTION = 1.5
/** How far a sample reaches, as a variance in drawn pixels. It is the same at each size, so that zooms stay as sharp. */
const REACH = 0.12
/** What mixing two neighbours reaches by itself. */
const REACH_OF_PAIRS = 1 / 6
/** Of a picture or its smallest copy; the sides of its colours are half as long. */
export const SMALLEST_SIDE = 2 * TAPS

interface Still extends Size {
  source: CanvasImageSource
}

type Planes = readonly [luma: Plane, cb: Plane, cr: Plane]

/** Pictures in planes, each with the smaller copies that were needed. */
const stills = new LruCache<CanvasImageSource, Planes[]>({
  maxBytes: MAX_BYTES,
  sizeOf: ([largest]) => 3 * largest![0].data.length,
})

/**
 * What shows of an opaque picture, `part` of it in its own pixels, as planes in BT.709 of an even size. It lies between
 * the pixels where its place does.
 */
export function stillPlanes(still: Still, size: Size, part: Rect): Uint8Array<ArrayBuffer> {
  const reduction = Math.min(part.width / size.width, part.height / size.height)
  const smallest = Math.min(still.width, still.height) / SMALLEST_SIDE
  const level = Math.floor(Math.log(Math.min(smallest, reduction / LEAST_REDUCTION)) / Math.log(STEP))
  const planes = new Uint8Array((size.width * size.height * 3) / 2)
  let start = 0
  for (const [index, source] of levelOf(levelsOf(still), Math.max(0, level)).entries()) {
    const { width, height } = index === 0 ? size : { width: size.width / 2, height: size.height / 2 }
    const [across, down] = [source.width / still.width, source.height / still.height]
    const shown = {
      x: part.x * across,
      y: part.y * down,
      width: part.width * across,
      height: part.height * down,
    }
    const target = { data: planes.subarray(start), width, height, stride: width }
    drawPlane(source, target, shown, level > 0)
    start += width * height
  }
  return planes
}

/** For one that is closed. */
export function forgetStillPlanes(source: CanvasImageSource): void {
  stills.delete(source)
}

function levelsOf(still: Still): Planes[] {
  const known = stills.get(still.source)
  if (known) return known
  const levels = [readPlanes(still)]
  stills.set(still.source, levels)
  return levels
}

/** Each is made of the last but one, so that small copies have been mixed half as often. */
function levelOf(levels: Planes[], level: number): Planes {
  levels[level] ??= mapTuple(levelOf(levels, Math.max(0, level - 2)), (plane) =>
    reduced(plane, level === 1 ? STEP : STEP ** 2, level > 2),
  )
  return levels[level]
}

function reduced(plane: Plane, reduction: number, isCopy: boolean): Plane {
  const { width, height } = plane
  const small = emptyPlane({ width: Math.round(width / reduction), height: Math.round(height / reduction) })
  drawPlane(plane, small, { x: 0, y: 0, width, height }, isCopy)
  return small
}

function readPlanes({ source, width, height }: Still): Planes {
  const half = { width: (width + 1) >> 1, height: (height + 1) >> 1 }
  const planes = mapTuple([{ width, height }, half, half] as const, emptyPlane)
  const canvas = new OffscreenCanvas(width, Math.min(height, STRIP_ROWS))
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  for (let top = 0; top < height; top += STRIP_ROWS) {
    const rows = Math.min(STRIP_ROWS, height - top)
    context.drawImage(source, 0, -top)
    const pack = createBt709Packer({ width, height: rows })
    const { data, layout } = pack(context.getImageData(0, 0, width, rows).data, 'rgb')
    for (const [index, plane] of planes.entries()) {
      const { offset, stride } = layout[index]!
      const first = index === 0 ? top : top / 2
      const end = Math.min(plane.height, first + (index === 0 ? rows : (rows + 1) >> 1))
      for (let row = first; row < end; row++) {
        const from = offset + (row - first) * stride
        plane.data.set(data.subarray(from, from + plane.width), row * plane.stride)
      }
    }
  }
  return planes
}

/** Of the part, which may lie between pixels. A copy has already been mixed once. */
function drawPlane(source: Plane, target: Plane, part: Rect, isCopy: boolean): void {
  const rows = tapsOf(source.height, target.height, part.y, part.height, isCopy)
  const columns = tapsOf(source.width, target.width, part.x, part.width, isCopy)
  const row = new Uint8ClampedArray(source.stride)
  const samples = new Uint8ClampedArray(target.data.buffer, target.data.byteOffset)
  for (let y = 0; y < target.height; y++) {
    mixRows(row, source, rows, y, columns)
    mixColumns(samples, y * target.stride, row, columns)
  }
}

interface Taps {
  first: Int32Array
  shares: Int32Array
}

/** For each sample the first of those that it is mixed of, and the shares of all. */
function tapsOf(count: number, samples: number, start: number, length: number, isCopy: boolean): Taps {
  const first = new Int32Array(samples)
  const shares = new Int32Array(samples * TAPS)
  const reduction = length / samples
  const reach = REACH * reduction ** 2 - REACH_OF_PAIRS - (isCopy ? REACH : 0)
  const width = Math.sqrt(12 * Math.max(0, reach))
  const shareAt = reduction < ENLARGED ? enlargedShare : (distance: number) => meanShare(distance, width)
  for (let at = 0; at < samples; at++) {
    const middle = start + (at + 0.5) * reduction - 0.5
    const lowest = Math.floor(middle) - 1
    first[at] = Math.max(0, Math.min(count - TAPS, lowest))
    let rest = UNIT
    for (let tap = 0; tap < TAPS; tap++) {
      const share = Math.round(shareAt(Math.abs(lowest + tap - middle)) * UNIT)
      shares[at * TAPS + tapInside(lowest + tap, first[at]!)]! += share
      rest -= share
    }
    shares[at * TAPS + tapInside(Math.round(middle), first[at]!)]! += rest
  }
  return { first, shares }
}

/** Beyond its edges, a picture repeats them. */
function tapInside(place: number, first: number): number {
  return Math.max(0, Math.min(TAPS - 1, place - first))
}

/** As 2D canvases enlarge a picture. */
function enlargedShare(distance: number): number {
  return distance < 1
    ? (7 * distance ** 3 - 12 * distance ** 2 + 16 / 3) / 6
    : ((-7 / 3) * distance ** 3 + 12 * distance ** 2 - 20 * distance + 32 / 3) / 6
}

/** Of the mean over a width of what lies between neighbours. */
function meanShare(distance: number, width: number): number {
  if (width < 1 / UNIT) return Math.max(0, 1 - distance)
  return (shareUpTo(distance + width / 2) - shareUpTo(distance - width / 2)) / width
}

function shareUpTo(place: number): number {
  const near = Math.max(0, 1 - Math.abs(place)) ** 2 / 2
  return place < 0 ? near : 1 - near
}

/** Only what the columns are then mixed of. */
function mixRows(
  row: Uint8ClampedArray,
  { data, stride }: Plane,
  { first, shares }: Taps,
  y: number,
  columns: Taps,
): void {
  const [above, upper, lower, below] = mapTuple([0, 1, 2, 3], (tap) => shares[y * TAPS + tap]!)
  const start = first[y]! * stride
  const [left, right] = [columns.first[0]!, lastOf(columns.first) + TAPS]
  if (Math.min(above, upper, lower, below) < 0) {
    for (let x = left, at = start + left; x < right; x++, at++) {
      const upperHalf = Math.imul(data[at]!, above) + Math.imul(data[at + stride]!, upper)
      const lowerHalf = Math.imul(data[at + 2 * stride]!, lower) + Math.imul(data[at + 3 * stride]!, below)
      row[x] = (upperHalf + lowerHalf + ROUNDING) >> 8
    }
    return
  }
  const words = new Uint32Array(data.buffer, data.byteOffset + start, stride)
  const mixed = new Uint32Array(row.buffer)
  const length = mixed.length
  for (let x = left >> 2; x < right / 4; x++) {
    const one = words[x]!
    const two = words[x + length]!
    const three = words[x + 2 * length]!
    const four = words[x + 3 * length]!
    const even =
      (((Math.imul(one & PAIR, above) + Math.imul(two & PAIR, upper)) | 0) +
        ((Math.imul(three & PAIR, lower) + Math.imul(four & PAIR, below)) | 0) +
        PAIR_ROUNDING) |
      0
    const odd =
      (((Math.imul((one >>> 8) & PAIR, above) + Math.imul((two >>> 8) & PAIR, upper)) | 0) +
        ((Math.imul((three >>> 8) & PAIR, lower) + Math.imul((four >>> 8) & PAIR, below)) | 0) +
        PAIR_ROUNDING) |
      0
    mixed[x] = ((even >>> 8) & PAIR) | (odd & ~PAIR)
  }
}

function mixColumns(
  target: Uint8ClampedArray,
  start: number,
  row: Uint8ClampedArray,
  { first, shares }: Taps,
): void {
  for (let x = 0, tap = 0; x < first.length; x++, tap += TAPS) {
    const from = first[x]!
    const sum =
      row[from]! * shares[tap]! +
      row[from + 1]! * shares[tap + 1]! +
      row[from + 2]! * shares[tap + 2]! +
      row[from + 3]! * shares[tap + 3]!
    target[start + x] = (sum + ROUNDING) >> 8
  }
}
