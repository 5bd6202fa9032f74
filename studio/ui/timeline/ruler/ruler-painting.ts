/*
 * Paints the ticks of the ruler on canvas tiles and sets its time labels as elements. Both take
 * their interval from rulerTickInterval, so that a label belongs to each major tick. Tiles are
 * painted whole at each call, while labels are kept in a RulerLabels that the caller owns and
 * hands in again.
 */
import { IN_MEMORY } from '@/base/canvas-pool'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { useTimelineStore } from '@/document/core/timeline-store'
import { formatTimecode } from '@/document/values/timecode'
import { rulerTickInterval } from '@/editing/interaction/ruler-intervals'

type TickInterval = ReturnType<typeof rulerTickInterval>

const MAJOR_TICK_PX = 18
const MINOR_TICK_PX = 5
/** The light theme inverts the canvas. */
const MAJOR_TICK_COLOR = 'rgba(255, 255, 255, 0.30)'
const MINOR_TICK_COLOR = 'rgba(255, 255, 255, 0.14)'
const MOST_MAJORS_WITH_MINORS = 400
const CLOSEST_MINORS_PX = 6
const MOST_PIXEL_RATIO = 2

/** Beside the head of a playhead that rests at the start. */
const FIRST_LABEL_OFFSET_PX = 15
const LABEL_OFFSET_PX = 6
const LABEL_OVERSCAN_PX = 200
const MOST_LABELS = 200
const UNKNOWN_VIEWPORT_PX = 1000

/** The labels by their multiple of the interval, with the scale at which they were placed. */
export interface RulerLabels {
  byIndex: Map<number, HTMLElement>
  pixelsPerSecond?: number
  scaleKey?: string
}

/**
 * Positions are counted from the left edge of the tile. The last tile is cut to what is left: tile
 * 2 of 1000 px in a total of 2350 begins at 2000 and is 350 wide.
 */
export function paintRulerTile(
  canvas: HTMLCanvasElement,
  tileIndex: number,
  tileWidth: number,
  height: number,
  interval: TickInterval,
  secondsToPixels: (seconds: number) => number,
  totalWidth: number,
): void {
  const left = tileIndex * tileWidth
  const width = Math.min(tileWidth, totalWidth - left)
  const ratio = Math.min(MOST_PIXEL_RATIO, globalThis.devicePixelRatio || 1)
  // Setting the size also clears the canvas and resets its context, so the scaling below does not
  // add up when a tile is painted again.
  canvas.width = Math.ceil(width * ratio)
  canvas.height = Math.ceil(height * ratio)
  canvas.style.width = `${width}px`
  canvas.style.height = `${height}px`
  const context = canvas.getContext('2d', IN_MEMORY)
  const step = secondsToPixels(interval.intervalInSeconds)
  if (!context || step <= 0) return
  context.scale(ratio, ratio)
  context.clearRect(0, 0, width, height)

  const drawTicks = (positions: readonly number[], length: number, color: string) => {
    context.strokeStyle = color
    context.beginPath()
    for (const x of positions) {
      if (x < 0 || x > width) continue
      // Half a pixel more centres the line on one column of pixels instead of spreading it over
      // two.
      context.moveTo(Math.round(x) + 0.5, height - length)
      context.lineTo(Math.round(x) + 0.5, height)
    }
    context.stroke()
  }
  // Begins before the tile, because the minor ticks at its left edge are counted from a major tick
  // outside it. With left = 1024 and a step of 100 the majors run from 9 to 21, and drawTicks
  // skips those that fall outside.
  const first = Math.max(0, Math.floor(left / step) - 1)
  const last = Math.ceil((left + width) / step)
  const majors = Array.from({ length: last - first + 1 }, (_, at) => (first + at) * step - left)
  drawTicks(majors, MAJOR_TICK_PX, MAJOR_TICK_COLOR)
  const { minorTicks } = interval
  const spacing = step / minorTicks
  // Minor ticks are left out where they would crowd. A count of 0 gives no usable spacing and ends
  // here as well.
  if (minorTicks <= 0 || width / step >= MOST_MAJORS_WITH_MINORS || spacing < CLOSEST_MINORS_PX) return
  // An interval in n parts needs n - 1 lines between its majors.
  const minors = majors.flatMap((x) =>
    Array.from({ length: minorTicks - 1 }, (_, at) => x + spacing * (at + 1)),
  )
  drawTicks(minors, MINOR_TICK_PX, MINOR_TICK_COLOR)
}

/** Labels that are there already move only when the scale has changed. */
export function placeRulerLabels(
  container: HTMLElement,
  labels: RulerLabels,
  scrollLeft: number,
  viewportWidth: number,
  pixelsPerSecond: number,
  scaleKey: string,
): void {
  const interval = rulerTickInterval(pixelsPerSecond)
  const step = interval.intervalInSeconds * pixelsPerSecond
  if (step <= 0) return
  // Must be compared before the new scale is stored on the next line. The scale key stands for
  // what changes the texts at an equal zoom.
  const isRescaled = labels.pixelsPerSecond !== pixelsPerSecond || labels.scaleKey !== scaleKey
  Object.assign(labels, { pixelsPerSecond, scaleKey })

  // A view that has no width yet counts as 1000 px. At scroll 0 with a step of 100 px this ends at
  // 1200, which gives the labels 0 to 12.
  const end = scrollLeft + (viewportWidth || UNKNOWN_VIEWPORT_PX) + LABEL_OVERSCAN_PX
  const first = Math.floor(Math.max(0, scrollLeft - LABEL_OVERSCAN_PX) / step)
  const last = Math.min(Math.ceil(end / step), first + MOST_LABELS)
  // Labels out of range go first. A Map allows entries to be deleted while it is walked.
  for (const [index, label] of labels.byIndex) {
    if (index >= first && index <= last) continue
    label.remove()
    labels.byIndex.delete(index)
  }
  for (let index = first; index <= last; index++) {
    const known = labels.byIndex.get(index)
    if (known && !isRescaled) continue
    const label = known ?? document.createElement('span')
    const seconds = index * interval.intervalInSeconds
    const offset = index === 0 ? FIRST_LABEL_OFFSET_PX : LABEL_OFFSET_PX
    // Index 3 at one second and 100 px per second stands at 306px. At 180 px per second and half a
    // second it moves to 276px.
    label.style.left = `${seconds * pixelsPerSecond + offset}px`
    // The text is set again with the place, since the same index means another time once the
    // interval has changed.
    label.textContent = rulerTime(seconds, interval)
    if (known) continue
    label.className = 'quobrix-ruler-label'
    labels.byIndex.set(index, label)
    container.append(label)
  }
}

/** 01:15, with hours where there are any and frames where the ruler shows parts of a second. */
function rulerTime(seconds: number, { type }: TickInterval): string {
  const { fps } = useTimelineStore.getState()
  const time = formatTimecode(secondsToFrames(seconds, fps), fps)
  const parts = [time.minutes, time.seconds, ...(type === 'frame' ? [time.frames] : [])]
  if (time.hours > 0) parts.unshift(time.hours)
  return parts.map((part) => String(part).padStart(2, '0')).join(':')
}
