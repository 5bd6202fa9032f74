/*
 * Drives the drop handlers with synthetic drag events on a small page of one picture lane, one
 * sound lane and a zone for new tracks. Before each test the page and the timeline are built
 * afresh and the timeline view, the media drop and the transition drop are attached to the same
 * scroll area. A test puts its payload into the shared drag state, sends dragover and drop, and
 * then reads ghosts from the page and clips from the stores. Placement waits for media addresses,
 * so results are mostly polled for instead of read at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { installNoticePresenter } from '@/base/notices'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import type { DroppedMedia } from '@/editing/clips/drop-planning'
import { setDraggedTransition, setMediaDragPayload } from '@/editing/interaction/media-drag'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { attachTimelineView } from '../viewport/timeline-view'
import { attachTrackAreaDrop } from './track-area-drop'
import { attachTransitionDrop } from './transition-drop'

const LANES = ['V1', 'A1']
  .map(
    (id) =>
      `<div data-track-id="${id}" style="height:50px"><div data-timeline-track-content-layer></div></div>`,
  )
  .join('')

let releases: (() => void)[]
let area: HTMLElement

/**
 * Waits for the second animation frame, so that drawing queued for the first one has surely run
 * before the ghosts are counted.
 */
const frame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
const ghostsIn = (selector: string) => document.querySelectorAll(`${selector} .quobrix-drop-ghost`).length

/**
 * Two seconds at 30 frames a second make a clip of 60 frames. Only with an audio codec does the
 * video also get a box and a clip for its sound.
 */
function video(mediaId: string, audioCodec?: string): DroppedMedia {
  const media = {
    id: mediaId,
    fileName: `${mediaId}.mp4`,
    mimeType: 'video/mp4',
    duration: 2,
    fps: 30,
    audioCodec,
  }
  return { media, mediaId, mediaType: 'video', label: media.fileName }
}

/**
 * The event bubbles from the lane up to the area that listens, and it is cancelable so that
 * defaultPrevented tells whether it was accepted. The pointer lies 20 pixels below the top of the
 * target, inside its 50 pixels.
 */
function send(type: string, target: string, clientX: number, data = new DataTransfer()): DragEvent {
  const { top } = document.querySelector(target)!.getBoundingClientRect()
  const init = { bubbles: true, cancelable: true, clientX, clientY: top + 20, dataTransfer: data }
  const event = new DragEvent(type, init)
  document.querySelector(target)!.dispatchEvent(event)
  return event
}

beforeEach(() => {
  document.body.innerHTML = `
    <div data-timeline-scroll-container style="position:fixed; inset:0; overflow:auto"><div><div>
      <div id="timeline-track-sections">${LANES}<div data-new-track-zone="audio" style="height:50px"></div></div>
    </div></div></div>`
  fillTimeline({ items: [makeClip('shot', 'V1', 0, 30)], tracks: { A1: {} } })
  area = document.querySelector('[data-timeline-scroll-container]')!
  const content = area.firstElementChild as HTMLElement
  const surface = content.firstElementChild as HTMLElement
  releases = [
    attachTimelineView({ scroller: area, content, surface }),
    attachTrackAreaDrop(area),
    attachTransitionDrop(area),
  ]
})
// The dragged payloads live in modules and outlast the page, so they are cleared here; otherwise
// the next test would begin with a drag under way.
afterEach(() => {
  for (const release of releases) release()
  setMediaDragPayload(null)
  setDraggedTransition(null)
  document.body.replaceChildren()
})

test('a dragged video shows where its picture and its sound would lie, and is placed there', async () => {
  mediaBlobUrls.acquire('talk', new Blob(['x']))
  setMediaDragPayload({ type: 'media-items', items: [video('talk', 'aac'), video('missing')] })
  // Browsers drop nothing on an element that was just entered and did not accept it.
  expect(send('dragenter', '[data-track-id="V1"]', 600).defaultPrevented).toBe(true)
  for (const x of [500, 400, 200]) send('dragover', '[data-track-id="V1"]', x)
  await frame()
  // Nothing has been read yet, so the missing file has a picture box too. Only the first video has
  // sound, which gives two boxes above and one below.
  expect([ghostsIn('[data-track-id="V1"]'), ghostsIn('[data-track-id="A1"]')]).toEqual([2, 1])
  const ghost = document.querySelector<HTMLElement>('.quobrix-drop-ghost')!
  // At 100 pixels a second the pointer at 200 pixels means second 2, which is frame 60, and two
  // seconds of video are 200 pixels wide. The drop below therefore fills frames 60 to 120.
  expect([ghost.style.left, ghost.style.width]).toEqual(['200px', '200px'])

  send('drop', '[data-track-id="V1"]', 200)
  await expect
    .poll(() => spansOnTrack('V1'))
    .toEqual([
      [0, 30],
      [60, 120],
    ])
  expect(spansOnTrack('A1')).toEqual([[60, 120]])
  expect(ghostsIn('body')).toBe(0)
})

