/*
 * Checks how HDR colour tags are read, how primaries are converted and how the range of opaque
 * frames is corrected.
 */
import { expect, it } from 'vitest'
import { hdrSourceColorOf, opaqueFrameSignal, primariesMatrix } from './hdr-signal'

it.each([
  [
    { transfer: 'SMPTE2084', primaries: 'bt2020' },
    { transfer: 'pq', primaries: 'bt2020' },
  ],
  [
    { transfer: 'arib-std-b67', primaries: 'smpte432' },
    { transfer: 'hlg', primaries: 'display-p3' },
  ],
  [{ transfer: 'hlg' }, { transfer: 'hlg', primaries: 'bt2020' }],
  [{ transfer: 'bt709', primaries: 'bt2020' }, null],
])('reads the colour of %j', (colorSpace, color) => {
  expect(hdrSourceColorOf(colorSpace)).toEqual(color)
})

it('converts primaries and keeps white', () => {
  const matrix = primariesMatrix('bt2020', 'bt709')
  // The first column: what pure bt2020 red gives in bt709, with negative green and blue as it lies
  // outside that gamut.
  expect(matrix.slice(0, 3).map((value) => value.toFixed(3))).toEqual(['1.660', '-0.125', '-0.018'])
  // Entries of a row lie 3 apart, and a sum of 1 keeps white at 1.
  for (const row of [0, 1, 2]) expect(matrix[row]! + matrix[3 + row]! + matrix[6 + row]!).toBeCloseTo(1)
})

it('corrects the range of opaque frames', () => {
  // 65535 / (1023 · 64) · 1023 / 1020 = 65535 / 65280 = 257 / 256.
  expect(opaqueFrameSignal('bt709')!.scale).toBeCloseTo(257 / 256, 10)
  expect(opaqueFrameSignal('bt2020-ncl')!.scale).toBeCloseTo(65_535 / 65_472, 10)
  expect(opaqueFrameSignal('rgb')).toBeNull()
})
