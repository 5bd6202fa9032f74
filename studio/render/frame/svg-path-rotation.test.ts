/*
 * Compares turned paths as text, with decimal numbers rounded so that tiny errors of sine and
 * cosine do not matter.
 */
import { expect, it } from 'vitest'
import { rotateSvgPath } from './svg-path-rotation'

/** Without the tiny rests of sine and cosine. */
const rounded = (path: string) =>
  path.replace(/-?\d+\.\d+(e-\d+)?/g, (number) => `${Math.round(Number(number)) + 0}`)

// A quarter turn about the origin takes x y to -y x, so 10 0 becomes 0 10.
it.each([
  ['points, of which later pairs are lines', 'M 10 0 20 0', 'M 0 10 L 0 20'],
  ['relative commands', 'm 10 0 l 5 0 v 5 h -5 z l 1 0', 'M 0 10 L 0 15 L -5 15 L -5 10 Z L 0 11'],
  ['one coordinate alone', 'M 3 4 H 10 V 8', 'M -4 3 L -4 10 L -8 10'],
  ['smooth curves', 'M 0 0 S 1 2 3 4 T 5 6', 'M 0 0 S -2 1 -4 3 T -6 5'],
  ['an arc with its axis', 'M 0 0 A 5 3 30 0 1 10 0', 'M 0 0 A 5 3 120 0 1 0 10'],
  ['numbers written together', 'M10,0L1.5e1-5', 'M 0 10 L 5 15'],
])('turns %s', (_, path, expected) => {
  expect(rounded(rotateSvgPath(path, 90, 0, 0))).toBe(expected)
})

it('turns about any point, and not at all by 0 degrees', () => {
  expect(rounded(rotateSvgPath('M 20 10', 180, 10, 10))).toBe('M 0 10')
  // Returned untouched: even the relative, lower case commands stay.
  expect(rotateSvgPath('m1 1z', 0, 5, 5)).toBe('m1 1z')
})