test('of thousands that are dragged at once the boxes in view are shown, joined where they are tiny', async () => {
  const items = Array.from({ length: 3000 }, (_, at) => video(`take-${at}`))
  setMediaDragPayload({ type: 'media-items', items })
  const boxesAt = async (pixelsPerSecond: number) => {
    TimelineZoomStore.setState({ pixelsPerSecond })
    send('dragover', '[data-track-id="V1"]', 100)
    await frame()
    return [...document.querySelectorAll<HTMLElement>('.quobrix-drop-ghost')].map(({ style }) => style)
  }
  // Each box is 200 pixels wide here, so the second begins at 300. No box may begin beyond the
  // right edge of the window, although 3000 are dragged.
  const shown = await boxesAt(100)
  expect(shown.map(({ left }) => left).slice(0, 2)).toEqual(['100px', '300px'])
  expect(Number.parseFloat(shown.at(-1)!.left)).toBeLessThanOrEqual(innerWidth)
  // At one pixel a second each clip is only 2 pixels wide, below the limit for a box of its own,
  // so all of them grow into one box from 100 pixels to at least the window's edge.
  const [whole, ...others] = await boxesAt(1)
  expect(others).toEqual([])
  expect(Number.parseFloat(whole!.width)).toBeGreaterThanOrEqual(innerWidth - 100)
  // The zoom store is shared by the tests, and the positions in the others count on 100 pixels a
  // second.
  TimelineZoomStore.setState({ pixelsPerSecond: 100 })
})

test('what is dropped first lies first and what comes last is selected, however long its files take', async () => {
  fillTimeline({ items: [], tracks: { V1: {} } })
  for (const id of ['slow', 'quick']) mediaBlobUrls.acquire(id, new Blob(['x']))
  // Both drops aim at frame 0 and neither is awaited, so the second starts while the first is
  // still looking for its files. The order on the track shows that it waited its turn.
  for (const items of [[video('missing'), video('slow')], [video('quick')]]) {
    setMediaDragPayload({ type: 'media-items', items })
    send('dragover', '[data-track-id="V1"]', 0)
    send('drop', '[data-track-id="V1"]', 0)
  }
  await expect.poll(() => ItemsStore.getState().items).toHaveLength(2)
  const { items } = ItemsStore.getState()
  expect(items.toSorted((a, b) => a.from - b.from).map(({ mediaId }) => mediaId)).toEqual(['slow', 'quick'])
  const selected = items.filter(({ id }) => SelectionStore.getState().selectedItemIds.includes(id))
  expect(selected).toMatchObject([{ mediaId: 'quick' }])
})

test('what has to be fetched keeps its place until it is there; a locked lane refuses it at once', async () => {
  mediaBlobUrls.acquire('stock', new Blob(['x']))
  // Calling fetch replaces this with the resolver of its promise, so the test decides when the
  // media arrive.
  let deliver = (_media: DroppedMedia[]) => {}
  const fetch = vi.fn(() => new Promise<DroppedMedia[]>((resolve) => (deliver = resolve)))
  const dragTo = async (lane: string) => {
    setMediaDragPayload({ type: 'media-items', items: [video('preview')], fetch })
    send('dragover', lane, 400)
    await frame()
    send('drop', lane, 400)
    // The end of the drag follows each drop, as in a browser, and must not take away the box that
    // still waits for its media.
    window.dispatchEvent(new DragEvent('dragend'))
  }
  ItemsStore.getState().setTracks(
    ItemsStore.getState().tracks.map((track) => ({ ...track, locked: track.id === 'A1' })),
  )
  // The dragover over a locked lane is refused, so the drop that follows returns before anything
  // is fetched.
  await dragTo('[data-track-id="A1"]')
  expect(fetch).not.toHaveBeenCalled()
  await dragTo('[data-track-id="V1"]')
  expect(ghostsIn('[data-track-id="V1"]')).toBe(1)
  deliver([video('stock')])
  await expect.poll(() => ghostsIn('[data-track-id="V1"]')).toBe(0)
  expect(spansOnTrack('V1')).toHaveLength(2)
})

