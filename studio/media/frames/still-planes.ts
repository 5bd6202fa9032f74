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

/** Pictures in planes, each with the smaller copies that were needed. */
const stills = new LruCache<CanvasImageSource, Planes[]>({
  maxBytes: MAX_BYTES,
  sizeOf: ([largest]) => 3 * largest![0].data.length,
})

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
  for (const [index, source] of levelOf(levelsOf(still), level).entries()) {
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
  stills.delete(source)
}

function levelsOf(still: Still): Planes[] {
  const known = stills.get(still.source)
  if (known) return known
  const levels = [readPlanes(still)]
  stills.set(still.source, levels)
  return levels
}

function levelOf(levels: Planes[], level: number): Planes {
  levels[level] ??= mapTuple(levelOf(levels, Math.max(0, level - 2)), (plane) => nextCopy(plane, level))
  return levels[level]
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
      const [first, length] = index === 0 ? [top, rows] : [top / 2, (rows + 1) >> 1]
      plane.data.set(data.subarray(offset, offset + length * stride), first * stride)
    }
  }
  return planes
}
