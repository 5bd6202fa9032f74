/*
 * Tests the parts of the timeline that depend on the page: measured rows, written widths,
 * scrolling, how often views are drawn, and the moving playhead. The markup is real and has fixed
 * sizes, so the expected pixels need a browser that does layout. Small components record what the
 * hooks return at each draw.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import { EditModePreviewStore, useTimelineRowMeasure } from './edit-previews'
import { playheadFrameNow, startPlayheadClock } from './playhead'
import { timelineWidthStyle } from './surface-width'
import { readTrackRows } from './track-rows'
import { scrollToItems, TimelineViewportStore, useClipVisibleWindow } from './viewport'

// React expects this flag where act is used, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

/** Two rows of 50 px in a section scrolled by 20 px; clip A is drawn, B is not. 1000 px show 100 frames. */
const TIMELINE = `
  <div data-timeline-scroll-container style="position:absolute; left:0; top:100px; width:400px; overflow:auto">
    <div id="timeline-track-sections" data-timeline-committed-surface="tracks" style="width:1000px">
      <div data-track-section-scroll style="height:70px; overflow:hidden">
        <div data-track-id="V2" style="height:50px">
          <div data-timeline-track-content-layer style="height:50px">
            <div data-timeline-item data-item-id="A" style="width:77px; height:30px"></div>
          </div>
        </div>
        <div data-track-id="V1" style="height:50px"></div>
      </div>
    </div>
  </div>`

/**
 * Adds an entry at each draw, so the length of the list counts the draws.
 */
function Clip({ seen }: { seen: number[] }) {
  seen.push(useClipVisibleWindow(0, 2000).visibleEndRatio)
  return null
}

/**
 * The outer set compares by identity: it grows only when the hook returns a new set object, not
 * when it returns the same one again.
 */
function Overlay({ seen }: { seen: Set<Set<string>> }) {
  seen.add(useTimelineRowMeasure((id) => id !== 'hidden'))
  return null
}

const frame = () => new Promise((resolve) => requestAnimationFrame(resolve))

beforeEach(() => {
  document.body.innerHTML = TIMELINE
  // Scrolled on purpose: V2 begins 20 px above the visible part of its section, yet its top must
  // be read as 0.
  document.querySelector('[data-track-section-scroll]')!.scrollTop = 20
  fillTimeline({ items: [makeClip('A', 'V2', 0, 10), makeClip('B', 'V1', 50, 70)] })
})
afterEach(() => {
  document.body.innerHTML = ''
})

describe('geometry of the page', () => {
  it('reads rows in the content of their scrolling section', () => {
    const { rows } = readTrackRows(ItemsStore.getState().tracks)
    expect(rows.map(({ trackId, top, bottom }) => [trackId, top, bottom])).toEqual([
      ['V2', 0, 50],
      ['V1', 50, 100],
    ])
  })

  it('writes width and scale onto the surface', () => {
    const [outer, surface] = [document.createElement('div'), document.createElement('div')]
    const size = { outer, surface, viewportWidth: 500, livePixelsPerSecond: 100, fps: 25 }
    timelineWidthStyle({ ...size, duration: 20 })
    // 20 seconds at 100 px make 2000 px of content; the other 50 px come from timelineScrollWidth.
    expect(outer.style.width).toBe('2050px')
    // 20 seconds at 25 fps are 500 frames, and 100 / 500 is 0.2.
    expect(surface.style.getPropertyValue('--timeline-percent-per-frame')).toBe('0.2%')
    expect(surface.style.getPropertyValue('--timeline-percent-per-second')).toBe('5%')
    // An empty timeline must give 0% and not the result of a division by zero.
    timelineWidthStyle({ ...size, duration: 0 })
    expect(surface.style.getPropertyValue('--timeline-percent-per-frame')).toBe('0%')
  })

  it('scrolls to clips only as far as it must', async () => {
    // In floating point 3 * 0.1 is slightly more than 0.3, yet the scroll positions below are
    // expected to be whole numbers.
    TimelineZoomStore.getState().setLevel(3 * 0.1)
    const container = document.querySelector('[data-timeline-scroll-container]')!
    const scrolledTo = async (itemId: string) => {
      scrollToItems([itemId])
      // The position is read two animation frames later, so the scroll need not happen within the
      // call.
      await frame()
      await frame()
      return container.scrollLeft
    }
    ItemsStore.getState()._moveItem('A', 600)
    // B is already in view at 50 to 70, so nothing moves.
    expect(await scrolledTo('B')).toBe(0)
    // At one pixel a frame A ends at 610, which is brought into the 400 px view with 48 px to
    // spare. A's drawn width of 77 px plays no part.
    expect(await scrolledTo('A')).toBe(610 + 48 - 400)
    // B now lies to the left of the view, so its start at 50 is shown with the same 48 px before
    // it.
    expect(await scrolledTo('B')).toBe(2)
    ItemsStore.getState()._updateItems([['A', { durationInFrames: 5000 }]])
    // A is now wider than the view, so its start is what gets shown.
    expect(await scrolledTo('A')).toBe(600 - 48)
  })
})

