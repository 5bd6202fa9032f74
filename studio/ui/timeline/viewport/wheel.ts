import { createMoveQueue } from '@/base/pointer-drag'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import { scrollTimelineTo, timelineView, zoomTimeline } from './timeline-view'

const PIXELS_PER_LINE = 16
const ZOOM_PER_PIXEL = 0.006
/** A notch of a mouse wheel gives more than a pinch of two fingers. */
const MOST_ZOOM_PIXELS = 50

/** What the wheel has turned since the last frame, in pixels. */
interface WheelTurn {
  x: number
  y: number
  zoom: number
  isInTime: boolean
  clientX: number
}

/**
 * Taken over from the browser, so that lanes and headers move together. Plain it scrolls the tracks, or in time where
 * all of them show; with Shift always in time; with Control, Command or Alt it zooms at the pointer.
 */
export function attachWheel(area: HTMLElement, scroller: HTMLElement, pane: HTMLElement): () => void {
  let waiting: WheelTurn | null = null
  const turns = createMoveQueue(({ x, y, zoom, isInTime, clientX }: WheelTurn) => {
    waiting = null
    if (zoom) {
      const anchorPx = Math.max(0, clientX - scroller.getBoundingClientRect().left)
      zoomTimeline(TimelineZoomStore.getState().level * Math.exp(-zoom * ZOOM_PER_PIXEL), anchorPx)
      return
    }
    const scrollsTracks = !isInTime && y !== 0 && pane.scrollHeight > pane.clientHeight
    if (scrollsTracks) pane.scrollTop += y
    const inTime = scrollsTracks ? x : x + y
    if (inTime) scrollTimelineTo(timelineView().scrollLeft + inTime)
  })
  const roll = (event: WheelEvent) => {
    event.preventDefault()
    const unit = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? PIXELS_PER_LINE : 1
    const isZoom = event.ctrlKey || event.metaKey || event.altKey
    const { x = 0, y = 0, zoom = 0 } = waiting ?? {}
    const turnedY = event.deltaY * unit
    waiting = {
      x: isZoom ? 0 : x + event.deltaX * unit,
      y: isZoom ? 0 : y + turnedY,
      zoom: isZoom ? zoom + Math.max(-MOST_ZOOM_PIXELS, Math.min(MOST_ZOOM_PIXELS, turnedY)) : 0,
      isInTime: event.shiftKey,
      clientX: event.clientX,
    }
    turns.queue(waiting)
  }
  area.addEventListener('wheel', roll, { passive: false })
  return () => {
    turns.cancel()
    area.removeEventListener('wheel', roll)
  }
}
