/*
 * Checks that numbers are held within their range, unusable or absent ones get the default, and
 * unknown keys such as `extra` are dropped.
 */
import { expect, it } from 'vitest'
import { clampAudioEffectParams } from './audio-effects'

it('completes and clamps the settings of an effect', () => {
  expect(clampAudioEffectParams('delay', { timeMs: 5000, feedback: 'x', extra: 3 })).toEqual({
    timeMs: 2000,
    feedback: 0.35,
    mix: 0.3,
  })
  // Infinity counts as unusable, so `releaseMs` gets its default of 60 and not the maximum of
  // 1000.
  expect(clampAudioEffectParams('limiter', { mix: -0.5, releaseMs: Number.POSITIVE_INFINITY })).toEqual({
    inputGainDb: 0,
    ceilingDb: -1,
    releaseMs: 60,
    mix: 0,
  })
})
