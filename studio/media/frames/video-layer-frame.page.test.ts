/*
 * Draws clips of a film whose frames carry their own number and reads that number back from the
 * canvas, so an expectation names the source frame that appeared. The film has 30 frames at 10 per
 * second, which makes frame 7 the moment 0.7 s. Film and canvas serve all tests, while the
 * extractor pool is new for each. After a test the pool and the stored bitmaps are released, and
 * the count of open decoded frames must fall to zero.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { makeKeyframes } from '@/animation/values/layer-fixture'
import type { VideoItem } from '@/document/records'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { makeTestVideo, readFrameNumber } from '../media-fixture'
import type { DecodedFrame, FrameExtractor, VideoLayerContext } from '../records'
import { watchDecodedFrames } from './decoded-frames-fixture'
import { SharedExtractorPool } from './extractor-pool'
import { releasePredecodedBitmaps, storePredecodedFrame } from './predecoded-frames'
import { openReverseFrames } from './reverse-frames'
import { makeClip, makeVideoContext } from './video-layer-fixture'
import { preloadFallbackVideo, renderVideoLayerFrame } from './video-layer-frame'

const decoded = watchDecodedFrames()
const film = await makeTestVideo({ width: 64, height: 36, fps: 10, frames: 30, format: 'mp4' })
const src = URL.createObjectURL(film)
ObjectUrlRegistry.register(src, film)

let pool: SharedExtractorPool

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  pool = new SharedExtractorPool()
})

afterEach(async () => {
  pool.dispose()
  // These bitmaps are kept outside the pool; left there, a frame that one test stored could answer
  // the draw of the next.
  releasePredecodedBitmaps()
  // Polled, as a frame may be closed a little after `dispose` returns. A frame that stays open
  // fails the test that left it.
  await vi.waitFor(() => expect(decoded.countOpen()).toBe(0))
})

const canvas = new OffscreenCanvas(64, 36)
const context = canvas.getContext('2d', { willReadFrequently: true })!

/** The number of the frame that was drawn, or false. */
async function draw(
  item: VideoItem,
  frame: number,
  render: VideoLayerContext,
): Promise<number | null | false> {
  // Without this, the number of the previous draw could be read again.
  context.clearRect(0, 0, 64, 36)
  const isDrawn = await renderVideoLayerFrame(context, item, item.transform!, frame, render)
  return isDrawn && readFrameNumber(canvas)
}

async function drawAll(item: VideoItem, frames: readonly number[], render: VideoLayerContext) {
  const drawn: (number | null | false)[] = []
  // One after the other, since the draws share one canvas.
  for (const frame of frames) drawn.push(await draw(item, frame, render))
  return drawn
}

