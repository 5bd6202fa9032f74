import type { Rect, Size } from '@/base/geometry'
import { LruCache } from '@/base/lru-cache'
import { mapTuple } from '@/base/map-tuple'
import { takeBytes } from '@/base/spare-bytes'
import { createBt709Packer } from '../export/bt709-frame'
import { copyLevel, drawPlane, emptyPlane, nextCopy, type Plane, SMALLEST_SIDE } from './plane-scaling'

const MAX_BYTES = 256 * 1024 ** 2
/** Rows that are read at once, as a photo has many millions of pixels. */
const STRIP_ROWS = 256

interface Still extends Size {
  source: CanvasImageSource
}

type Planes = readonly [luma: Plane, cb: Plane, cr: Plane]

/**
 * Pictures in planes and their smaller copies, by number and level. Each goes by itself: a large photo is only read to
 * make the copy that a film shows.
 */
const stills = new LruCache<string, Planes>({
  maxBytes: MAX_BYTES,
  sizeOf: (planes) => planes.reduce((sum, { data }) => sum + data.length, 0),
})
const numbers = new WeakMap<CanvasImageSource, number>()
let lastNumber = 0

/**
 * What shows of an opaque picture, `part` of it in its own pixels, as planes in BT.709 of an even size. It lies between
 * the pixels where its place does. To be given back.
 */
export function stillPlanes(still: Still, size: Size, part: Rect): Uint8Array<ArrayBuffer> {
  const reduction = Math.min(part.width / size.width, part.height / size.height)
  const smallest = Math.min(still.width, still.height) / SMALLEST_SIDE
  const level = copyLevel(reduction, smallest)
  const planes = takeBytes((size.width * size.height * 3) / 2)
  let start = 0
  for (const [index, source] of copyOfStill(still, level).entries()) {
    const { width, height } = index === 0 ? size : { width: size.width / 2, height: size.height / 2 }
    const [across, down] = [source.width / still.width, source.height / still.height]
    const shown = {
      x: part.x * across,
      y: part.y * down,
      width: part.width * across,
      height: part.height * down,
    }
    drawPlane(source, { data: planes.subarray(start), width, height }, shown, level > 0)
    start += width * height
  }
  return planes
}

/** For one that is closed. */
export function forgetStillPlanes(source: CanvasImageSource): void {
  const own = keyOf(source, '')
  for (const key of stills.keys()) if (key.startsWith(own)) stills.delete(key)
}

function copyOfStill(still: Still, level: number): Planes {
  const key = keyOf(still.source, level)
  const known = stills.get(key)
  if (known) return known
  const planes =
    level === 0
      ? readPlanes(still)
      : mapTuple(copyOfStill(still, Math.max(0, level - 2)), (plane) => nextCopy(plane, level))
  stills.set(key, planes)
  return planes
}

function keyOf(source: CanvasImageSource, level: number | ''): string {
  const number = numbers.get(source) ?? ++lastNumber
  numbers.set(source, number)
  return `${number}:${level}`
}

/** For formats that could have clear pixels. */
export function isOpaqueStill(still: Still): boolean {
  for (const { data } of pixelStrips(still)) {
    let common = -1
    for (const word of new Uint32Array(data.buffer)) common &= word
    if (common >>> 24 < 255) return false
  }
  return true
}

function readPlanes(still: Still): Planes {
  const { width, height } = still
  const half = { width: (width + 1) >> 1, height: (height + 1) >> 1 }
  const planes = mapTuple([{ width, height }, half, half] as const, emptyPlane)
  for (const { top, rows, data: pixels } of pixelStrips(still)) {
    const pack = createBt709Packer({ width, height: rows })
    const { data, layout } = pack(pixels, 'rgb')
    for (const [index, plane] of planes.entries()) {
      const { offset, stride } = layout[index]!
      const [first, length] = index === 0 ? [top, rows] : [top / 2, (rows + 1) >> 1]
      plane.data.set(data.subarray(offset, offset + length * stride), first * stride)
    }
  }
  return planes
}

function* pixelStrips({ source, width, height }: Still) {
  const canvas = new OffscreenCanvas(width, Math.min(height, STRIP_ROWS))
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.globalCompositeOperation = 'copy'
  for (let top = 0; top < height; top += STRIP_ROWS) {
    const rows = Math.min(STRIP_ROWS, height - top)
    context.drawImage(source, 0, -top)
    yield { top, rows, data: context.getImageData(0, 0, width, rows).data }
  }
}
