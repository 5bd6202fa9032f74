/*
 * Runs the sound analysis on signals built in code, so that every expected time, tempo and level
 * is known beforehand. Most cases lay clicks, tones or noise into a sample array, pass it through
 * `analyseSound` and compare the answer with the times that were put in. Tempo changes, level
 * shifts and clipping are also tested directly on short hand-made series, where whole seconds of
 * audio would hide the edge that matters.
 */
import { describe, expect, it } from 'vitest'
import { hitOf, noise, sine, TEST_RATE } from '../signals-fixture'
import { analyseSound } from './analyse-sound'
import { measureClipping } from './clipping'
import { levelShifts } from './level-shifts'
import { tempoChanges } from './tempo'

/**
 * The decay divides the tone by e every 200 samples, so each click has one sharp start and nothing
 * that could pass for a second onset.
 */
const click = sine(1000, -3, 0.02).map((sample, i) => sample * Math.exp(-i / 200))

/**
 * `set` replaces samples rather than adding them, and throws if a click would run past the end:
 * each time needs room for the whole click before `seconds`.
 */
function clicksAt(times: readonly number[], seconds: number, sampleRate = TEST_RATE): Float32Array {
  const samples = new Float32Array(seconds * sampleRate)
  for (const time of times) samples.set(click, Math.round(time * sampleRate))
  return samples
}

/**
 * Rounding down leaves at least one beat of room after the last click. At 60 BPM over 16 s,
 * floor(15.6) gives 15 clicks, from 0.4 s to 14.4 s.
 */
function beatsOf(bpm: number, seconds: number, first = 0.4): number[] {
  return Array.from(
    { length: Math.floor(((seconds - first) * bpm) / 60) },
    (_, beat) => first + (beat * 60) / bpm,
  )
}

describe('the beat', () => {
  it.each([60, 96, 120, 128.5, 174])('follows clicks at %d BPM', (bpm) => {
    const clicks = beatsOf(bpm, 16)
    const { tempo, beats } = analyseSound({ channels: [clicksAt(clicks, 16)], sampleRate: TEST_RATE })
    // The ratio must lie within 0.005 of 1, so half or double the tempo fails as well. The equal
    // count checked next is what allows beats and clicks to be compared index by index.
    expect(tempo.bpm! / bpm).toBeCloseTo(1, 2)
    expect(beats).toHaveLength(clicks.length)
    expect(Math.max(...beats.map((beat, index) => Math.abs(beat - clicks[index]!)))).toBeLessThan(0.02)
  })

  // Both styles run at two beats a second, so a bar of four lasts 2 s. In the house only the claps
  // on every second beat and the kicks give a hint; in the ballad the chord and kick come once a
  // bar, while hats sound halfway between the beats and tempt the pulse off them.
  it.each(['house', 'ballad'])('begins the bars of a %s where they begin', (style) => {
    const samples = new Float32Array(20 * TEST_RATE)
    const play = (sound: Float32Array, time: number, decay = Number.POSITIVE_INFINITY) => {
      const start = Math.round(time * TEST_RATE)
      // Adds to what is there, since chords, kicks and hats overlap.
      for (const [i, sample] of sound.entries()) samples[start + i]! += sample * Math.exp(-i / decay)
    }
    const kick = sine(55, -6, 0.2)
    const clap = noise(-10, 0.1, 1)
    // `all` is the unchanged noise, so this is the difference of neighbouring samples, which
    // weakens the lows and leaves a bright hiss.
    const hat = noise(-16, 0.03, 2).map((sample, i, all) => sample - (all[i - 1] ?? 0))
    const chords = [220, 174.6, 261.6, 196].map((hertz) => sine(hertz, -18, 2))
    for (let beat = 0; beat < 36; beat++) {
      const time = beat / 2
      if (style === 'house') {
        play(kick, time, 3000)
        if (beat % 2 === 1) play(clap, time, 2000)
      } else {
        if (beat % 4 === 0) for (const sound of [chords[(beat / 4) % 4]!, kick]) play(sound, time, 60_000)
        play(hat, time + 0.25, 500)
      }
    }
    const { downbeats } = analyseSound({ channels: [samples], sampleRate: TEST_RATE })
    // Rounding to steps of 0.05 s absorbs the small offset of a found onset.
    expect(downbeats.slice(0, 4).map((time) => Math.round(time * 20) / 20)).toEqual([0, 2, 4, 6])
  })

  it('hears none in noise', () => {
    const { tempo, sections, summary } = analyseSound({
      channels: [noise(-20, 12, 1)],
      sampleRate: TEST_RATE,
    })
    expect(tempo).toMatchObject({ bpm: null, changes: [] })
    expect(sections).toEqual([])
    expect(summary).toContainEqual(expect.stringMatching(/^No steady beat; \d+ onsets\.$/))
  })

  it('tells where the tempo moves, but not of one odd stretch', () => {
    // Builds an onset series without audio: a spike of 3 every `period` frames, one stretch after
    // the other.
    const onsets = (periods: readonly [frames: number, period: number][]) => {
      const series = new Float32Array(periods.reduce((sum, [frames]) => sum + frames, 0))
      let start = 0
      for (const [frames, period] of periods) {
        for (let frame = 0; frame < frames; frame += period) series[start + Math.round(frame)] = 3
        start += frames
      }
      return series
    }
    // If 50 frames are a beat at 120 BPM, they last 0.5 s; 60 frames then last 0.6 s, which is 100
    // BPM. The second series returns to 50 after only 400 frames and must report nothing.
    const changes = tempoChanges(
      onsets([
        [3000, 50],
        [3000, 60],
      ]),
      120,
    )
    expect(changes).toHaveLength(1)
    expect(changes[0]!.bpm).toBeCloseTo(100, 0)
    expect(
      tempoChanges(
        onsets([
          [3000, 50],
          [400, 60],
          [3000, 50],
        ]),
        120,
      ),
    ).toEqual([])
  })
})

