/*
 * Runs the auto-save timers on fake time, with a mocked save and a mocked notice presenter, so
 * that waits of up to a minute pass at once. The module remembers a running save and an earlier
 * failure between armings, so the tests also start it anew within one test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { installNoticePresenter } from '@/base/notices'
import { startAutoSave } from './autosave'

const notices = vi.fn()
let stop = () => {}

beforeEach(() => {
  vi.useFakeTimers()
  notices.mockClear()
  installNoticePresenter(notices)
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

afterEach(async () => {
  stop()
  await vi.runAllTimersAsync()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('a change is saved two seconds later, whatever the interval', async () => {
  const save = vi.fn(async () => {})
  stop = startAutoSave(30, save)
  await vi.advanceTimersByTimeAsync(1_900)
  expect(save).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(200)
  expect(save).toHaveBeenCalledTimes(1)
})

test('a run of failures is told once, and tried again every ten seconds', async () => {
  let fails = true
  const save = vi.fn(async () => {
    if (fails) throw new Error('The disk is full')
  })
  stop = startAutoSave(30, save)
  // Tries fall at about 2, 12 and 22 seconds: three within 22.3 seconds, the spare 100 ms of each
  // step leaving room for the idle wait.
  await vi.advanceTimersByTimeAsync(2_100 + 2 * 10_100)
  expect(save).toHaveBeenCalledTimes(3)
  expect(notices).toHaveBeenCalledTimes(1)
  fails = false
  await vi.advanceTimersByTimeAsync(10_100)
  fails = true
  await vi.advanceTimersByTimeAsync(2_100)
  expect(notices).toHaveBeenCalledTimes(2)
})

test('saves never overlap, also when a later change arms it anew', async () => {
  let finish = () => {}
  const save = vi.fn(() => new Promise<void>((resolve) => (finish = resolve)))
  startAutoSave(30, save)()
  const stopFirst = startAutoSave(30, save)
  await vi.advanceTimersByTimeAsync(2_100)
  stopFirst()
  stop = startAutoSave(30, save)
  // The first save still hangs, so the second arming keeps putting its own off, two seconds at a
  // time, for the whole minute.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(save).toHaveBeenCalledTimes(1)
  finish()
  await vi.advanceTimersByTimeAsync(2_100)
  expect(save).toHaveBeenCalledTimes(2)
  finish()
})
