/*
 * Checks which colour a new stop takes and where a changed stop ends up in the list.
 */
import { expect, test } from 'vitest'
import { changeGradientStop, gradientStopAt } from './gradient-stops'

const black = { position: 0, color: '#000000' }
const sheer = { position: 50, color: '#ffffff', opacity: 0.5 }

test.each([
  [25, { position: 25, color: '#808080', opacity: 0.75 }],
  [80, { position: 80, color: '#ffffff', opacity: 0.5 }],
])('a stop added at %d takes the colour that shows there', (position, stop) => {
  expect(gradientStopAt([black, sheer], position)).toEqual(stop)
})

test('before the first stop its colour shows', () => {
  expect(gradientStopAt([{ ...black, position: 20 }, sheer], 5)).toEqual({ position: 5, color: '#000000' })
})

test('a dragged stop halts at its neighbour; let go beyond it, the list is sorted', () => {
  const end = { position: 100, color: '#ff0000' }
  const stops = [black, sheer, end]
  expect(changeGradientStop(stops, 0, { position: 70 }, true).stops[0]!.position).toBe(50)
  expect(changeGradientStop(stops, 0, { position: 70 })).toEqual({
    stops: [sheer, { ...black, position: 70 }, end],
    index: 1,
  })
  // On equal positions a stop coming from the left lands behind the other, one from the right
  // before it; both end at index 1.
  expect(changeGradientStop(stops, 0, { position: 50 }).index).toBe(1)
  expect(changeGradientStop(stops, 2, { position: 50 }).index).toBe(1)
})
