/*
 * Checks the resampler against tones made directly at the output rate, and that a tone too high
 * for that rate disappears.
 */
import { describe, expect, it } from 'vitest'
import { resample } from './resampling'
import { largestDifference, rmsDb, sine, TEST_RATE } from './signals-fixture'

describe('resample', () => {
  const cases: [rate: number, hz: number][] = [
    [44_100, 1000],
    [44_100, 15_000],
    [96_000, 20_000],
    [22_050, 9000],
    [46_723, 9000],
  ]
  it.each(cases)('brings %d Hz in step to 48 kHz, a tone of %d Hz unchanged', (rate, hz) => {
    const output = new Float32Array(0.5 * TEST_RATE)
    // Reading starts 0.1 seconds in, so the filter finds real samples before the first place.
    resample([sine(hz, 0, 1, rate)], 0.1 * rate, rate / TEST_RATE, [output])
    const expected = sine(hz, 0, 1).subarray(0.1 * TEST_RATE)
    expect(largestDifference(output, expected)).toBeLessThan(1e-4)
  })

  it('lets nothing fold over', () => {
    const output = new Float32Array(0.5 * TEST_RATE)
    // At step 2 the output runs at 48 kHz, where 30 kHz would fold to 18 kHz.
    resample([sine(30_000, 0, 1, 96_000)], 9600, 2, [output])
    expect(rmsDb(output, 0, 0.5)).toBeLessThan(-90)
  })
})
