/*
 * Feeds successive pointer samples through one shared state, so each answer depends on the calls
 * before it.
 */
import { expect, test } from 'vitest'
import { shouldCommitScrubFrame } from './scrubbing'

test('a scrub asks for no frame twice in a row, and waits a little where the pointer is quick', () => {
  const state = { lastPointerX: 0, lastPointerTimeMs: 0, lastCommittedFrame: 0, lastCommittedTimeMs: 0 }
  const scrub = (pointerX: number, targetFrame: number, nowMs: number) =>
    shouldCommitScrubFrame({ state, pointerX, targetFrame, pixelsPerSecond: 300, nowMs })
  expect([scrub(4, 0.4, 16), scrub(10, 1, 32), scrub(10, 1.2, 48)]).toEqual([false, true, false])
  // 190 pixels in 1 ms reach the longest interval of 18 ms, but 49 - 32 is 17.
  expect([scrub(200, 20, 49), scrub(210, 21, 70)]).toEqual([false, true])
})
