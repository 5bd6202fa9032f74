/*
 * Checks the pixel fields behind the styles on a soft disc, whose true distances and slopes are
 * known by geometry.
 */
import { expect, it } from 'vitest'
import { blurField, edgeDistances, type PixelField } from './alpha-field'
import { bevelShading } from './bevel'

const SIZE = 41
const MIDDLE = 20

/** A disc with soft edges, around the middle. */
function disc(radius: number, strength = 1): PixelField {
  const values = Float32Array.from({ length: SIZE * SIZE }, (_, at) => {
    const distance = Math.hypot((at % SIZE) - MIDDLE, Math.floor(at / SIZE) - MIDDLE)
    // Falls from full to nothing over one px: with a radius of 10.3, a pixel 10 px away gets 0.8
    // and one 11 px away 0.
    return strength * Math.min(1, Math.max(0, radius - distance + 0.5))
  })
  return { x: 0, y: 0, width: SIZE, height: SIZE, values }
}

it.each([1, 0.4])('measures how far each pixel lies from a soft edge, at a strength of %d', (strength) => {
  const distances = edgeDistances(disc(10.3, strength))
  const misses = distances.map((distance, at) => {
    const truth = Math.hypot((at % SIZE) - MIDDLE, Math.floor(at / SIZE) - MIDDLE) - 10.3
    return Math.abs(distance - truth)
  })
  expect(Math.max(...misses)).toBeLessThan(0.45)
  expect(misses.reduce((sum, miss) => sum + miss, 0) / misses.length).toBeLessThan(0.1)
})

it('keeps all of the light when it blurs', () => {
  const field = disc(4)
  const sum = (values: Float32Array) => values.reduce((total, value) => total + value, 0)
  // A sigma of 3 gives boxes of radius 3, so three passes reach 9 px. The disc ends well before
  // the border even then, and no light is lost there.
  const soft = blurField(field.values, field, 3)
  expect(sum(soft)).toBeCloseTo(sum(field.values), 2)
  expect(soft[MIDDLE * SIZE + MIDDLE]).toBeLessThan(0.9)
})

it('lights the slopes that face the light and shades those behind', () => {
  const heights = Float32Array.from(disc(10).values, (value) => value * 5)
  const upperLeft = { azimuth: (135 * Math.PI) / 180, altitude: Math.PI / 6 }
  const { highlight, shadow } = bevelShading(heights, { width: SIZE, height: SIZE }, upperLeft)
  // Steps along the diagonal: 7 px each way is 9.9 px from the middle, on the soft rim of a disc
  // of radius 10.
  const at = (offset: number) => (MIDDLE + offset) * SIZE + MIDDLE + offset
  expect([highlight[at(-7)]! > 0.5, shadow[at(-7)]]).toEqual([true, 0])
  expect([highlight[at(7)], shadow[at(7)]! > 0.3]).toEqual([0, true])
  // The top is flat, and a pixel without a slope stays at 0 in both planes.
  expect([highlight[at(0)], shadow[at(0)]]).toEqual([0, 0])
})
