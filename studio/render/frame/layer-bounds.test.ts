/*
 * Checks the corners and the bounding box of a layer on a canvas of 200 by 100, where the plain
 * box of 40 by 20 spans 80,40 to 120,60.
 */
import { expect, it } from 'vitest'
import { layerBounds, layerQuad } from './layer-bounds'

const canvas = { width: 200, height: 100 }
const box = { x: 0, y: 0, width: 40, height: 20, rotation: 0, opacity: 1 }
/**
 * Rounding hides the tiny errors that sines and cosines leave behind.
 */
const rounded = (points: readonly { x: number; y: number }[]) =>
  points.map(({ x, y }) => [Math.round(x), Math.round(y)].join()).join(' ')

// Corners keep their order, so a mirrored layer starts at the right. With a skew of 45 degrees the
// top edge, 10 above the centre, moves 10 to the right.
it.each([
  ['an upright box', {}, {}, '80,40 120,40 120,60 80,60'],
  ['a quarter turn about its centre', {}, { rotation: 90 }, '110,30 110,70 90,70 90,30'],
  ['a half turn about its corner', {}, { rotation: 180, anchorX: 0, anchorY: 0 }, '80,40 40,40 40,20 80,20'],
  ['a mirrored layer', { flipHorizontal: true }, {}, '120,40 80,40 80,60 120,60'],
  ['a skewed one', {}, { skew: 45 }, '90,40 130,40 110,60 70,60'],
])('places the corners of %s', (_, stored, values, expected) => {
  const item = { transform: { ...box, ...stored } }
  expect(rounded(layerQuad(item, { ...box, ...values }, canvas))).toBe(expected)
})

it('draws a box around a turned layer', () => {
  const { bounds } = layerBounds({ transform: box }, { ...box, rotation: 90 }, canvas)
  expect([bounds.x, bounds.y, bounds.width, bounds.height].map(Math.round)).toEqual([90, 30, 20, 40])
})
