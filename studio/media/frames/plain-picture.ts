import type { VideoSample } from 'mediabunny'
import type { Size } from '@/base/geometry'
import { giveBackBytes, takeBytes } from '@/base/spare-bytes'
import { frameOfPlanes } from './film-planes'

/** Planes of luma and chroma: how the chroma is reduced, and the bits of a value. */
const PLANAR = /^I4(20|22|44)(?:P(\d+))?$/

interface SourcePlane extends Size {
  data: Uint8Array | Uint16Array
  /** From one row to the next. */
  stride: number
}

/**
 * The picture of a sample as people see it: upright, with eight bits and halved chroma. One that has no planes comes as
 * it is; null for one that can't be turned.
 */
export async function plainPicture(sample: VideoSample): Promise<VideoFrame | null> {
  const { format, rotation, flip } = sample
  const film = sample.toVideoFrame()
  const { width, height } = film.visibleRect!
  const [, chroma, depth = '8'] = PLANAR.exec(format ?? '') ?? []
  const canChange = chroma !== undefined && width % 2 === 0 && height % 2 === 0
  if (!flip && rotation === 0 && (format === 'I420' || !canChange)) return film
  try {
    return flip || !canChange ? null : await upright(film, rotation, chroma, Number(depth))
  } finally {
    film.close()
  }
}

async function upright(
  film: VideoFrame,
  rotation: VideoSample['rotation'],
  chroma: string,
  depth: number,
): Promise<VideoFrame> {
  const stored = takeBytes(film.allocationSize())
  const layout = await film.copyTo(stored)
  const bytes = depth > 8 ? 2 : 1
  const values = depth > 8 ? new Uint16Array(stored.buffer) : stored
  const { width, height } = film.visibleRect!
  const size = rotation % 180 === 0 ? { width, height } : { width: height, height: width }
  const planes = takeBytes((width * height * 3) / 2)
  const codes = new Uint8ClampedArray(planes.buffer)
  let start = 0
  for (const [plane, { offset, stride }] of layout.entries()) {
    const source = { data: values.subarray(offset / bytes), stride: stride / bytes, width, height }
    const isChroma = plane > 0
    if (isChroma && chroma !== '44') source.width /= 2
    if (isChroma && chroma === '20') source.height /= 2
    const target = isChroma ? { width: size.width / 2, height: size.height / 2 } : size
    turnPlane(source, rotation, codes.subarray(start), target, depth - 8)
    start += target.width * target.height
  }
  giveBackBytes(stored)
  return frameOfPlanes(planes, size, film)
}

/** Where the target has fewer samples, each is the mean of four or of two. */
function turnPlane(
  { data, stride, width, height }: SourcePlane,
  rotation: VideoSample['rotation'],
  target: Uint8ClampedArray,
  size: Size,
  extraBits: number,
): void {
  const isTurned = rotation % 180 !== 0
  const across = width / (isTurned ? size.height : size.width)
  const down = height / (isTurned ? size.width : size.height)
  const [right, below] = [across - 1, (down - 1) * stride]
  const [lastColumn, lastRow] = [width - across, (height - down) * stride]
  const [first, step, row] = {
    0: [0, across, down * stride],
    90: [lastRow, -down * stride, across],
    180: [lastRow + lastColumn, -across, -down * stride],
    270: [lastColumn, down * stride, -across],
  }[rotation] as [number, number, number]
  if (across * down === 1 && extraBits === 0) {
    turnBytes(data, target, size, { first, step, row })
    return
  }
  const shift = 2 + extraBits
  const half = 1 << (shift - 1)
  for (let y = 0, to = 0; y < size.height; y++) {
    for (let x = 0, at = first + y * row; x < size.width; x++, at += step, to++) {
      const sum = data[at]! + data[at + right]! + data[at + below]! + data[at + below + right]!
      target[to] = (sum + half) >> shift
    }
  }
}

/** Phones film lying on their side. */
function turnBytes(
  data: Uint8Array | Uint16Array,
  target: Uint8ClampedArray,
  { width, height }: Size,
  { first, step, row }: { first: number; step: number; row: number },
): void {
  for (let y = 0, to = 0; y < height; y++) {
    for (let x = 0, at = first + y * row; x < width; x++, at += step, to++) target[to] = data[at]!
  }
}
