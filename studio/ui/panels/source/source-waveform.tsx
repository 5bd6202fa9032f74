/*
 * Draws a sound twice on one canvas, whole above and in pages of eight seconds below, and seeks
 * where it is pressed. The waveform comes from a service and is repainted when it, the page or the
 * panel's size changes. The two playheads are elements of their own above the drawing, moved with
 * each frame of the clock without a repaint. The clock also decides the page, so playing and
 * scrubbing both turn it.
 */
import { type PointerEvent, useEffect, useState } from 'react'
import { IN_MEMORY } from '@/base/canvas-pool'
import { isAbortError } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { startPointerDrag } from '@/base/pointer-drag'
import { useElement } from '@/base/use-element'
import type { CachedWaveform } from '@/media/records'
import {
  computeWaveformColumns,
  drawDetailWindow,
  drawWaveformBars,
  sourceMonitorTimeAt,
} from '@/media/waveform/waveform-drawing'
import { waveformService } from '@/media/waveform/waveform-service'
import { usePlaybackClock } from '@/render/preview/player-context'
import type { MediaMetadata } from '@/storage/records'
import { useEachFrame } from './follow-clock'
import { goToSourceFrame } from './source-transport'

const OVERVIEW_HEIGHT_PX = 32
const BAND_GAP_PX = 4
const DETAIL_SECONDS = 8

const log = createLogger('SourceWaveform')

/** The whole sound above; below it the seconds around the playhead, which turn like pages. */
export function SourceWaveform({ media, url }: { media: MediaMetadata; url: string }) {
  const { id, duration } = media
  const clock = usePlaybackClock()
  const panel = useElement<HTMLDivElement>()
  const canvas = useElement<HTMLCanvasElement>()
  const overviewPlayhead = useElement<HTMLSpanElement>()
  const detailPlayhead = useElement<HTMLSpanElement>()
  const waveform = useWaveform(id, url)
  const [page, setPage] = useState(0)
  const start = page * DETAIL_SECONDS
  // The last page may be shorter: of 20 seconds, page 2 shows 16 to 20.
  const end = Math.min(duration, start + DETAIL_SECONDS)

  useEffect(() => {
    const paint = () => paintWaveform(canvas.current, waveform, { duration, start, end })
    // An observer also reports when it begins to observe, so this does the first painting as well
    // as those after a change of size.
    const sizes = new ResizeObserver(paint)
    sizes.observe(panel.current)
    return () => sizes.disconnect()
  }, [waveform, duration, start, end])

  useEachFrame((frame) => {
    const seconds = frame / clock.fps
    // Reckoned from the frame and not from the page in state, which catches up only with the next
    // render.
    const shownPage = Math.floor(seconds / DETAIL_SECONDS)
    const shownStart = shownPage * DETAIL_SECONDS
    const shownSeconds = Math.min(DETAIL_SECONDS, duration - shownStart)
    overviewPlayhead.current.style.left = `${(100 * seconds) / duration}%`
    // At 18 of 20 seconds the page starts at 16 and shows 4, so the playhead stands at 50%.
    detailPlayhead.current.style.left = `${(100 * (seconds - shownStart)) / shownSeconds}%`
    // Called for each frame, but the same page again changes nothing, so a repaint follows only
    // when the page turns.
    setPage(shownPage)
  })

  const scrub = (press: PointerEvent<HTMLElement>) => {
    if (press.button !== 0) return
    const rect = press.currentTarget.getBoundingClientRect()
    // The band stays the one that was pressed.
    const goTo = ({ clientX }: { clientX: number }) => {
      // The height is that of the press, so a drag that strays into the other band keeps its
      // scale. At ten frames a second the first page ends at 7.9 seconds here, frame 79; 8 seconds
      // would be frame 80, which is on the next page.
      const seconds = sourceMonitorTimeAt({
        clientX,
        clientY: press.clientY,
        rect,
        durationSeconds: duration,
        detailStartTimeSeconds: start,
        // A whole page to the right would turn it.
        detailEndTimeSeconds: Math.min(end, start + DETAIL_SECONDS - 1 / clock.fps),
        overviewHeight: OVERVIEW_HEIGHT_PX,
      })
      goToSourceFrame(clock, Math.floor(seconds * clock.fps))
    }
    goTo(press)
    startPointerDrag(press, { holder: press.currentTarget, move: goTo })
  }
  return (
    <div ref={panel} className="quobrix-source-waveform" onPointerDown={scrub}>
      <canvas ref={canvas} />
      <span ref={overviewPlayhead} style={{ top: 0, height: OVERVIEW_HEIGHT_PX }} />
      <span ref={detailPlayhead} style={{ top: OVERVIEW_HEIGHT_PX + BAND_GAP_PX, bottom: 0 }} />
    </div>
  )
}

function useWaveform(mediaId: string, url: string): CachedWaveform | null {
  const [waveform, setWaveform] = useState<CachedWaveform | null>(null)
  useEffect(() => {
    // Subscribed before the loading starts, so nothing that is reported meanwhile is missed.
    // Updates and the final result go into the same state.
    const release = waveformService.subscribe(mediaId, setWaveform)
    waveformService.getWaveform(mediaId, url).then(setWaveform, (error) => {
      // An aborted load is no failure and is not logged.
      if (!isAbortError(error)) log.warn(`Could not load the waveform of ${mediaId}`, error)
    })
    return release
  }, [mediaId, url])
  return waveform
}

function paintWaveform(
  canvas: HTMLCanvasElement,
  waveform: CachedWaveform | null,
  { duration, start, end }: { duration: number; start: number; end: number },
): void {
  const { clientWidth: width, clientHeight: height } = canvas
  const { devicePixelRatio } = window
  // Setting the size also empties the canvas and resets its scale, so the scaling below does not
  // pile up from one paint to the next.
  canvas.width = Math.round(width * devicePixelRatio)
  canvas.height = Math.round(height * devicePixelRatio)
  const context = canvas.getContext('2d', IN_MEMORY)
  // Comes after the emptying, so without a waveform the canvas is left blank. A duration of zero
  // would also be divided by below.
  if (!context || !waveform || duration <= 0) return
  context.scale(devicePixelRatio, devicePixelRatio)
  // The bars take the text colour that the styles give the canvas.
  const { color } = getComputedStyle(canvas)
  const overview = { x: 0, y: 0, width, height: OVERVIEW_HEIGHT_PX }
  const detailTop = OVERVIEW_HEIGHT_PX + BAND_GAP_PX
  const detail = { x: 0, y: detailTop, width, height: height - detailTop }
  const span = { ...waveform, durationSeconds: duration, width }
  drawWaveformBars(context, computeWaveformColumns(span), overview, color)
  // Marks in the overview which part the lower band shows: seconds 16 to 20 of 20, on a width of
  // 300, are 240 to 300.
  drawDetailWindow(
    context,
    (start / duration) * width,
    (end / duration) * width,
    0,
    width,
    0,
    OVERVIEW_HEIGHT_PX,
  )
  // The same width for a shorter span, so the page is drawn in finer detail than the overview.
  const columns = computeWaveformColumns({ ...span, startTimeSeconds: start, endTimeSeconds: end })
  drawWaveformBars(context, columns, detail, color)
}
