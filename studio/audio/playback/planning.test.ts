/*
 * Checks two decisions that need no audio context: whether an equaliser change calls for new
 * nodes, and which stretch of a buffer is played backwards next.
 */
import { expect, it } from 'vitest'
import { normalizeAudioEq } from '@/document/values/audio-eq'
import { needsEqRebuild } from './eq-stage'
import { planReverseSlice } from './reverse-slices'

it.each([
  ['a gain', {}, { lowMidGainDb: 6 }, false],
  ['an end band that becomes a cut', { band1Type: 'low-shelf' }, { band1Type: 'high-pass' }, true],
  [
    'the frequency of a shelf',
    { band1Type: 'low-shelf' },
    { band1Type: 'low-shelf', band1FrequencyHz: 99 },
    false,
  ],
  ['the frequency of a cut', {}, { band1FrequencyHz: 99 }, true],
  ['a band that is switched off', {}, { band1Enabled: false }, true],
] as const)('equaliser nodes and %s', (_name, before, after, isRebuilt) => {
  // Band 1 is switched on first, so that changes to it count; a row can still switch it off.
  const settingsOf = (fields: object) => normalizeAudioEq({ band1Enabled: true, ...fields })
  expect(needsEqRebuild(settingsOf(before), settingsOf(after))).toBe(isRebuilt)
})

it('plans slices that end at the cursor', () => {
  // The buffer holds seconds 2 to 5.
  const buffer = { bufferStartSeconds: 2, bufferDurationSeconds: 3 }
  const plan = (cursorSeconds: number, rate: number, firstSecond = 0) =>
    planReverseSlice({ cursorSeconds, rate, firstSecond, ...buffer })
  expect(plan(4, -1)).toMatchObject({ playbackRate: 1, sourceDurationSeconds: expect.closeTo(0.08) })
  expect(plan(4, 64)!.playbackRate).toBe(16)
  expect(plan(4, 0.01)!.playbackRate).toBe(0.0625)
  // The slice would begin at 1.97, before the buffer. With a first second of 2 it is shortened to
  // 0.05 s instead.
  expect(plan(2.05, 1)).toBeNull()
  expect(plan(2.05, 1, 2)!.sourceDurationSeconds).toBeCloseTo(0.05)
  expect(plan(5.1, 1)).toBeNull()
})
