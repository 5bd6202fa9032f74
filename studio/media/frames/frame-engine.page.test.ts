/*
 * Runs the frame engine with its real worker on a small film whose pictures carry their number.
 * Each step builds a plan, sends it and waits until the expected pictures can be read. The
 * engine's frames are shared by the whole module, so they are released after each test, and within
 * a test every step builds on what the earlier ones left there.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { Track, VideoItem } from '@/document/records'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { makeTestVideo, readFrameNumber } from '../media-fixture'
import { releaseEngineFrames } from './engine-frames'
import {
  buildPlaybackFramesPlan,
  FRAME_ENGINE_WINDOW,
  frameEngineHas,
  frameEnginePair,
  readyVideoFrameAt,
  sendPlaybackFramesPlan,
} from './frame-engine'
import { makeClip } from './video-layer-fixture'

const FPS = 10
const film = await makeTestVideo({ width: 64, height: 36, fps: FPS, frames: 40, format: 'mp4' })

/**
 * Without the registration the engine finds no blob to hand to its worker.
 */
function addressOf(file: Blob): string {
  const url = URL.createObjectURL(file)
  ObjectUrlRegistry.register(url, file)
  return url
}

const trackOf = (items: VideoItem[]) => ({ id: 'V1', visible: true, items }) as Track

function plan(items: VideoItem[], frame: number, direction = 1) {
  const window = { frame, ...FRAME_ENGINE_WINDOW, warmFrames: 3, direction }
  return buildPlaybackFramesPlan([trackOf(items)], window, {
    fps: FPS,
    resolveSrc: (item) => item.src,
    resolveComposition: () => undefined,
    keyframesOf: () => undefined,
    box: { width: 32, height: 18 },
    have: frameEngineHas,
  })
}

/**
 * Asks half a frame later, in the middle of the picture, so that rounding at its edge cannot yield
 * the neighbour. Gives the number of a picture, else the bare answer: 'hold' or null.
 */
function shownAt(item: VideoItem, seconds: number): number | string | null {
  const ready = readyVideoFrameAt(item, seconds + 0.5 / FPS)
  return ready !== null && typeof ready === 'object' ? readFrameNumber(ready.bitmap) : ready
}

/** Playback asks again on every frame; an engine that nobody asks any more ends. */
function whileAsking(next: () => ReturnType<typeof plan>, check: () => void): Promise<void> {
  return vi.waitFor(() => {
    sendPlaybackFramesPlan(next(), { reset: false })
    check()
  })
}

afterEach(() => releaseEngineFrames())

it('plays layers ahead, forwards and backwards', async () => {
  const clip = makeClip(addressOf(film), { durationInFrames: 20 })
  const next = makeClip(addressOf(film), { id: 'next', from: 20, sourceStart: 5 })
  const first = plan([clip, next], 0)
  // The window is 4 + 12 = 16 frames long. `next` starts at frame 20, behind it but within the 32
  // frames looked at, and so gets its 3 warm frames.
  expect(first.missing.map(({ lane, times }) => [lane, times.length])).toEqual([
    ['clip', 16],
    ['next', 3],
  ])
  expect(shownAt(clip, 0)).toBeNull()
  sendPlaybackFramesPlan(first, { reset: true })
  expect(shownAt(clip, 0)).toBe('hold')
  await whileAsking(
    () => plan([clip, next], 0),
    () => {
      expect([0, 8, 15].map((frame) => shownAt(clip, frame / FPS))).toEqual([0, 8, 15])
      expect(shownAt(next, 0.7)).toBe(7)
    },
  )
  expect(readyVideoFrameAt(clip, 0)).toMatchObject({ sourceWidth: 64, bitmap: { width: 32 } })
  expect(frameEnginePair('clip', 0.3, 0.4)?.map(({ bitmap }) => readFrameNumber(bitmap))).toEqual([3, 4])
  expect(plan([clip, next], 0).missing).toEqual([])

  // Paused and played again from there.
  sendPlaybackFramesPlan({ ...first, needed: [], missing: [] }, { reset: true })
  // A plan that needs nothing drops all the pictures.
  expect(shownAt(clip, 0)).toBeNull()
  await whileAsking(
    () => plan([clip], 0),
    () => expect(shownAt(clip, 0)).toBe(0),
  )

  sendPlaybackFramesPlan(plan([clip], 4), { reset: false })
  // The new plan begins at frame 4 and no longer names `next`, so both pictures are gone.
  expect([shownAt(clip, 0.3), shownAt(next, 0.7)]).toEqual([null, null])
  await whileAsking(
    () => plan([clip], 4),
    () => expect(shownAt(clip, 1.9)).toBe(19),
  )
  // Backwards from 12 the clip needs frames 12 to 0; 4 to 12 are still there from the plan before.
  // The rest is asked for in rising order, though it plays falling.
  expect(
    plan([clip], 12, -1).missing.map(({ times }) => times.map((time) => Math.floor(time * FPS))),
  ).toEqual([[0, 1, 2, 3]])
  sendPlaybackFramesPlan(plan([clip], 8, -1), { reset: true })
  await whileAsking(
    () => plan([clip], 8, -1),
    () => expect([0, 3].map((frame) => shownAt(clip, frame / FPS))).toEqual([0, 3]),
  )
})

it('leaves files that it cannot decode to the page', async () => {
  const clip = makeClip(addressOf(new Blob(['no film'])))
  // Once the worker has refused the file, plans leave it out.
  await whileAsking(
    () => plan([clip], 0),
    () => expect(plan([clip], 0).needed).toEqual([]),
  )
  expect(shownAt(clip, 0)).toBeNull()
})
