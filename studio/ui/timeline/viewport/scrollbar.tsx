import type { PointerEvent } from 'react'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { useTimelineStore } from '@/document/core/timeline-store'
import { startTimelineDrag } from '@/editing/interaction/drag-session'
import { type ScrollbarDragTarget, scrollbarDrag, scrollbarThumb } from './scrollbar-drag'
import './scrollbar.css'
import { onTimelineView, scrollTimelineTo, timelineView, timelineWidth, zoomAndScroll } from './timeline-view'

/** The thumb scrolls, its edges zoom. */
export function TimelineScrollbar() {
  return (
    <div className="quobrix-timeline-scrollbar" aria-hidden="true" onPointerDown={jump}>
      <div
        className="quobrix-scroll-thumb"
        ref={attachThumb}
        onPointerDown={(event) => startDrag(event, 'thumb')}
      >
        <span data-edge="left" onPointerDown={(event) => startDrag(event, 'left')} />
        <span data-edge="right" onPointerDown={(event) => startDrag(event, 'right')} />
      </div>
    </div>
  )
}

function attachThumb(thumb: HTMLElement | null): (() => void) | undefined {
  if (!thumb) return undefined
  const place = () => {
    const { thumbLeft, thumbWidth } = currentThumb()
    thumb.style.width = `${thumbWidth}px`
    thumb.style.transform = `translateX(${thumbLeft}px)`
  }
  place()
  return onTimelineView(place)
}

/** The bar is as wide as the view. */
function currentThumb() {
  const { scrollLeft, viewportWidth } = timelineView()
  const size = { timelineWidth: timelineWidth(), viewportWidth, trackWidth: viewportWidth }
  return { ...size, ...scrollbarThumb({ ...size, scrollLeft }) }
}

function startDrag(press: PointerEvent<HTMLElement>, dragTarget: ScrollbarDragTarget): void {
  if (press.button !== 0) return
  press.stopPropagation()
  const { viewportWidth, ...bar } = currentThumb()
  const snapshot = {
    ...bar,
    maxScrollLeft: bar.timelineWidth - viewportWidth,
    thumbTravel: bar.trackWidth - bar.thumbWidth,
  }
  const contentDuration = activeTimelineEnd() / useTimelineStore.getState().fps
  startTimelineDrag(press.pointerId, {
    move({ clientX }) {
      const deltaX = clientX - press.clientX
      const next = scrollbarDrag({ dragTarget, snapshot, deltaX, viewportWidth, contentDuration })
      if (next?.zoom !== undefined) zoomAndScroll(next.zoom, next.scrollLeft)
      else if (next) scrollTimelineTo(next.scrollLeft)
    },
    end() {},
    leave() {},
  })
}

/** A press beside the thumb turns the page. */
function jump({ button, clientX, currentTarget }: PointerEvent<HTMLElement>): void {
  if (button !== 0) return
  const { thumbLeft, viewportWidth } = currentThumb()
  const isBefore = clientX - currentTarget.getBoundingClientRect().left < thumbLeft
  scrollTimelineTo(timelineView().scrollLeft + (isBefore ? -viewportWidth : viewportWidth))
}
