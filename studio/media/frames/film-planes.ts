import type { Rect, Size } from '@/base/geometry'
import { giveBackBytes, takeBytes } from '@/base/spare-bytes'
import { scalePlane } from './plane-scaling'

const BT709 = { primaries: 'bt709', transfer: 'bt709', matrix: 'bt709', fullRange: false } as const

const WHOLE: Rect = { x: 0, y: 0, width: 1, height: 1 }

/**
 * The planes of an I420 picture one behind the other, in a size whose sides are even. `part` is what shows of it, in
 * shares of its sides. They are to be given back.
 */
export async function filmPlanes(
  film: VideoFrame,
  { width, height }: Size,
  part = WHOLE,
): Promise<Uint8Array<ArrayBuffer>> {
  const from = film.visibleRect!
  const planes = takeBytes((width * height * 3) / 2)
  if (part === WHOLE && from.width === width && from.height === height) {
    await film.copyTo(planes)
    return planes
  }
  const half = { width: (from.width + 1) >> 1, height: (from.height + 1) >> 1 }
  const data = takeBytes(film.allocationSize())
  await film.copyTo(data)

  let [start, sourceStart] = [0, 0]
  for (const [plane, source] of [from, half, half].entries()) {
    const size = plane === 0 ? { width, height } : { width: width / 2, height: height / 2 }
    const samples = { width: source.width, height: source.height, data: data.subarray(sourceStart) }
    scalePlane(samples, { ...size, data: planes.subarray(start) }, part)
    start += size.width * size.height
    sourceStart += source.width * source.height
  }
  giveBackBytes(data)
  return planes
}

/** Gives back the planes; the colours are those of the film, else BT.709. */
export function frameOfPlanes(
  planes: Uint8Array<ArrayBuffer>,
  { width: codedWidth, height: codedHeight }: Size,
  film?: VideoFrame | null,
): VideoFrame {
  const picture = new VideoFrame(planes, {
    format: 'I420',
    codedWidth,
    codedHeight,
    colorSpace: film?.colorSpace.toJSON() ?? BT709,
    timestamp: film?.timestamp ?? 0,
  })
  giveBackBytes(planes)
  return picture
}
