/*
 * Runs the summary on tones with known spans and on plain silence, so that each expected number
 * can be worked out by hand.
 */
import { expect, test } from 'vitest'
import { summarizeAudio } from './sound-summary'

const RATE = 8_000
const OPTIONS = { silenceDb: -40, minSilenceSeconds: 0.3 }

/** Tones at half of full scale, from and to in seconds. */
function tones(seconds: number, ...spans: readonly [number, number][]): Float32Array {
  // Sixteen samples a period make 500 Hz at this rate, and half of full scale peaks at about −6
  // dB.
  return Float32Array.from({ length: seconds * RATE }, (_, at) =>
    spans.some(([from, to]) => at / RATE >= from && at / RATE < to)
      ? 0.5 * Math.sin((2 * Math.PI * at) / 16)
      : 0,
  )
}

test('finds where a sound lies and its pauses, in seconds of its source', () => {
  // The gap from 2 to 2.2 s is shorter than 0.3 s, so it is not listed. Tones fill 1.8 of 4
  // seconds at a mean power of 0.125, which gives 0.05625, or −12.5 dB.
  const samples = tones(4, [1, 2], [2.2, 2.5], [3, 3.5])
  expect(summarizeAudio([samples, samples], RATE, { ...OPTIONS, offsetSeconds: 10 })).toMatchObject({
    durationSeconds: 4,
    peakDb: -6,
    rmsDb: -12.5,
    soundStartSeconds: 11,
    soundEndSeconds: 13.5,
    silencesTruncated: false,
    silences: [
      { startSeconds: 10, endSeconds: 11 },
      { startSeconds: 12.5, endSeconds: 13 },
      { startSeconds: 13.5, endSeconds: 14 },
    ],
    hit: { onsetSeconds: expect.closeTo(11, 1) },
  })
})

test('silence has no levels', () => {
  expect(summarizeAudio([new Float32Array(RATE)], RATE, OPTIONS)).toMatchObject({
    peakDb: null,
    rmsDb: null,
    loudnessLufs: null,
    hit: null,
    soundStartSeconds: null,
    soundEndSeconds: null,
    silences: [{ startSeconds: 0, endSeconds: 1 }],
  })
})
