/*
 * Times single 1080p frames of seven short films, each drawn as for an export and as for the
 * preview. Every pair of film and mode has its own renderer, which first draws four frames to
 * settle and then a fifth whose GPU and canvas work is counted and printed. The benchmark goes on
 * with that same renderer, so its times leave out opening, preloading and the first frames.
 */
import { bench, describe } from 'vitest'
import type { TimelineItem } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { makeTestPicture, makeTestVideo } from '@/media/media-fixture'
import type { ExportComposition } from '@/media/records'
import { openFrameContext } from '@/render/frame/frame-context'
import {
  makeComposition,
  makeCompoundClip,
  makeKeys,
  makeNested,
  makeSolid,
  makeTransition,
} from '@/render/frame/frame-fixture'
import { createCompositionRenderer } from '@/render/frame/orchestrator'
import { watchGpuWork } from './gpu-work'

registerBuiltInEffects()

const SIZE = { width: 1920, height: 1080 }
/**
 * A third of the length of each film: they last 60 frames, of which `openFilm` plays the first 40.
 */
const FRAMES = 20

const video = URL.createObjectURL(
  await makeTestVideo({ ...SIZE, fps: 30, frames: 3 * FRAMES, format: 'mp4' }),
)
const photo = URL.createObjectURL(await makeTestPicture(2400, 1600, 'image/jpeg'))

/**
 * The given fields come last and win, so a solid can become a video, picture or text, with its own
 * length and size.
 */
const layer = (id: string, fields: Record<string, unknown>) =>
  makeSolid(id, '', { durationInFrames: 3 * FRAMES, transform: SIZE, ...fields })
const clip = (id: string, fields = {}) =>
  layer(id, {
    type: 'video',
    src: video,
    sourceStart: 0,
    sourceFps: 30,
    sourceDuration: 3 * FRAMES,
    sourceWidth: SIZE.width,
    sourceHeight: SIZE.height,
    ...fields,
  })
const title = layer('title', {
  type: 'text',
  text: 'Harbour',
  fontSize: 160,
  fontFamily: 'sans-serif',
  color: '#ffffff',
  trackId: 'V2',
  transform: { width: 900, height: 240 },
})
const grade = {
  id: 'grade',
  effect: { type: 'gpu-effect', gpuEffectType: 'gpu-saturation', params: { amount: 1.3 } },
}

function film(items: readonly TimelineItem[], fields: Partial<ExportComposition> = {}): ExportComposition {
  return makeComposition(items, {
    ...SIZE,
    durationInFrames: 3 * FRAMES,
    backgroundColor: '#000000',
    ...fields,
  })
}

/**
 * In the crossfade, the clips take frames 0 to 19 and 20 to 39, and the transition is as long as
 * both together. The right clip starts at source frame 20, which leaves it pictures from before
 * the cut to fade in with.
 */
const FILMS: Record<string, ExportComposition> = {
  'one video': film([clip('video')]),
  'a video and a title': film([clip('video'), title]),
  'a video and a title that moves': film([clip('video'), title], {
    keyframes: [
      makeKeys('title', {
        x: [
          [0, -200],
          [3 * FRAMES, 200],
        ],
      }),
    ],
  }),
  'two videos in a crossfade': film(
    [
      clip('left', { durationInFrames: FRAMES }),
      clip('right', { from: FRAMES, durationInFrames: FRAMES, sourceStart: FRAMES }),
    ],
    { transitions: [makeTransition('left', 'right', { durationInFrames: 2 * FRAMES })] },
  ),
  'a photo with a grade': film([
    layer('photo', { type: 'image', src: photo, mediaId: 'photo', effects: [grade] }),
  ]),
  'a video with a grade': film([clip('video', { effects: [grade] })]),
  'a nested sequence': film(
    [makeCompoundClip('clip', 'inner', { transform: SIZE, durationInFrames: 3 * FRAMES })],
    {
      compositionById: new Map([
        ['inner', makeNested('inner', [clip('video'), title], { ...SIZE, durationInFrames: 3 * FRAMES })],
      ]),
    },
  ),
}

/** Frames as an export takes them, or as the preview shows them. */
async function openFilm(composition: ExportComposition, mode: 'export' | 'preview') {
  // Canvas, renderer and pixel buffer outlive the single frame, so the returned function measures
  // drawing and reading back only.
  const canvas = new OffscreenCanvas(SIZE.width, SIZE.height)
  const context = await openFrameContext(canvas)
  const renderer = await createCompositionRenderer(composition, canvas, context, { mode })
  await renderer.preload()
  const pixels = new Uint8Array(4 * SIZE.width * SIZE.height)
  let frame = 0
  return async () => {
    // Runs through frames 0 to 39 and starts over. The count goes on between calls, so the
    // benchmark continues after the five frames drawn before it.
    await renderer.renderFrame(frame++ % (2 * FRAMES))
    // A canvas may draw later, but not after it was read.
    const drawn = new VideoFrame(canvas, { timestamp: 0 })
    await drawn.copyTo(pixels)
    drawn.close()
  }
}

/**
 * Must come before any film is opened: a texture view made earlier would be unknown to it, and
 * passes drawn to that view would go uncounted.
 */
const work = watchGpuWork()

for (const mode of ['export', 'preview'] as const) {
  describe(mode, async () => {
    for (const [name, composition] of Object.entries(FILMS)) {
      const drawFrame = await openFilm(composition, mode)
      for (let frame = 0; frame < 4; frame++) await drawFrame()
      // Drops what opening and the first four frames did, so that the printed counts belong to the
      // next frame alone.
      work.take()
      await drawFrame()
      console.log(`${mode}, ${name}`, Object.fromEntries(work.take()))
      bench(name, drawFrame, { iterations: 8, time: 0, warmupIterations: 0, warmupTime: 0 })
    }
  })
}
