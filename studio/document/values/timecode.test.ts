/*
 * Checks the frame arithmetic behind timecodes and the rounding in duration labels, mostly at the
 * points where a unit rolls over.
 */
import { expect, it } from 'vitest'
import { formatDurationText, formatFrameDelta, formatFrameDuration, formatTimecode } from './timecode'

// At 29.97, frame 1800 skips the numbers 0 and 1 of its minute and shows as 1802. Ten minutes skip
// nine times, not ten: 17982 + 18 = 18000, exactly 0:10:0:0.
it.each([
  [1799, 30_000 / 1001, '0:0:59:29'],
  [1800, 29.97, '0:1:0:2'],
  [30 * 600 - 18, 29.97, '0:10:0:0'],
  [3600, 59.94, '0:1:0:4'],
  [90_000, 25, '1:0:0:0'],
  [24, 23.976, '0:0:1:0'],
  [-3.5, 25, '0:0:0:0'],
  [30.9, 30, '0:0:1:0'],
])('shows frame %d at %d as %s', (frame, fps, text) => {
  const { hours, minutes, seconds, frames, dropFrame } = formatTimecode(frame, fps)
  expect([hours, minutes, seconds, frames].join(':')).toBe(text)
  expect(dropFrame).toBe((fps > 29 && fps < 30) || (fps > 59 && fps < 60))
})

it('knows no timecode without a rate', () => {
  expect(() => formatTimecode(0, 0)).toThrow(RangeError)
})

// 59.96 is rounded to 60 before the form is chosen, so it reads 1:00 and not 60s.
it.each([
  [75, 1, '1:15'],
  [3725, 1, '1:02:05'],
  [75.25, 0.1, '1:15.3'],
  [65.5, 0.1, '1:05.5'],
  [12.3, 0.1, '12.3s'],
  [12, 0.1, '12s'],
  [59.94, 0.1, '59.9s'],
  [59.96, 0.1, '1:00'],
  [-5, 1, '0:00'],
])('tells %d seconds in steps of %d as %s', (seconds, step, text) => {
  expect(formatDurationText(seconds, step)).toBe(text)
})

it('labels trims and moves', () => {
  expect(formatFrameDuration(95, 30)).toBe('00:03:05')
  expect([45, -45, 0].map((frames) => formatFrameDelta(frames, 30))).toEqual([
    '+00:01:15',
    '-00:01:15',
    '00:00:00',
  ])
})