test('beside the lanes a drop makes tracks, but not for media that cannot be read', async () => {
  const trackCount = () => ItemsStore.getState().tracks.length
  const drop = (media: DroppedMedia) => {
    setMediaDragPayload({ type: 'media-items', items: [media] })
    send('dragover', '[data-new-track-zone="audio"]', 100)
    send('drop', '[data-new-track-zone="audio"]', 100)
  }
  const told = vi.fn()
  installNoticePresenter(told)
  const missing = video('missing', 'aac')
  // The notice takes the file name from the library's record. A medium that the library does not
  // know would be left out of it.
  MediaLibraryStore.getState().replaceMediaItems([missing.media as MediaMetadata])
  drop(missing)
  await vi.waitFor(() => expect(told).toHaveBeenCalled())
  expect(told.mock.calls).toMatchObject([[{ title: '1 file cannot be found', description: 'missing.mp4' }]])
  expect(trackCount()).toBe(2)
  mediaBlobUrls.acquire('clip', new Blob(['x']))
  drop(video('clip', 'aac'))
  // A video with sound needs a track for its picture and one for its sound, so the two tracks
  // become four.
  await expect.poll(trackCount).toBe(4)
})

test('nothing is placed once another timeline is open', async () => {
  const scene = createCompoundClip('Scene', ['shot']) as string
  const before = ItemsStore.getState().items
  mediaBlobUrls.acquire('late', new Blob(['x']))
  setMediaDragPayload({ type: 'media-items', items: [video('late')] })
  send('dragover', '[data-track-id="V1"]', 300)
  send('drop', '[data-track-id="V1"]', 300)
  // The other timeline opens in the same turn as the drop, before the address of the medium can
  // have been found. The drop must then notice that its timeline is no longer the open one.
  CompositionNavigationStore.getState().enterComposition(scene)
  await frame()
  expect(spansOnTrack('V1')).toEqual([])
  expect(ItemsStore.getState().items).toHaveLength(1)
  CompositionNavigationStore.getState().leaveTo(0)
  // The very same array comes back, so the late drop has written nothing to the timeline it was
  // aimed at either.
  expect(ItemsStore.getState().items).toBe(before)
})

test('a transition lands on the nearest cut, and changes the one that is there', async () => {
  // The cuts now lie at frames 30 and 90. The pointer at 260 pixels is frame 78, which is 48 from
  // the first and 12 from the second, so the clip left of the chosen cut is 'next'.
  ItemsStore.getState()._addItems([makeClip('next', 'V1', 30, 90), makeClip('last', 'V1', 90, 150)])
  const found = () =>
    TransitionsStore.getState().transitions.map(({ leftClipId, presentation }) => [leftClipId, presentation])
  for (const presentation of ['wipe', 'slide']) {
    setDraggedTransition({ presentation })
    expect(send('dragover', '[data-track-id="V1"]', 260).defaultPrevented).toBe(true)
    await frame()
    expect(document.querySelectorAll('[data-track-id="V1"] .quobrix-transition-ghost')).toHaveLength(1)
    send('drop', '[data-track-id="V1"]', 260)
    expect(found()).toEqual([['next', presentation]])
  }
  expect(document.querySelector('.quobrix-transition-ghost')).toBeNull()
  expect(send('dragover', '[data-track-id="A1"]', 260).defaultPrevented).toBe(false)
})

test('plain text is not taken', async () => {
  // The data name neither files nor JSON and the page has no payload of its own, so the event
  // stays unaccepted.
  const data = new DataTransfer()
  data.setData('text/plain', 'words')
  expect(send('dragover', '[data-track-id="V1"]', 100, data).defaultPrevented).toBe(false)
  await frame()
  expect(ghostsIn('body')).toBe(0)
})
