/*
 * Computes the coefficients of the two filters that run in turn before loudness is measured,
 * normalized so that a0 is 1.
 */
import type { FilterSection } from '@/document/values/audio-eq'

/** The pre-filter of ITU-R BS.1770 for any sample rate: a shelf for the head, then a high pass. */
export function kWeightingFilters(sampleRate: number): [FilterSection, FilterSection] {
  return [headShelf(sampleRate), lowCut(sampleRate)]
}

function headShelf(sampleRate: number): FilterSection {
  const q = 0.7071752369554196
  // The tangent makes up for the bilinear transform's warping of frequencies, so the corner stays
  // in place at any sample rate.
  const k = Math.tan((Math.PI * 1681.974450955533) / sampleRate)
  const high = 10 ** (3.999843853973347 / 20)
  const band = high ** 0.4996667741545416
  const a0 = 1 + k / q + k * k
  return {
    b0: (high + (band * k) / q + k * k) / a0,
    b1: (2 * (k * k - high)) / a0,
    b2: (high - (band * k) / q + k * k) / a0,
    a1: (2 * (k * k - 1)) / a0,
    a2: (1 - k / q + k * k) / a0,
  }
}

function lowCut(sampleRate: number): FilterSection {
  const q = 0.5003270373238773
  const k = Math.tan((Math.PI * 38.13547087602444) / sampleRate)
  const a0 = 1 + k / q + k * k
  // The b values sum to 0, so a constant offset dies away.
  return { b0: 1, b1: -2, b2: 1, a1: (2 * (k * k - 1)) / a0, a2: (1 - k / q + k * k) / a0 }
}