it('draws a clip again only when its visible part changes, and not during a zoom', async () => {
  TimelineViewportStore.setState({ scrollLeft: 0, viewportWidth: 400 })
  const seen: number[] = []
  const root = createRoot(document.createElement('div'))
  await act(() => root.render(<Clip seen={seen} />))
  const scroll = (scrollLeft: number) => act(() => TimelineViewportStore.setState({ scrollLeft }))
  // A shift of 0.3 px must not cause a draw: seen has no entry for it.
  await scroll(0.3)
  await scroll(200)
  TimelineZoomStore.setState({ isZoomInteracting: true })
  await scroll(400)
  // The numbers fit 600 px counted beyond the viewport: (0 + 400 + 600) / 2000 is 0.5, and a
  // scroll of 200 gives 0.6. The scroll to 400 during the zoom adds nothing.
  expect(seen).toEqual([0.5, 0.6])
  // The end of the zoom brings the draw that was held back, with 0.7 for the scroll to 400.
  await act(() => TimelineZoomStore.setState({ isZoomInteracting: false }))
  expect(seen).toEqual([0.5, 0.6, 0.7])
  await act(() => root.unmount())
})

it('names the clips of a running edit as one set until they change', async () => {
  const seen = new Set<Set<string>>()
  const root = createRoot(document.createElement('div'))
  await act(() => root.render(<Overlay seen={seen} />))
  const slide = (delta: number) =>
    act(() =>
      EditModePreviewStore.setState({
        slide: { itemId: 'A', leftNeighborId: 'hidden', rightNeighborId: 'B', delta },
      }),
    )
  await slide(1)
  await slide(2)
  // The first draw gives an empty set. Both slides then share one set, as only delta differs, and
  // the neighbour refused by the filter is left out.
  expect([...seen].map((ids) => [...ids])).toEqual([[], ['A', 'B']])
  await act(() => root.unmount())
  // The store outlives this test, so the edit has to be ended here.
  EditModePreviewStore.getState().clear()
})

it('moves the playhead between whole frames and waits where playing waits', async () => {
  // Time stands still unless the test moves it, which makes the fractions of a frame exact.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0)
  startPlayheadClock()
  PlaybackStore.setState({ currentFrame: 100, playbackRate: 1 })
  PlaybackStore.getState().play()
  clock.mockReturnValue(50)
  // 50 ms at 30 fps are 1.5 frames past 100.
  expect(playheadFrameNow()).toBeCloseTo(101.5)
  PlaybackStore.setState({ currentFrame: 101 })
  // The store catching up to 101 must not make the playhead jump, neither back to 101 nor on to
  // 102.5.
  expect(playheadFrameNow()).toBeCloseTo(101.5)
  clock.mockReturnValue(5000)
  // By the clock alone it would be far ahead by now, but without a new frame from the store it
  // stops 7.5 frames past the last one, which is 250 ms at 30 fps.
  expect(playheadFrameNow()).toBeCloseTo(101 + 7.5)
  PlaybackStore.setState({ currentFrame: 500 })
  // A jump to a distant frame is taken over at once, without a glide.
  expect(playheadFrameNow()).toBe(500)
  PlaybackStore.getState().pause()
  clock.mockRestore()
})
