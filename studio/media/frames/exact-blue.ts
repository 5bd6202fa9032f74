import { VideoSample } from 'mediabunny'
import { context2D } from '@/base/canvas-pool'
import { mapTuple } from '@/base/map-tuple'
import { giveBackBytes, takeBytes } from '@/base/spare-bytes'

/** Of the planes of eight bits; deeper ones have multiples. */
const BLACK = 16
const LUMA_RANGE = 219
const CHROMA_RANGE = 224
const GREY = 128

const LOSING_MATRICES: (string | null)[] = ['bt709', 'bt2020-ncl']

/** What a browser gets wrong, by the bits of a value. */
const losesBlueByDepth = new Map<number, boolean>()
const tablesByDepth = new Map<number, Record<'luma' | 'chroma', Uint16Array>>()

/**
 * Without a graphics card, browsers take too little blue from limited-range BT.709 and BT.2020, and with ten bits from
 * BT.601 too; from full range they take the right amount. Takes the sample, and answers it or the same picture in full
 * range.
 */
export async function withExactBlue(sample: VideoSample): Promise<VideoSample> {
  const depth = depthOf(sample.format)
  return depth !== null && mayLoseBlue(sample) && losesBlue(depth) ? toFullRange(sample, depth) : sample
}

/** The processor takes too little blue from such a picture. */
export function mayLoseBlue({
  format,
  colorSpace,
}: Pick<VideoSample | VideoFrame, 'format' | 'colorSpace'>): boolean {
  const depth = depthOf(format)
  const { matrix, fullRange } = colorSpace
  return !fullRange && depth !== null && (depth > 8 || LOSING_MATRICES.includes(matrix))
}

/** Takes the sample; it comes back as it is when its pixels can't be had. */
export async function toFullRange(sample: VideoSample, depth: number): Promise<VideoSample> {
  const { rotation, flip, timestamp, duration } = sample
  const frame = sample.toVideoFrame()
  try {
    const data = takeBytes(frame.allocationSize())
    const layout = await frame.copyTo(data)
    const values = depth > 8 ? new Uint16Array(data.buffer) : data
    const { luma, chroma } = tablesOf(depth)
    // A fourth plane is transparency, which has the full range already.
    for (const [plane, { offset }] of layout.slice(0, 3).entries()) {
      const end = layout[plane + 1]?.offset ?? data.length
      const table = plane === 0 ? luma : chroma
      const [from, to] = mapTuple([offset, end], (bytes) => bytes / values.BYTES_PER_ELEMENT)
      for (let at = from; at < to; at++) values[at] = table[values[at]!]!
    }
    const picture = new VideoFrame(data, {
      format: frame.format!,
      layout,
      timestamp: frame.timestamp,
      codedWidth: frame.visibleRect!.width,
      codedHeight: frame.visibleRect!.height,
      displayWidth: frame.displayWidth,
      displayHeight: frame.displayHeight,
      colorSpace: { ...frame.colorSpace.toJSON(), fullRange: true },
    })
    giveBackBytes(data)
    sample.close()
    return new VideoSample(picture, { rotation, flip, timestamp, duration })
  } catch {
    return sample
  } finally {
    frame.close()
  }
}

/** There is no graphics card: only then is blue lost. */
export function isDrawnByProcessor(): boolean {
  return losesBlue(8)
}

/** Null for pixels without planes of colour, and for those that only the decoder can read. */
function depthOf(format: string | null): number | null {
  const [, depth = '8'] = /^(?:I4\d\dA?|NV12)(?:P(\d+))?$/.exec(format ?? '') ?? [null, '']
  return Number(depth) || null
}

function losesBlue(depth: number): boolean {
  let loses = losesBlueByDepth.get(depth)
  if (loses === undefined) {
    loses = drawnBlue(depth) < 250
    losesBlueByDepth.set(depth, loses)
  }
  return loses
}

/** Of pure blue, from 0 to 255. */
function drawnBlue(depth: number): number {
  const side = 64
  const unit = 2 ** (depth - 8)
  const data = new (depth > 8 ? Uint16Array : Uint8Array)((side * side * 3) / 2)
  const chromaSize = (side * side) / 4
  data.fill(32 * unit, 0, side * side)
  data.fill(240 * unit, side * side, side * side + chromaSize)
  data.fill(118 * unit, side * side + chromaSize)
  const frame = new VideoFrame(data, {
    format: (depth > 8 ? `I420P${depth}` : 'I420') as VideoPixelFormat,
    codedWidth: side,
    codedHeight: side,
    timestamp: 0,
    colorSpace: { primaries: 'bt709', transfer: 'bt709', matrix: 'bt709', fullRange: false },
  })
  const context = context2D(new OffscreenCanvas(side, side))
  context.drawImage(frame, 0, 0)
  frame.close()
  return context.getImageData(side / 2, side / 2, 1, 1).data[2]!
}

function tablesOf(depth: number): Record<'luma' | 'chroma', Uint16Array> {
  let tables = tablesByDepth.get(depth)
  if (!tables) {
    const unit = 2 ** (depth - 8)
    const largest = 2 ** depth - 1
    const stretch = (start: number, range: number, middle: number) =>
      Uint16Array.from({ length: largest + 1 }, (_, value) => {
        const stretched = ((value - start * unit) * largest) / (range * unit) + middle * unit
        return Math.round(Math.min(largest, Math.max(0, stretched)))
      })
    tables = { luma: stretch(BLACK, LUMA_RANGE, 0), chroma: stretch(GREY, CHROMA_RANGE, GREY) }
    tablesByDepth.set(depth, tables)
  }
  return tables
}
