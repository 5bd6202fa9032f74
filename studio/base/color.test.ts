/*
 * Checks the colour conversions against known values: hex text to unit channels and back, sRGB to
 * Display P3, sRGB to CIELAB, and the CIEDE2000 difference. The functions are pure, so the tests
 * need no setup and can run in any order.
 */
import { describe, expect, test } from 'vitest'
import {
  deltaE2000,
  formatHexColor,
  hexColorIn,
  hexToRgbUnit,
  type Lab,
  labOf,
  parseHexColor,
  srgbToDisplayP3,
} from './color'

test('hex colours survive a round trip; anything else is refused', () => {
  for (const text of ['#0a141e', '#ffffff', '#80402010']) {
    expect(formatHexColor(parseHexColor(text)!)).toBe(text)
  }
  // Channels are clamped before rounding: 1.2 gives ff, -1 gives 00, and 0.5 is 127.5, rounded up
  // to 80. An alpha of ff is left out.
  expect(formatHexColor([1.2, -1, 0.5, 1])).toBe('#ff0080')
  for (const text of ['', '#fff', '0a141e', '#0a141g', '#0a141e0']) expect(parseHexColor(text)).toBeNull()
  expect(hexToRgbUnit('#f00', [0, 0, 0])).toEqual([1, 0, 0])
  expect(hexToRgbUnit('red', [0, 0, 1])).toEqual([0, 0, 1])
})

test('a colour keeps its look in Display P3, where sRGB red is no pure red', () => {
  expect(hexColorIn('#ff0000', 'srgb', [0, 0, 0])).toEqual([1, 0, 0])
  const red = hexColorIn('#ff0000', 'display-p3', [0, 0, 0])
  expect(red.map((value) => Math.round(value * 255))).toEqual([234, 51, 35])
  expect(srgbToDisplayP3([1, 1, 1]).map((value) => value.toFixed(4))).toEqual(['1.0000', '1.0000', '1.0000'])
})

test('white is L 100 and neutral', () => {
  const [lightness, a, b] = labOf([1, 1, 1])
  expect(lightness).toBeCloseTo(100, 3)
  expect(Math.hypot(a, b)).toBeLessThan(0.02)
})

// Published check values of the formula; they cover the hue wrap, neutral colours and the blue turn.
describe('CIEDE2000', () => {
  // The second and third pairs differ by 0.0002 in one b, which takes the hues from just under 180
  // degrees apart to just over. The mean hue then jumps from about 270 to about 90.
  const pairs: [Lab, Lab, number][] = [
    [[50, 2.6772, -79.7751], [50, 0, -82.7485], 2.0425],
    [[50, 2.49, -0.001], [50, -2.49, 0.0009], 7.1792],
    [[50, 2.49, -0.001], [50, -2.49, 0.0011], 7.2195],
    [[50, -1, 2], [50, 0, 0], 2.3669],
    [[60.2574, -34.0099, 36.2677], [60.4626, -34.1751, 39.4387], 1.2644],
    [[22.7233, 20.0904, -46.694], [23.0331, 14.973, -42.5619], 2.0373],
    [[2.0776, 0.0795, -1.135], [0.9033, -0.0636, -0.5514], 0.9082],
  ]
  test.each(pairs)('%j to %j', (first, second, difference) => {
    expect(deltaE2000(first, second)).toBeCloseTo(difference, 4)
    // The difference must not depend on the order of the two colours.
    expect(deltaE2000(second, first)).toBeCloseTo(difference, 4)
  })
})
