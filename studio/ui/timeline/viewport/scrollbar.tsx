/*
 * Joins the general scroll bar to the timeline's view. Geometry is read from the view at each
 * call, and movement goes back through `scrollTimelineTo` or `zoomAndScroll`, which tell the
 * view's listeners, so that the thumb is placed again.
 */
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { useTimelineStore } from '@/document/core/timeline-store'
import { OverviewStrip } from './overview-strip'
import { type ScrollbarDragTarget, scrollbarDrag, scrollbarThumb } from './scrollbar-drag'
import { onTimelineView, scrollTimelineTo, timelineView, timelineWidth, zoomAndScroll } from './timeline-view'
import { ZoomScrollbar } from './zoom-scrollbar'

export function TimelineScrollbar() {
  return (
    <ZoomScrollbar readThumb={readThumb} follow={onTimelineView} grasp={grasp} turnPage={turnPage}>
      <OverviewStrip />
    </ZoomScrollbar>
  )
}

/** The bar is as wide as the view. */
function readThumb() {
  const { scrollLeft, viewportWidth } = timelineView()
  const size = { timelineWidth: timelineWidth(), viewportWidth, trackWidth: viewportWidth }
  return { ...size, ...scrollbarThumb({ ...size, scrollLeft }) }
}

/**
 * Called once at the press. What it returns gets the whole distance since then, not the last step,
 * so it has to measure against the bar as it was at the press.
 */
function grasp(dragTarget: ScrollbarDragTarget): (deltaX: number) => void {
  const { viewportWidth, ...bar } = readThumb()
  const snapshot = {
    ...bar,
    maxScrollLeft: bar.timelineWidth - viewportWidth,
    thumbTravel: bar.trackWidth - bar.thumbWidth,
  }
  // In seconds: 300 frames at 30 fps give 10.
  const contentDuration = activeTimelineEnd() / useTimelineStore.getState().fps
  return (deltaX) => {
    const next = scrollbarDrag({ dragTarget, snapshot, deltaX, viewportWidth, contentDuration })
    if (next?.zoom !== undefined) zoomAndScroll(next.zoom, next.scrollLeft)
    else if (next) scrollTimelineTo(next.scrollLeft)
  }
}

function turnPage(direction: 1 | -1): void {
  const { scrollLeft, viewportWidth } = timelineView()
  // From 500 in a view 1200 wide, back asks for -700, which the browser holds at 0.
  scrollTimelineTo(scrollLeft + direction * viewportWidth)
}
