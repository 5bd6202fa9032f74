import type { Rect, Size } from '@/base/geometry'
import { LEAST_REDUCTION, REACH, REACH_OF_PAIRS } from '@/gpu/compositing/picture-sharpness'
import loopsCode from './plane-scaling.wat'

/** That each sample is mixed of, in a row and in a column. */
const TAPS = 4
/** Their shares together; a slow zoom moves a picture by far less than a pixel. */
const UNIT = 256
/** Bytes that the loops work on at once. */
const VECTOR = 16
const MEMORY_PAGE = 1 << 16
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
}

export function emptyPlane({ width, height }: Size): Plane {
  return { width, height, data: new Uint8Array(width * height) }
}

/** `part` is in shares of its sides. Mixes neighbours, as encoders do that scale by themselves, down to half the size. */
export function scalePlane(source: Plane, target: Plane, part: Rect): void {
  const { width, height } = target
  const across = (source.width * part.width) / width
  const down = (source.height * part.height) / height
  if (Math.min(across, down) > LARGEST_REDUCTION_OF_PAIRS && Math.min(source.width, source.height) >= TAPS) {
    drawSmaller(source, target, part)
    return
  }
  const rows = pairsOf(source.height, height, part.y, part.height)
  const columns = pairsOf(source.width, width, part.x, part.width)
  mixPlane(source, target, rows, columns)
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
  mixPlane(source, target, rows, columns)
}

interface Taps {
  first: Int32Array
  shares: Int16Array
}

/** Those of `plane-scaling.wat`; they take places in their memory. */
interface Loops {
  memory: WebAssembly.Memory
  mixRows(rows: number, stride: number, upper: number, lower: number, mixed: number, end: number): void
  mixColumns(places: number, shares: number, drawn: number, end: number): void
}

let loops: Loops | undefined

function mixPlane(source: Plane, target: Plane, rows: Taps, columns: Taps): void {
  loops ??= new WebAssembly.Instance(new WebAssembly.Module(loopsCode)).exports as unknown as Loops
  const { memory, mixRows, mixColumns } = loops
  const { width } = source
  let end = 0
  /** The last vector reaches past what it is for. */
  const reserve = (length: number) => {
    const start = end
    end = (start + length + 2 * VECTOR) & -VECTOR
    return start
  }
  // The first, so that the places of columns count from it.
  const mixed = reserve(width)
  const places = reserve(columns.first.byteLength)
  const shares = reserve(columns.shares.byteLength)
  const drawn = reserve(target.width)
  const samples = reserve(TAPS * width)
  const missing = end - memory.buffer.byteLength
  if (missing > 0) memory.grow(Math.ceil(missing / MEMORY_PAGE))

  const bytes = new Uint8Array(memory.buffer)
  new Int32Array(memory.buffer, places).set(columns.first)
  new Int16Array(memory.buffer, shares).set(columns.shares)
  const row = bytes.subarray(drawn, drawn + target.width)
  const pairs = new Int32Array(rows.shares.buffer)
  const left = columns.first[0]!
  const right = columns.first[target.width - 1]! + TAPS
  for (let y = 0; y < target.height; y++) {
    const start = rows.first[y]! * width
    bytes.set(source.data.subarray(start, start + TAPS * width), samples)
    mixRows(samples + left, width, pairs[2 * y]!, pairs[2 * y + 1]!, mixed + left, mixed + right)
    mixColumns(places, shares, drawn, drawn + target.width)
    target.data.set(row, y * target.width)
  }
}

/** In whole fours, as columns are mixed. */
function emptyTaps(samples: number): Taps {
  const count = Math.ceil(samples / 4) * 4
  return { first: new Int32Array(count), shares: new Int16Array(count * TAPS) }
}

/** For each sample the first of those that it is mixed of, and the shares of all. */
function tapsOf(count: number, samples: number, start: number, length: number, isCopy: boolean): Taps {
  const { first, shares } = emptyTaps(samples)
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

/** For each sample the two that it lies between. */
function pairsOf(count: number, samples: number, start: number, length: number): Taps {
  const { first, shares } = emptyTaps(samples)
  for (let at = 0; at < samples; at++) {
    const place = Math.min(count - 1, Math.max(0, (start + ((at + 0.5) * length) / samples) * count - 0.5))
    const lower = Math.max(0, Math.min(count - 2, Math.floor(place)))
    first[at] = Math.max(0, Math.min(count - TAPS, lower))
    const tap = at * TAPS + lower - first[at]!
    shares[tap + 1] = Math.round((place - lower) * UNIT)
    shares[tap] = UNIT - shares[tap + 1]!
  }
  return { first, shares }
}
