import type { Rect, Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import { emptyPlane, scalePlane } from './plane-scaling'

const BT709 = { primaries: 'bt709', transfer: 'bt709', matrix: 'bt709', fullRange: false } as const

const WHOLE: Rect = { x: 0, y: 0, width: 1, height: 1 }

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
