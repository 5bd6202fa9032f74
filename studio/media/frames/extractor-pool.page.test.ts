/*
 * Runs the extractor pool against a small generated film of twelve frames, in which each frame's
 * number can be read back from the drawn pixels. The tests cover sharing decoders among items,
 * taking them back from idle sources, a source that can't be decoded, and the leases of the shared
 * pool. Pools made through makePool are disposed after each test, which then waits until no
 * decoded frame is left open.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { makeTestVideo, readFrameNumber } from '../media-fixture'
import { watchDecodedFrames } from './decoded-frames-fixture'
import { acquireSharedExtractorPool, SharedExtractorPool } from './extractor-pool'

const decoded = watchDecodedFrames()
const film = await makeTestVideo({ width: 32, height: 32, fps: 10, frames: 12, format: 'mp4' })
const pools: SharedExtractorPool[] = []

afterEach(async () => {
  // Splicing empties the list while disposing, so no pool is disposed again after the next test.
  for (const pool of pools.splice(0)) pool.dispose()
  await vi.waitFor(() => expect(decoded.countOpen()).toBe(0))
})

function makePool(...options: ConstructorParameters<typeof SharedExtractorPool>): SharedExtractorPool {
  const pool = new SharedExtractorPool(...options)
  pools.push(pool)
  return pool
}

/**
 * Every call makes a new URL, so the same film can stand for several sources.
 */
function addressOf(file: Blob): string {
  const url = URL.createObjectURL(file)
  ObjectUrlRegistry.register(url, file)
  return url
}

const makeContext = () => new OffscreenCanvas(32, 32).getContext('2d')!

it('spreads the items of a source over its decoders, which draw side by side', async () => {
  const pool = makePool()
  const src = addressOf(film)
  const frames = [7, 3, 11, 0, 5]
  const read = await Promise.all(
    frames.map(async (frame, index) => {
      const context = makeContext()
      const extractor = pool.getOrCreateItemExtractor(`item-${index}`, src)
      expect(await extractor.drawFrame(context, frame / 10, 0, 0, 32, 32)).toBe(true)
      return readFrameNumber(context.canvas)
    }),
  )
  expect(read).toEqual(frames)
  // Four decoders is the default limit for a source, so the fifth item shares one of them.
  expect(pool.getStats()).toMatchObject({ registeredBindings: 5, sourceStates: 1, lanes: 4, lanesCreated: 4 })

  // A second request for the same item and source adds a use. The first release therefore leaves
  // the extractor working, and only the second one ends it.
  const extractor = pool.getOrCreateItemExtractor('item-0', src)
  pool.releaseItem('item-0')
  expect(await extractor.drawFrame(makeContext(), 0, 0, 0, 32, 32)).toBe(true)
  pool.releaseItem('item-0', src)
  expect(await extractor.drawFrame(makeContext(), 0, 0, 0, 32, 32)).toBe(false)
  for (const index of [1, 2, 3, 4]) pool.releaseItem(`item-${index}`)
  // Without a grace period the source goes at once with its last item.
  expect(pool.getStats()).toMatchObject({ registeredBindings: 0, sourceStates: 0, lanes: 0 })
})

it('takes decoders back from the sources used longest ago, and opens them again', async () => {
  const pool = makePool({ maxActiveSources: 2 })
  const sources = [film, film, film, film].map(addressOf)
  const items = sources.map((src, index) => pool.getOrCreateItemExtractor(`item-${index}`, src))
  // Not awaited yet: the first source has an operation running while the others open, and a busy
  // source must keep its decoder.
  const busy = items[0]!.drawFrame(makeContext(), 1.1, 0, 0, 32, 32)
  for (const item of items.slice(1)) expect(await item.drawFrame(makeContext(), 0, 0, 0, 32, 32)).toBe(true)
  expect(await busy).toBe(true)
  expect(pool.getStats()).toMatchObject({ sourceStates: 4, activeOperations: 0 })
  // Up to three may be open although the limit is two, because neither the busy source nor the one
  // just opened is evicted.
  expect(pool.getStats().initializedSources).toBeLessThanOrEqual(3)
  expect(pool.getStats().sourceEvictions).toBeGreaterThan(0)
  for (const item of items) {
    const context = makeContext()
    expect(await item.drawFrame(context, 0.4, 0, 0, 32, 32)).toBe(true)
    expect(readFrameNumber(context.canvas)).toBe(4)
  }
  // At most three of the four were open before the loop, so at least one had to be opened again,
  // and that brings the number back to two.
  expect(pool.getStats()).toMatchObject({ initializedSources: 2, lanes: 2 })
})

it('tries a damaged source once', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const pool = makePool()
  const src = addressOf(new Blob(['no film']))
  const extractor = pool.getOrCreateItemExtractor('item', src)
  // Both calls wait for the same attempt, and the draw below reuses its result, hence one lane and
  // one logged error.
  expect(await Promise.all([pool.initSource(src), extractor.init()])).toEqual([false, false])
  expect(await extractor.drawFrame(makeContext(), 0, 0, 0, 1, 1)).toBe(false)
  expect(extractor.getLastFailureKind()).toBe('decode-error')
  expect(pool.getStats().lanesCreated).toBe(1)
  expect(console.error).toHaveBeenCalledTimes(1)
})

it('shares one pool among the renderers of the preview, also shortly after the last one', async () => {
  vi.useFakeTimers()
  const first = acquireSharedExtractorPool()
  const second = acquireSharedExtractorPool()
  expect(second.pool).toBe(first.pool)
  first.release()
  // Releasing a lease twice counts once. Otherwise the count would reach zero here and the timer
  // would end the pool that the second lease still holds.
  first.release()
  vi.advanceTimersByTime(60_000)
  expect(acquireSharedExtractorPool().pool).toBe(first.pool)
  second.release()
  const third = acquireSharedExtractorPool()
  for (const lease of [third, third]) lease.release()
  vi.advanceTimersByTime(60_000)
  expect(acquireSharedExtractorPool().pool).toBe(first.pool)
  vi.useRealTimers()
})
