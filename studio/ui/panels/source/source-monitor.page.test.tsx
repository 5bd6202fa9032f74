/*
 * Drives the mounted monitor with keys and drag events in a browser and checks what reaches the
 * stores and the video element. Each test starts from the same set-up: a film of 30 frames at ten
 * a second, open and focused, beside a timeline with one clip of 90 frames on V1. The stores
 * outlive a single test, so closing and unmounting afterwards is part of keeping the tests apart.
 */
import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import { currentMediaDragPayload } from '@/editing/interaction/media-drag'
import { makeTestVideo } from '@/media/media-fixture'
import { SourceMonitorStore } from '@/render/preview/source-monitor-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import '@/ui/kit/theme.css'
import { dropMedia } from '@/ui/timeline/drops/media-drop'
import { openSourceMonitor } from './open-source-monitor'
import { SourceMonitor } from './source-monitor'

const FPS = 10

let root: Root

const monitor = () => page.getByRole('region', { name: 'Source monitor' })
const position = () => page.getByRole('slider', { name: 'Position' })
const marks = () => {
  const { inPoint, outPoint } = SourceMonitorStore.getState()
  return [inPoint, outPoint]
}

beforeEach(async () => {
  const file = await makeTestVideo({
    width: 64,
    height: 36,
    fps: FPS,
    frames: 30,
    format: 'mp4',
    sound: true,
  })
  // The file is held under the id that the metadata below carries, and afterEach gives it back
  // under the same one.
  mediaBlobUrls.acquire('film', file)
  const film = {
    id: 'film',
    fileName: 'harbour.mp4',
    mimeType: 'video/mp4',
    duration: 3,
    fps: FPS,
    width: 64,
    height: 36,
    audioCodec: 'aac',
  } as MediaMetadata
  MediaLibraryStore.setState({ mediaItems: [film], mediaById: { film } })
  fillTimeline({ items: [makeClip('old', 'V1', 0, 90)] })
  const host = document.body.appendChild(document.createElement('div'))
  host.style.width = '288px'
  root = createRoot(host)
  // Rendered at once, so the component is mounted before the film is opened.
  flushSync(() => root.render(<SourceMonitor />))
  openSourceMonitor('film')
  // The monitor handles keys on its own element, so a test that typed before the focus arrived
  // would press them elsewhere.
  await expect.element(monitor()).toHaveFocus()
})

afterEach(() => {
  // Closed before it is unmounted: a player that goes while its medium is still open leaves its
  // frame in the store, where the next test's player would pick it up.
  SourceMonitorStore.getState().setMediaId(null)
  root.unmount()
  document.body.replaceChildren()
  mediaBlobUrls.release('film')
})

test('the keys mark a range of the source and insert it at the playhead', async () => {
  PlaybackStore.getState().setCurrentFrame(30)
  // One second on is frame 10, the in point. Four single steps reach 14, and the out point lies
  // one past the frame that is seen.
  await userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}i{ArrowRight>4/}o')
  expect(marks()).toEqual([10, 15])
  // The old clip is cut at the playhead, and its last 60 frames move on by the 15 that are put in.
  await userEvent.keyboard(',')
  // Five frames of ten a second, on a timeline of thirty.
  await vi.waitFor(() =>
    expect(spansOnTrack('V1')).toEqual([
      [0, 30],
      [30, 45],
      [45, 105],
    ]),
  )
  const clip = ItemsStore.getState().items.find(({ type, mediaId }) => type === 'video' && mediaId === 'film')
  expect(clip).toMatchObject({ sourceStart: 10, sourceEnd: 15 })
})

test('the film follows the playhead, and only one of source and timeline plays', async () => {
  const film = document.querySelector('video')!
  await userEvent.keyboard('{End}')
  // Frame 29 is the last one. It lasts from 2.9 to 3 seconds, and 2.95 is its middle.
  await vi.waitFor(() => expect(film.currentTime).toBeCloseTo(2.95, 1))
  await userEvent.keyboard('{Home}')
  PlaybackStore.getState().play()
  await userEvent.keyboard('l')
  expect(PlaybackStore.getState().isPlaying).toBe(false)
  await vi.waitFor(() => expect(film.paused).toBe(false))
  await expect.poll(() => Number(position().element().ariaValueNow)).toBeGreaterThan(3)
  PlaybackStore.getState().play()
  await vi.waitFor(() => expect(film.paused).toBe(true))
  PlaybackStore.getState().pause()
})

test('another medium opens at the frame that was asked for', async () => {
  const { film } = MediaLibraryStore.getState().mediaById
  MediaLibraryStore.setState({ mediaById: { film: film!, next: { ...film!, id: 'next' } } })
  // The first film's player may still be mounted when the frame is asked for, and has to leave it
  // for the next one.
  SourceMonitorStore.getState().setMediaId('next')
  SourceMonitorStore.getState().setPendingSeekFrame(12)
  await expect.poll(() => position().element().ariaValueNow).toBe('12')
})

test('a point that contradicts the other one replaces it', async () => {
  // In is set to 29, then out to 1, so in is dropped. Later in is set to 3, past the out point of
  // 1, so out is dropped.
  await userEvent.keyboard('{End}i{Home}o')
  expect(marks()).toEqual([null, 1])
  await userEvent.keyboard('{ArrowRight>3/}i')
  expect(marks()).toEqual([3, null])
})

test('a drag takes the marked range to the timeline', async () => {
  await userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}i{ArrowRight>4/}o')
  // React listens at the root, so the event must bubble to reach the handler on the picture.
  const dragStart = new DragEvent('dragstart', { bubbles: true, dataTransfer: new DataTransfer() })
  document.querySelector('.quobrix-source-picture')!.dispatchEvent(dragStart)
  await dropMedia(currentMediaDragPayload()!.items, 90, () => ({ trackId: 'V1' }), 'timeline.drop.items')
  // The five marked frames last 15 on the timeline, once as picture and once as sound, from where
  // the old clip ends.
  const clip = { from: 90, durationInFrames: 15, sourceStart: 10, sourceEnd: 15 }
  expect(ItemsStore.getState().items).toMatchObject([
    { id: 'old' },
    { type: 'video', ...clip },
    { type: 'audio', ...clip },
  ])
})
