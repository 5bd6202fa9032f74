import { TimelineZoomStore } from '@/document/core/zoom-store'
import { createMoveQueue } from '@/editing/interaction/drag-session'
import { scrollTimelineTo, timelineView, zoomTimeline } from './timeline-view'

const PIXELS_PER_LINE = 16
const ZOOM_PER_PIXEL = 0.006
/** A notch of a mouse wheel gives more than a pinch of two fingers. */
const MOST_ZOOM_PIXELS = 50

interface WheelTurn {
  inTime: number
  down: number
  zoom: number
  anchorPx: number
}

/**
 * Taken over from the browser, so that lanes and headers move together. Plain it scrolls the tracks, or in time where
 * all of them show; with Shift always in time; with Control, Command or Alt it zooms at the pointer.
 */
export function attachWheel(area: HTMLElement, scroller: HTMLElement, pane: HTMLElement): () => void {
  let waiting: WheelTurn | null = null
  const turns = createMoveQueue(({ inTime, down, zoom, anchorPx }: WheelTurn) => {
    waiting = null
    if (zoom) zoomTimeline(TimelineZoomStore.getState().level * Math.exp(-zoom * ZOOM_PER_PIXEL), anchorPx)
    if (inTime) scrollTimelineTo(timelineView().scrollLeft + inTime)
    if (down) pane.scrollTop += down
  })
  const roll = (event: WheelEvent) => {
    event.preventDefault()
    const unit = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? PIXELS_PER_LINE : 1
    const [x, y] = [event.deltaX * unit, event.deltaY * unit]
    const isZoom = event.ctrlKey || event.metaKey || event.altKey
    const isInTime = event.shiftKey || pane.scrollHeight <= pane.clientHeight
    const { inTime = 0, down = 0, zoom = 0 } = waiting ?? {}
    waiting = {
      inTime: inTime + (isZoom ? 0 : isInTime ? x + y : x),
      down: down + (isZoom || isInTime ? 0 : y),
      zoom: zoom + (isZoom ? Math.max(-MOST_ZOOM_PIXELS, Math.min(MOST_ZOOM_PIXELS, y)) : 0),
      anchorPx: Math.max(0, event.clientX - scroller.getBoundingClientRect().left),
    }
    turns.queue(waiting)
  }
  area.addEventListener('wheel', roll, { passive: false })
  return () => {
    turns.cancel()
    area.removeEventListener('wheel', roll)
  }
}
