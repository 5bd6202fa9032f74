/*
 * Checks the picture distance against values worked out by hand, and the advice at bit rates near
 * to and far from the ceilings.
 */
import { expect, it } from 'vitest'
import { bitrateAdvice, pixelPsnr } from './encoding-loss'

const picture = (width: number, height: number, values: readonly number[]) => ({
  width,
  height,
  data: new Uint8ClampedArray(values.flatMap((value) => [value, value, value, 255])),
})

it('measures the distance between pictures of any size', () => {
  const large = picture(4, 2, [0, 0, 255, 255, 0, 0, 255, 255])
  expect(pixelPsnr(large, large)).toBe(Number.POSITIVE_INFINITY)
  expect(pixelPsnr(large, picture(2, 1, [0, 255]))).toBe(Number.POSITIVE_INFINITY)
  expect(pixelPsnr(picture(1, 1, [0]), picture(1, 1, [255]))).toBeCloseTo(0)
  // One of two pixels is 10 off, so the mean square is 50 and 10 × log10(65025 / 50) is 31.14.
  expect(pixelPsnr(picture(2, 1, [100, 100]), picture(2, 1, [100, 110]))).toBeCloseTo(31.14, 1)
})

const ceilings = { low: 2, medium: 4, high: 8, ultra: 16 }

// A rate counts as spent within a tenth of a ceiling: 7.7 is for 8, while 6 is near neither 4 nor
// 8.
it.each([
  [{}, 'export at a higher quality'],
  [{ bitrateMbps: 8 }, 'export at a higher quality'],
  [{ bitrateMbps: 15.5, ceilings }, "even ultra's 16 Mb/s is spent"],
  [{ bitrateMbps: 7.7, ceilings }, 'what high allows: render it with --quality ultra (up to 16 Mb/s)'],
  [{ bitrateMbps: 2.1, ceilings }, 'what low allows'],
  [{ bitrateMbps: 6, ceilings }, 'the encoder stopped on its own'],
])('advises on %o', (measured, advice) => {
  expect(bitrateAdvice(measured)).toContain(advice)
})
