/*
 * Checks the way from canvas to graphic with a matrix that scales and moves, one that turns, and
 * one that can't be inverted.
 */
import { expect, it } from 'vitest'
import { inverseTrackingTransform } from './tracked-rect'

it('carries a tracked box into the space of a graphic', () => {
  const rect = { x: 30, y: 50, width: 40, height: 20, rotation: 15, opacity: 3 }
  const doubled = { a: 2, b: 0, c: 0, d: 2, e: 10, f: 10 }
  expect(inverseTrackingTransform(doubled, rect)).toEqual({
    x: 10,
    y: 20,
    width: 20,
    height: 10,
    rotation: 15,
    opacity: 1,
  })
  // A quarter turn: the centre (30, 50) lands on (50, -30), and 15° - 90° leaves -75°.
  const turned = { a: 0, b: 1, c: -1, d: 0, e: 0, f: 0 }
  expect(inverseTrackingTransform(turned, rect)).toMatchObject({ x: 50, y: -30, rotation: -75 })
  expect(() => inverseTrackingTransform({ ...doubled, a: 0 }, rect)).toThrow('no area to track into')
})
