import { startTransition, useEffect, useState } from 'react'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import type { FrameRange } from '@/editing/records'
import { pixelsToFrame } from './scale'
import { onTimelineView, timelineView } from './timeline-view'

/** Clips are drawn this far beside the view: at the least, while a zoom gesture runs, and when drawn anew. */
const OVERSCAN_PX = { least: 600, zooming: 100, anew: 800 }
/** After zooming in, a range that is so much wider than needed is cut down. */
const WIDEST_SHARE = 3

/** The frames in or near the view: another range only when the view has come near its edge. */
export function useShownFrames(): FrameRange {
  const [shown, setShown] = useState<FrameRange>({ start: 0, end: 0 })
  useEffect(() => {
    let current: FrameRange = { start: 0, end: 0 }
    const follow = () => {
      const next = nextRange(current)
      if (next === current) return
      current = next
      startTransition(() => setShown(next))
    }
    follow()
    const releaseZoom = TimelineZoomStore.subscribe((state, previous) => {
      if (state.isZoomInteracting !== previous.isZoomInteracting) follow()
    })
    const releaseView = onTimelineView(follow)
    return () => {
      releaseZoom()
      releaseView()
    }
  }, [])
  return shown
}

function nextRange(shown: FrameRange): FrameRange {
  const { isZoomInteracting } = TimelineZoomStore.getState()
  const needed = rangeWith(isZoomInteracting ? OVERSCAN_PX.zooming : OVERSCAN_PX.least)
  const wanted = rangeWith(OVERSCAN_PX.anew)
  const isCovered = shown.start <= needed.start && shown.end >= needed.end
  const isTooWide = shown.end - shown.start > WIDEST_SHARE * (wanted.end - wanted.start)
  return isCovered && (isZoomInteracting || !isTooWide) ? shown : wanted
}

function rangeWith(overscanPx: number): FrameRange {
  const { scrollLeft, viewportWidth } = timelineView()
  return {
    start: Math.max(0, Math.floor(pixelsToFrame(scrollLeft - overscanPx))),
    end: Math.ceil(pixelsToFrame(scrollLeft + viewportWidth + overscanPx)),
  }
}
