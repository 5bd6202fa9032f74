/*
 * Tests the clip canvases in a page with a scrolling view, using generated media. The video's
 * frames carry readable numbers and the sound beeps, so pixels read back from a canvas tell which
 * moment of the source is shown where. Media and workspace are set up once, while each test gets
 * its own DOM, React root and timeline view, and the services are disposed of after it. Loading
 * and painting are asynchronous, so most expectations are polled until they hold.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { onCanvasesLost } from '@/base/canvas-loss'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import type { TimelineItem } from '@/document/records'
import { filmstripService } from '@/media/filmstrip/filmstrip-service'
import { makeTestSound, makeTestVideo, readFrameNumber } from '@/media/media-fixture'
import { waveformService } from '@/media/waveform/waveform-service'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import '@/ui/kit/theme.css'
import { attachTimelineView } from '../viewport/timeline-view'
import { ClipFilmstrip } from './clip-filmstrip'
import { clipGeometryAttributes } from './clip-geometry'
import { ClipWaveform } from './clip-waveform'
import { type CanvasWindow, registerWindowedCanvas } from './windowed-canvas'

const FPS = 30
/**
 * What zoom level 1 gives; level 2 doubles it.
 */
const PIXELS_PER_SECOND = 100
const VIEW_PX = 800

let root: Root
let release: () => void
let scroller: HTMLElement
/** By which the page learns that the browser's GPU process has gone. */
let watchedCanvas: HTMLCanvasElement

beforeAll(async () => {
  const listen = vi.spyOn(HTMLCanvasElement.prototype, 'addEventListener')
  // Followed and released at once, just so that the spy records which canvas is listened to. Tests
  // later send that canvas an event of their own.
  onCanvasesLost(() => {})()
  watchedCanvas = listen.mock.contexts[0] as HTMLCanvasElement
  listen.mockRestore()
  await openTestWorkspace()
  // 60 frames at 2 fps last 30 s, so a frame's number divided by 2 is its second. At a height of
  // 90 px a tile is 160 px wide, the same size as the picture.
  const film = await makeTestVideo({ width: 160, height: 90, fps: 2, frames: 60, format: 'mp4' })
  mediaBlobUrls.acquire('film', film)
  mediaBlobUrls.acquire('beeps', await makeTestSound({ seconds: 60, format: 'wav' }))
  const media = { film: { duration: 30 }, beeps: { duration: 60 } }
  MediaLibraryStore.setState({ mediaById: media as unknown as Record<string, MediaMetadata> })
})

/** A timeline of a minute that holds one clip from 2 s on. */
beforeEach(() => {
  // This stored clip runs from 0 to 60 s; the one on screen comes from showClip and starts at 2 s.
  fillTimeline({ items: [makeClip('clip', 'V1', 0, 60 * FPS)] })
  TimelineZoomStore.getState().setLevel(1)
  document.body.innerHTML = `
    <div data-timeline-scroll-container style="width: ${VIEW_PX}px; overflow: auto">
      <div><div><div id="lane" style="position: relative; height: 90px"></div></div></div>
    </div>`
  scroller = document.querySelector('[data-timeline-scroll-container]')!
  const content = scroller.firstElementChild as HTMLElement
  release = attachTimelineView({ scroller, content, surface: content.firstElementChild as HTMLElement })
  root = createRoot(document.querySelector('#lane')!)
})
afterEach(() => {
  root.unmount()
  release()
  // Drops the cached frames, so that the next test has to load its own.
  filmstripService.dispose()
  waveformService.dispose()
})

/**
 * The timeout lets the other callbacks of the same animation frame run first.
 */
const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))

/**
 * Two frames, because the scroll event goes out with the next one and a repaint that it schedules
 * may take another.
 */
async function scrollTo(left: number): Promise<void> {
  scroller.scrollLeft = left
  await frame()
  await frame()
}

function showClip(item: TimelineItem, visual: React.ReactNode): void {
  const place = {
    position: 'absolute',
    left: (item.from / FPS) * PIXELS_PER_SECOND,
    width: (item.durationInFrames / FPS) * PIXELS_PER_SECOND,
    height: 90,
  } as const
  root.render(
    <div data-timeline-item="" {...clipGeometryAttributes(item, FPS)} style={place}>
      {visual}
    </div>,
  )
}

/**
 * Runs from 2 s to 52 s, so at zoom level 1 it lies at 200 px and is 5,000 px wide.
 */
const clipOf = (mediaId: string, fields: Partial<TimelineItem> = {}) =>
  ({ ...makeClip('clip', 'V1', 2 * FPS, 52 * FPS), mediaId, sourceFps: FPS, ...fields }) as TimelineItem

