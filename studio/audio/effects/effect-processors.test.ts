/*
 * Checks the filters, the FFT and the single effect processors against levels and times that can
 * be worked out by hand. The processors run directly, without the chain, so their output is the
 * wet sound alone and still late by their latency. Many measurements skip the beginning, where
 * filters, envelopes or delay lines have yet to settle.
 */
import { type AudioEffectType, clampAudioEffectParams } from '@quobrix/agent-core/catalogue/audio-effects'
import { describe, expect, it } from 'vitest'
import { fftInPlace } from '@/base/fft'
import { decibelsToGain } from '../gains'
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
import { Biquad, type BiquadKind } from './biquad'
import { createEffectProcessor } from './create-effect-processor'

function wetSound(
  type: AudioEffectType,
  params: Record<string, number>,
  left: Float32Array,
  right = left,
): [Float32Array, Float32Array] {
  // A new processor for each call, so no state passes from one sound to the next.
  const processor = createEffectProcessor(type, TEST_RATE)
  processor.configure(clampAudioEffectParams(type, params))
  const out: [Float32Array, Float32Array] = [new Float32Array(left.length), new Float32Array(left.length)]
  processor.run(left, right, ...out, left.length)
  return out
}

/** Three a second, with pauses between them. */
function syllables(samples: Float32Array): Float32Array {
  // The negative half of the sine is cut to 0, which makes a sixth of a second of sound and then a
  // sixth of silence.
  return samples.map((x, i) => x * Math.max(0, Math.sin((2 * Math.PI * 3 * i) / TEST_RATE)))
}

describe('filters', () => {
  // With this q both passes are 3.01 dB down at their corner and fall by about 12 dB an octave.
  // Two octaves above it the lowpass is a little lower still, as the digital design squeezes the
  // top of the range.
  const cases: [kind: BiquadKind, hz: number, db: number][] = [
    ['lowpass', 100, 0],
    ['lowpass', 1000, -3.01],
    ['lowpass', 4000, -24.5],
    ['highpass', 250, -24.1],
    ['highpass', 1000, -3.01],
    ['highpass', 10_000, 0],
    ['bandpass', 1000, 0],
  ]
  it.each(cases)('a %s at 1 kHz passes %d Hz at %d dB', (kind, hz, db) => {
    const filter = new Biquad()
    filter.set(kind, 1000, Math.SQRT1_2, TEST_RATE)
    const filtered = sine(hz, 0, 0.4).map((x) => filter.step(0, x))
    expect(levelAt(filtered, hz, 0.2, 0.4)).toBeCloseTo(db, 1)
  })

  it('designs frequencies beyond the range of a low sample rate at its edge', () => {
    const beyond = new Biquad()
    const edge = new Biquad()
    // The limit is 0.45 * 22,050 = 9922.5 Hz, so 12,000 has to give the same design.
    beyond.set('bandpass', 12_000, 1.5, 22_050)
    edge.set('bandpass', 0.45 * 22_050, 1.5, 22_050)
    // The first output of a fresh filter for an input of 1 is its b0.
    expect(beyond.step(0, 1)).toBe(edge.step(0, 1))
  })
})

describe('fftInPlace', () => {
  it('finds a tone in its bin, and undoes itself with swapped arguments', () => {
    const length = 64
    const real = Float64Array.from({ length }, (_, i) => Math.cos((2 * Math.PI * 5 * i) / length))
    const imag = new Float64Array(length)
    const original = real.slice()
    fftInPlace(real, imag)
    // A cosine splits evenly between bin 5 and its mirror 64 - 5 = 59, with half the length in
    // each.
    expect(real[5]).toBeCloseTo(32)
    expect(real[59]).toBeCloseTo(32)
    expect(Math.abs(real[6]!)).toBeLessThan(1e-9)
    // Swapping the two parts turns the transform into its inverse, but without the division by the
    // length, which the check makes up for.
    fftInPlace(imag, real)
    real.forEach((value, i) => {
      expect(value / length).toBeCloseTo(original[i]!)
    })
  })
})

