/*
 * Sends made-up tones, noise and beats through the stretcher and measures what comes out: pitch
 * and level, the place and strength of beats, and equal output wherever it starts. The cases share
 * one helper, which writes until nothing is missing and then reads a block, the order that the
 * stretcher needs.
 */
import { describe, expect, it } from 'vitest'
import { gainToDecibels } from '../gains'
import {
  largestDifference,
  largestMagnitude,
  levelAt,
  noise,
  rmsDb,
  sine,
  sumOf,
  TEST_RATE,
} from '../signals-fixture'
import { STRETCH_BLOCK, TimeStretcher } from './time-stretcher'

/** Gives the sound in uneven pieces, as a player does, and answers it from an output sample on. */
function stretch(sound: Float32Array, tempo: number, from = 0): Float32Array {
  const stretcher = new TimeStretcher(tempo, from)
  // The surplus comes out before the wanted sample, so it is rendered too and cut off at the end.
  const length = Math.ceil(sound.length / tempo) - from + stretcher.surplus
  const output = new Float32Array(length + STRETCH_BLOCK)
  // Silence behind the sound fills the last windows; reading past the end of an array would put
  // NaN into them.
  const padded = new Float32Array(sound.length + 20_000)
  padded.set(sound)
  let taken = stretcher.inputStart
  for (let at = 0; at < length; at += STRETCH_BLOCK) {
    while (stretcher.missing > 0) {
      taken += stretcher.write(padded, padded, taken, Math.min(777, stretcher.missing))
    }
    stretcher.read(output.subarray(at, at + STRETCH_BLOCK), new Float32Array(STRETCH_BLOCK))
  }
  return output.subarray(stretcher.surplus, length)
}

describe('TimeStretcher', () => {
  it.each([0.5, 0.8, 1.5, 4])('keeps pitch and level at a tempo of %d', (tempo) => {
    const output = stretch(sine(440, -12, 8), tempo)
    for (let start = 0.05; start < output.length / TEST_RATE - 0.1; start += 0.05) {
      // With 0 digits the values may lie less than 0.5 dB apart. The RMS of a sine is 3 dB below
      // its peak, hence −15 next to −12.
      expect(levelAt(output, 440, start, start + 0.05), `at ${start} s`).toBeCloseTo(-12, 0)
      expect(rmsDb(output, start, start + 0.05), `at ${start} s`).toBeCloseTo(-15, 0)
    }
  })

  it.each([0.5, 0.8, 1.3, 4])('plays the same wherever it starts at a tempo of %d', (tempo) => {
    const seconds = 6 * tempo
    const steady = sumOf(sine(97, -12, seconds), sine(440, -20, seconds), noise(-40, seconds, 5))
    const sound = steady.map((sample, i) => sample * (i % 17_000 < 300 ? 2 : 1))
    const whole = stretch(sound, tempo)
    // The first start still begins at block 0. The second lies far enough in that the stretcher
    // begins at block 128 and never hears the sound before its run-up.
    for (const from of [STRETCH_BLOCK + 1, 250_001]) {
      expect(largestDifference(stretch(sound, tempo, from), whole.subarray(from))).toBe(0)
    }
  })

  it.each([0.5, 0.8, 1.5])('keeps every beat in its place at a tempo of %d', (tempo) => {
    const beats = sine(900, 0, 4).map((x, i) => x * Math.max(0, 1 - (i % 24_000) / 480))
    const output = stretch(beats, tempo)
    for (let beat = 0; beat < 8; beat++) {
      // A beat moves with the tempo: at 1.5 the fourth one, from input sample 72,000, is due at
      // 48,000.
      const place = (beat * 24_000) / tempo
      const search = Math.max(0, Math.round(place - 4800))
      const found = search + output.subarray(search, search + 9600).findIndex((x) => Math.abs(x) > 0.3)
      expect(Math.abs(found - place) / TEST_RATE).toBeLessThan(0.03)
    }
  })

  it.each([1.25, 1.5, 2])('loses no beat at a tempo of %d, alone or over a tone', (tempo) => {
    // Not a multiple of the block length, so that the beats fall at ever different places within
    // the blocks.
    const period = 12_347
    for (const toneDb of [-120, -34]) {
      const tone = sine(230, toneDb, 10)
      const beats = sine(900, 0, 10).map((x, i) => tone[i]! + x * Math.max(0, 1 - (i % period) / 480))
      const output = stretch(beats, tempo)
      for (let beat = 1; beat < 38; beat++) {
        const due = Math.round((beat * period) / tempo)
        const loudest = largestMagnitude(output.subarray(due - 960, due + 960))
        // The beats peak near 0 dB, so one that is faded or cut by a crossing would fall below
        // this.
        expect(gainToDecibels(loudest), `beat ${beat}`).toBeGreaterThan(-1)
      }
    }
  })

  it('leaves a sound at its own tempo exactly as it is', () => {
    const tone = sine(440, -12, 0.5)
    // Compares each sample exactly, with no tolerance.
    expect(stretch(tone, 1)).toEqual(tone)
  })
})
