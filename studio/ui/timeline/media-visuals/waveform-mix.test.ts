/*
 * Checks two pure calculations behind the pictures in clips: mixing waveforms of unlike sample
 * rates into one timeline waveform, and choosing which stretch of a clip its canvas covers.
 */
import { expect, it } from 'vitest'
import { clampVisibleWindow } from './clip-geometry'
import { addToWaveform } from './waveform-mix'

const source = (from: number) => ({
  from,
  durationInFrames: 10,
  sourceStart: 0,
  sourceFps: 10,
  speed: 1,
})
const constant = (peak: number, sampleRate: number, stereo = false) => ({
  sampleRate,
  stereo,
  peaks: new Float32Array(sampleRate * (stereo ? 2 : 1)).fill(peak),
})

it('adds sounds by their power, each at its place', () => {
  const [voice, music] = [constant(0.6, 4), constant(0.8, 2, true)]
  const mix = { peaks: new Float32Array(8), sampleRate: 4 }
  addToWaveform(mix, source(0), voice, 10)
  for (const from of [5, 500]) addToWaveform(mix, source(from), music, 10)
  // The mix has 4 bins a second at 10 fps, so the voice fills bins 0 to 3 and the music from frame
  // 5 fills 2 to 5. Where both sound, √(0.6² + 0.8²) = 1. The music from frame 500 begins past the
  // end and adds nothing.
  const expected = [0.6, 0.6, 1, 1, 0.8, 0.8, 0, 0]
  expect([...mix.peaks]).toEqual(expected.map((peak) => expect.closeTo(peak, 5)))
})

it.each([
  ['all of a small clip', { renderWidth: 300 }, [0, 300]],
  ['the visible part', { renderWidth: 300, visibleStartRatio: 0.5, visibleEndRatio: 0.61 }, [150, 183]],
  ['the middle of too much', { renderWidth: 1_000, visibleStartRatio: 0.5, maxWindowWidth: 100 }, [700, 800]],
  ['no more than there is', { renderWidth: 1_000, visibleEndRatio: 0.06, maxWindowWidth: 50 }, [5, 55]],
])('has a canvas for %s', (_case, view, [start, end]) => {
  expect(clampVisibleWindow(view)).toEqual({ visibleStartPx: start, visibleEndPx: end })
})
