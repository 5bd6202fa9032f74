/*
 * Turns peaks into canvas bars, and pointer positions back into source time. Peaks are first
 * reduced to one level a column, and the levels are then painted around a centre line; the detail
 * window is laid over a band that is already drawn. The same two bands, overview above and detail
 * below, decide how a pointer position is read. Nothing is kept between calls, but the drawing
 * functions leave their fill, stroke and line width set on the context.
 */
import { clamp } from '@/base/clamp'
import type { Rect } from '@/base/geometry'
import type { CachedWaveform } from '../records'

const BAND_PADDING_PX = 5
const CENTER_LINE = 'rgb(255 255 255 / 13%)'
const OUTSIDE_SHADE = 'rgb(0 0 0 / 22%)'
const WINDOW_FILL = 'rgb(255 255 255 / 11%)'
const WINDOW_EDGE = 'rgb(238 238 238 / 70%)'
const RESEEK_FRAMES = 6

/** The loudest peak of each pixel column, 0 to 1; of stereo the louder side. */
export function computeWaveformColumns({
  peaks,
  sampleRate,
  stereo,
  durationSeconds,
  startTimeSeconds = 0,
  endTimeSeconds = durationSeconds,
  width,
  maxPeak,
}: Pick<CachedWaveform, 'peaks' | 'sampleRate' | 'stereo' | 'maxPeak'> & {
  durationSeconds: number
  startTimeSeconds?: number
  endTimeSeconds?: number
  width: number
}): Float32Array {
  const columns = new Float32Array(Math.max(0, Math.floor(width)))
  const valuesAFrame = stereo ? 2 : 1
  const frameCount = Math.floor(peaks.length / valuesAFrame)
  // Levels are relative to `maxPeak`. Where that is 0, dividing by 1 leaves the peaks as they are.
  const reference = maxPeak > 0 ? maxPeak : 1
  const start = clamp(startTimeSeconds, 0, durationSeconds)
  const span = Math.max(start, Math.min(durationSeconds, endTimeSeconds)) - start
  if (sampleRate <= 0 || span <= 0 || frameCount === 0) return columns
  const timeAt = (column: number) => start + (column / columns.length) * span
  for (let column = 0; column < columns.length; column++) {
    // Frames are rounded outwards, so neighbouring columns may share one and no peak falls between
    // them. At 200 frames a second, a column from 1 to 1.012 s reads frames 200 to 202. Columns
    // past the last frame repeat it.
    const first = clamp(Math.floor(timeAt(column) * sampleRate), 0, frameCount - 1)
    const end = Math.max(first + 1, Math.min(frameCount, Math.ceil(timeAt(column + 1) * sampleRate)))
    let loudest = 0
    for (let at = first * valuesAFrame; at < end * valuesAFrame; at++) {
      if (peaks[at]! > loudest) loudest = peaks[at]!
    }
    columns[column] = Math.min(1, loudest / reference)
  }
  return columns
}

/** Silence is a thin line. */
export function drawWaveformBars(
  context: CanvasRenderingContext2D,
  columns: Float32Array,
  { x, y, width, height }: Rect,
  fill: string,
  outline?: string,
): void {
  const center = y + height / 2
  const room = Math.max(1, height / 2 - BAND_PADDING_PX)
  const columnsAPixel = columns.length > 0 ? columns.length / Math.max(1, width) : 1
  context.fillStyle = fill
  for (let pixel = 0; pixel < width; pixel++) {
    // Columns and pixels need not match: 100 columns over 50 pixels take every second column. With
    // no columns the index is -1 and the level 0.
    const level = columns[Math.min(columns.length - 1, Math.floor(pixel * columnsAPixel))] ?? 0
    const half = Math.max(1, Math.round(level * room))
    context.fillRect(x + pixel, Math.round(center - half), 1, half * 2)
  }
  context.lineWidth = 1
  if (outline) {
    context.strokeStyle = outline
    // A line is centred on its path, so the half pixel makes it fill one row of pixels instead of
    // blurring over two.
    context.strokeRect(x + 0.5, y + 0.5, Math.max(0, width - 1), Math.max(0, height - 1))
  }
  context.strokeStyle = CENTER_LINE
  context.beginPath()
  context.moveTo(x, Math.round(center) + 0.5)
  context.lineTo(x + width, Math.round(center) + 0.5)
  context.stroke()
}

/** Marks in the band of the whole sound what the band below shows of it. */
export function drawDetailWindow(
  context: CanvasRenderingContext2D,
  startX: number,
  endX: number,
  bandX: number,
  bandWidth: number,
  bandTop: number,
  bandHeight: number,
): void {
  const left = Math.round(startX) + 0.5
  const width = Math.max(1, Math.round(endX - startX))
  const bandEnd = bandX + bandWidth
  context.fillStyle = OUTSIDE_SHADE
  context.fillRect(bandX, bandTop, Math.max(0, left - bandX), bandHeight)
  // A negative width would paint backwards over the window, so a window that reaches the edge gets
  // no shade there.
  context.fillRect(left + width, bandTop, Math.max(0, bandEnd - left - width), bandHeight)
  const top = bandTop + 1.5
  const height = Math.max(0, bandHeight - 3)
  context.fillStyle = WINDOW_FILL
  context.fillRect(left, top, width, height)
  context.strokeStyle = WINDOW_EDGE
  context.lineWidth = 1
  context.strokeRect(left, top, width, height)
}

/** Seconds of the source. The upper band shows all of it, the lower one the detail window. */
export function sourceMonitorTimeAt(pointer: {
  clientX: number
  clientY: number
  rect: { left: number; top: number; width: number }
  durationSeconds: number
  detailStartTimeSeconds: number
  detailEndTimeSeconds: number
  overviewHeight: number
}): number {
  const { clientX, clientY, rect, durationSeconds, overviewHeight } = pointer
  if (rect.width <= 0 || durationSeconds <= 0) return 0
  const share = clamp((clientX - rect.left) / rect.width, 0, 1)
  if (clientY - rect.top <= overviewHeight) return share * durationSeconds
  const start = clamp(pointer.detailStartTimeSeconds, 0, durationSeconds)
  // The end is held at or after the start, so a reversed window gives its start for every pointer
  // position.
  const end = clamp(pointer.detailEndTimeSeconds, start, durationSeconds)
  return start + share * (end - start)
}

/** Small differences go away by themselves while the video plays. */
export function shouldReseekVideo(
  video: Pick<HTMLVideoElement, 'seeking' | 'currentTime'>,
  seconds: number,
  fps: number,
): boolean {
  // At 24 frames a second, six frames are a quarter of a second. A seek under way is left to
  // finish.
  return !video.seeking && Math.abs(video.currentTime - seconds) * fps >= RESEEK_FRAMES
}
