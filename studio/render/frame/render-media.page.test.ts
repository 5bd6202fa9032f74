/*
 * Checks in a page which pictures really reach the canvas: films through a decoder or a video
 * element, nested compositions, a GIF, large photos and a panorama. The film is generated so that
 * the number of a frame can be read back from the canvas, which shows exactly which source frame
 * was drawn; the picture tests compare pixel colours instead. Each test leaves its renderer in a
 * shared variable for the clean-up.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { TimelineItem } from '@/document/records'
import { retainedSources } from '@/gpu/compositing/retained-sources'
import { confirmGpuWork } from '@/gpu/device'
import { testDevice } from '@/gpu/pixels-fixture'
import { gifFrameCache } from '@/media/frames/animated-images'
import { SharedExtractorPool } from '@/media/frames/extractor-pool'
import { makeTestVideo, readFrameNumber } from '@/media/media-fixture'
import type { ExportComposition } from '@/media/records'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { FRAME, makeComposition, makeCompoundClip, makeNested, makeSolid } from './frame-fixture'
import { createCompositionRenderer, type RenderOrchestrator } from './orchestrator'
import { openTestRenderer } from './renderer-fixture'

/**
 * Two seconds of film, 60 frames at 30 fps, shared by the tests since encoding it takes time.
 */
const film = await makeTestVideo({ width: 64, height: 36, fps: 30, frames: 60, format: 'mp4' })
const src = URL.createObjectURL(film)
ObjectUrlRegistry.register(src, film)

/**
 * `sourceStart` is the film frame shown at the start of the clip: with 12, frame 0 shows 12 and
 * frame 20 shows 32.
 */
function makeFilmClip(sourceStart: number): TimelineItem {
  return makeSolid('film', '', { type: 'video', src, sourceStart, sourceDuration: 60, sourceFps: 30 })
}

/**
 * Every test has to set this, as the clean-up disposes it without asking.
 */
let renderer: RenderOrchestrator

afterEach(() => {
  renderer.dispose()
  // Puts the real decoders back, so that a failure staged in one test doesn't reach the next.
  vi.restoreAllMocks()
})

async function framesShown(
  composition: ExportComposition,
  frames: readonly number[],
): Promise<(number | null)[]> {
  const canvas = new OffscreenCanvas(FRAME.width, FRAME.height)
  renderer = await createCompositionRenderer(composition, canvas, canvas.getContext('2d')!)
  await renderer.preload()
  const shown: (number | null)[] = []
  for (const frame of frames) {
    await renderer.renderFrame(frame)
    // Read before the next frame is drawn, because all frames go to the same canvas.
    shown.push(readFrameNumber(canvas))
  }
  return shown
}

it.each(['linear', 'srgb'] as const)(
  'shows the frames of a film in any order, in %s',
  async (colorBlending) => {
    const composition = makeComposition([makeFilmClip(12)], { colorBlending })
    // The step from 20 back to 7 makes the decoder go backwards: 12 + 7 = 19.
    expect(await framesShown(composition, [0, 1, 2, 20, 7])).toEqual([12, 13, 14, 32, 19])
  },
)

it('plays a film within a nested composition of another rate', async () => {
  // Outer frame 14 is inner frame 7 at 15 fps, which is film frame 14 again at 30 fps. The even
  // frames fall on whole inner ones.
  const inner = makeNested('inner', [makeFilmClip(0)], { fps: 15 })
  const composition = makeComposition([makeCompoundClip('card', 'inner')], {
    compositionById: new Map([['inner', inner]]),
  })
  expect(await framesShown(composition, [0, 14, 30])).toEqual([0, 14, 30])
})

it('lets the browser play what cannot be decoded, each clip at its own time', async () => {
  // No source gets a decoder, so each clip falls back to a video element.
  vi.spyOn(SharedExtractorPool.prototype, 'initSource').mockResolvedValue(false)
  const below = { ...makeFilmClip(30), id: 'below', trackId: 'V1' }
  // Covers the lower clip for one frame: frame 0 shows 10 + 0, while frame 10 shows the lower one
  // at 30 + 10. Both use the same file, so a shared playing position would fail here.
  const above = { ...makeFilmClip(10), trackId: 'V2', durationInFrames: 1 }
  expect(await framesShown(makeComposition([below, above]), [0, 10])).toEqual([10, 40])
  // Playing by element is a full replacement, so nothing is reported as left out.
  expect(renderer.getLeftOut()).toEqual([])
})

