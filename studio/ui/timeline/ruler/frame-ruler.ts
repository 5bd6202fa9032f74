/*
 * Paints the visible part of a timeline ruler, with ticks along the bottom and timecodes above
 * them. The zoom decides how many frames lie between labels and between ticks; scrolling only
 * shifts which of them are drawn. Each call repaints the whole canvas, first the ticks as one
 * path, then the labels.
 */
import { IN_MEMORY } from '@/base/canvas-pool'
import { lastOf } from '@/base/known-entries'
import { formatTimecode } from '@/document/values/timecode'

const MOST_PIXEL_RATIO = 2
/** The first label stands some 30 px after its frame, and still clear of the second. */
const CLOSEST_LABELS_PX = 88
const CLOSEST_TICKS_PX = 7
const LONG_TICK_PX = 7
const SHORT_TICK_PX = 4
const TICK_OPACITY = 0.45
const LABEL_OFFSET_PX = 14
/** Past the playhead's head. */
const FIRST_LABEL_GAP_PX = 8

/** A ruler in frames on one canvas, as wide as what is seen of the timeline. */
export function paintFrameRuler({
  canvas,
  scrollLeft,
  viewportWidth,
  canvasHeight,
  pixelsPerSecond,
  fps,
}: {
  canvas: HTMLCanvasElement
  scrollLeft: number
  viewportWidth: number
  canvasHeight: number
  pixelsPerSecond: number
  fps: number
}): void {
  const context = canvas.getContext('2d', IN_MEMORY)
  // Past this, no division below has a zero divisor.
  if (!context || Math.min(viewportWidth, canvasHeight, pixelsPerSecond, fps) <= 0) return
  const ratio = Math.min(MOST_PIXEL_RATIO, globalThis.devicePixelRatio || 1)
  const width = Math.max(1, Math.round(viewportWidth * ratio))
  const height = Math.max(1, Math.round(canvasHeight * ratio))
  // Setting a canvas size, even to the same value, empties it and resets its context, so it is set
  // only on a change.
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
  canvas.style.width = `${viewportWidth}px`
  canvas.style.height = `${canvasHeight}px`
  context.setTransform(ratio, 0, 0, ratio, 0, 0)
  context.clearRect(0, 0, viewportWidth, canvasHeight)

  const { color, fontFamily } = getComputedStyle(canvas)
  context.strokeStyle = color
  context.fillStyle = color
  const pixelsPerFrame = pixelsPerSecond / fps
  const { labelSpacing, tickSpacing } = frameRulerSpacing(pixelsPerFrame, fps)
  const toX = (frame: number) => frame * pixelsPerFrame - scrollLeft
  // Starts on a multiple of the spacing at or before the left edge, so ticks keep their frames
  // while scrolling. With 5 frames between ticks and the edge at frame 303, the first is 300.
  const firstTick = Math.max(0, Math.floor(scrollLeft / pixelsPerFrame / tickSpacing) * tickSpacing)
  const lastFrame = Math.ceil((scrollLeft + viewportWidth) / pixelsPerFrame)

  context.globalAlpha = TICK_OPACITY
  context.lineWidth = 1 / ratio
  context.beginPath()
  for (let frame = firstTick; frame <= lastFrame; frame += tickSpacing) {
    // The centre of a device pixel, where a line one device pixel wide stays sharp. At ratio 2,
    // 10.3 becomes 21.5 / 2 = 10.75.
    const x = (Math.round(toX(frame) * ratio) + 0.5) / ratio
    context.moveTo(x, canvasHeight - (frame % labelSpacing === 0 ? LONG_TICK_PX : SHORT_TICK_PX))
    context.lineTo(x, canvasHeight)
  }
  context.stroke()

  context.globalAlpha = 1
  context.font = `300 10px ${fontFamily}`
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  const y = Math.max(5, canvasHeight - LABEL_OFFSET_PX)
  const firstLabel = Math.floor(firstTick / labelSpacing) * labelSpacing
  // Labels are centred on their frames, so one whose frame lies just outside either edge can still
  // reach into view.
  for (let frame = firstLabel; frame <= lastFrame + labelSpacing; frame += labelSpacing) {
    const x = toX(frame)
    const label = frameLabel(frame, fps)
    // The first is neither cut at the edge nor under the playhead; scrolled away it leaves with its tick.
    const leastX =
      frame === 0 && scrollLeft <= 0 ? context.measureText(label).width / 2 + FIRST_LABEL_GAP_PX : x
    context.fillText(label, Math.max(leastX, x), y)
  }
  context.textAlign = 'start'
}

/** Whole frames; ticks divide the distance of two labels. */
function frameRulerSpacing(
  pixelsPerFrame: number,
  fps: number,
): { labelSpacing: number; tickSpacing: number } {
  const second = Math.max(1, Math.round(fps))
  // At 30 fps and 100 px a second a frame is 3.33 px wide. Labels need 88 px, which 10 frames (33
  // px) miss and 30 frames (100 px) reach. Ticks need 7 px: 2 frames give 6.7, so they stand every
  // 5, which divides 30.
  const spacings = [1, 2, 5, 10, ...[1, 2, 5, 10, 30, 60, 120, 300, 600, 1800].map((count) => count * second)]
  const fits = (frames: number, closestPx: number) => frames * pixelsPerFrame >= closestPx
  // Zoomed out beyond the last choice, labels keep 1800 seconds and may stand closer than wanted.
  const labelSpacing = spacings.find((frames) => fits(frames, CLOSEST_LABELS_PX)) ?? lastOf(spacings)
  const tickSpacing =
    spacings.find((frames) => labelSpacing % frames === 0 && fits(frames, CLOSEST_TICKS_PX)) ?? labelSpacing
  return { labelSpacing, tickSpacing }
}

function frameLabel(frame: number, fps: number): string {
  const { hours, minutes, seconds, frames } = formatTimecode(frame, fps)
  const parts = hours > 0 ? [hours, minutes, seconds, frames] : [minutes, seconds, frames]
  return parts.map((part) => String(part).padStart(2, '0')).join(':')
}