describe('levels', () => {
  it('keeps the larger of two shifts that lie close together', () => {
    // The level rises by 7 dB at frame 400 and by 19 dB at frame 500. Only the second may remain,
    // and the tolerance of half a second around 5 s excludes the first at 4 s.
    const levels = [-40, -33, -14].flatMap((level, part) =>
      new Array<number>(part === 1 ? 100 : 400).fill(level),
    )
    expect(levelShifts(levels)).toMatchObject([{ time: expect.closeTo(5, 0), db: expect.any(Number) }])
  })

  // Full scale exceeded once is enough, while a flat top below it needs three equal samples in a
  // row. In the third case 3 of 6 samples give a share of 0.5, yet they are one event.
  it.each([
    ['a sample over full scale', [0, 1.2, 0, 0.5], { share: 0.25, events: 1 }],
    ['two samples at the peak', [0, 0.9, 0.9, 0], { share: 0, events: 0 }],
    ['three of them', [0, 0.9, 0.9, 0.9, 0, 0], { share: 0.5, events: 1 }],
    ['next to nothing', [0.005, 0.005, 0.005], { share: 0, events: 0 }],
  ])('counts as clipped: %s', (_, samples, wanted) => {
    expect(measureClipping(Float32Array.from(samples))).toEqual(wanted)
  })

  it('marks the end of the sound, and none in silence', () => {
    const tone = new Float32Array(6 * TEST_RATE)
    tone.set(sine(300, -12, 4))
    const kinds = ({ cues }: ReturnType<typeof analyseSound>) => cues.map(({ kind }) => kind)
    const heard = analyseSound({ channels: [tone], sampleRate: TEST_RATE })
    expect(heard.cues.find(({ kind }) => kind === 'end')?.time).toBeCloseTo(4, 1)
    expect(kinds(heard)).toContain('silence')
    // A sound that never began has no end to mark, so silence is the only cue.
    expect(kinds(analyseSound({ channels: [new Float32Array(TEST_RATE)], sampleRate: TEST_RATE }))).toEqual([
      'silence',
    ])
  })
})

it('finds the first of two strikes as the hit, and the louder one as the peak', () => {
  const measure = (samples: Float32Array) => hitOf(samples, { startSeconds: 0.5, endSeconds: 3 })
  const samples = clicksAt([1], 3)
  samples.set(
    click.map((sample) => 1.35 * sample),
    2 * TEST_RATE,
  )
  const { onsetSeconds, peakSeconds } = measure(samples)
  // A precision of 1.5 digits allows about 0.016 s either way.
  expect(onsetSeconds).toBeCloseTo(1, 1.5)
  expect(peakSeconds).toBeCloseTo(2, 1.5)
  expect(measure(new Float32Array(3 * TEST_RATE)).onsetSeconds).toBeNull()
})
