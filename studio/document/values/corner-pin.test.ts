import { expect, it } from 'vitest'
import { renderExtentsFor, scaleCornerPins } from './corner-pin'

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
  expect(scaleCornerPins(pin, 200, 400)?.topLeft).toEqual({ x: 20, y: 20 })
  expect(scaleCornerPins({ ...pin, topLeft: rest }, 200, 400)).toBeNull()
  expect(scaleCornerPins(undefined, 200, 400)).toBeNull()
})

it.each([
  [true, { left: -10, top: -10, width: 220, height: 120 }],
  [false, { left: -10, top: -10, width: 220, height: 120 }],
])('keeps the margin of a layer that grows (constant: %s)', (constantExtensions, region) => {
  const before = { left: -10, top: -10, width: 120, height: 120, pad: 10, constantExtensions }
  const after = renderExtentsFor(before, { width: 100, height: 100 }, { width: 200, height: 100 })
  expect(after).toEqual({ ...before, ...region })
})

it('scales a picture that reaches past its box only where the reach grows with it', () => {
  const wide = { left: -50, top: 0, width: 200, height: 100, pad: 0, constantExtensions: false }
  const [from, to] = [
    { width: 100, height: 100 },
    { width: 200, height: 100 },
  ]
  expect(renderExtentsFor(wide, from, to)).toMatchObject({ left: -100, width: 400 })
  expect(renderExtentsFor({ ...wide, constantExtensions: true }, from, to)).toMatchObject({
    left: -50,
    width: 300,
  })
})
