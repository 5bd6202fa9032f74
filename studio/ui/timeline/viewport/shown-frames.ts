import { startTransition, useEffect, useState } from 'react'
import type { FrameRange } from '@/editing/records'
import { onTimelineView, pixelsToFrame, timelineView } from './timeline-view'

/** Clips are drawn this far beside the view, at the least and when they are drawn anew. */
const OVERSCAN_PX = { least: 600, anew: 1500 }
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
    return onTimelineView(follow)
  }, [])
  return shown
}

function nextRange(shown: FrameRange): FrameRange {
  const needed = rangeWith(OVERSCAN_PX.least)
  const wanted = rangeWith(OVERSCAN_PX.anew)
  const isCovered = shown.start <= needed.start && shown.end >= needed.end
  const isTooWide = shown.end - shown.start > WIDEST_SHARE * (wanted.end - wanted.start)
  return isCovered && !isTooWide ? shown : wanted
}

function rangeWith(overscanPx: number): FrameRange {
  const { scrollLeft, viewportWidth } = timelineView()
  return {
    start: Math.max(0, Math.floor(pixelsToFrame(scrollLeft - overscanPx))),
    end: Math.ceil(pixelsToFrame(scrollLeft + viewportWidth + overscanPx)),
  }
}
