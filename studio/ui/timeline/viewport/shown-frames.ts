import { startTransition, useEffect, useState } from 'react'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import type { FrameRange } from '@/editing/records'
import { pixelsToFrame } from './scale'
import { onTimelineView, timelineView } from './timeline-view'

/**
 * Clips are drawn this far beside the view: at the least, while a zoom gesture runs, and when drawn anew. The further
 * the last is from the first, the fewer frames of a scroll have a lane to draw.
 */
const OVERSCAN_PX = { least: 600, zooming: 100, anew: 1200 }
/** After zooming in, a range that is so much wider than needed is cut down. */
const WIDEST_SHARE = 3
/** What lies beside the view can wait: lanes take turns, so that no frame has to draw them all. */
const LANES_A_FRAME = 2

const waitingLanes = new Set<() => void>()
let isTurnAwaited = false

/** The frames of a lane in or near the view: another range only when the view has come near its edge. */
export function useShownFrames(): FrameRange {
  const [shown, setShown] = useState(() => rangeWith(OVERSCAN_PX.anew))
  useEffect(() => {
    let current = rangeWith(OVERSCAN_PX.anew)
    const refresh = () => {
      current = nextRange(current)
      startTransition(() => setShown(current))
    }
    const follow = () => {
      const next = nextRange(current)
      if (next === current) return
      // Cut down after zooming in, it goes with the new scale: at that, a line of captions in it would show each word.
      if (covers(current, rangeWith(0)) && !covers(current, next)) takeTurn(refresh)
      else refresh()
    }
    refresh()
    const releases = [
      onTimelineView(follow),
      TimelineZoomStore.subscribe((state, previous) => {
        if (state.isZoomInteracting !== previous.isZoomInteracting) follow()
      }),
    ]
    return () => {
      waitingLanes.delete(refresh)
      for (const release of releases) release()
    }
  }, [])
  return shown
}

function takeTurn(refresh: () => void): void {
  waitingLanes.add(refresh)
  if (!isTurnAwaited) requestAnimationFrame(runTurns)
  isTurnAwaited = true
}

function runTurns(): void {
  for (const refresh of [...waitingLanes].slice(0, LANES_A_FRAME)) {
    waitingLanes.delete(refresh)
    refresh()
  }
  isTurnAwaited = waitingLanes.size > 0
  if (isTurnAwaited) requestAnimationFrame(runTurns)
}

function nextRange(shown: FrameRange): FrameRange {
  const { isZoomInteracting } = TimelineZoomStore.getState()
  const needed = rangeWith(isZoomInteracting ? OVERSCAN_PX.zooming : OVERSCAN_PX.least)
  const wanted = rangeWith(OVERSCAN_PX.anew)
  const isTooWide = shown.end - shown.start > WIDEST_SHARE * (wanted.end - wanted.start)
  return covers(shown, needed) && (isZoomInteracting || !isTooWide) ? shown : wanted
}

function covers(range: FrameRange, needed: FrameRange): boolean {
  return range.start <= needed.start && range.end >= needed.end
}

function rangeWith(overscanPx: number): FrameRange {
  const { scrollLeft, viewportWidth } = timelineView()
  return {
    start: Math.max(0, Math.floor(pixelsToFrame(scrollLeft - overscanPx))),
    end: Math.ceil(pixelsToFrame(scrollLeft + viewportWidth + overscanPx)),
  }
}