describe('an export', () => {
  it('shows the frames of a clip by its start, speed and direction', async () => {
    const render = makeVideoContext(pool)
    // The clip starts at frame 5 with source frame 3, so timeline frame 9 shows 3 + (9 - 5) = 7.
    expect(await drawAll(makeClip(src, { from: 5, sourceStart: 3 }), [5, 6, 9], render)).toEqual([3, 4, 7])
    // At speed 2.5 the frames fall on 0, 2.5, 5 and 7.5; the halves go up, to 3 and 8.
    expect(await drawAll(makeClip(src, { id: 'fast', speed: 2.5 }), [0, 1, 2, 3], render)).toEqual([
      0, 3, 5, 8,
    ])
    const backward = makeClip(src, { id: 'back', isReversed: true, sourceEnd: 30, durationInFrames: 30 })
    const frames = Array.from({ length: 30 }, (_, frame) => frame)
    // The source ends at 30, so frame 0 shows 29 and frame 29 shows 0.
    expect(await drawAll(backward, frames, render)).toEqual(frames.toReversed())
  })

  it('decodes a clip that plays backwards in runs', async () => {
    const reverseVideoFrameCache = openReverseFrames()
    const render = makeVideoContext(pool, { reverseVideoFrameCache })
    const clip = makeClip(src, { isReversed: true, sourceEnd: 30, durationInFrames: 30 })
    const frames = Array.from({ length: 30 }, (_, frame) => frame)
    const started = vi.spyOn(VideoDecoder.prototype, 'configure')
    expect(await drawAll(clip, frames, render)).toEqual(frames.toReversed())
    // A decoder started anew for each of the 30 frames would be configured far more often.
    expect(started.mock.calls.length).toBeLessThanOrEqual(3)
    reverseVideoFrameCache.dispose()
  })

  it('mixes the frames around a moment between them', async () => {
    const brightness: number[] = []
    // At a quarter of the speed, timeline frames 0 to 4 run from source frame 0 to 1 in steps of
    // 0.25.
    const clip = makeClip(src, { speed: 0.25, frameBlending: 'mix', durationInFrames: 100 })
    const render = makeVideoContext(pool)
    // The last block is dark in frame 0 and light in frame 1.
    for (const frame of [0, 1, 2, 3, 4]) {
      await draw(clip, frame, render)
      brightness.push(context.getImageData(56, 32, 1, 1).data[0]!)
    }
    const [dark, light] = [brightness[0]!, brightness[4]!]
    // Brightness has to rise in a straight line: at index 2 it lies halfway between dark and
    // light, give or take less than 6 levels.
    brightness.forEach((value, index) => {
      expect(Math.abs(value - (dark + ((light - dark) * index) / 4))).toBeLessThan(6)
    })
    // At normal speed each moment falls on a whole frame, so nothing is mixed and the numbers stay
    // readable.
    const still = makeClip(src, { id: 'still', frameBlending: 'mix' })
    expect(await drawAll(still, [0, 1, 2], render)).toEqual([0, 1, 2])
  })

  it('leaves a decoder that keeps failing', async () => {
    const broken = {
      drawFrame: vi.fn(async () => false),
      getDimensions: () => ({ width: 64, height: 36 }),
      getLastFailureKind: vi.fn(() => 'decode-error'),
      setWorkingColorSpace: () => {},
    }
    const render = makeVideoContext(pool)
    render.videoExtractors.set('clip', broken as unknown as FrameExtractor)
    // Marked as ready too, so the export doesn't ask for a decoder and uses the broken one.
    render.extractorReadyItems.add('clip')
    broken.getLastFailureKind.mockReturnValueOnce('no-sample')
    expect(await drawAll(makeClip(src), [0, 1, 2, 3, 4, 5], render)).toEqual(Array(6).fill(false))
    // Four of the six draws reach the decoder: one without a sample, then three with a decode
    // error. After that the clip is disabled and the last two pass it by.
    expect(broken.drawFrame).toHaveBeenCalledTimes(4)
    expect([...render.extractorDisabledItems]).toEqual(['clip'])
    const warnings = vi.mocked(console.warn).mock.calls.map(([text]) => String(text))
    // All six draws went on to the video element, and none was there yet.
    expect(warnings.filter((text) => text.includes('Video element not found'))).toHaveLength(6)

    const video = document.createElement('video')
    video.muted = true
    video.src = src
    await preloadFallbackVideo({
      video,
      itemId: 'clip',
      signal: new AbortController().signal,
      context: 'root',
    })
    // The clip is still disabled, so the pictures that follow come from this element.
    render.videoElements.set('clip', video)
    // The element gets half a second for a frame, which a busy machine may need twice.
    for (const frame of [12, 13]) {
      await expect.poll(() => draw(makeClip(src), frame, render)).toBe(frame)
    }
  })

  it('fails where a strict render lacks the GPU', async () => {
    const render = makeVideoContext(pool)
    render.canvasSettings.strictEffects = true
    // At half speed, frame 1 lies at source frame 0.5, between two pictures, so one has to be
    // interpolated; the context's pipelines resolve to null.
    const clip = makeClip(src, { speed: 0.5, frameBlending: 'interpolate' })
    await expect(draw(clip, 1, render)).rejects.toThrow('GPU effects are unavailable')
  })
})

