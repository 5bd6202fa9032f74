/*
 * Mounts the two trim previews in a real page and reads back what their canvases show. The test
 * video can be read by frame number, so an expectation is a list of source frames in the order of
 * the canvases. The edit is driven by setting the preview stores, as a drag would. Decoding goes
 * on after `act` returns, hence the waiting in `shows`.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { TimelineItem } from '@/document/records'
import { SlipPreviewStore, TrimPairPreviewStore } from '@/editing/interaction/edit-previews'
import { makeTestVideo, readFrameNumber } from '@/media/media-fixture'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { makeCompoundClip, makeNested, makeSolid } from '../frame/frame-fixture'
import { openTestProject } from './open-project-fixture'
import { SlipPreview, TrimPairPreview } from './trim-preview'

// React expects this flag where `act` is used and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

const SIZE = { width: 160, height: 90 }
const stage = document.createElement('div')
let root: Root

beforeEach(async () => {
  document.body.append(stage)
  Object.assign(stage.style, { position: 'fixed', inset: '0', width: '320px', height: '180px' })
  root = createRoot(stage)
  mediaBlobUrls.acquire('film', await makeTestVideo({ ...SIZE, fps: 30, frames: 90, format: 'mp4' }))
})
// The stores outlive a test, so they are emptied before the root goes; otherwise the next preview
// would mount with an edit already under way.
afterEach(async () => {
  await act(() => {
    TrimPairPreviewStore.setState({ trimmedItemId: undefined })
    SlipPreviewStore.setState({ itemId: undefined })
    root.unmount()
  })
  stage.remove()
})

/**
 * Each clip plays 20 frames of the 90-frame film, from `sourceStart` on.
 */
const clip = (id: string, from: number, sourceStart: number): TimelineItem =>
  makeSolid(id, '', {
    type: 'video',
    mediaId: 'film',
    sourceFps: 30,
    sourceDuration: 90,
    sourceWidth: 160,
    sourceHeight: 90,
    from,
    sourceStart,
    durationInFrames: 20,
  })
const shownFrames = () => [...stage.querySelectorAll('canvas')].map((canvas) => readFrameNumber(canvas))
/**
 * Retried until it holds, since a near picture may stand in before the right one is decoded.
 */
const shows = (...frames: number[]) => vi.waitFor(() => expect(shownFrames()).toEqual(frames))
const texts = (selector: string) =>
  [...stage.querySelectorAll(selector)].map(({ textContent }) => textContent)

// The left clip plays source frames 0 to 19 and the right one starts at 40. Moving the cut by 5
// makes that 24 and 45, and 45 at 30 frames a second reads as 1 second and 15 frames.
it('shows the last frame before a dragged cut and the first after it', async () => {
  openTestProject(SIZE, { items: [clip('left', 0, 0), clip('right', 20, 40)] })
  await act(() => root.render(<TrimPairPreview fps={30} />))
  expect(stage.innerHTML).toBe('')
  const pair = { trimmedItemId: 'left', neighborItemId: 'right', handle: 'end' as const }
  await act(() => TrimPairPreviewStore.setState({ ...pair, neighborDelta: 0 }))
  await shows(19, 40)
  await act(() => TrimPairPreviewStore.setState({ ...pair, neighborDelta: 5 }))
  await shows(24, 45)
  expect([texts('figcaption'), texts('time')]).toEqual([
    ['OUT', 'IN'],
    ['00:00:00:24', '00:00:01:15'],
  ])
  // `setState` merges, so the trimmed clip is still named; one missing side is enough to show
  // nothing.
  await act(() => TrimPairPreviewStore.setState({ neighborItemId: 'gone' }))
  expect(stage.innerHTML).toBe('')
})

// In each figure the corner comes before the large picture. The clip began at 10 and ended at 10 +
// 19 = 29; slipped by 30 it has 40 and 59.
it('shows what a slipped clip begins and ends with, beside what it did before', async () => {
  openTestProject(SIZE, { items: [clip('film', 0, 10)] })
  await act(() => root.render(<SlipPreview fps={30} />))
  await act(() => SlipPreviewStore.setState({ itemId: 'film', slipDelta: 30 }))
  await shows(10, 40, 29, 59)
})

// The inner film is red for frames 0 to 29 and blue from 30. Unslipped, the ends are frames 0 and
// 19, both red; slipped by 35 they are 35 and 54, both blue, while the corners stay red.
it('slips a compound clip with one renderer for each picture', async () => {
  const nested = makeNested('inner', [
    makeSolid('red', '#ff0000', { durationInFrames: 30 }),
    makeSolid('blue', '#0000ff', { from: 30, durationInFrames: 30 }),
  ])
  const compound = makeCompoundClip('compound', 'inner', { durationInFrames: 20, sourceDuration: 60 })
  openTestProject(SIZE, { items: [compound], compositions: [nested] })
  await act(() => root.render(<SlipPreview fps={30} />))
  // Catches draws into page canvases only; offscreen contexts have a prototype of their own.
  const draw = vi.spyOn(CanvasRenderingContext2D.prototype, 'drawImage')
  const colors = () =>
    [...stage.querySelectorAll('canvas')].map((canvas) =>
      [...canvas.getContext('2d')!.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data].join(),
    )
  const slip = (slipDelta: number) => act(() => SlipPreviewStore.setState({ itemId: 'compound', slipDelta }))
  const [red, blue] = ['255,0,0,255', '0,0,255,255']
  await slip(0)
  await vi.waitFor(() => expect(colors()).toEqual([red, red, red, red]))
  // Seven steps, each with a newly patched item, to show that a step reuses the renderers.
  for (let slipDelta = 5; slipDelta <= 35; slipDelta += 5) await slip(slipDelta)
  await vi.waitFor(() => expect(colors()).toEqual([red, blue, red, blue]))
  // Each renderer has a canvas of its own.
  expect(new Set(draw.mock.calls.map(([picture]) => picture)).size).toBe(4)
})
