/*
 * Works out what a drag on the scroll bar does to scroll position and zoom, as plain arithmetic on
 * a snapshot taken when the drag began. Moving the thumb only scrolls. Moving an edge picks a new
 * thumb width, derives the zoom that gives it, and then recomputes width, scroll position and
 * thumb from that zoom.
 */
import { clamp } from '@/base/clamp'
import { MAX_ZOOM_LEVEL, MIN_ZOOM_LEVEL } from '@/document/core/zoom-store'
import { timelineEndRoom, timelineScrollWidth } from '@/editing/interaction/viewport'
import { PIXELS_PER_SECOND_AT_LEVEL_1 } from './scale'

export type ScrollbarDragTarget = 'thumb' | 'left' | 'right'

/** The bar as the drag began, in pixels. */
export interface ScrollbarSnapshot {
  timelineWidth: number
  maxScrollLeft: number
  thumbLeft: number
  thumbWidth: number
  /** The width of the track less that of the thumb. */
  thumbTravel: number
  trackWidth: number
}

interface ScrollbarDragResult {
  timelineWidth: number
  scrollLeft: number
  thumbLeft: number
  thumbWidth: number
  /** Only where an edge was dragged. */
  zoom?: number
}

export const MIN_THUMB_PX = 32

/** The thumb's share of its track is the view's share of the timeline. */
export function scrollbarThumb({
  timelineWidth,
  viewportWidth,
  trackWidth,
  scrollLeft,
  minThumbWidth = MIN_THUMB_PX,
}: {
  timelineWidth: number
  viewportWidth: number
  trackWidth: number
  scrollLeft: number
  minThumbWidth?: number
}): { thumbWidth: number; thumbLeft: number } {
  const share = timelineWidth > 0 ? Math.min(1, viewportWidth / timelineWidth) : 1
  // 1000 px of 10,100 on a track of 1000 give a thumb of 99. For 100,000 px it would be 10 and is
  // raised to 32, but never beyond the track.
  const thumbWidth = Math.min(trackWidth, Math.max(minThumbWidth, trackWidth * share))
  const maxScrollLeft = timelineWidth - viewportWidth
  const progress = maxScrollLeft > 0 ? clamp(scrollLeft / maxScrollLeft, 0, 1) : 0
  // Progress counts over the free travel, not the whole track, so a widened thumb still reaches
  // both ends exactly.
  return { thumbWidth, thumbLeft: progress * (trackWidth - thumbWidth) }
}

/** Null where there is nothing to scroll or to zoom. */
export function scrollbarDrag({
  dragTarget,
  snapshot,
  deltaX,
  viewportWidth,
  contentDuration,
}: {
  dragTarget: ScrollbarDragTarget
  snapshot: ScrollbarSnapshot
  /**
   * The whole way since the drag began, not since the last move, as it is added to the snapshot.
   */
  deltaX: number
  viewportWidth: number
  /** Seconds. */
  contentDuration: number
}): ScrollbarDragResult | null {
  const { timelineWidth, maxScrollLeft, thumbLeft, thumbWidth, thumbTravel, trackWidth } = snapshot
  if (dragTarget === 'thumb') {
    if (thumbTravel <= 0 || maxScrollLeft <= 0) return null
    const nextThumbLeft = clamp(thumbLeft + deltaX, 0, thumbTravel)
    const scrollLeft = (nextThumbLeft / thumbTravel) * maxScrollLeft
    return { timelineWidth, scrollLeft, thumbLeft: nextThumbLeft, thumbWidth }
  }
  if (contentDuration <= 0) return null
  const { nextZoom, nextTimelineWidth, nextScrollLeft } = scrollbarEdgeZoom({
    dragTarget,
    deltaX,
    dragStartThumbLeft: thumbLeft,
    dragStartThumbWidth: thumbWidth,
    trackWidth,
    viewportWidth,
    contentDuration,
  })
  const next = { timelineWidth: nextTimelineWidth, scrollLeft: nextScrollLeft }
  // The thumb is measured again, because the limits of the zoom can give it another width than the
  // pointer asked for.
  return { ...next, ...scrollbarThumb({ ...next, viewportWidth, trackWidth }), zoom: nextZoom }
}

/** The zoom at which the view fills the dragged thumb; the thumb's other edge stays. */
function scrollbarEdgeZoom({
  dragTarget,
  deltaX,
  dragStartThumbLeft,
  dragStartThumbWidth,
  trackWidth,
  viewportWidth,
  contentDuration,
  minThumbWidth = MIN_THUMB_PX,
}: {
  dragTarget: 'left' | 'right'
  deltaX: number
  dragStartThumbLeft: number
  dragStartThumbWidth: number
  trackWidth: number
  viewportWidth: number
  contentDuration: number
  minThumbWidth?: number
}) {
  const widthAt = (zoom: number) => {
    const contentWidth = contentDuration * zoom * PIXELS_PER_SECOND_AT_LEVEL_1
    return timelineScrollWidth({ contentWidth, viewportWidth })
  }
  // At the lowest zoom the thumb is at its widest; a wider one would need a zoom below the limit.
  const { thumbWidth: widestThumb } = scrollbarThumb({
    timelineWidth: widthAt(MIN_ZOOM_LEVEL),
    viewportWidth,
    trackWidth,
    scrollLeft: 0,
    minThumbWidth,
  })
  const isLeft = dragTarget === 'left'
  // A thumb of 99 becomes 59 with the right edge moved by -40, and 159 with the left edge moved by
  // -60.
  const targetThumbWidth = clamp(
    dragStartThumbWidth + (isLeft ? -deltaX : deltaX),
    minThumbWidth,
    Math.max(minThumbWidth, widestThumb),
  )
  // The reverse of the share in scrollbarThumb: a thumb of 59 on a track of 1000 needs a timeline
  // of about 16,949 px for a view of 1000.
  const wantedWidth =
    viewportWidth > 0
      ? Math.max(viewportWidth, (viewportWidth * trackWidth) / targetThumbWidth)
      : Math.max(trackWidth, 1)
  // The room at the end depends on the view and not on the zoom, so it comes off before the rest
  // is divided by the duration. The caller has ruled out a duration of 0.
  const contentWidth = Math.max(0, wantedWidth - timelineEndRoom(viewportWidth))
  const nextZoom = clamp(
    contentWidth / (contentDuration * PIXELS_PER_SECOND_AT_LEVEL_1),
    MIN_ZOOM_LEVEL,
    MAX_ZOOM_LEVEL,
  )
  // Taken from the limited zoom, as wantedWidth may be out of reach.
  const nextTimelineWidth = widthAt(nextZoom)
  const nextMaxScrollLeft = Math.max(0, nextTimelineWidth - viewportWidth)
  const nextThumbTravel = Math.max(0, trackWidth - targetThumbWidth)
  // Dragging the left edge keeps the right one: from 450.5 and 99 wide to 159 wide, the thumb
  // starts at 390.5.
  const nextThumbLeft = clamp(
    isLeft ? dragStartThumbLeft + dragStartThumbWidth - targetThumbWidth : dragStartThumbLeft,
    0,
    nextThumbTravel,
  )
  // A thumb that fills the track has no travel, and dividing by it would give no usable position.
  const canScroll = nextThumbTravel > 0 && nextMaxScrollLeft > 0
  return {
    targetThumbWidth,
    nextZoom,
    nextTimelineWidth,
    nextMaxScrollLeft,
    nextThumbLeft,
    nextThumbTravel,
    nextScrollLeft: canScroll ? (nextThumbLeft / nextThumbTravel) * nextMaxScrollLeft : 0,
  }
}
