/*
 * Runs preview decoding end to end in a browser, with real workers and small generated films whose
 * pictures carry their frame number. Tests ask for moments, then read the numbers back from the
 * cache to see which frames were decoded. Requests made without an `await` between them meet while
 * the first is still running, which is how queueing and overtaking are brought about. Workers,
 * cache and preview target are shared, so they are reset after each test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { nearestKeyframeTimeBefore } from '@/base/keyframe-times'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { makeTestVideo, readFrameNumber } from '../media-fixture'
import { framePorts } from './ports'
import {
  clearActivePreviewTarget,
  getCachedActivePreviewFallbackBitmap,
  getCachedPredecodedBitmap,
  isActivePreviewFrameSuperseded,
  isActivePreviewSourceTarget,
  isActivePreviewTargetSuperseded,
  releasePredecodedBitmaps,
  setActivePreviewTarget,
  waitForInflightPredecodedBitmap,
} from './predecoded-frames'
import {
  decodeFrameBatch,
  disposeDecoderPrewarm,
  requestActiveFrame,
  requestPreviewDecode,
  requestPreviewSeek,
} from './preview-decodes'

const FPS = 10
const film = await makeTestVideo({ width: 64, height: 36, fps: FPS, frames: 30, format: 'mp4' })

/**
 * Registering the file lets a decode worker be handed the blob itself along with its address.
 */
function addressOf(file: Blob): string {
  const url = URL.createObjectURL(file)
  ObjectUrlRegistry.register(url, file)
  return url
}

/**
 * The tolerance of 0.02 s is well below the 0.1 s between frames, so a neighbour can't pass for a
 * missing frame.
 */
const cachedNumber = (src: string, frame: number) => {
  const bitmap = getCachedPredecodedBitmap(src, frame / FPS, 0.02)
  return bitmap && readFrameNumber(bitmap)
}

afterEach(() => {
  // Workers end first, so that decodes still on their way don't refill the emptied cache.
  disposeDecoderPrewarm()
  releasePredecodedBitmaps()
  clearActivePreviewTarget()
})

it('decodes what the preview wants, then what may come next', async () => {
  const src = addressOf(film)
  setActivePreviewTarget(120, [{ src, times: [1.2] }])
  expect(isActivePreviewSourceTarget(src, 1.21, 0.02)).toBe(true)
  expect(isActivePreviewTargetSuperseded(src, 1.5, 0.02)).toBe(true)
  expect([120, 121].map(isActivePreviewFrameSuperseded)).toEqual([false, true])
  const seek = requestPreviewSeek({ src, timestamp: 1.2, lookaheadTimestamps: [1.3, 1.4, -1] })
  // The seek has registered its decode before returning its promise, so there is something to wait
  // for. A wait of 0 means no time limit.
  const waited = waitForInflightPredecodedBitmap(src, 1.2, 0.02, 0)
  expect(await seek).toBe(true)
  expect(readFrameNumber((await waited)!)).toBe(12)
  // The seek settles with frame 12 alone; 13 and 14 are decoded afterwards, so they have to be
  // polled for.
  await vi.waitFor(() =>
    expect([12, 13, 14, 15].map((at) => cachedNumber(src, at))).toEqual([12, 13, 14, null]),
  )
  await vi.waitFor(() => expect(nearestKeyframeTimeBefore(src, 2.5, 0)).toBe(2))
})

it('gives a backward scrub the frames before the wanted one too, and decodes none of them twice', async () => {
  const src = addressOf(film)
  const asked = vi.spyOn(Worker.prototype, 'postMessage')
  const seekTo = (frame: number) =>
    requestPreviewSeek({
      src,
      timestamp: frame / FPS,
      lookaheadTimestamps: [frame - 1, frame + 1].map((at) => at / FPS),
    })
  expect(await seekTo(28)).toBe(true)
  // Earlier frames and the wanted one are decoded as a single row, so they are all there once the
  // seek settles.
  expect([19, 20, 24, 28].map((frame) => cachedNumber(src, frame))).toEqual([null, 20, 24, 28])
  for (const frame of [27, 26, 25]) expect(await seekTo(frame)).toBe(true)
  // Messages without timestamps, such as the warmup, count as empty. Both sides below sort alike,
  // so only a time posted twice can make them differ.
  const times = asked.mock.calls.flatMap(([{ timestamps = [] }]) => timestamps as number[])
  expect(times.toSorted()).toEqual([...new Set(times)].sort())
  asked.mockRestore()
})

it('drops requests that a newer one overtook', async () => {
  const src = addressOf(film)
  const first = requestActiveFrame({ src, timestamp: 0 })
  // The first request is already running, so this one waits in the queue, where the next one takes
  // its place and settles it with null.
  const overtaken = requestActiveFrame({ src, timestamp: 1 })
  const last = requestActiveFrame({ src, timestamp: 2 })
  expect(requestActiveFrame({ src, timestamp: 2 })).toBe(last)
  expect(await overtaken).toBeNull()
  expect(readFrameNumber((await last)!)).toBe(20)
  // A slow decode makes way.
  const bitmap = await first
  // With another request queued, a decode that runs beyond 150 ms is cancelled and gives null, so
  // either outcome is right.
  if (bitmap) expect(readFrameNumber(bitmap)).toBe(0)
})

it('decodes rows of times in a smaller size', async () => {
  const src = addressOf(film)
  const { signal } = new AbortController()
  const times = Array.from({ length: 20 }, (_, at) => (29 - at) / FPS)
  const decoded = await decodeFrameBatch(src, times, { signal, cacheCapacity: 28, maxDimension: 32 })
  expect(decoded.size).toBe(20)
  for (const [time, bitmap] of decoded) {
    expect([bitmap.width, bitmap.height]).toEqual([32, 18])
    expect(readFrameNumber(bitmap)).toBe(Math.round(time * FPS))
  }
  // The result holds only newly decoded pictures, and by now all 20 times are cached.
  expect((await decodeFrameBatch(src, times, { signal })).size).toBe(0)
  const other = addressOf(film)
  await expect(decodeFrameBatch(other, times, { signal: AbortSignal.abort('gone') })).rejects.toBe('gone')
})

it('shows a frame of the small copy until the film is decoded', async () => {
  // Acquired under a media id, because the small copy is looked up by id and not by address.
  const src = mediaBlobUrls.acquire('heavy', film)
  const small = addressOf(await makeTestVideo({ width: 32, height: 18, fps: FPS, frames: 30, format: 'mp4' }))
  framePorts.resolveProxyUrl = (mediaId) => (mediaId === 'heavy' ? small : null)
  const onStandIn = vi.fn()
  expect(await requestPreviewSeek({ src, timestamp: 1.7, onStandIn })).toBe(true)
  // Another worker decodes the small copy, so it may arrive after the film's own frame. It is
  // stored under the film's address, and its width of 32 tells the two apart.
  await vi.waitFor(() => {
    expect(onStandIn).toHaveBeenCalledOnce()
    const standIn = getCachedActivePreviewFallbackBitmap(src, 1.7, 0.01)!
    expect([standIn.width, readFrameNumber(standIn)]).toEqual([32, 17])
  })
  framePorts.resolveProxyUrl = () => null
})

it('answers for files that cannot be decoded', async () => {
  const src = addressOf(new Blob(['no film']))
  expect(await requestPreviewDecode(src, 0)).toBe(false)
  expect(await requestPreviewSeek({ src, timestamp: 0 })).toBe(false)
})
