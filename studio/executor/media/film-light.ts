import { ALL_FORMATS, Input, type VideoSample, VideoSampleSink } from 'mediabunny'
import { context2D } from '@/base/canvas-pool'
import '@/base/reader-worker'
import { mediaStartOf } from '@/assets/media-start'
import { mediaSourceOfWorker } from '@/media/workers/media-source'
import type { SourceRange } from '@/storage/records'

/** What every picture of a film looks like, in grey levels of 255. */
export interface FilmLight {
  /** Seconds of the source. */
  times: Float64Array<ArrayBuffer>
  luma: Float32Array<ArrayBuffer>
  /** From the darkest to the brightest part. */
  range: Float32Array<ArrayBuffer>
  /** How much a point changed on average since the picture before. */
  change: Float32Array<ArrayBuffer>
}

/** Points of a picture that are looked at. */
const COLUMNS = 64
const ROWS = 36
const POINTS = COLUMNS * ROWS
/** Into the frame, so that rounding does not read the one before. */
const INSET_SECONDS = 0.001
/** Their first plane holds the luma in bytes. */
const LUMA_FIRST = new Set(['I420', 'I420A', 'I422', 'I422A', 'I444', 'I444A', 'NV12'])

/** Decodes each picture, but draws none; null for a film without pictures that this browser can decode. */
export async function readFilmLight(
  film: Blob | string,
  { start, end }: SourceRange,
  isWanted: () => boolean,
): Promise<FilmLight | null> {
  const input = new Input({ source: mediaSourceOfWorker(film), formats: ALL_FORMATS })
  try {
    const track = await input.getPrimaryVideoTrack()
    if (!track || !(await track.canDecode())) return null
    const delay = await mediaStartOf(input)
    const seen: [time: number, luma: number, range: number, change: number][] = []
    let before: Uint8Array | undefined
    // Its own, as other films are read meanwhile.
    const memory = { planes: new Uint8Array(0) }
    for await (const sample of new VideoSampleSink(track).samples(
      start + INSET_SECONDS + delay,
      end + delay,
    )) {
      const time = sample.timestamp - delay
      const points = await pointsOf(sample, memory).finally(() => sample.close())
      if (!isWanted()) throw new Error('Cancelled.')
      seen.push([time, ...measurePoints(points, before)])
      before = points
    }
    const column = (at: number) => seen.map((measures) => measures[at]!)
    return {
      times: Float64Array.from(column(0)),
      luma: Float32Array.from(column(1)),
      range: Float32Array.from(column(2)),
      change: Float32Array.from(column(3)),
    }
  } finally {
    input.dispose()
  }
}

function measurePoints(points: Uint8Array, before = points): [luma: number, range: number, change: number] {
  let [sum, low, high, change] = [0, 255, 0, 0]
  for (let at = 0; at < POINTS; at++) {
    const level = points[at]!
    sum += level
    change += Math.abs(level - before[at]!)
    if (level < low) low = level
    if (level > high) high = level
  }
  return [sum / POINTS, high - low, change / POINTS]
}

let canvas: OffscreenCanvasRenderingContext2D | undefined

async function pointsOf(sample: VideoSample, memory: { planes: Uint8Array }): Promise<Uint8Array> {
  const points = new Uint8Array(POINTS)
  const frame = sample.toVideoFrame()
  try {
    if (!LUMA_FIRST.has(frame.format ?? '')) {
      canvas ??= context2D(new OffscreenCanvas(COLUMNS, ROWS), { willReadFrequently: true })
      canvas.drawImage(frame, 0, 0, COLUMNS, ROWS)
      const { data } = canvas.getImageData(0, 0, COLUMNS, ROWS)
      return points.map(
        (_, at) => 0.2126 * data[4 * at]! + 0.7152 * data[4 * at + 1]! + 0.0722 * data[4 * at + 2]!,
      )
    }
    if (memory.planes.length < frame.allocationSize()) memory.planes = new Uint8Array(frame.allocationSize())
    const { planes } = memory
    const [{ offset, stride }] = (await frame.copyTo(planes)) as [PlaneLayout]
    const { width, height } = frame.visibleRect!
    const [black, white] = frame.colorSpace.fullRange ? [0, 255] : [16, 235]
    for (let at = 0; at < POINTS; at++) {
      const x = Math.floor((((at % COLUMNS) + 0.5) * width) / COLUMNS)
      const y = Math.floor(((Math.floor(at / COLUMNS) + 0.5) * height) / ROWS)
      const level = planes[offset + y * stride + x]!
      points[at] = Math.max(0, Math.min(255, ((level - black) * 255) / (white - black)))
    }
    return points
  } finally {
    frame.close()
  }
}
