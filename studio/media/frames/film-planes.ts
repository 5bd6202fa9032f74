import type { Rect, Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'

/** Bytes that are weighed at once: two in one word, with room above each. */
export const PAIR = 0x00ff00ff
export const PAIR_ROUNDING = 0x00800080
/** Of the two neighbours that a sample is mixed of. */
const UNIT = 256

const BT709 = { primaries: 'bt709', transfer: 'bt709', matrix: 'bt709', fullRange: false } as const

const WHOLE: Rect = { x: 0, y: 0, width: 1, height: 1 }

export interface Plane extends Size {
  data: Uint8Array<ArrayBuffer>
  /** From one row to the next. */
  stride: number
}

/**
 * The planes of an I420 picture one behind the other, in a size whose sides are even. `part` is what shows of it, in
 * shares of its sides.
 */
export async function filmPlanes(
  film: VideoFrame,
  { width, height }: Size,
  part = WHOLE,
): Promise<Uint8Array<ArrayBuffer>> {
  const from = film.visibleRect!
  const planes = new Uint8Array((width * height * 3) / 2)
  if (part === WHOLE && from.width === width && from.height === height) {
    await film.copyTo(planes)
    return planes
  }
  const chroma = { width: (from.width + 1) >> 1, height: (from.height + 1) >> 1 }
  const sources = mapTuple([from, chroma, chroma], emptyPlane)
  const [luma, blue, red] = mapTuple(sources, ({ data }) => data.length)
  const offsets = [0, luma, luma + blue]
  const data = new Uint8Array(luma + blue + red)
  await film.copyTo(data, {
    layout: sources.map(({ stride }, plane) => ({ offset: offsets[plane]!, stride })),
  })

  let start = 0
  for (const [plane, source] of sources.entries()) {
    const size = plane === 0 ? { width, height } : { width: width / 2, height: height / 2 }
    const target = { ...size, stride: size.width, data: planes.subarray(start) }
    scalePlane({ ...source, data: data.subarray(offsets[plane], offsets[plane + 1]) }, target, part)
    start += size.width * size.height
  }
  return planes
}

/** Takes the planes; the colours are those of the film, else BT.709. */
export function frameOfPlanes(
  planes: Uint8Array<ArrayBuffer>,
  { width: codedWidth, height: codedHeight }: Size,
  film?: VideoFrame | null,
): VideoFrame {
  const init = {
    format: 'I420' as const,
    codedWidth,
    codedHeight,
    colorSpace: film?.colorSpace.toJSON() ?? BT709,
    timestamp: film?.timestamp ?? 0,
    transfer: [planes.buffer],
  }
  return new VideoFrame(planes, init)
}

/** Its rows begin at whole words. */
export function emptyPlane({ width, height }: Size): Plane {
  const stride = (width + 3) & ~3
  return { width, height, stride, data: new Uint8Array(stride * height) }
}

/** Mixes neighbours, as encoders do that scale by themselves; below half the size it goes there by halves. */
export function scalePlane(source: Plane, target: Plane, part: Rect): void {
  const { width, height, stride, data } = target
  const half = { width: source.width >> 1, height: source.height >> 1 }
  if (half.width * part.width > width && half.height * part.height > height) {
    const halved = emptyPlane(half)
    scalePlane(source, halved, WHOLE)
    scalePlane(halved, target, part)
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