it('shows an animation as a still picture when its frames cannot be read', async () => {
  vi.spyOn(gifFrameCache, 'getGifFrames').mockRejectedValue(new Error('damaged'))
  const redDot = Uint8Array.from(atob('R0lGODdhAQABAIAAAP8AAP///ywAAAAAAQABAAACAkQBADs='), (char) =>
    char.charCodeAt(0),
  )
  const dot = URL.createObjectURL(new Blob([redDot], { type: 'image/gif' }))
  const opened = await openTestRenderer(makeComposition([makeSolid('dot', '', { type: 'image', src: dot })]))
  renderer = opened.orchestrator
  expect(await opened.pixelsAt(0, [160, 90])).toEqual([[255, 0, 0, 255]])
})

it('has room for a slide show of any length', async () => {
  const photos = await Promise.all([makePhoto('#ff0000'), makePhoto('#0000ff')])
  // Two photos serve seven slides, but each slide gets an address of its own, so no picture can be
  // reused by address.
  const slides = Array.from({ length: 7 }, (_, from) =>
    makeSolid(`slide ${from}`, '', {
      type: 'image',
      src: URL.createObjectURL(photos[from % 2]!),
      sourceWidth: PHOTO.width,
      sourceHeight: PHOTO.height,
      from,
      durationInFrames: 1,
    }),
  )
  const opened = await openTestRenderer(makeComposition(slides))
  renderer = opened.orchestrator
  const shown: (number | undefined)[] = []
  for (const frame of [0, 1, 2, 3, 4, 5, 6, 0]) {
    const [pixel] = await opened.pixelsAt(frame, [160, 90])
    shown.push(pixel?.[0])
  }
  // Even slides are red, odd ones blue. Red comes back from JPEG as 254, and the last entry is the
  // first slide drawn again.
  expect(shown).toEqual([254, 0, 254, 0, 254, 0, 254, 254])
  // A closed bitmap has a width of 0 and adds nothing to the sum.
  const held = [...retainedSources].map((source) => (source as ImageBitmap).width * PHOTO.height * 4)
  // An open photo takes 8000 × 4500 × 4 = 144 million bytes, so five fit below the limit and all
  // seven, at 1008 million, don't.
  expect(held.reduce((sum, bytes) => sum + bytes, 0)).toBeLessThan(800e6)
})

it('shows a panorama that is wider than the GPU takes', async () => {
  const { maxTextureDimension2D: largest } = (await testDevice()).limits
  // With a largest side of 8192 this makes 16384 × 1024; the 320 × 20 of the transform keeps the
  // ratio of 16 to 1.
  const size = { width: 2 * largest, height: largest / 8 }
  const src = URL.createObjectURL(await makePhoto('#ff0000', size))
  const transform = { width: 320, height: 20 }
  const panorama = makeSolid('panorama', '', { type: 'image', src, transform })
  // Next to a blend mode the layer takes its way over the GPU.
  const ground = makeSolid('ground', '#0000ff', { trackId: 'V9', blendMode: 'screen' })
  const opened = await openTestRenderer(makeComposition([panorama, ground]))
  renderer = opened.orchestrator
  const [pixel] = await opened.pixelsAt(0, [160, 90])
  expect(pixel![0]).toBeGreaterThan(250)
  await confirmGpuWork(await testDevice())
})

/**
 * May stand below the tests, whose bodies run after the whole module has been evaluated.
 */
const PHOTO = { width: 8000, height: 4500 }

function makePhoto(color: string, { width, height } = PHOTO): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.fillStyle = color
  context.fillRect(0, 0, width, height)
  return canvas.convertToBlob({ type: 'image/jpeg' })
}
