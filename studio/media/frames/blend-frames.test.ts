/*
 * Checks which two frames are blended at a moment, and that frames kept between calls are reused
 * and closed. The fake extractor takes the place of a decoder and tracks in `open` the frames that
 * nobody has closed yet.
 */
import { expect, it, vi } from 'vitest'
import type { DecodedFrame, FrameExtractor } from '../records'
import { blendSampleAt, releaseBlendFrames, withBlendPair } from './blend-frames'

const FPS = 10

/** Frames at a tenth of a second each; the last one is number 9. */
function fakeExtractor() {
  const open = new Set<DecodedFrame>()
  const captureFrame = vi.fn(async (seconds: number) => {
    // The small addition keeps a time that rounding left just below a frame's start from giving
    // the frame before.
    const number = Math.floor(seconds * FPS + 1e-6)
    if (number > 9) return { success: false, frame: null, sourceTime: null, duration: 0 } as const
    const frame = { close: () => open.delete(frame) } as unknown as ImageBitmap
    open.add(frame)
    return { success: true, frame, sourceTime: number / FPS, duration: 1 / FPS } as const
  })
  return { extractor: { captureFrame } as unknown as FrameExtractor, captureFrame, open }
}

it.each([
  [0.25, { earlierTime: 0.2, laterTime: 0.3, weight: 0.5 }],
  [0.3, null],
  [0.299999, null],
  [0.95, null],
])('looks for the frames around %d s', (seconds, expected) => {
  // 0.299999 counts as on frame 3, being within the tolerance of 0.00001 s; 0.95 lies behind the
  // start of the last frame.
  const sample = blendSampleAt(seconds, FPS, 9)
  if (!expected) expect(sample).toBeNull()
  else
    for (const key of ['earlierTime', 'laterTime', 'weight'] as const) {
      expect(sample![key]).toBeCloseTo(expected[key])
    }
})

it('decodes each frame once while time runs, and closes all in the end', async () => {
  const { extractor, captureFrame, open } = fakeExtractor()
  const pairs: (string | null)[] = []
  for (const seconds of [0.12, 0.15, 0.18, 0.2, 0.25, 0.05]) {
    // At 0.2 there is no nominal pair, but the call still has to find out by itself that the
    // moment falls on a frame.
    const nominal = blendSampleAt(seconds, FPS, 9) ?? {
      earlierTime: seconds,
      laterTime: seconds + 0.1,
      weight: 0,
    }
    const pair = await withBlendPair(extractor, { seconds, nominal, sourceFps: FPS }, (found) =>
      [found.earlier.time, found.later.time, found.weight].map((value) => value.toFixed(1)).join(' '),
    )
    pairs.push(pair)
    expect(open.size).toBeLessThanOrEqual(2)
  }
  expect(pairs).toEqual(['0.1 0.2 0.2', '0.1 0.2 0.5', '0.1 0.2 0.8', null, '0.2 0.3 0.5', '0.0 0.1 0.5'])
  // Frames 1 and 2, then 3, then 0 and again 1, which was closed when time reached 0.2.
  expect(captureFrame).toHaveBeenCalledTimes(5)
  const late = withBlendPair(
    extractor,
    { seconds: 0.75, nominal: blendSampleAt(0.75, FPS, 9)!, sourceFps: FPS },
    () => 'drawn',
  )
  // The request is still under way: its frame arrives after the release and must be closed without
  // being drawn.
  releaseBlendFrames(extractor)
  expect(await late).toBeNull()
  expect(open.size).toBe(0)
})
