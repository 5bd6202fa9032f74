/*
 * Checks fitExistingMusic against a made-up song of 30 two-second bars whose last sound is at 62
 * s. Its bands are equally loud throughout, so no join costs more for its sound and only lengths,
 * repeats and phrases decide.
 */
import { expect, it } from 'vitest'
import type { TrackAnalysisSummary } from '../records'
import { fitExistingMusic, fittedTimes } from './fit-existing'

const BAR = 2
const downbeats = Array.from({ length: 30 }, (_, bar) => bar * BAR)
const levels = new Array<number>(640).fill(-20)
const song = {
  duration: 64,
  step: 0.1,
  downbeats,
  cues: [{ time: 62, kind: 'end' }],
  bands: { low: levels, 'low-mid': levels, 'high-mid': levels, high: levels },
} as TrackAnalysisSummary

it.each([
  ['as long as the song', 62.4],
  ['a cut', 30],
  ['a cut between bars', 37],
  ['less than a bar off', 61],
  ['one more round', 90],
  ['many more rounds', 300],
])('keeps the ending and the bars: %s', (_, target) => {
  const segments = fitExistingMusic(song, target)
  const last = segments.at(-1)!
  expect(last.sourceEnd).toBe(64)
  // Moves the end cue from source to output time. The bounds below are the 0.4 s ring, with 0.05 s
  // of tolerance either way.
  const ending = last.outputStart + 62 - last.sourceStart
  expect(target - ending).toBeGreaterThan(-0.05)
  expect(target - ending).toBeLessThan(0.45)
  const bars = fittedTimes(downbeats, segments, target)
  expect(bars.every((time, index) => index === 0 || Math.abs(time - bars[index - 1]! - BAR) < 1e-6)).toBe(
    true,
  )
})

it('cuts no beat when only the end of the ring is too long', () => {
  // The ring would end at 62.4 s, 0.2 s late. That is within the ring, so the start stays whole.
  expect(fitExistingMusic(song, 62.2)).toEqual([{ sourceStart: 0, sourceEnd: 64, outputStart: 0 }])
})
