/*
 * Checks how the tracker cuts a frame into tiles, when it trusts a shader with the whole frame,
 * and when it refuses one.
 */
import { expect, it } from 'vitest'
import { ShaderCostTracker } from './shader-cost'

const UNBOUNDED = { worstRate: 0, cap: Number.POSITIVE_INFINITY, late: false }

it('splits a frame into as few tiles as keep their time', () => {
  const gridOf = (width: number, height: number, rate: number, cap = Number.POSITIVE_INFINITY) => {
    const tiles = new ShaderCostTracker(rate, cap).rects(width, height, UNBOUNDED)!
    expect(tiles.reduce((sum, tile) => sum + tile.width * tile.height, 0)).toBe(width * height)
    return { columns: new Set(tiles.map(({ x }) => x)).size, rows: new Set(tiles.map(({ y }) => y)).size }
  }
  // At 1e-5 ms a pixel, 50 ms with the safety factor 2 allow 2,500,000 pixels, more than the frame
  // has. At 1e-4 they allow 250,000, or 130 full rows, hence 9 tiles. A cap of 1000 is less than
  // one row of 1920, so two columns are needed.
  expect(gridOf(1920, 1080, 1e-5)).toEqual({ columns: 1, rows: 1 })
  expect(gridOf(1920, 1080, 1e-4)).toEqual({ columns: 1, rows: 9 })
  expect(gridOf(1920, 100, 1e-5, 1000)).toEqual({ columns: 2, rows: 100 })
})

it('draws the frame whole after three clean frames, and no longer after a slow one', () => {
  const tracker = new ShaderCostTracker(1e-6, 9216)
  const count = () => tracker.rects(1920, 1080, UNBOUNDED)?.length
  const drawFrame = (ms: number) => tracker.frameDone([{ verdict: 'ok', ms, pixels: 1920 * 1080 }])
  expect(count()).toBeGreaterThan(200)
  for (let frame = 0; frame < 3; frame++) expect(drawFrame(2)).toBe(true)
  expect(count()).toBe(1)
  expect(drawFrame(60)).toBe(false)
  expect(count()).toBeGreaterThan(200)
})

it('refuses a shader that is too slow even in pieces', () => {
  const tracker = new ShaderCostTracker(1e-6, 230_400)
  // At most 256 tiles leave strips of up to 9600 pixels: 1920 ms at this rate, against a limit of
  // 125.
  expect(tracker.rects(1920, 1080, { ...UNBOUNDED, worstRate: 0.1 })).toBeNull()
  expect(tracker.rects(1920, 1080, { worstRate: 1e-3, cap: 1024, late: true })).toBeNull()
  expect(tracker.rects(320, 180, { worstRate: 1e-3, cap: 1024, late: true })).not.toBeNull()
})
