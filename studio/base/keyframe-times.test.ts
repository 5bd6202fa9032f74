/*
 * Looks up moments between two key frames, exactly on one, before the first, near zero and in a
 * source that was never registered.
 */
import { expect, test } from 'vitest'
import { nearestKeyframeTimeBefore, registerKeyframeTimes } from './keyframe-times'

test('decoding begins a little before the last key frame up to the moment', () => {
  registerKeyframeTimes('clip', [1, 2])
  registerKeyframeTimes('start', [0])
  expect(nearestKeyframeTimeBefore('clip', 1.5)).toBe(0.95)
  expect(nearestKeyframeTimeBefore('clip', 2, 0)).toBe(2)
  expect(nearestKeyframeTimeBefore('clip', 0.5)).toBeNull()
  // The margin would lead to -0.03, so the result is held at 0.
  expect(nearestKeyframeTimeBefore('start', 0.02)).toBe(0)
  expect(nearestKeyframeTimeBefore('unknown', 1)).toBeNull()
})