describe('a preview', () => {
  const markActivePreviewFramePending = vi.fn()
  const markActivePreviewFallbackUsed = vi.fn()
  const hooks = { markActivePreviewFramePending, markActivePreviewFallbackUsed }

  // Forgets the calls of the shared hooks, but leaves the warnings muted.
  beforeEach(() => void vi.clearAllMocks())

  async function storeFrame(number: number): Promise<void> {
    // Another item id than the clip's, so the clip's own decoder is still unopened when the test
    // draws.
    const extractor = pool.getOrCreateItemExtractor('store', src)
    const { frame } = await extractor.captureFrame(number / 10)
    const times = { timestamp: number / 10, start: number / 10, end: (number + 1) / 10 }
    storePredecodedFrame(src, { ...times, bitmap: frame as ImageBitmap, colorSpace: 'srgb' })
  }

  it('shows what was decoded ahead, and holds while its frame is on the way', async () => {
    await storeFrame(7)
    const render = makeVideoContext(pool, {
      renderMode: 'preview',
      isActivePreviewFrameCurrent: (frame) => frame === 8,
      ...hooks,
    })
    // Frame 7 was stored. Frame 8 is the one the preview stands on, so it is held as pending
    // instead of decoded. Frame 9 isn't, so the decoder may draw it.
    expect(await draw(makeClip(src), 7, render)).toBe(7)
    expect(await draw(makeClip(src), 8, render)).toBe(false)
    expect(markActivePreviewFramePending).toHaveBeenCalledTimes(1)
    expect(await draw(makeClip(src), 9, render)).toBe(9)
  })

  it('takes a near frame rather than wait', async () => {
    await storeFrame(7)
    const render = makeVideoContext(pool, {
      renderMode: 'preview',
      nonBlockingVideoFrameToleranceSeconds: 0.25,
      ...hooks,
    })
    // Frame 9 is 0.2 s from the stored frame 7, within the 0.25 s allowed; frame 12 is 0.5 s away
    // and gets nothing.
    expect(await draw(makeClip(src), 9, render)).toBe(7)
    expect(markActivePreviewFallbackUsed).toHaveBeenCalledTimes(1)
    expect(await draw(makeClip(src), 12, render)).toBe(false)
  })

  it('keeps the frames that it drew for scrubbing', async () => {
    const kept: { frame: DecodedFrame; sourceTime: number }[] = []
    const render = makeVideoContext(pool, {
      renderMode: 'preview',
      scrubbingCache: {
        getVideoFrameEntry: (_, time, tolerance = 0) =>
          kept.find(({ sourceTime }) => time === undefined || Math.abs(sourceTime - time) <= tolerance),
        putVideoFrame: (_, frame, sourceTime) => void kept.push({ frame, sourceTime }),
      },
    })
    expect(await drawAll(makeClip(src), [3, 4, 3], render)).toEqual([3, 4, 3])
    // The second draw of frame 3 is answered by the kept one, so no third entry is added.
    expect(kept.map(({ sourceTime }) => sourceTime.toFixed(1))).toEqual(['0.3', '0.4'])
    // The cache owns what it was handed, and here the cache is this array; the frames must be
    // closed before the open ones are counted.
    for (const { frame } of kept) frame.close()
  })
})

it('follows time keys', async () => {
  const keys = makeKeyframes('clip', {
    timeRemap: [
      [0, 2],
      [10, 1],
    ],
  })
  const render = makeVideoContext(pool, { getCurrentKeyframes: () => keys })
  // The keys lead from 2 s down to 1 s over ten frames: frame 5 is at 1.5 s, which is source frame
  // 15.
  expect(await drawAll(makeClip(src, { sourceDuration: 30 }), [0, 5, 10], render)).toEqual([20, 15, 10])
})
