/*
 * Checks the meter, the normalizer and the windowed mastering against synthetic sounds whose
 * results can be worked out by hand. Tones of 1 kHz serve for the loudness cases, since the level
 * of such a tone in two equal channels is also its loudness in LUFS. Music with sharp hits serves
 * where the limiter has to work or where the way the sound is cut up must not matter.
 */
import { describe, expect, it } from 'vitest'
import { largestDifference, noise, sine, sumOf, TEST_RATE } from '../signals-fixture'
import { LoudnessMeter, loudnessOfChannels } from './loudness-meter'
import { LoudnessNormalizer } from './mastering'
import { masterAudioWindows } from './windowed-mastering'

type Part = [db: number, seconds: number]

/** A tone of 1 kHz whose level changes from part to part. */
function steps(parts: readonly Part[], sampleRate = TEST_RATE): Float32Array {
  const samples = parts.map(([db, seconds]) => sine(1000, db, seconds, sampleRate))
  const joined = new Float32Array(samples.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of samples) {
    joined.set(part, at)
    at += part.length
  }
  return joined
}

/** Drums over a quiet tone: far louder at their peaks than on average. */
function peakyMusic(seconds: number): Float32Array {
  // A burst starts every 24,000 samples and fades to nothing in a straight line over 1200, leaving
  // just the tone in between.
  const hits = noise(-4, seconds, 9).map((x, i) => x * Math.max(0, 1 - (i % 24_000) / 1200))
  return sumOf(sine(220, -26, seconds), hits)
}

describe('integrated loudness', () => {
  // In the fourth case the mean after the absolute gate is about −24.2, so the relative gate at
  // −34.2 drops the −36 parts. In the last, 40 s at −26 and 20.1 s at −20 all count and average to
  // −23 by power.
  const cases: [name: string, parts: Part[], lufs: number, sampleRate?: number][] = [
    ['a steady tone', [[-23, 20]], -23],
    ['a steady tone at 44.1 kHz', [[-23, 20]], -23, 44_100],
    ['a steady tone at 96 kHz', [[-33, 5]], -33, 96_000],
    [
      'a tone between quieter ones',
      [
        [-36, 10],
        [-23, 60],
        [-36, 10],
      ],
      -23,
    ],
    [
      'a tone between ones below the absolute gate',
      [
        [-72, 10],
        [-36, 10],
        [-23, 60],
        [-36, 10],
        [-72, 10],
      ],
      -23,
    ],
    [
      'tones that all count',
      [
        [-26, 20],
        [-20, 20.1],
        [-26, 20],
      ],
      -23,
    ],
  ]
  it.each(cases)('of %s', (_name, parts, lufs, sampleRate = TEST_RATE) => {
    const tone = steps(parts, sampleRate)
    // The tone has to be in both channels: in one alone it would read 3 LU lower.
    const measured = loudnessOfChannels([tone, tone], sampleRate, { truePeak: false })
    expect(Math.abs(measured.integratedLufs! - lufs)).toBeLessThan(0.1)
  })

  it('weighs surround channels', () => {
    // As powers, the fronts and centre add up to 0.00715 and the two sides, times 1.41, to
    // 0.00282. The sum of 0.00997 is that of a stereo pair at −23 dB.
    const levels = [-28, -28, -24, -30, -30].map((db) => sine(1000, db, 20))
    expect(loudnessOfChannels(levels, TEST_RATE).integratedLufs).toBeCloseTo(-23, 1)
    // A full-scale tone goes in as the fourth of six channels, where its weight of 0 must keep it
    // out of the result.
    const withLowFrequencies = [...levels.slice(0, 3), sine(60, 0, 20), ...levels.slice(3)]
    expect(loudnessOfChannels(withLowFrequencies, TEST_RATE).integratedLufs).toBeCloseTo(-23, 1)
  })

  it('does not depend on how the sound comes in', () => {
    const music = peakyMusic(5)
    const meter = new LoudnessMeter(TEST_RATE, 1)
    // At the usual sample rates 7001 samples are no whole number of blocks, so pieces end in the
    // middle of blocks and the carried state is put to use.
    for (let start = 0; start < music.length; start += 7001) meter.push([music.subarray(start, start + 7001)])
    const whole = loudnessOfChannels([music], TEST_RATE)
    // Nearly equal is enough here, as a block's energy is summed in other portions and rounds
    // differently. The peak is a plain maximum and must match exactly.
    expect(meter.integrated()).toBeCloseTo(whole.integratedLufs!, 9)
    expect(meter.summary().truePeakDbtp).toBe(whole.truePeakDbtp)
  })

  it('is nothing in silence', () => {
    // One second is also too short for a 3 s window, so the short-term values are null for lack of
    // windows as well as for silence.
    expect(loudnessOfChannels([new Float32Array(TEST_RATE)], TEST_RATE)).toEqual({
      durationSeconds: 1,
      integratedLufs: null,
      loudnessRangeLu: null,
      truePeakDbtp: null,
      samplePeakDbfs: null,
      maxMomentaryLufs: null,
      maxShortTermLufs: null,
    })
  })
})

