import { afterEach, expect, test, vi } from 'vitest'
import { createMeterLoop, type MeterChannel, stepMeterChannel } from './meter-motion'

const at = (displayPercent: number, peakPercent: number, peakHoldSeconds = 0): MeterChannel => ({
  displayPercent,
  peakPercent,
  peakHoldSeconds,
})

afterEach(() => vi.unstubAllGlobals())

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

test('the loop rests once all has fallen, and a pause moves it by one short step', () => {
  const frames: FrameRequestCallback[] = []
  vi.stubGlobal('requestAnimationFrame', (frame: FrameRequestCallback) => frames.push(frame))
  let levels = { left: 100, right: 0, active: true }
  let shown = 0
  const loop = createMeterLoop(
    () => levels,
    (left) => {
      shown = left.displayPercent
    },
  )
  loop.wake()
  frames.pop()!(1000)
  levels = { left: 0, right: 0, active: false }
  const before = shown
  frames.pop()!(9000)
  expect(before - shown).toBeCloseTo(3.8)
  for (let time = 9050; frames.length > 0; time += 50) frames.pop()!(time)
  expect(shown).toBeLessThanOrEqual(0.1)
})
