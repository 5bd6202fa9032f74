import type { PointerEvent } from 'react'
import { startTimelineDrag } from '@/editing/interaction/drag-session'
import {
  type FrameView,
  KeyframeViewStore,
  overviewThumbMetrics,
  resizeViewportFromThumbEdge,
  scrollFrames,
  showFrames,
} from './editor-view'

/** The thumb scrolls, its edges zoom. */
export function OverviewScrollbar() {
  return (
    <div className="quobrix-timeline-scrollbar" aria-hidden="true" onPointerDown={turnPage}>
      <div className="quobrix-scroll-thumb" ref={attachThumb} onPointerDown={startScroll}>
        <span data-edge="left" onPointerDown={(event) => startResize(event, 'left')} />
        <span data-edge="right" onPointerDown={(event) => startResize(event, 'right')} />
      </div>
    </div>
  )
}

/** The bar is as wide as the lanes. */
function currentThumb() {
  const { contentFrameMax, width, ...viewport } = KeyframeViewStore.getState()
  return overviewThumbMetrics({ viewport, contentFrameMax, trackWidth: width })
}

function attachThumb(thumb: HTMLElement | null): (() => void) | undefined {
  if (!thumb) return undefined
  const place = () => {
    const { thumbLeft, thumbWidth } = currentThumb()
    thumb.style.width = `${thumbWidth}px`
    thumb.style.transform = `translateX(${thumbLeft}px)`
  }
  place()
  return KeyframeViewStore.subscribe(place)
}

function startScroll(press: PointerEvent): void {
  const { thumbTravel, maxStartFrame, visibleFrameRange } = currentThumb()
  const { startFrame } = KeyframeViewStore.getState()
  startThumbDrag(press, (deltaX) => {
    const start = thumbTravel > 0 ? startFrame + (deltaX / thumbTravel) * maxStartFrame : startFrame
    return { startFrame: start, endFrame: start + visibleFrameRange }
  })
}

function startResize(press: PointerEvent, dragTarget: 'left' | 'right'): void {
  const { contentFrameMax, width: trackWidth, ...viewport } = KeyframeViewStore.getState()
  const { thumbWidth: dragStartThumbWidth } = currentThumb()
  startThumbDrag(press, (deltaX) =>
    resizeViewportFromThumbEdge({
      dragTarget,
      deltaX,
      dragStartThumbWidth,
      trackWidth,
      viewport,
      contentFrameMax,
    }),
  )
}

function startThumbDrag(press: PointerEvent, viewAt: (deltaX: number) => FrameView): void {
  if (press.button !== 0) return
  press.stopPropagation()
  startTimelineDrag(press.pointerId, {
    move: ({ clientX }) => showFrames(viewAt(clientX - press.clientX)),
    end() {},
    leave() {},
  })
}

/** A press beside the thumb. */
function turnPage({ button, clientX, currentTarget }: PointerEvent<HTMLElement>): void {
  if (button !== 0) return
  const { thumbLeft, visibleFrameRange } = currentThumb()
  const isBefore = clientX - currentTarget.getBoundingClientRect().left < thumbLeft
  scrollFrames(isBefore ? -visibleFrameRange : visibleFrameRange)
}
