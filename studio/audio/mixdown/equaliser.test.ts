/*
 * Sends a 1 kHz tone through one equaliser stage and compares the level that comes out with the
 * response computed from the same settings.
 */
import { expect, it } from 'vitest'
import { audioEqResponseDb, normalizeAudioEq } from '@/document/values/audio-eq'
import { Equaliser } from './equaliser'

it('does to a sound what its curve shows, and the output gain on top', () => {
  const rate = 48_000
  const settings = normalizeAudioEq({ midGainDb: 6, lowGainDb: -4, outputGainDb: -6, band6Enabled: true })
  const tone = () => Float32Array.from({ length: rate }, (_, i) => Math.sin((2 * Math.PI * 1000 * i) / rate))
  const [left, right] = [tone(), tone()]
  const equaliser = new Equaliser([settings], rate)
  // In pieces, as a mix-down brings them.
  for (const [from, end] of [
    [0, 1000],
    [1000, rate],
  ]) {
    equaliser.process(left.subarray(from, end), right.subarray(from, end))
  }
  // Measured over the second half, once the filters have settled. With 48 samples to a period, the
  // highest sample lies at most 0.02 dB under the true peak.
  const peak = left.subarray(rate / 2).reduce((highest, sample) => Math.max(highest, Math.abs(sample)), 0)
  expect(20 * Math.log10(peak)).toBeCloseTo(audioEqResponseDb(settings, 1000, rate) - 6, 1)
  expect(right).toEqual(left)
})