describe('compressor', () => {
  // Above the threshold of -20 dB a ratio of 4 keeps a quarter: -8 dB is 12 over and comes out at
  // -20 + 3 = -17. With a knee of 12 dB, the threshold itself already loses 1.125 dB.
  const curve: [inputDb: number, kneeDb: number, outputDb: number][] = [
    [-40, 0, -40],
    [-20, 0, -20],
    [-8, 0, -17],
    [0, 0, -15],
    [-20, 12, -21.125],
    [-8, 12, -17],
  ]
  it.each(curve)('brings a steady %d dB with a knee of %d dB to %d dB', (inputDb, kneeDb, outputDb) => {
    // Half a second is long enough for an attack of 1 ms to settle, so the last sample shows the
    // steady curve.
    const level = new Float32Array(TEST_RATE / 2).fill(decibelsToGain(inputDb))
    const [left] = wetSound('compressor', { thresholdDb: -20, ratio: 4, attackMs: 1, kneeDb }, level)
    expect(20 * Math.log10(left.at(-1)!)).toBeCloseTo(outputDb, 2)
  })

  it('at a ratio of 1 only adds its makeup', () => {
    const input = noise(0, 0.1, 1)
    const [left] = wetSound('compressor', { ratio: 1, kneeDb: 0, makeupDb: 6 }, input)
    expect(
      largestDifference(
        left,
        input.map((x) => x * decibelsToGain(6)),
      ),
    ).toBeLessThan(1e-6)
  })

  it('turns both sides down by the louder one', () => {
    const quiet = sine(300, -30, 0.2)
    // The left peaks lie 30 dB over the threshold, so a ratio of 10 takes off about 27 dB. The
    // right side would hardly be touched on its own.
    const [left, right] = wetSound('compressor', { thresholdDb: -30, ratio: 10 }, sine(500, 0, 0.2), quiet)
    expect(levelAt(left, 500, 0.1, 0.2)).toBeLessThan(-15)
    expect(levelAt(right, 300, 0.1, 0.2)).toBeLessThan(-45)
  })
})

describe('limiter', () => {
  it('never passes its ceiling, not by a rounding', () => {
    const [left, right] = wetSound('limiter', { inputGainDb: 12, ceilingDb: -1 }, sine(997, 0, 0.5))
    expect(largestMagnitude(left)).toBeLessThanOrEqual(decibelsToGain(-1))
    // The lower bound shows that the limiter goes right up to the ceiling and does not simply turn
    // everything down.
    expect(largestMagnitude(left)).toBeGreaterThan(decibelsToGain(-1.001))
    expect(right).toEqual(left)
  })
})

describe('gate', () => {
  it('opens in its attack, stays open for its hold and closes in its release', () => {
    // The quiet parts are not 0, because the gain is found by dividing the output by the input.
    const input = new Float32Array(TEST_RATE).fill(1e-4).fill(0.5, 0.2 * TEST_RATE, 0.4 * TEST_RATE)
    const settings = { thresholdDb: -40, rangeDb: -60, attackMs: 10, holdMs: 100, releaseMs: 200 }
    const [left] = wetSound('gate', settings, input)
    const gainDbAt = (seconds: number) => {
      const i = Math.round(seconds * TEST_RATE)
      return 20 * Math.log10(left[i]! / input[i]!)
    }
    // It starts open, and the detector takes 19.6 ms to fall from 0.5 to the threshold.
    expect(gainDbAt(0.1)).toBeCloseTo(-30, 0)
    // At 0.199 s the gate is almost at its full -60 dB; 5 ms into an attack of 10 ms it is about
    // half way back.
    expect(gainDbAt(0.205)).toBeGreaterThan(gainDbAt(0.199) + 25)
    expect(gainDbAt(0.211)).toBe(0)
    // The burst ends at 0.4 s; 19.6 ms for the detector and 100 ms of hold keep the gate open
    // until about 0.52 s.
    expect(gainDbAt(0.515)).toBe(0)
    // By now it has been closing for about 100 of its 200 ms, which is half of the 60 dB.
    expect(gainDbAt(0.62)).toBeCloseTo(-30, 0)
    expect(gainDbAt(0.75)).toBeCloseTo(-60, 3)
  })

  it('without a range leaves the sound as it is', () => {
    const input = noise(-20, 0.1, 2)
    // A range of 0 dB makes the closed gate as loud as the open one, so the samples must match
    // exactly.
    expect(wetSound('gate', { rangeDb: 0, thresholdDb: -10 }, input)[0]).toEqual(input)
  })
})

describe('de-esser', () => {
  it('turns down the highs of a sharp sound and nothing below', () => {
    const voice = sine(300, -12, 0.4)
    // The tone at 6 kHz sets off the reduction, and the faint one at 12 kHz shows how far the
    // highs go down with it: the full 10 dB, from -40 to -50.
    const sharp = sumOf(voice, sine(6000, -10, 0.4), sine(12_000, -40, 0.4))
    const [left] = wetSound('de-esser', { thresholdDb: -30, maxReductionDb: 10 }, sharp)
    expect(levelAt(left, 300, 0.2, 0.4)).toBeCloseTo(-12, 1)
    expect(levelAt(left, 6000, 0.2, 0.4)).toBeLessThan(-18)
    expect(levelAt(left, 12_000, 0.2, 0.4)).toBeCloseTo(-50, 0)
    // The voice alone has too little in the side chain's band to be turned down.
    expect(levelAt(wetSound('de-esser', {}, voice)[0], 300, 0.2, 0.4)).toBeCloseTo(-12, 2)
  })
})

