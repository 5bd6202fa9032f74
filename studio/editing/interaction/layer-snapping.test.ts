/*
 * Checks how layers are measured and snapped on a canvas of 1000 by 500, where an unmoved box of
 * 100 by 50 spans 450 to 550 across and 225 to 275 down.
 */
import { expect, it } from 'vitest'
import { layerCanvasBounds, layerSnapTargets, snapLayerTransform } from './layer-snapping'

const canvas = { width: 1000, height: 500 }
const box = { x: 0, y: 0, width: 100, height: 50, rotation: 0, opacity: 1 }

it('measures a layer with its stroke, its turn and its content', () => {
  // Half of the stroke of 4 lies outside each edge: 450 - 2 = 448 and 550 + 2 = 552.
  expect(layerCanvasBounds(box, canvas, 4)).toEqual({
    left: 448,
    right: 552,
    top: 223,
    bottom: 277,
    centerX: 500,
    centerY: 250,
  })
  const turned = layerCanvasBounds({ ...box, rotation: 90 }, canvas)
  expect([turned.left, turned.right, turned.top, turned.bottom].map(Math.round)).toEqual([475, 525, 200, 300])
  expect(layerCanvasBounds(box, canvas, 0, { x: 0, y: 0, width: 50, height: 50 }).right).toBe(500)
})

it('offers a position that two layers share once', () => {
  const bounds = layerCanvasBounds(box, canvas)
  // Both layers share the left edge at 450. The others follow in the order in which they were
  // first met.
  const { vertical } = layerSnapTargets([bounds, { ...bounds, right: 700, centerX: 575 }])
  expect(vertical.map((target) => target.pos)).toEqual([450, 500, 550, 575, 700])
})

it('catches a layer at 6 px of the screen and lets it go at 10', () => {
  const drag = (x: number, shown: Parameters<typeof snapLayerTransform>[2] = [], zoom = 1) =>
    snapLayerTransform({ ...box, x, y: 101.4 }, canvas, shown, 0, zoom)
  // The centre stands at 494.4, so 5.6 px are missing to 500. Nothing is near enough down the
  // canvas, so y is only rounded.
  const caught = drag(-5.6)
  expect(caught.transform).toMatchObject({ x: 0, y: 101 })
  expect(caught.snapLines).toEqual([{ type: 'vertical', position: 500, label: 'Center' }])
  expect(drag(-8).snapLines).toEqual([])
  expect(drag(-8, caught.snapLines).transform.x).toBe(0)
  expect(drag(-11, caught.snapLines).transform.x).toBe(-11)
  // At zoom 2 the reach of 6 screen pixels is 3 canvas pixels, less than the 5 that are missing.
  expect(drag(-5, [], 2).snapLines).toEqual([])
  // The right edge stands at 550 + 447 = 997, 3 px from the canvas edge.
  expect(drag(447).snapLines).toEqual([{ type: 'vertical', position: 1000, label: 'Align' }])
})
