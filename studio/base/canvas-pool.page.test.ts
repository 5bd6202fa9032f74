/*
 * Runs the canvas pool and its drawing helpers on real canvases and checks the pixels, counters
 * and context settings that come out. The first two tests follow canvases from `acquire` to
 * `release` and back; the others compare drawn pictures or ask the context what it was given. Each
 * test makes its own pool or canvases, so they share none.
 */
import { expect, test, vi } from 'vitest'
import { blurInTurn, CanvasPool, createRenderCanvasContext, downscaleForThumbnail } from './canvas-pool'

test('a canvas comes back clear and in its first state, in the size asked for', () => {
  const pool = new CanvasPool(4, 4, { initial: 1 })
  const { canvas, ctx } = pool.acquire()
  ctx.translate(2, 2)
  ctx.globalAlpha = 0.5
  // With the origin moved to (2, 2), this covers all 16 pixels, so the check for zeros below would
  // notice any that stay.
  ctx.fillRect(-2, -2, 4, 4)
  pool.release(canvas)
  pool.release(canvas)
  const again = pool.acquire()
  expect(again.canvas).toBe(canvas)
  expect([again.ctx.globalAlpha, again.ctx.getTransform().isIdentity]).toEqual([1, true])
  expect(again.ctx.getImageData(0, 0, 4, 4).data.every((value) => value === 0)).toBe(true)
  const small = pool.acquire({ width: 2, height: 3 })
  expect([small.canvas.width, small.canvas.height]).toEqual([2, 3])
})

test('beyond its limit the pool lends temporary canvases, warns once and keeps no more than the limit', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const pool = new CanvasPool(1, 1, { initial: 0, max: 2 })
  // The first two fit the limit. The other three are asked for while 2, 3 and 4 canvases are lent,
  // and count as temporary.
  const lent = Array.from({ length: 5 }, () => pool.acquire().canvas)
  for (const canvas of lent) pool.release(canvas)
  expect(pool.getStats()).toEqual({
    available: 2,
    inUse: 0,
    total: 2,
    peakInUse: 5,
    temporaryAllocations: 3,
  })
  expect(warn).toHaveBeenCalledOnce()
})

test('linear light is drawn in half floats', () => {
  const colorType = (colorBlending: 'linear' | 'srgb') => {
    const context = createRenderCanvasContext(new OffscreenCanvas(1, 1), { colorBlending })
    return (context as unknown as CanvasRenderingContext2D).getContextAttributes()
  }
  expect(colorType('linear')).toMatchObject({ colorType: 'float16' })
  expect(colorType('srgb')).toMatchObject({ colorType: 'unorm8' })
})

test('a fine pattern turns grey when scaled far down', () => {
  const source = new OffscreenCanvas(640, 640)
  const context = source.getContext('2d')!
  context.fillStyle = 'white'
  context.fillRect(0, 0, 640, 640)
  context.fillStyle = 'black'
  for (let x = 0; x < 640; x += 2) context.fillRect(x, 0, 1, 640)
  // 640 is halved to 40 in four steps, and a fifth drawing gives 20. Black and white columns
  // average 127.5.
  const thumbnail = downscaleForThumbnail(source, 20, 20)
  const [red] = thumbnail.getContext('2d')!.getImageData(10, 10, 1, 1).data
  expect([thumbnail.width, thumbnail.height]).toEqual([20, 20])
  expect(Math.abs(red! - 128)).toBeLessThan(8)
})

test('blurs a picture in strips as it would at once', async () => {
  const size = { width: 40, height: 600 }
  const pool = new CanvasPool(size.width, size.height)
  const [picture, strips, whole] = [pool.acquire(), pool.acquire(), pool.acquire()]
  for (let y = 0; y < size.height; y += 20) picture.ctx.fillRect(y % 30, y, 20, 10)
  // At radius 8 a strip has 256 rows, so 600 rows take three strips, with seams at 256 and 512.
  await blurInTurn(strips, picture.canvas, 8, { x: 3, y: -5 })
  whole.ctx.filter = 'blur(8px)'
  whole.ctx.drawImage(picture.canvas, 3, -5)
  const [inStrips, atOnce] = [strips, whole].map(({ ctx }) => ctx.getImageData(0, 0, size.width, size.height))
  // `map` on clamped bytes stores clamped bytes: without `Math.abs`, a negative difference would
  // become 0 and go unseen.
  const apart = inStrips!.data.map((value, at) => Math.abs(value - atOnce!.data[at]!))
  expect(Math.max(...apart)).toBeLessThanOrEqual(1)
})
