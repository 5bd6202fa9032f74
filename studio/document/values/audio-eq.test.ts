/*
 * Checks the equaliser from stored fields to sound: how old and new forms are brought together,
 * which stages a clip passes, when a stage counts as heard, and what the filters do to a level.
 * The filter checks compare computed decibels with known points of each curve instead of running
 * samples.
 */
import { describe, expect, it } from 'vitest'
import { firstOf } from '@/base/known-entries'
import type { AudioEqSettings, TimelineItem, Track } from '../records'
import {
  audioEqListsEqual,
  audioEqResponseDb,
  audioEqSections,
  audioEqStages,
  isAudioEqAudible,
  normalizeAudioEq,
  readItemAudioEqLegacy,
} from './audio-eq'

const RATE = 48_000
/**
 * Goes through the normaliser, so every test works with complete settings, and `eq()` alone is the
 * flat default.
 */
const eq = (settings: Partial<AudioEqSettings> = {}) => normalizeAudioEq(settings)

describe('settings', () => {
  it.each([
    [{ audioEqLowCutEnabled: true, audioEqLowCutFrequencyHz: 60 }, [true, 'high-pass', 60], true],
    [
      { audioEqLowCutEnabled: true, audioEqLowCutFrequencyHz: 60, audioEqBand1Type: 'peaking' as const },
      [false, 'peaking', 80],
      false,
    ],
    [{ audioEqBand1Enabled: true, audioEqBand1FrequencyHz: 1000 }, [true, 'high-pass', 399], true],
  ])('brings the low cut and the first band into one form: %j', (item, band1, lowCut) => {
    // In the second case the type alone makes the first band count as set, so the low cut is
    // ignored and the band stays off at its default of 80 Hz. In the third, 1000 Hz is held to the
    // limit of 399.
    const settings = normalizeAudioEq(item)
    expect([settings.band1Enabled, settings.band1Type, settings.band1FrequencyHz]).toEqual(band1)
    expect(settings.lowCutEnabled).toBe(lowCut)
    expect(settings.lowCutFrequencyHz).toBe(settings.band1FrequencyHz)
  })

  it('carries old cuts into the end bands and leaves the rest absent', () => {
    // The slope comes from the cut, the frequency from the band's own field, and the type is
    // added. Nothing of the low cut is set, so the first band stays absent.
    expect(readItemAudioEqLegacy({ audioEqHighCutSlopeDbPerOct: 24, audioEqBand6FrequencyHz: 9000 })).toEqual(
      {
        highCutSlopeDbPerOct: 24,
        band6FrequencyHz: 9000,
        band6SlopeDbPerOct: 24,
        band6Type: 'low-pass',
      },
    )
  })

  it('takes defaults for what is no number and holds the rest to its limits', () => {
    // In turn: above the limit of 20 dB, not a number, below the sixth band's 1400 Hz, and a slope
    // that is not on offer.
    const stored = { lowGainDb: 90, lowQ: Number.NaN, band6FrequencyHz: 500, band6SlopeDbPerOct: 7 }
    expect(normalizeAudioEq(stored as AudioEqSettings)).toMatchObject({
      lowGainDb: 20,
      lowQ: eq().lowQ,
      band6FrequencyHz: 1400,
      band6SlopeDbPerOct: 12,
    })
  })

  it('gathers the stages of clip, track, group and bus, without those that are off', () => {
    const tracks = [
      { id: 'A1', parentTrackId: 'G', audioEq: eq({ midGainDb: 2 }) },
      { id: 'G', audioEq: eq({ midGainDb: 3 }) },
      { id: 'A2', audioEq: eq({ midGainDb: 9 }) },
    ] as Track[]
    // Each stage has a gain of its own, so the list shows both which stages were taken and their
    // order. The 9 of A2, a track that is not the parent, must never appear.
    const gains = (fields: object) =>
      audioEqStages(firstOf(tracks), tracks, eq({ midGainDb: 4 }), [eq({ midGainDb: 5 })])({
        trackId: 'A1',
        ...fields,
      } as TimelineItem).map((stage) => stage.midGainDb)
    expect(gains({ audioEqMidGainDb: 1 })).toEqual([1, 2, 3, 4, 5])
    expect(gains({ audioEqMidGainDb: 1, audioEqEnabled: false })).toEqual([2, 3, 4, 5])
    expect(gains({})).toEqual([2, 3, 4, 5])
  })
})

