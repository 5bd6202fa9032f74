/*
 * Checks on a fake clock how the viewport store spaces out scroll positions, and separately which
 * share of a clip counts as visible.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { clipVisibleWindow, revealFrame, TimelineViewportStore } from './viewport'

beforeEach(() => {
  vi.useFakeTimers()
  vi.advanceTimersByTime(1000)
})
afterEach(() => void vi.useRealTimers())

it('thins out scroll positions and always hands on the last', () => {
  const { setViewport } = TimelineViewportStore.getState()
  setViewport({ viewportWidth: 800 })
  // Lets the pause after the width change run out, so the first scroll position is handed on at
  // once.
  vi.advanceTimersByTime(1000)
  const seen: number[] = []
  const stop = TimelineViewportStore.subscribe((state) => seen.push(state.scrollLeft))
  // Thirty positions 5 ms apart span 150 ms, which leaves room for only a few updates.
  for (let scrollLeft = 1; scrollLeft <= 30; scrollLeft++) {
    setViewport({ scrollLeft })
    vi.advanceTimersByTime(5)
  }
  vi.advanceTimersByTime(1000)
  stop()
  expect(seen[0]).toBe(1)
  expect(seen.at(-1)).toBe(30)
  expect(seen.length).toBeLessThan(6)
})

it('hands on everything else at once, and the waiting scroll position with it', () => {
  const { setViewport } = TimelineViewportStore.getState()
  setViewport({ scrollLeft: 100 })
  setViewport({ scrollLeft: 200 })
  revealFrame(77)
  expect(TimelineViewportStore.getState()).toMatchObject({ scrollLeft: 200, pendingScrollToFrame: 77 })
})

// With a view of 200 px and 600 px of overscan, visibility ends at 800. A clip from 750 to 950
// thus shows 50 of its 200 px, a ratio of 0.25.
it.each([
  ['beyond the overscan', 1000, 100, { isVisible: false }],
  ['just within it', 700, 100, { isVisible: true, visibleStartRatio: 0, visibleEndRatio: 1 }],
  ['across its end', 750, 200, { isVisible: true, visibleStartRatio: 0, visibleEndRatio: 0.25 }],
  ['without a width', 0, 0, { isVisible: false }],
])('tells the visible part of a clip %s', (_, left, width, expected) => {
  expect(clipVisibleWindow({ scrollLeft: 0, viewportWidth: 200 }, left, width)).toMatchObject(expected)
})
