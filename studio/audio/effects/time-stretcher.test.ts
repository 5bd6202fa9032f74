import { describe, expect, it } from 'vitest'
import { gainToDecibels } from '../gains'
import { largestMagnitude, levelAt, rmsDb, sine, TEST_RATE } from '../signals-fixture'
import { STRETCH_BLOCK, TimeStretcher } from './time-stretcher'

/** Gives the sound in uneven pieces, as a player does. */
function stretch(sound: Float32Array, tempo: number): Float32Array {
  const stretcher = new TimeStretcher(tempo)
  const length = Math.ceil(sound.length / tempo)
  const output = new Float32Array(length + STRETCH_BLOCK)
  const padded = new Float32Array(sound.length + 20_000)
  padded.set(sound)
  let taken = 0
  for (let at = 0; at < length; at += STRETCH_BLOCK) {
    while (stretcher.missing > 0) {
      taken += stretcher.write(padded, padded, taken, Math.min(777, stretcher.missing))
    }
    stretcher.read(output.subarray(at, at + STRETCH_BLOCK), new Float32Array(STRETCH_BLOCK))
  }
  return output.subarray(0, length)
}

describe('TimeStretcher', () => {
  it.each([0.5, 0.8, 1.5, 4])('keeps pitch and level at a tempo of %d', (tempo) => {
    const output = stretch(sine(440, -12, 2), tempo)
    const end = output.length / TEST_RATE - 0.1
    expect(levelAt(output, 440, 0.05, end)).toBeCloseTo(-12, 0)
    expect(rmsDb(output, 0.05, end)).toBeCloseTo(-15, 1)
  })

  it.each([0.5, 0.8, 1.5])('keeps every beat in its place at a tempo of %d', (tempo) => {
    const beats = sine(900, 0, 4).map((x, i) => x * Math.max(0, 1 - (i % 24_000) / 480))
    const output = stretch(beats, tempo)
    for (let beat = 0; beat < 8; beat++) {
      const place = (beat * 24_000) / tempo
      const search = Math.max(0, Math.round(place - 4800))
      const found = search + output.subarray(search, search + 9600).findIndex((x) => Math.abs(x) > 0.3)
      expect(Math.abs(found - place) / TEST_RATE).toBeLessThan(0.03)
    }
  })

  it.each([1.25, 1.5, 2])('loses no beat at a tempo of %d, alone or over a tone', (tempo) => {
    const period = 12_347
    for (const toneDb of [-120, -34]) {
      const tone = sine(230, toneDb, 10)
      const beats = sine(900, 0, 10).map((x, i) => tone[i]! + x * Math.max(0, 1 - (i % period) / 480))
      const output = stretch(beats, tempo)
      for (let beat = 1; beat < 38; beat++) {
        const due = Math.round((beat * period) / tempo)
        const loudest = largestMagnitude(output.subarray(due - 960, due + 960))
        expect(gainToDecibels(loudest), `beat ${beat}`).toBeGreaterThan(-1)
      }
    }
  })

  it('leaves a sound at its own tempo exactly as it is', () => {
    const tone = sine(440, -12, 0.5)
    expect(stretch(tone, 1)).toEqual(tone)
  })
})
