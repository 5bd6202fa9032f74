/*
 * Plays values through the throttle on a faked clock, which covers `performance` because the
 * throttle reads it.
 */
import { expect, it, vi } from 'vitest'
import { throttleProgress } from './throttled-progress'

it('tells steps at once and small moves together', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  const told: number[] = []
  const notices = throttleProgress((progress) => told.push(progress))
  for (const progress of [0, 0.5, 0.503, 0.507]) notices.show(progress)
  expect(told).toEqual([0, 0.5])
  // One timer served both 0.503 and 0.507, and tells the newer.
  vi.advanceTimersByTime(150)
  expect(told).toEqual([0, 0.5, 0.507])
  notices.show(0.508)
  // The end cancels the timer of 0.508.
  notices.show(1)
  vi.advanceTimersByTime(500)
  expect(told).toEqual([0, 0.5, 0.507, 1])
  vi.useRealTimers()
})
