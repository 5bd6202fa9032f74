/*
 * Checks the numbers behind audio drawings on made-up samples: loudness per frequency band and the
 * peak of each stretch of a waveform.
 */
import { expect, it } from 'vitest'
import { spectrumBands, waveformPeaks } from './audio-values'

const RATE = 48_000
const tone = (hertz: number, samples = 4800, strength = 1) =>
  Float32Array.from(
    { length: samples },
    (_, index) => strength * Math.sin((2 * Math.PI * hertz * index) / RATE),
  )

it('shows a tone in its band, full at full scale', () => {
  // Each band spans a doubling, so 300 hertz falls in the second, 200 to 400.
  const values = { startFrequency: 100, endFrequency: 1600, frequencyBands: 4 }
  const bands = spectrumBands(values, tone(300), RATE)
  expect(bands.indexOf(Math.max(...bands))).toBe(1)
  expect(bands[1]).toBeGreaterThan(0.97)
  // A tenth of the strength is 20 decibels less and costs a third, so the scale spans 60.
  expect(spectrumBands(values, tone(300, 4800, 0.1), RATE)[1]).toBeCloseTo(bands[1]! - 1 / 3, 2)
  expect(spectrumBands(values, new Float32Array(0), RATE)).toEqual([0, 0, 0, 0])
})

it('keeps the strongest sample of each bin with its sign', () => {
  // Two samples share a bin; the last bin's -2 is limited to -1.
  const samples = Float32Array.from([0.25, -0.5, 0.5, 0.125, 0, -2])
  expect(waveformPeaks({ displayedSamples: 3 }, samples)).toEqual([-0.5, 0.5, -1])
  expect(waveformPeaks({ displayedSamples: 2 }, new Float32Array(0))).toEqual([0, 0])
})