describe('loudness range', () => {
  // In the last case the mean is near −26.7 LUFS and the gate 20 LU below it, at −46.7. The parts
  // at −50 fall out, which leaves −35 to −20, a range of 15.
  const cases: [parts: Part[], range: number][] = [
    [
      [
        [-20, 20],
        [-30, 20],
      ],
      10,
    ],
    [
      [
        [-20, 20],
        [-15, 20],
      ],
      5,
    ],
    [
      [
        [-50, 20],
        [-35, 20],
        [-20, 20],
        [-35, 20],
        [-50, 20],
      ],
      15,
    ],
  ]
  it.each(cases)('of %j is %d LU', (parts, range) => {
    const tone = steps(parts)
    const measured = loudnessOfChannels([tone, tone], TEST_RATE, { truePeak: false })
    // The tolerance leaves room for the 3 s windows that straddle two parts and take on levels in
    // between.
    expect(Math.abs(measured.loudnessRangeLu! - range)).toBeLessThan(1)
  })
})

describe('true peak', () => {
  it('finds the peak that lies between the samples', () => {
    // A quarter of the sample rate, shifted by half a sample: every sample has a magnitude of
    // 0.707, or −3.01 dB, while the wave itself reaches 1.
    const between = Float32Array.from({ length: TEST_RATE }, (_, i) => Math.sin((Math.PI / 2) * (i + 0.5)))
    const measured = loudnessOfChannels([between], TEST_RATE)
    expect(measured.samplePeakDbfs).toBeCloseTo(-3.01, 2)
    expect(measured.truePeakDbtp).toBeCloseTo(-0.07, 2)
    expect(loudnessOfChannels([sine(1000, 0, 1)], TEST_RATE).truePeakDbtp).toBeCloseTo(-0.0004, 4)
  })
})

describe('LoudnessNormalizer', () => {
  const target = { integratedLufs: -14, truePeakDbtp: -1 }

  it('brings peaky music to its loudness under the ceiling', () => {
    const music = peakyMusic(12)
    const master = LoudnessNormalizer([music, music], TEST_RATE, target)
    const heard = loudnessOfChannels(master.channels, TEST_RATE)
    expect(Math.abs(heard.integratedLufs! - target.integratedLufs)).toBeLessThan(0.1)
    expect(heard.truePeakDbtp).toBeLessThanOrEqual(target.truePeakDbtp + 0.01)
    expect(master.maxReductionDb).toBeGreaterThan(3)
    // The loudness can be compared exactly, because the normalizer reports what the same function
    // measured on the same channels.
    expect(master).toMatchObject({ outputLufs: heard.integratedLufs, gainCapped: false })
  })

  it('only turns down a sound whose peaks stay low', () => {
    const loud = sine(1000, -6, 3)
    const master = LoudnessNormalizer([loud, loud], TEST_RATE, target)
    const gain = 10 ** (master.gainDb / 20)
    // The tone reads −6 LUFS, so −14 takes −8 dB. Its peaks then lie near −14 dB, far below the
    // ceiling, and the output must be the input times the gain.
    expect(master.gainDb).toBeCloseTo(-8, 1)
    expect(
      largestDifference(
        master.channels[0]!,
        loud.map((x) => x * gain),
      ),
    ).toBeLessThan(1e-6)
  })

  it('raises a very quiet sound by 24 dB at most', () => {
    const quiet = sine(1000, -50, 3)
    const master = LoudnessNormalizer([quiet, quiet], TEST_RATE, target)
    // Reaching −14 from −50 would take 36 dB. The cap at 24 leaves the sound at −26, and the
    // normalizer accepts that instead of trying further rounds.
    expect(master).toMatchObject({ gainDb: 24, gainCapped: true })
    expect(master.outputLufs).toBeCloseTo(-26, 1)
  })

  it('gives silence back as a copy', () => {
    const silence = new Float32Array(TEST_RATE)
    const master = LoudnessNormalizer([silence], TEST_RATE, target)
    expect(master).toMatchObject({ gainDb: 0, inputLufs: null, outputLufs: null, gainCapped: false })
    // The caller may change the result without touching its input, even when no gain was applied.
    expect(master.channels[0]).not.toBe(silence)
  })
})

describe('masterAudioWindows', () => {
  it('keeps the windows and stays in step, whatever their lengths', async () => {
    const music = peakyMusic(2)
    // The first four lengths add up to 78,060, so the last window takes the rest. Two of them are
    // tiny, which tests windows of a few samples between long ones.
    const lengths = [48_000, 20, 40, 30_000, music.length - 78_060]
    async function* windows() {
      let start = 0
      for (const length of lengths) {
        yield { start, samples: [music.subarray(start, start + length)] }
        start += length
      }
    }
    const joined = new Float32Array(music.length)
    const seen: number[] = []
    const settings = { ceilingDbtp: 0, gainDb: -12 }
    for await (const { start, samples } of masterAudioWindows(windows(), TEST_RATE, 1, settings)) {
      // Each window is written at the `start` it reports, so a wrong position or a delay in the
      // samples shows up in the comparison below.
      joined.set(samples[0]!, start)
      seen.push(samples[0]!.length)
    }
    expect(seen).toEqual(lengths)
    expect(
      largestDifference(
        joined,
        music.map((x) => x * 10 ** (-12 / 20)),
      ),
    ).toBeLessThan(1e-7)
  })
})
