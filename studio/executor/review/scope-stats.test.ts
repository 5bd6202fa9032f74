/*
 * Feeds hand-made pixels to the scopes and checks both ends of the scale, the cast and the
 * saturation.
 */
import { expect, it } from 'vitest'
import { scopeStats } from './scope-stats'

function picture(...colors: [red: number, green: number, blue: number][]): Uint8ClampedArray {
  return new Uint8ClampedArray(colors.flatMap((color) => [...color, 255]))
}

it('reads levels, limits and the direction of a cast', () => {
  expect(scopeStats(picture([0, 0, 0]))).toMatchObject({ luma: { min: 0, max: 0 }, crushed: 100, cast: null })
  expect(scopeStats(picture([255, 255, 255]))).toMatchObject({
    luma: { median: 100 },
    clipped: 100,
    cast: null,
  })
  // The grey pixel halves the cast: the mean channels are 164, 124 and 109, which still lean
  // towards red.
  const warm = scopeStats(picture([200, 120, 90], [128, 128, 128]))
  expect(warm.cast!.toward).toBe('red')
  expect(warm.channels.red).toBeGreaterThan(warm.channels.blue)
  expect(scopeStats(picture([0, 0, 255])).saturation.p95).toBe(100)
})
