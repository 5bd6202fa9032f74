/*
 * Checks the cache of decoded pictures alone, with plain objects in place of real bitmaps. A
 * stored frame spans 0.1 s, and closing its bitmap sets the width to 0, which shows what the cache
 * has let go. That cache is module state, so it is emptied after each test.
 */
import { afterEach, expect, it } from 'vitest'
import {
  getCachedActivePreviewFallbackBitmap,
  getCachedPredecodedBitmap,
  hasDecodedFrame,
  hasExactDecodedFrame,
  releasePredecodedBitmaps,
  storeFallbackFrame,
  storePredecodedFrame,
} from './predecoded-frames'

afterEach(() => releasePredecodedBitmaps())

/** A closed one has no size, as in the browser. */
function makeBitmap(): ImageBitmap {
  const bitmap = {
    width: 2,
    height: 2,
    close() {
      bitmap.width = 0
    },
  }
  return bitmap
}

function store(src: string, time: number, colorSpace: PredefinedColorSpace = 'srgb'): ImageBitmap {
  const bitmap = makeBitmap()
  storePredecodedFrame(src, { timestamp: time, start: time, end: time + 0.1, bitmap, colorSpace })
  return bitmap
}

const isOpen = (bitmap: ImageBitmap) => bitmap.width > 0

it('finds the frame that shows at a moment, or the nearest', () => {
  const [first, second] = [1, 1.1].map((time) => store('a', time))
  // 1.09 lies in the first frame's span, which counts as distance 0, so the second's nearer
  // timestamp doesn't win.
  expect(getCachedPredecodedBitmap('a', 1.09, 0)).toBe(first)
  expect(getCachedPredecodedBitmap('a', 1.1, 0)).toBe(second)
  // No frame spans 1.3, and the nearest timestamp is 0.2 away: within 0.25, but not within 0.1.
  expect(getCachedPredecodedBitmap('a', 1.3, 0.25)).toBe(second)
  expect(getCachedPredecodedBitmap('a', 1.3, 0.1)).toBeNull()
  expect(getCachedPredecodedBitmap('a', 1.1, 0, 'display-p3')).toBeNull()
})

it('keeps 120 small frames of each of 8 sources and closes the others', () => {
  const frames = Array.from({ length: 122 }, (_, at) => store('a', at))
  expect(frames.map(isOpen)).toEqual(frames.map((_, at) => at >= 2))
  // Only 0.004 s from 121, so it replaces that frame instead of joining it.
  const again = store('a', 121.004)
  expect([isOpen(frames[121]!), isOpen(again)]).toEqual([false, true])
  // With `a` these make nine sources, and the one unused for longest goes.
  const others = Array.from({ length: 8 }, (_, at) => store(`other-${at}`, 0))
  expect(isOpen(again)).toBe(false)
  expect(others.every(isOpen)).toBe(true)
  releasePredecodedBitmaps('other-3')
  expect(others.map(isOpen)).toEqual(others.map((_, at) => at !== 3))
})

it('lets another picture stand in', () => {
  const bitmap = makeBitmap()
  storeFallbackFrame('a', 5, bitmap)
  expect(getCachedActivePreviewFallbackBitmap('a', 5.004, 0.01)).toBe(bitmap)
  expect([hasDecodedFrame('a', 5), hasExactDecodedFrame('a', 5)]).toEqual([true, false])
})