describe('delay', () => {
  it('repeats each side after the time, quieter each time', () => {
    const click = new Float32Array(5000)
    click[0] = 1
    const [left, right] = wetSound('delay', { timeMs: 25, feedback: 0.5 }, click, new Float32Array(5000))
    const echoes = [...left.entries()].filter(([, sample]) => sample !== 0)
    // 25 ms are 1200 samples. The first echo has full level, each later one half of the one
    // before, and the next would fall at 6000, after the end.
    expect(echoes).toEqual([
      [1200, 1],
      [2400, 0.5],
      [3600, 0.25],
      [4800, 0.125],
    ])
    // Nothing crosses over from the left side to the silent right one.
    expect(largestMagnitude(right)).toBe(0)
  })
})

describe('chorus', () => {
  it('swings by the position in the clip alone', () => {
    const tone = sine(440, -6, 1)
    const [whole] = wetSound('chorus', {}, tone)
    const late = createEffectProcessor('chorus', TEST_RATE)
    late.configure(clampAudioEffectParams('chorus'))
    // Has to match the place where the tone is cut, as the swing is computed from it.
    late.position = 24_000
    const half = tone.slice(24_000)
    const out = new Float32Array(half.length)
    late.run(half, half, out, new Float32Array(half.length), half.length)
    // The late processor starts with silence in its delay line; after 2880 samples that is
    // overwritten.
    const afterFill = 0.06 * TEST_RATE
    expect(largestDifference(out.slice(afterFill), whole.slice(24_000 + afterFill))).toBeLessThan(1e-6)
  })
})

describe('reverb', () => {
  const click = new Float32Array(TEST_RATE)
  click[0] = 1

  it('starts after its pre-delay and dies away, longer in a larger room', () => {
    const [small] = wetSound('reverb', { preDelayMs: 100, roomSize: 0 }, click)
    const [large] = wetSound('reverb', { preDelayMs: 100, roomSize: 1 }, click)
    // Exact silence: not even a faint early reflection may come before the pre-delay is over.
    expect(largestMagnitude(small.subarray(0, 0.1 * TEST_RATE))).toBe(0)
    // The bounds of 20 dB compare the decay, first early against late in the small room, then both
    // rooms at the same late time.
    expect(rmsDb(small, 0.1, 0.3)).toBeGreaterThan(rmsDb(small, 0.8, 1) + 20)
    expect(rmsDb(large, 0.8, 1)).toBeGreaterThan(rmsDb(small, 0.8, 1) + 20)
  })

  it('gives both sides the same at no width', () => {
    const [left, right] = wetSound('reverb', { width: 0 }, click)
    expect(largestDifference(left, right)).toBeLessThan(1e-7)
    const [wideLeft, wideRight] = wetSound('reverb', { width: 1 }, click)
    expect(largestDifference(wideLeft, wideRight)).toBeGreaterThan(0.001)
  })
})

describe('spectral effects', () => {
  const hiss = noise(-45, 4, 7)

  it('takes steady noise away and keeps what stands out of it', () => {
    const tone = sine(1000, -20, 4)
    // For two seconds the hiss is alone, so one run shows both how far it is taken away and what
    // happens to a tone that comes in later.
    tone.fill(0, 0, 2 * TEST_RATE)
    const [left] = wetSound('noise-reduction', { reductionDb: 18 }, sumOf(hiss, tone))
    expect(rmsDb(left, 1, 2)).toBeLessThan(rmsDb(hiss, 1, 2) - 15)
    expect(levelAt(left, 1000, 2.5, 3.5)).toBeCloseTo(-20, 0)
  })

  it('keeps a voice from the first syllable', () => {
    const voice = syllables(sine(440, -20, 2))
    const [left] = wetSound('noise-reduction', {}, voice)
    // The window in the output lies 20 ms later to make up for the effect's latency. It begins
    // within the first syllable, before the effect has heard a pause.
    expect(levelAt(left, 440, 0.03, 0.19)).toBeCloseTo(levelAt(voice, 440, 0.01, 0.17), 0)
  })

  it('passes the sound unchanged, late by its latency, when there is nothing to take away', () => {
    const input = noise(-6, 0.2, 3)
    const [left] = wetSound('voice-isolation', { strength: 0 }, input, sine(100, 0, 0.2))
    // The output lags by 1024 samples. The other side carries a different sound, so a leak between
    // the two would show.
    expect(largestDifference(left.slice(1024), input)).toBeLessThan(1e-6)
  })

  it('isolates the voice band', () => {
    // Three tones of equal level, one below the voice band, one in it and one above, so the
    // differences come from the effect.
    const parts = syllables(sumOf(sine(30, -20, 2), sine(400, -20, 2), sine(16_000, -20, 2)))
    const before = levelAt(parts, 400, 0.5, 1.5)
    const [left] = wetSound('voice-isolation', { strength: 1 }, parts)
    expect(levelAt(left, 400, 0.52, 1.52)).toBeGreaterThan(before - 2)
    expect(levelAt(left, 30, 0.52, 1.52)).toBeLessThan(before - 15)
    expect(levelAt(left, 16_000, 0.52, 1.52)).toBeLessThan(before - 20)
  })
})
