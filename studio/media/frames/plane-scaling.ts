import type { Rect, Size } from '@/base/geometry'
import { lastOf } from '@/base/known-entries'
import { mapTuple } from '@/base/map-tuple'
import { LEAST_REDUCTION, REACH, REACH_OF_PAIRS } from '@/gpu/compositing/picture-sharpness'

/** Bytes that are weighed at once: two in one word, with room above each. */
const PAIR = 0x00ff00ff
const PAIR_ROUNDING = 0x00800080

/** That each sample is mixed of, in a row and in a column. */
const TAPS = 4
/** Their shares together; a slow zoom moves a picture by far less than a pixel. */
const UNIT = 256
const ROUNDING = UNIT / 2
/** Source pixels for each drawn one, below which a picture is enlarged. */
const ENLARGED = 0.99
/** From one copy of a picture to the next smaller one. */
const STEP = Math.SQRT2
/** Source pixels for each drawn one that two neighbours can stand for. */
const LARGEST_REDUCTION_OF_PAIRS = 2.001
/** Of a photo or its smallest copy; the sides of its colours are half as long. */
export const SMALLEST_SIDE = 2 * TAPS

export interface Plane extends Size {
  data: Uint8Array<ArrayBuffer>
  /** From one row to the next. */
  stride: number
}

/** Rows begin at whole words. */
export function planeStride({ width }: Size): number {
  return (width + 3) & ~3
}

export function emptyPlane({ width, height }: Size): Plane {
  const stride = planeStride({ width, height })
  return { width, height, stride, data: new Uint8Array(stride * height) }
}

/** `part` is in shares of its sides. Mixes neighbours, as encoders do that scale by themselves, down to half the size. */
export function scalePlane(source: Plane, target: Plane, part: Rect): void {
  const { width, height, stride, data } = target
  const across = (source.width * part.width) / width
  const down = (source.height * part.height) / height
  if (Math.min(across, down) > LARGEST_REDUCTION_OF_PAIRS && Math.min(source.width, source.height) >= TAPS) {
    drawSmaller(source, target, part)
    return
  }
  const rows = neighbours(source.height, height, part.y, part.height)
  const columns = neighbours(source.width, width, part.x, part.width)
  const words = new Uint32Array(source.data.buffer, source.data.byteOffset, source.data.length / 4)
  const row = new Uint32Array(source.stride / 4)
  const samples = new Uint8Array(row.buffer)
  // Calls for each row would leave these loops half optimised for seconds.
  for (let y = 0; y < height; y++) {
    const upper = rows.first[y]! * row.length
    const lower = upper + row.length
    const below = rows.share[y]!
    const above = UNIT - below
    for (let at = 0; at < row.length; at++) {
      const one = words[upper + at]!
      const other = words[lower + at]!
      const even = (Math.imul(one & PAIR, above) + Math.imul(other & PAIR, below) + PAIR_ROUNDING) | 0
      const odd =
        (Math.imul((one >>> 8) & PAIR, above) + Math.imul((other >>> 8) & PAIR, below) + PAIR_ROUNDING) | 0
      row[at] = ((even >>> 8) & PAIR) | (odd & ~PAIR)
    }
    for (let at = 0; at < width; at++) {
      const from = columns.first[at]!
      const left = samples[from]!
      data[y * stride + at] = left + (((samples[from + 1]! - left) * columns.share[at]! + UNIT / 2) >> 8)
    }
  }
}

/** Beyond half the size, pairs of neighbours leave out samples. */
function drawSmaller(source: Plane, target: Plane, part: Rect): void {
  const reduction = Math.min(
    (source.width * part.width) / target.width,
    (source.height * part.height) / target.height,
  )
  const level = copyLevel(reduction, Math.min(source.width, source.height) / TAPS)
  const copy = copyOfLevel(source, level)
  const shown = {
    x: part.x * copy.width,
    y: part.y * copy.height,
    width: part.width * copy.width,
    height: part.height * copy.height,
  }
  drawPlane(copy, target, shown, level > 0)
}

function copyOfLevel(plane: Plane, level: number): Plane {
  return level === 0 ? plane : nextCopy(copyOfLevel(plane, Math.max(0, level - 2)), level)
}

/** Of the copy to draw a picture from: 0 for itself. */
export function copyLevel(reduction: number, largest: number): number {
  return Math.max(0, Math.floor(Math.log(Math.min(largest, reduction / LEAST_REDUCTION)) / Math.log(STEP)))
}

/** Each is made of the last but one, so that small copies have been mixed half as often. */
export function nextCopy(plane: Plane, level: number): Plane {
  const { width, height } = plane
  const reduction = level === 1 ? STEP : STEP ** 2
  const small = emptyPlane({ width: Math.round(width / reduction), height: Math.round(height / reduction) })
  drawPlane(plane, small, { x: 0, y: 0, width, height }, level > 2)
  return small
}

/** Of the part, which may lie between pixels. A copy has already been mixed once. */
export function drawPlane(source: Plane, target: Plane, part: Rect, isCopy: boolean): void {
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

/** For each sample the first of the two that it lies between, and the share of the second. */
function neighbours(from: number, to: number, start: number, length: number) {
  const first = new Int32Array(to)
  const share = new Int32Array(to)
  for (let at = 0; at < to; at++) {
    const place = Math.min(from - 1, Math.max(0, (start + ((at + 0.5) * length) / to) * from - 0.5))
    first[at] = Math.max(0, Math.min(from - 2, Math.floor(place)))
    share[at] = Math.round((place - first[at]!) * UNIT)
  }
  return { first, share }
}
