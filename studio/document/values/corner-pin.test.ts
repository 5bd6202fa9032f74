/*
 * Checks how corner offsets follow the size of a layer.
 */
import { expect, it } from 'vitest'
import { scaleCornerPins } from './corner-pin'

const rest = { x: 0, y: 0 }
const pin = {
  topLeft: { x: 10, y: 20 },
  topRight: rest,
  bottomRight: rest,
  bottomLeft: rest,
  referenceWidth: 100,
  referenceHeight: 0,
}

it('scales moved corners with the layer', () => {
  // The width doubles from 100, so x doubles; a reference height of 0 leaves y as it is.
  expect(scaleCornerPins(pin, 200, 400)?.topLeft).toEqual({ x: 20, y: 20 })
  expect(scaleCornerPins({ ...pin, topLeft: rest }, 200, 400)).toBeNull()
  expect(scaleCornerPins(undefined, 200, 400)).toBeNull()
})
