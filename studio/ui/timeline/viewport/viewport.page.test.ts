/*
 * Tests in a real page which frame the hover preview puts into the playback store, and that work
 * deferred during playback runs once. Each test gets a 90-frame clip, an attached timeline view
 * and a marker at frame 60; `moveTo` sends a pointer move and reads back what the store then
 * holds.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import { deferWhilePlaying } from './defer-while-playing'
import { createHoverPreview, type HoverPreview } from './hover-preview'
import { attachTimelineView } from './timeline-view'

let release: () => void
let hover: HoverPreview

/**
 * The inner callback runs one frame after the outer, so work queued for the next frame is done by
 * then.
 */
const frame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))

async function moveTo(clientX: number, init: PointerEventInit = {}): Promise<(string | number | null)[]> {
  const move = new PointerEvent('pointermove', { bubbles: true, clientX, ...init })
  document.querySelector('[data-item-id]')!.dispatchEvent(move)
  // Dispatched beforehand, so that the event already has the clip as its target when it is handed
  // over by hand.
  hover.handleHoverPreview(move)
  await frame()
  const { previewFrame, previewItemId } = PlaybackStore.getState()
  return [previewFrame, previewItemId]
}

beforeEach(() => {
  // The view starts at the left edge of the page, so unscrolled, a `clientX` is also the distance
  // from the start of the timeline.
  document.body.innerHTML =
    '<div id="view" style="position:fixed; inset:0; overflow:auto"><div><div data-item-id="shot"></div></div></div>'
  fillTimeline({ items: [makeClip('shot', 'V1', 0, 90)] })
  TimelineZoomStore.setState({ isZoomInteracting: false })
  // The expectations below rest on this level: one pixel is one frame, so 42 gives frame 42.
  TimelineZoomStore.getState().setLevel(0.3)
  const scroller = document.querySelector<HTMLElement>('#view')!
  const content = scroller.firstElementChild as HTMLElement
  release = attachTimelineView({ scroller, content, surface: content.firstElementChild as HTMLElement })
  hover = createHoverPreview(() => [{ frame: 60, type: 'marker' }])
})
afterEach(() => {
  hover.clear()
  release()
  // The stores outlive a test: playback or the razor left on would change the next one.
  PlaybackStore.getState().pause()
  SelectionStore.getState().setActiveTool('select')
})

test('the player shows the frame under the pointer, but not while it plays', async () => {
  expect(await moveTo(42)).toEqual([42, 'shot'])
  // Past the end of the clip its last frame counts: 90 frames from 0 end at 89.
  expect(await moveTo(500)).toEqual([89, 'shot'])
  // With a button held the move is ignored; otherwise this would be 30.
  expect(await moveTo(30, { buttons: 1 })).toEqual([89, 'shot'])
  PlaybackStore.getState().play()
  expect(await moveTo(20)).toEqual([null, null])
})

test('with the razor and Shift it shows the frame of the cut', async () => {
  SelectionStore.getState().setActiveTool('razor')
  // Shift draws the cut from 52 to the marker at 60; the same place without it stays 52.
  expect(await moveTo(52, { shiftKey: true })).toEqual([60, 'shot'])
  expect(await moveTo(52)).toEqual([52, 'shot'])
})

test('work that is put off while playing runs once each', async () => {
  const [first, second] = [vi.fn(), vi.fn()]
  PlaybackStore.getState().play()
  deferWhilePlaying(first)
  deferWhilePlaying(second)
  expect(first).not.toHaveBeenCalled()
  await vi.waitFor(() => {
    expect(first).toHaveBeenCalled()
    expect(second).toHaveBeenCalled()
  })
  // Idle time and the longest wait each would run them.
  await new Promise((resolve) => setTimeout(resolve, 250))
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([1, 1])
})
