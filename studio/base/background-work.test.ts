/*
 * Checks with faked timeouts when background tasks start, that they can be cancelled, and which of
 * them wait for each other.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { scheduleBackgroundWork, scheduleIdleTask } from './background-work'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})
afterEach(() => {
  vi.useRealTimers()
})

test('an idle task runs once after its delay, and never once cancelled', () => {
  const work = vi.fn()
  scheduleIdleTask(work, 100, 50)
  const cancelled = vi.fn()
  const cancel = scheduleIdleTask(cancelled, 100, 50)
  vi.advanceTimersByTime(99)
  expect(work).not.toHaveBeenCalled()
  cancel()
  // Ten more milliseconds pass the delay of 100 and leave time for the zero timeout used where
  // idle callbacks don't exist.
  vi.advanceTimersByTime(10)
  expect(work).toHaveBeenCalledOnce()
  expect(cancelled).not.toHaveBeenCalled()
})

test('heavy tasks wait for each other, also after a failure; warm ones do not', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const steps: string[] = []
  let failFirst = (_error: Error) => {}
  const first = new Promise<void>((_resolve, reject) => {
    failFirst = reject
  })
  const heavy = { priority: 'heavy', delayMs: 0 } as const
  scheduleBackgroundWork(() => first, heavy)
  scheduleBackgroundWork(() => void steps.push('heavy'), heavy)
  scheduleBackgroundWork(() => void steps.push('warm'), { priority: 'warm', delayMs: 0 })
  // The async form also lets promise callbacks run between timers, which the chain of heavy tasks
  // depends on.
  await vi.advanceTimersByTimeAsync(10)
  expect(steps).toEqual(['warm'])
  failFirst(new Error('no space'))
  // No timer is due any more; this only lets the rejection travel down the chain to the second
  // heavy task.
  await vi.advanceTimersByTimeAsync(0)
  expect(steps).toEqual(['warm', 'heavy'])
})
