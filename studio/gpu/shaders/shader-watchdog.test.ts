/*
 * Runs the watchdog on a fake clock against a device whose work ends, or which is lost, only when
 * a test says so. Each test submits work, moves the clock and compares the verdict and the
 * milliseconds charged.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ShaderWatchdog } from './shader-watchdog'

const BUDGET_MS = 250

beforeEach(() => {
  // The watchdog reads `performance.now()` and sets timeouts, so both have to move on the same
  // clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
})
afterEach(() => {
  vi.useRealTimers()
})

/** A queue whose work ends when told, and a device that can be lost. */
function openDevice() {
  // Holds one resolver per completion the watchdog asked for, in the order of its `barrier` and
  // `observe` calls.
  const finish: (() => void)[] = []
  let lose = () => {}
  const device = {
    lost: new Promise((resolve) => {
      lose = () => resolve({ reason: 'unknown' })
    }),
    queue: { onSubmittedWorkDone: () => new Promise<void>((resolve) => finish.push(resolve)) },
  }
  const onLost = vi.fn()
  const watchdog = new ShaderWatchdog(device as GPUDevice, BUDGET_MS, onLost)
  return { watchdog, finish, lose, onLost }
}

it('charges each piece of work with its own time', async () => {
  const { watchdog, finish } = openDevice()
  const first = watchdog.observe('a')
  const second = watchdog.observe('b')
  await vi.advanceTimersByTimeAsync(30)
  finish[0]!()
  await vi.advanceTimersByTimeAsync(20)
  finish[1]!()
  // The share of a batch is worked out only after a zero timeout, which this step lets run. The
  // end times were taken before it, so the extra millisecond isn't charged.
  await vi.advanceTimersByTimeAsync(1)
  expect(await first).toEqual({ verdict: 'ok', ms: 30 })
  expect(await second).toEqual({ verdict: 'ok', ms: 20 })
})

it('shares the time of work that is reported done at once', async () => {
  const { watchdog, finish } = openDevice()
  const observed = [watchdog.observe('a'), watchdog.observe('b')]
  await vi.advanceTimersByTimeAsync(40)
  for (const end of finish) end()
  await vi.advanceTimersByTimeAsync(1)
  // Both end at 40 ms and form a batch of two: 40 / 2 = 20 each.
  expect(await Promise.all(observed)).toEqual([
    { verdict: 'ok', ms: 20 },
    { verdict: 'ok', ms: 20 },
  ])
})

it('does not charge a shader with the work that was queued before it', async () => {
  const { watchdog, finish } = openDevice()
  watchdog.barrier()
  const observed = watchdog.observe('a')
  // Longer than the budget of 250, yet the clock for `a` starts only when the barrier's work ends:
  // 610 - 600 = 10.
  await vi.advanceTimersByTimeAsync(600)
  finish[0]!()
  await vi.advanceTimersByTimeAsync(10)
  finish[1]!()
  await vi.advanceTimersByTimeAsync(1)
  expect(await observed).toEqual({ verdict: 'ok', ms: 10 })
})

it('calls work slow that runs late, or waits behind work that never ends', async () => {
  const { watchdog } = openDevice()
  const hung = watchdog.observe('a')
  const behind = watchdog.observe('b')
  await vi.advanceTimersByTimeAsync(BUDGET_MS)
  expect(await hung).toEqual({ verdict: 'slow', ms: BUDGET_MS })
  // The second piece never gets to start, so its backstop answers: 4 budgets for each of the two
  // pieces in flight, 2000 ms from submission.
  await vi.advanceTimersByTimeAsync(2 * 4 * BUDGET_MS)
  expect(await behind).toEqual({ verdict: 'slow', ms: 2 * 4 * BUDGET_MS })
})

it('blames the oldest work in flight for a lost device', async () => {
  // In the second case the oldest work has run 300 ms, past the budget of 250. With nothing in
  // flight nobody is blamed and the loss isn't late.
  for (const [hashes, waitedMs, isLate] of [
    [['a', 'b'], 10, false],
    [['a', 'b'], BUDGET_MS + 50, true],
    [[], 0, false],
  ] as const) {
    const { watchdog, lose, onLost } = openDevice()
    const observed = hashes.map((hash) => watchdog.observe(hash))
    await vi.advanceTimersByTimeAsync(waitedMs)
    lose()
    await vi.advanceTimersByTimeAsync(1)
    expect(onLost).toHaveBeenCalledExactlyOnceWith(hashes.slice(0, 1), isLate)
    expect(watchdog.lostWith).toEqual(hashes.slice(0, 1))
    // Work that isn't blamed still learns of the loss.
    if (observed[1]) expect(await observed[1]).toMatchObject({ verdict: 'lost' })
  }
})
