/*
 * Checks the motion of one meter channel in single steps, and with fake timers that the loop keeps
 * itself going and comes to rest.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createMeterLoop, type MeterChannel, stepMeterChannel } from './meter-motion'

const at = (displayPercent: number, peakPercent: number, peakHoldSeconds = 0): MeterChannel => ({
  displayPercent,
  peakPercent,
  peakHoldSeconds,
})

afterEach(() => vi.useRealTimers())

// The first rises by 1 − e^(−28/60), 37.3% of the gap. The second would fall by 76 × 0.05 = 3.8 to
// 96.2, but stops at the sound's 99.
test.each([
  ['rises by a share of the gap', at(0, 0), 100, 1 / 60, [37.3, 37.3]],
  ['falls steadily, but not below the sound', at(100, 100), 99, 0.05, [99, 99]],
  ['holds its peak', at(50, 90, 0.1), 0, 0.05, [46.2, 90]],
  ['lets the peak fall to the bar', at(80, 81), 80, 0.05, [80, 80]],
])('a bar %s', (_case, channel, target, seconds, [display, peak]) => {
  stepMeterChannel(channel, target, seconds)
  expect(channel.displayPercent).toBeCloseTo(display!, 1)
  expect(channel.peakPercent).toBeCloseTo(peak!, 1)
})

test('the loop goes on by itself until all has fallen, and a pause moves it by one short step', () => {
  vi.useFakeTimers()
  let levels = { left: 100, right: 0, active: true }
  let shown = 0
  const loop = createMeterLoop(
    () => levels,
    (left) => {
      shown = left.displayPercent
    },
  )
  loop.step()
  const before = shown
  levels = { left: 0, right: 0, active: false }
  loop.stop()
  // Nine seconds pass, yet the step counts 50 ms at most, hence a fall of 3.8.
  vi.advanceTimersByTime(9000)
  loop.step()
  expect(before - shown).toBeCloseTo(3.8)
  // Returns only because the loop sets no further timer once bars and peaks rest.
  vi.runAllTimers()
  expect(shown).toBeLessThanOrEqual(0.1)
})
