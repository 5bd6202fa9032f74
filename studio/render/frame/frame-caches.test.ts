/*
 * Checks what the caches of a renderer hold, what they drop and in which order. Frames are plain
 * objects whose close is a spy, so the tests can count how often each was given back. Budgets are
 * written as 4 bytes for each of 100 by 10 pixels, which makes 4,000 bytes a frame.
 */
import { describe, expect, it, vi } from 'vitest'
import type { DecodedFrame } from '@/media/records'
import { DecodedFrameCache, LayerRasterCache } from './frame-caches'
import { evictionVictim, FrameBitmapCache } from './frame-keyed-caches'

function makeFrame(width = 100, height = 10) {
  return { width, height, close: vi.fn() } as DecodedFrame & ImageBitmap
}

describe('DecodedFrameCache', () => {
  it('finds the nearest frame within the tolerance, and the latest without a time', () => {
    const cache = new DecodedFrameCache()
    const [first, second] = [makeFrame(), makeFrame()]
    cache.put('item', first, 1)
    cache.put('item', second, 1.02)
    // The second lies 0.005 s away and the first 0.015 s; the narrower tolerance below rules out
    // both.
    expect(cache.get('item', 1.015, 0.01)?.frame).toBe(second)
    expect(cache.get('item', 1.015, 0.001)).toBeUndefined()
    expect(cache.get('item', 1)?.frame).toBe(first)
    // Without a time the last of the list is meant, not the one furthest into the source: the
    // lookup before has just moved the first frame to the end.
    expect(cache.get('item')?.frame).toBe(first)
    expect(cache.get('other')).toBeUndefined()
  })

  it('closes what it drops: too many of an item, the same moment again, and the least used over its budget', () => {
    // Two frames an item, and 12,000 bytes or three frames for all items.
    const cache = new DecodedFrameCache(2, 4 * 100 * 10 * 3)
    const frames = Array.from({ length: 6 }, () => makeFrame())
    cache.put('a', frames[0]!, 0)
    cache.put('a', frames[1]!, 0)
    cache.put('a', frames[2]!, 1)
    cache.put('a', frames[3]!, 2)
    const closed = () => frames.map(({ close }) => vi.mocked(close).mock.calls.length)
    // Frame 0 went when frame 1 came for the same moment, and frame 1 when a third moment exceeded
    // the two of its item.
    expect(closed()).toEqual([1, 1, 0, 0, 0, 0])
    cache.put('b', frames[4]!, 0)
    cache.put('b', frames[5]!, 1)
    // The sixth frame brings 16,000 bytes, so the item used longest ago gives up its older frame.
    expect(closed()).toEqual([1, 1, 1, 0, 0, 0])
    cache.clear()
    expect(closed()).toEqual([1, 1, 1, 1, 1, 1])
    expect([cache.size, cache.byteSize]).toEqual([0, 0])
  })
})

it('keeps a layer raster for the one place it was drawn at, and none above the whole budget', () => {
  const cache = new LayerRasterCache(4 * 100 * 10)
  const raster = { width: 100, height: 10 } as OffscreenCanvas
  expect(cache.set('title', 'here', raster)).toBe(true)
  expect(cache.get('title', 'here')).toBe(raster)
  expect(cache.get('title', 'there')).toBeUndefined()
  expect(cache.set('title', 'there', { width: 101, height: 10 } as OffscreenCanvas)).toBe(false)
  // At 4,040 bytes the new raster is refused, but the old one is gone as well, since set deletes
  // it before it looks at the size.
  expect(cache.get('title', 'here')).toBeUndefined()
})

describe('rendered frames', () => {
  it.each([
    ['forward, one behind the playhead', [90, 110, 95], 1, 90],
    ['forward, the oldest when none lies behind', [110, 120], 1, 110],
    ['backward, one ahead of it', [90, 110, 95], -1, 110],
    ['standing, the oldest', [110, 90], 0, 110],
  ])('leave the cache: %s', (_, frames, direction, victim) => {
    // A map keeps the order of insertion, so the frame listed first is the oldest: standing still,
    // 110 goes before 90.
    const held = new Map(frames.map((frame) => [frame, null]))
    expect(evictionVictim(held, { currentFrame: 100, direction })).toBe(victim)
  })

  it('stay within frames and bytes, and go when their size changes', () => {
    const cache = new FrameBitmapCache(10, 4 * 100 * 10 * 2)
    cache.setDimensions(100, 10)
    const frames = [makeFrame(), makeFrame(), makeFrame(), makeFrame()]
    // The numbers are 0, 1, 2 and 2 again. The third frame pushes out 0 for its bytes, well before
    // ten frames are reached; the fourth finds 2 already held and is itself closed.
    for (const [at, frame] of frames.entries()) cache.put(Math.min(at, 2), frame)
    expect([cache.size, cache.has(0), cache.bytes]).toEqual([2, false, 8000])
    expect(frames.map(({ close }) => vi.mocked(close).mock.calls.length)).toEqual([1, 0, 0, 1])
    expect(cache.setDimensions(200, 20)).toBe(true)
    expect(cache.size).toBe(0)
  })
})
