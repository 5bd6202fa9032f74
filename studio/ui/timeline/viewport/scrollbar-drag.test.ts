/*
 * Checks the arithmetic of the scroll bar, without a DOM, on a timeline about ten times as wide as
 * its view. Dragging the thumb has to scroll, and dragging an edge has to zoom around the other
 * edge, both within their limits.
 */
import { describe, expect, it } from 'vitest'
import { MIN_ZOOM_LEVEL } from '@/document/core/zoom-store'
import { MIN_THUMB_PX, type ScrollbarDragTarget, scrollbarDrag, scrollbarThumb } from './scrollbar-drag'

/** 100 s at level 1, seen through a window of 1000 px with a bar as wide. */
const view = { timelineWidth: 10_100, viewportWidth: 1000, trackWidth: 1000 }

/**
 * Builds the snapshot as at the start of a drag. By default the view is halfway, 4550 of 9100,
 * which gives a thumb about 99 px wide at about 450.5, with 901 px to travel.
 */
function drag(dragTarget: ScrollbarDragTarget, deltaX: number, scrollLeft = 4550) {
  const thumb = scrollbarThumb({ ...view, scrollLeft })
  const snapshot = {
    ...view,
    ...thumb,
    maxScrollLeft: view.timelineWidth - view.viewportWidth,
    thumbTravel: view.trackWidth - thumb.thumbWidth,
  }
  const result = scrollbarDrag({ dragTarget, snapshot, deltaX, viewportWidth: 1000, contentDuration: 100 })
  return { start: thumb, result: result! }
}

describe('the thumb', () => {
  it('scrolls in proportion and stops at the ends', () => {
    // 45 px of the bar are about 454.5 px of the timeline.
    expect(drag('thumb', 45).result.scrollLeft).toBeCloseTo(4550 + (45 / 900.99) * 9100, 0)
    expect(drag('thumb', 5000).result.scrollLeft).toBe(9100)
    expect(drag('thumb', -5000).result.scrollLeft).toBe(0)
  })

  it('does nothing where everything shows', () => {
    // The thumb fills its track, so there is no travel to divide by.
    const snapshot = {
      timelineWidth: 1000,
      maxScrollLeft: 0,
      thumbLeft: 0,
      thumbWidth: 1000,
      thumbTravel: 0,
      trackWidth: 1000,
    }
    const request = {
      dragTarget: 'thumb',
      snapshot,
      deltaX: 9,
      viewportWidth: 1000,
      contentDuration: 5,
    } as const
    expect(scrollbarDrag(request)).toBeNull()
  })
})

describe('an edge of the thumb', () => {
  it('zooms while the other edge stays', () => {
    const right = drag('right', -40)
    expect(right.result.zoom).toBeGreaterThan(1)
    // To within half a pixel, as the thumb is worked out again from the new zoom.
    expect(right.result.thumbLeft).toBeCloseTo(right.start.thumbLeft, 0)
    const left = drag('left', -60)
    expect(left.result.zoom).toBeLessThan(1)
    expect(left.result.thumbLeft + left.result.thumbWidth).toBeCloseTo(
      left.start.thumbLeft + left.start.thumbWidth,
      0,
    )
  })

  // Inwards, the thumb stops at its least width; outwards, the lowest zoom stops it and the view
  // ends at the start.
  it('keeps within the zoom of the timeline, however far it is dragged', () => {
    expect(drag('right', -5000).result.zoom).toBeLessThanOrEqual(2)
    expect(drag('right', -5000).result.thumbWidth).toBeGreaterThanOrEqual(MIN_THUMB_PX)
    expect(drag('right', 5000).result.zoom).toBeGreaterThanOrEqual(MIN_ZOOM_LEVEL)
    expect(drag('right', 5000).result.scrollLeft).toBe(0)
  })
})
