/*
 * Checks the raster of a single layer by its size, scale, padding and a few pixels, then the limit
 * on its side length and the null for an empty box.
 */
import { expect, it } from 'vitest'
import type { TimelineItem } from '@/document/records'
import { pixelAt } from '@/gpu/pixels-fixture'
import { makeSolid } from '../frame/frame-fixture'
import { buildItemDrawRequest } from './draw-request'
import { testRenderContext } from './layer-fixture'
import { renderLayerRaster } from './layer-raster'
import { drawPlainItem } from './plain-item'

const rasterOf = (item: TimelineItem, scale: number) => {
  const { rctx } = testRenderContext([item])
  return renderLayerRaster(buildItemDrawRequest(item, item.transform!, 0, rctx), scale, drawPlainItem)
}

// The 60 by 40 box at scale 2 gives 120 by 80 without padding. The mask keeps the left half, so x
// 50 is painted and x 70 is clear; (3, 3) lies outside the rounded corner. Full alpha at x 50
// shows that the layer's opacity of 0.3 is left out.
it('draws a layer upright at a scale of its own, cut to its rounded box and its masks', async () => {
  const corners = [
    [0, 0],
    [0.5, 0],
    [0.5, 1],
    [0, 1],
  ].map((position) => ({ position, inHandle: [0, 0], outHandle: [0, 0] }))
  const item = makeSolid('red', '#ff0000', {
    transform: { x: 90, width: 60, height: 40, rotation: 45, opacity: 0.3, cornerRadius: 20 },
    masks: [{ id: 'm', mode: 'add', path: corners }],
  })
  const { canvas, scale, pad } = (await rasterOf(item, 2))!
  expect([canvas.width, canvas.height, scale, ...pad]).toEqual([120, 80, 2, 0, 0, 0, 0])
  expect([pixelAt(canvas, 50, 40), pixelAt(canvas, 70, 40)[3], pixelAt(canvas, 3, 3)[3]]).toEqual([
    [255, 0, 0, 255],
    0,
    0,
  ])
})

// A scale of 100 is cut to 8190 / 4095 = 2.
it('stays within what a canvas can hold, and makes none for an empty box', async () => {
  expect(
    (await rasterOf(makeSolid('wide', '#fff', { transform: { width: 4095, height: 2 } }), 100))!.scale,
  ).toBe(2)
  expect(await rasterOf(makeSolid('none', '#fff', { transform: { width: 0 } }), 1)).toBeNull()
})