it('paints a canvas only where it is in view, and again when the view leaves that or the picture is lost', async () => {
  showClip(clipOf('film'), <canvas />)
  await vi.waitFor(() => expect(document.querySelector('canvas')).not.toBeNull())
  const paint = vi.fn<(context: CanvasRenderingContext2D, window: CanvasWindow) => void>()
  const canvas = document.querySelector('canvas')!
  const unregister = registerWindowedCanvas(canvas, 100, paint)
  const lastWindow = () => paint.mock.lastCall?.[1]
  // The view shows 600 px of the clip, as 200 px lie before it; 100 px of overscan make 700. The
  // start can't go below 0.
  await vi.waitFor(() =>
    expect(lastWindow()).toMatchObject({
      visibleStartPx: 0,
      visibleEndPx: 700,
      renderWidth: 5_000,
      height: 90,
    }),
  )
  paint.mockClear()
  // The view now ends at 690 px of the clip, still inside what is painted.
  await scrollTo(90)
  expect(paint).not.toHaveBeenCalled()
  watchedCanvas.dispatchEvent(new Event('contextrestored'))
  await vi.waitFor(() => expect(paint).toHaveBeenCalled())
  await scrollTo(1_000)
  // 1,000 less the clip's 200 and the overscan of 100 gives 700; the other end is 1,000 + 800 -
  // 200 + 100.
  await vi.waitFor(() => expect(lastWindow()).toMatchObject({ visibleStartPx: 700, visibleEndPx: 1_700 }))
  expect([canvas.style.left, canvas.style.width]).toEqual(['700px', '1000px'])
  TimelineZoomStore.getState().setLevel(2)
  await vi.waitFor(() => expect(lastWindow()).toMatchObject({ renderWidth: 10_000, pixelsPerSecond: 200 }))
  paint.mockClear()
  unregister()
  await scrollTo(3_000)
  expect(paint).not.toHaveBeenCalled()
})

/** The canvas at a place of the view. */
function pictureAt(x: number, width: number): OffscreenCanvas {
  const canvas = document.querySelector('canvas')!
  const { left, height } = canvas.getBoundingClientRect()
  // Canvas pixels for each CSS pixel, which is more than 1 on a dense screen.
  const ratio = canvas.width / canvas.getBoundingClientRect().width
  const picture = new OffscreenCanvas(width, height)
  // x counts from the left edge of the view, but the canvas may begin on either side of it.
  const from = (x + scroller.getBoundingClientRect().left - left) * ratio
  picture.getContext('2d')!.drawImage(canvas, from, 0, width * ratio, height * ratio, 0, 0, width, height)
  return picture
}

it('shows the frames of a clip where they play', async () => {
  const clip = clipOf('film', { sourceStart: 5 * FPS })
  showClip(clip, <ClipFilmstrip item={clip} fps={FPS} />)
  // Tiles start at the clip's 200 px; a width of 159 leaves out the dark line at a tile's right
  // edge.
  const secondIn = (tile: number) => readFrameNumber(pictureAt(200 + tile * 160, 159))! / 2
  // A tile spans 1.6 s, so these start at 5, 6.6 and 8.2 s of the source, and each expected second
  // falls within its tile.
  await vi.waitFor(() => expect([0, 1, 2].map(secondIn)).toEqual([5, 7, 9]))
  await scrollTo(1_200)
  // 120 px into the view is 1,120 px into the clip, where tile 7 starts: 11.2 s + 5 s = 16.2 s,
  // and the tile reaches to 17.8 s.
  await vi.waitFor(() => expect(readFrameNumber(pictureAt(120, 159))! / 2).toBe(17))
})

it('shows the frames again after all canvases and bitmaps have turned blank', async () => {
  const clip = clipOf('film', { sourceStart: 5 * FPS })
  showClip(clip, <ClipFilmstrip item={clip} fps={FPS} />)
  const secondIn = (tile: number) => readFrameNumber(pictureAt(200 + tile * 160, 159))! / 2
  await vi.waitFor(() => expect([0, 1, 2].map(secondIn)).toEqual([5, 7, 9]))
  // The blank bitmaps still have a width, so framePicture would hand them out as they are. The
  // test passes only when they get replaced.
  for (const frame of filmstripService.getFromCacheSync('film')!.frames) {
    frame.bitmap = await createImageBitmap(new ImageData(160, 90))
  }
  document.querySelector('canvas')!.getContext('2d')!.reset()
  watchedCanvas.dispatchEvent(new Event('contextrestored'))
  await vi.waitFor(() => expect([0, 1, 2].map(secondIn)).toEqual([5, 7, 9]))
})

it('shows the frames again once the caches were cleared', async () => {
  showClip(clipOf('film'), <ClipFilmstrip item={clipOf('film')} fps={FPS} />)
  const shown = () => filmstripService.getFromCacheSync('film')?.frames.length ?? 0
  await vi.waitFor(() => expect(shown()).toBeGreaterThan(3))
  await filmstripService.clearMedia('film')
  // Shows that the cache was really emptied, so that the wait below can't be met by the old
  // frames.
  expect(shown()).toBe(0)
  await vi.waitFor(() => expect(shown()).toBeGreaterThan(3))
})

it('shows the sound of a clip where it plays, also backwards', async () => {
  const loudAt = (x: number) => {
    // Row 20 of 90 is reached only by bars of at least 50 px, since bars are centred; the thin
    // line of silence lies near the middle.
    const { data } = pictureAt(x, 1).getContext('2d')!.getImageData(0, 20, 1, 1)
    return data[3]! > 100
  }
  const clip = clipOf('beeps', { sourceStart: FPS / 2, speed: 2 })
  showClip(clip, <ClipWaveform item={clip} fps={FPS} />)
  // At speed 2 from 0.5 s on, these places play about 0.58, 1.04, 1.3 and 2.04 s; a beep sounds as
  // each second begins.
  await vi.waitFor(() => expect([204, 227, 240, 277].map(loudAt)).toEqual([false, true, false, true]))
  const reversed = clipOf('beeps', { sourceEnd: 50 * FPS, isReversed: true })
  showClip(reversed, <ClipWaveform item={reversed} fps={FPS} />)
  // Backwards from 50 s, 285 plays about 49.15 s, before the beep is reached; 292 and 297 play
  // 49.08 and 49.03 s, within it.
  await vi.waitFor(() => expect([204, 285, 292, 297].map(loudAt)).toEqual([false, false, true, true]))
})
