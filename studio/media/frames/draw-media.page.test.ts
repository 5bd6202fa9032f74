/*
 * Draws plain coloured pictures through the whole path of a medium and reads single pixels back.
 * Most cases use a canvas of 40 by 20 and a box of the same size, so the expected edges can be
 * worked out by hand. Covered are placing, cropping, bending, soft edges, the way back to the pool
 * and the removal of a matte colour.
 */
import { describe, expect, it } from 'vitest'
import { CanvasPool } from '@/base/canvas-pool'
import type { ItemTransform } from '@/document/records'
import { VideoFramePass } from '@/gpu/compositing/frame-passes'
import { readPixels, testDevice } from '@/gpu/pixels-fixture'
import { applyMatteColorToRegion, drawMediaFitted, featherMediaEdges } from './draw-media'

const CANVAS = { width: 40, height: 20 }
const box = (fields: Partial<ItemTransform> = {}): ItemTransform => ({
  x: 0,
  y: 0,
  width: 40,
  height: 20,
  rotation: 0,
  opacity: 1,
  ...fields,
})

function picture(width: number, height: number, color: string): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  context.fillStyle = color
  context.fillRect(0, 0, width, height)
  return canvas
}

function makeTarget(): OffscreenCanvasRenderingContext2D {
  return new OffscreenCanvas(CANVAS.width, CANVAS.height).getContext('2d')!
}

describe('a medium in its box', () => {
  it('is fitted, cropped and bent', () => {
    const red = picture(20, 20, '#ff0000')
    const target = makeTarget()
    // The square fits into the box from x 10 to 30, and the crop takes its left half, so only 20
    // to 30 shows.
    expect(drawMediaFitted(target, red, 20, 20, box(), CANVAS, { left: 0.5 })).toBe(true)
    const alphas = [9, 15, 21, 29, 31].map((x) => readPixels(target.canvas)(x, 10)[3])
    expect(alphas).toEqual([0, 0, 255, 255, 0])

    const moved = makeTarget()
    // Moves the picture 10 px to the right, to 20 to 40. The crop stays at 10 to 30, so again 20
    // to 30 shows.
    const sourceWarp = { warp: { a: 1, b: 0, c: 0, d: 1, e: 10, f: 0 }, width: 20, height: 20 }
    drawMediaFitted(moved, red, 20, 20, box({ sourceWarp }), CANVAS)
    expect([12, 18, 22, 29, 31].map((x) => readPixels(moved.canvas)(x, 10)[3])).toEqual([0, 0, 255, 255, 0])
    // The two crops add up to the whole width, so nothing is left to draw.
    expect(drawMediaFitted(moved, red, 20, 20, box(), CANVAS, { left: 0.6, right: 0.4 })).toBe(false)
  })

  it('fades at soft edges and gives its canvas back', () => {
    const pool = new CanvasPool(CANVAS.width, CANVAS.height, { initial: 0 })
    const target = makeTarget()
    // The cut is at 0.25 × 40 = 10. Pixel 15 lies within the fade and 25 behind it.
    const crop = { left: 0.25, softness: -0.5 }
    drawMediaFitted(target, picture(40, 20, '#ffffff'), 40, 20, box(), CANVAS, crop, { pool })
    const alphaAt = (x: number) => readPixels(target.canvas)(x, 10)[3]
    expect(alphaAt(9)).toBe(0)
    expect(alphaAt(15)).toBeGreaterThan(100)
    expect(alphaAt(15)).toBeLessThan(160)
    expect(alphaAt(25)).toBe(255)
    expect(pool.getStats()).toMatchObject({ inUse: 0, total: 1 })
  })

  it('shows with soft edges what a flip brings in from beyond the frame', () => {
    const target = makeTarget()
    const middle = 50
    // Maps x to 100 - x. The box reaches from 30 to 70, so the canvas shows its part from 60 to
    // 70, which lies beyond the canvas before the flip.
    target.setTransform(-1, 0, 0, 1, 2 * middle, 0)
    const crop = { top: 0.25, softness: -0.2 }
    drawMediaFitted(target, picture(40, 20, '#ffffff'), 40, 20, box({ x: 30 }), CANVAS, crop)
    expect([25, 35].map((x) => readPixels(target.canvas)(x, 15)[3])).toEqual([0, 255])
  })

  it('fades no further than its far edge', () => {
    const context = picture(40, 20, '#ffffff').getContext('2d')!
    featherMediaEdges(
      context,
      { x: 0, y: 0, width: 40, height: 20 },
      { left: 99, right: 0, top: 0, bottom: 0 },
    )
    expect(readPixels(context.canvas)(20, 10)[3]).toBeGreaterThan(120)
    expect(readPixels(context.canvas)(20, 10)[3]).toBeLessThan(136)
  })
})

it('takes the matte colour out, on the GPU and without it', async () => {
  // Half of a red layer over a white ground, stored as it was shown.
  const stored = picture(40, 20, 'rgba(255, 128, 128, 0.5)')
  const gpu = new VideoFramePass(await testDevice())
  // Without a pass the pixels are changed one by one; both ways have to agree.
  for (const pass of [gpu, undefined]) {
    const target = makeTarget()
    const alpha = { interpretation: 'premultiplied', matteColor: '#ffffff', gpu: pass }
    drawMediaFitted(target, stored, 40, 20, box(), CANVAS, undefined, { alpha })
    const [red, green, blue, opacity] = readPixels(target.canvas)(20, 10)
    expect(red).toBeGreaterThan(250)
    expect(Math.max(green, blue)).toBeLessThan(6)
    expect(Math.abs(opacity - 128)).toBeLessThan(2)
  }
  gpu.destroy()
  const context = stored.getContext('2d')!
  // Columns are rounded outwards and cut to the canvas: -5 to 10.5 becomes 0 to 10. Column 10
  // loses its white and 11 keeps it.
  applyMatteColorToRegion(context, { x: -5, y: 0, width: 15.5, height: 99 }, '#ffffff')
  expect([10, 11].map((x) => readPixels(stored)(x, 10)[1] > 100)).toEqual([false, true])
})
