import { expect, it } from 'vitest'
import { hexColorToRgba, optionIndex, seedValue } from './packing'

it('packs an unknown option as the first and keeps seeds in range', () => {
  expect(optionIndex({ shape: 'star' }, 'shape', ['ellipse', 'rectangle'])).toBe(0)
  expect([12_000, -3, 41.5].map((seed) => seedValue({ seed }))).toEqual([9999, 0, 42])
})

it.each([
  ['#abc', [170, 187, 204, 255]],
  ['#abc8', [170, 187, 204, 136]],
  ['#0080FF40', [0, 128, 255, 64]],
  ['#12345', null],
  ['red', null],
  ['#abz', null],
])('reads the color %s', (text, bytes) => {
  const fallback: [number, number, number, number] = [1, 1, 1, 1]
  expect(hexColorToRgba(text, fallback)).toEqual(bytes?.map((value) => value / 255) ?? fallback)
})