it.each([
  [undefined, false],
  [eq(), false],
  [eq({ lowType: 'notch', lowEnabled: true }), true],
  [eq({ lowGainDb: 6, lowEnabled: false }), false],
  [eq({ midGainDb: 0.5 }), true],
  [eq({ midGainDb: 0.005 }), false],
  [eq({ band1Enabled: true }), true],
  [eq({ band1Enabled: true, band1Type: 'peaking' }), false],
  [eq({ band6Enabled: true, band6Type: 'high-shelf', band6GainDb: -3 }), true],
  [eq({ outputGainDb: -1 }), true],
])('tells whether a stage is heard (%#)', (settings, audible) => {
  // A notch and a pass filter are heard at a gain of 0, while a peak needs more than 0.01 dB.
  expect(isAudioEqAudible(settings)).toBe(audible)
})

it('compares chains by all that sounds', () => {
  const list = [eq({ midGainDb: 1 })]
  // The copy differs only in `enabled`, which is not among the compared fields.
  expect(audioEqListsEqual(list, [{ ...list[0]!, enabled: true }])).toBe(true)
  expect(audioEqListsEqual(list, [eq({ midGainDb: 2 })])).toBe(false)
  // Two separate lists with a missing stage are not equal, even though the gaps match.
  expect(audioEqListsEqual([undefined], [undefined])).toBe(false)
  expect(audioEqListsEqual(undefined, [])).toBe(false)
})

describe('filters', () => {
  it.each([
    [
      'a cut of 6 dB an octave',
      { band1Enabled: true, band1FrequencyHz: 200, band1SlopeDbPerOct: 6 },
      200,
      -3.01,
    ],
    [
      'a cut of 24 dB an octave',
      { band1Enabled: true, band1FrequencyHz: 200, band1SlopeDbPerOct: 24 },
      200,
      -3.01,
    ],
    [
      'the octave above a steep cut',
      { band1Enabled: true, band1FrequencyHz: 200, band1SlopeDbPerOct: 24 },
      400,
      -0.02,
    ],
    [
      'at the corner of a cut of an odd order',
      { band6Enabled: true, band6FrequencyHz: 4000, band6SlopeDbPerOct: 18 },
      4000,
      -3.01,
    ],
    [
      'far below a steep cut',
      { band1Enabled: true, band1FrequencyHz: 200, band1SlopeDbPerOct: 24 },
      25,
      -72.25,
    ],
    ['the top of a peak', { highMidGainDb: 9, highMidFrequencyHz: 3000, highMidQ: 4 }, 3000, 9],
    ['far from a peak', { highMidGainDb: 9, highMidFrequencyHz: 3000, highMidQ: 4 }, 100, 0],
    ['under a low shelf', { lowGainDb: -6, lowFrequencyHz: 400 }, 20, -6],
    ['at the corner of a shelf', { lowGainDb: -6, lowFrequencyHz: 400 }, 400, -3],
    ['over a high shelf', { highGainDb: 8, highFrequencyHz: 2000 }, 20_000, 8],
    ['below a high shelf', { highGainDb: 8, highFrequencyHz: 2000 }, 60, 0],
    ['the mid band', { midGainDb: 5 }, 1000, 5],
  ] as const)('%s', (_, settings, hz, db) => {
    // One decimal means within 0.05 dB. The figures follow from the Butterworth formula: at 25 Hz,
    // three octaves below a fourth-order cut at 200 Hz, the loss is 10 · log10(1 + 8^8), about
    // 72.25 dB.
    expect(audioEqResponseDb(eq(settings), hz, RATE)).toBeCloseTo(db, 1)
  })

  it('stays stable where a band lies above half the sample rate', () => {
    const settings = eq({
      highGainDb: 12,
      highFrequencyHz: 22_000,
      band6Enabled: true,
      band6FrequencyHz: 22_000,
    })
    // A second-order section is stable when |a2| < 1 and |a1| < 1 + a2. The tiny allowance is for
    // rounding, as capped bands lie close to that edge.
    for (const { a1, a2 } of audioEqSections(settings, 16_000)) {
      expect(Math.abs(a2)).toBeLessThan(1)
      expect(Math.abs(a1)).toBeLessThan(1 + a2 + 1e-9)
    }
  })
})
