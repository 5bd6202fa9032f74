/*
 * Checks when FrameDecodes shows a frame, retries, drops it or decodes ahead, with mocked decoders
 * and the real store of decoded frames. Each test steers the outcome through seek: the default
 * answers false and stores nothing, while decode stores a picture first. Timers are faked, so long
 * waits pass at once.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { releasePredecodedBitmaps, storePredecodedFrame } from '@/media/frames/predecoded-frames'
import { disposeDecoderPrewarm, requestPreviewSeek } from '@/media/frames/preview-decodes'
import { FrameDecodes } from './frame-decodes'

vi.mock('@/media/frames/preview-decodes', () => ({
  disposeDecoderPrewarm: vi.fn(),
  requestPreviewDecode: vi.fn(async () => false),
  requestPreviewSeek: vi.fn(),
}))
vi.mock('./filmstrip-fallback', () => ({ requestFilmstripFallback: async () => {} }))

const seek = vi.mocked(requestPreviewSeek)

beforeEach(() => {
  vi.useFakeTimers()
  // Set again for each test, as clearing the mocks forgets their calls but not an implementation
  // that the last test left.
  seek.mockImplementation(async () => false)
})
afterEach(() => {
  vi.useRealTimers()
  vi.clearAllMocks()
  // All tests use the same source, so a picture left over would make a later frame ready at once.
  releasePredecodedBitmaps()
})

function request(decodes: FrameDecodes, frame: number) {
  const show = vi.fn()
  const sources = [{ src: 'film', times: [frame / 30] }]
  const colorSpace = 'srgb' as const
  void decodes.request({ frame, sources, fps: 30, direction: 0, colorSpace, standInsAfterMs: 0, show })
  return show
}

/** As the decoders do. */
const decode = async ({ src, timestamp }: { src: string; timestamp: number }) => {
  const bitmap = { width: 1, height: 1, close() {} } as ImageBitmap
  const end = timestamp + 1 / 30
  storePredecodedFrame(src, { timestamp, start: timestamp, end, bitmap, colorSpace: 'srgb' })
  return true
}

it('gives up a decoder that hangs and asks again', async () => {
  const decodes = new FrameDecodes()
  // The first seek never settles; the second one decodes.
  seek.mockReturnValueOnce(new Promise(() => {})).mockImplementation(decode)
  const show = request(decodes, 60)
  await vi.advanceTimersByTimeAsync(14_000)
  // After 14 s the patience of 15 s still lasts. At 16 s the decoder has been disposed of once and
  // the second attempt has shown the frame.
  expect([disposeDecoderPrewarm, show].map((spy) => vi.mocked(spy).mock.calls.length)).toEqual([0, 0])
  await vi.advanceTimersByTimeAsync(2000)
  expect([disposeDecoderPrewarm, show].map((spy) => vi.mocked(spy).mock.calls.length)).toEqual([1, 1])
  expect(decodes.isWaiting).toBe(false)
})

it('leaves a frame to its layers once its file has failed twice', async () => {
  const decodes = new FrameDecodes()
  const show = request(decodes, 60)
  await vi.advanceTimersByTimeAsync(0)
  // Two answers without a picture use up both tries; then the frame is shown anyway and nothing is
  // awaited.
  expect([seek.mock.calls.length, show.mock.calls.length, decodes.isWaiting]).toEqual([2, 1, false])
})

it('shows nothing more of a frame that another one has overtaken', async () => {
  const decodes = new FrameDecodes()
  let answer = (_: boolean) => {}
  seek.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve
    }),
  )
  const late = request(decodes, 60)
  // Frame 60 has already taken the held answer, since request runs synchronously as far as the
  // seek.
  seek.mockImplementation(decode)
  const wanted = request(decodes, 90)
  answer(true)
  await vi.advanceTimersByTimeAsync(0)
  expect([late.mock.calls.length, wanted.mock.calls.length]).toEqual([0, 1])
})

it('decodes ahead of a scrub, but nothing beside a frame that the playhead jumps to', () => {
  const decodes = new FrameDecodes()
  // The first frame has no earlier one to tell a direction. From 60 to 59 is one step, but 91 and
  // 130 frames exceed the limit of 8.
  for (const frame of [60, 59, 150, 20]) request(decodes, frame)
  const ahead = seek.mock.calls.map(([{ lookaheadTimestamps }]) => lookaheadTimestamps!.length > 0)
  expect(ahead).toEqual([false, true, false, false])
})
