/*
 * Checks that cutting, reversing and retiming clips leaves no audible trace in a mixdown. The
 * sounds are computed from formulas instead of being read from disk, so a stretch at any place and
 * sample rate can be asked for. mixOf builds a composition, and readMix takes it through
 * planSound, soundLines and LineReader and adds the lines up into one channel. The tests then
 * measure that channel for clicks, level or timing, or subtract a reference mix from it, such as
 * that of the same clip uncut.
 */
import {
  AUDIO_EFFECT_TYPES,
  type AudioEffectType,
  clampAudioEffectParams,
} from '@quobrix/agent-core/catalogue/audio-effects'
import { describe, expect, it } from 'vitest'
import { itemSourceMomentAt } from '@/animation/values/source-time'
import { shiftItemKeyframes } from '@/document/core/keyframe-lanes'
import type { AudioItem, Composition, KeyframeLane, TimelineItem } from '@/document/records'
import { cutClip } from '@/editing/clips/cuts'
import { convertTimelineToComposition } from '@/media/export/export-composition'
import type { ExportComposition } from '@/media/records'
import { gainToDecibels } from '../gains'
import { largestClick, largestDifference, noise, rmsDb } from '../signals-fixture'
import { LineReader, lineSamples } from './line-stream'
import { compositionOf, cutUp, soundClip } from './mix-fixture'
import { MIX_RATE } from './mix-format'
import { soundLines } from './sound-lines'
import { planSound } from './sound-plan'
import { readSound, type SoundFiles } from './sound-stream'

const TONE_HZ = 440
/**
 * Two of these rates are not whole numbers, so cuts at timeline frames often fall between source
 * frames.
 */
const SOURCE_RATES = [24_000 / 1001, 25, 30, 60_000 / 1001]

const tone = (second: number) => Math.sin(2 * Math.PI * TONE_HZ * second)

const HITS_PER_SECOND = 7.3
const HIT_SECONDS = 0.008
/** Short bursts, each around its moment. */
function hits(second: number): number {
  // Distance to the nearest hit, which are about 137 ms apart. The squared cosine reaches zero 4
  // ms from the middle, just where the burst is cut off, so a hit has no click of its own.
  const distance = second - Math.round(second * HITS_PER_SECOND) / HITS_PER_SECOND
  if (Math.abs(distance) > HIT_SECONDS / 2) return 0
  return Math.sin(2 * Math.PI * 2000 * second) * Math.cos((Math.PI * distance) / HIT_SECONDS) ** 2
}

/** A file that holds an endless sound. */
function endlessFile(sampleRate: number, valueAt: (second: number) => number) {
  // The address is ignored, so clips all hear the same sound. There is also no silence before
  // sample 0 or past an end, which keeps the edges of a file out of the measurements.
  return {
    sampleRateOf: async () => sampleRate,
    async read(_address: unknown, first: number, left: Float32Array, right: Float32Array) {
      for (let i = 0; i < left.length; i++) left[i] = valueAt((first + i) / sampleRate)
      right.set(left)
    },
  } satisfies SoundFiles
}

async function mixOf(
  items: TimelineItem[],
  fps: number,
  sampleRate: number,
  fields: Partial<ExportComposition> = {},
  valueAt = tone,
): Promise<Float32Array> {
  return readMix(compositionOf(items, { fps, ...fields }), sampleRate, valueAt)
}

async function readMix(
  composition: ExportComposition,
  sampleRate: number,
  valueAt: (second: number) => number,
): Promise<Float32Array> {
  const { fps } = composition
  const mix = new Float32Array(Math.ceil((composition.durationInFrames * MIX_RATE) / fps))
  const { segments, voices } = planSound(composition)
  for (const line of soundLines(segments, fps)) {
    const { start: lineStart, end } = lineSamples(line, fps)
    // A line may start before the timeline does; it is then opened at sample 0, so that its sound
    // still lands in its place.
    const start = Math.max(0, lineStart)
    if (end <= start) continue
    const sound = new LineReader(line, endlessFile(sampleRate, valueAt), fps).open(voices, start)
    // The left side is enough, as the file gives both sides the same samples.
    const [left] = await readSound(sound, end - start)
    // Lines overlap, so they are added. Samples past the end of the mix are dropped, since writing
    // outside a typed array does nothing.
    for (let i = 0; i < left.length; i++) mix[start + i]! += left[i]!
  }
  return mix
}

describe('a tone cut into 50 pieces', () => {
  // Five frame rates at two sample rates give ten rows, and the reversed ones at 25 fps make
  // twelve. Each row then runs through the four source rates.
  const cases = [24, 25, 30_000 / 1001, 30, 60].flatMap((fps) =>
    [44_100, 48_000].flatMap((sampleRate) =>
      (fps === 25 ? [false, true] : [false]).map((isReversed) => ({ fps, sampleRate, isReversed })),
    ),
  )
  it.each(cases)('has no click at $fps fps and $sampleRate Hz (reversed: $isReversed)', async (row) => {
    const { fps, sampleRate, isReversed } = row
    for (const sourceFps of SOURCE_RATES) {
      const source = { sourceStart: 7, sourceFps, ...(isReversed && { isReversed, sourceEnd: 2000 }) }
      const clip = soundClip('tone', new Float32Array(1), { ...source, from: 1, durationInFrames: 300 })
      const mix = await mixOf(cutUp(clip, fps), fps, sampleRate)
      // The clip begins at frame 1, so the silent first frame and the sudden start of the tone are
      // left out; that start would count as a click.
      const sound = mix.subarray(Math.ceil(MIX_RATE / fps) + 1)
      expect(largestClick(sound, TONE_HZ), `source of ${sourceFps} fps`).toBeLessThan(1e-3)
    }
  })
})

it('plays a file backward in step, whatever its sample rate', async () => {
  const clip = soundClip('tone', new Float32Array(1), {
    durationInFrames: 30,
    sourceEnd: 60,
    isReversed: true,
  })
  // The file at the mix's own rate is the reference. A full-scale 440 Hz tone climbs by about 2765
  // a second at its steepest, so the limit of 1e-3 already shows a shift of some 0.4 µs, far less
  // than one sample at 8000 Hz.
  const expected = await mixOf([clip], 30, MIX_RATE)
  for (const sampleRate of [8000, 44_100]) {
    expect(largestDifference(await mixOf([clip], 30, sampleRate), expected)).toBeLessThan(1e-3)
  }
})

it('keeps a tone whole while speed keys make it faster', async () => {
  const clip = soundClip('tone', new Float32Array(1), { durationInFrames: 300 })
  const speeds = [
    { id: 'a', frame: 0, value: 1, easing: 'linear' as const },
    { id: 'b', frame: 300, value: 2, easing: 'linear' as const },
  ]
  const keyframes = [{ itemId: 'tone', properties: [{ property: 'speedRamp', keyframes: speeds }] }]
  const mix = await mixOf([clip], 30, 48_000, { keyframes })
  expect(largestClick(mix, TONE_HZ)).toBeLessThan(0.02)
  for (let at = 0; at < mix.length; at += 480) {
    // The stretch is longer than a period of the tone, so its maximum is a true peak. Pieces that
    // cancel each other where they overlap would push it below 0.7, and pieces that add up too
    // much would push it above 1.1.
    const level = Math.max(...mix.subarray(at, at + 480))
    expect(level, `at ${at / MIX_RATE} s`).toBeGreaterThan(0.7)
    expect(level, `at ${at / MIX_RATE} s`).toBeLessThan(1.1)
  }
})

// The last row rises to 9 and falls back to 4, so the sound plays backward after frame 200.
it.each<{ property: string; values: Record<number, number> }>([
  { property: 'speedRamp', values: { 0: 1, 300: 3 } },
  { property: 'speedRamp', values: { 0: 0.5, 120: 1.8, 300: 0.5 } },
  { property: 'timeRemap', values: { 0: 2, 200: 9, 300: 4 } },
])('keeps each hit of a drum with its picture: $property $values', async ({ property, values }) => {
  const clip = soundClip('drum', new Float32Array(1), { durationInFrames: 300 })
  const keys = Object.entries(values).map(([frame, value]) => ({
    id: frame,
    frame: Number(frame),
    value,
    easing: 'ease-in-out' as const,
  }))
  const keyframes = { itemId: 'drum', properties: [{ property, keyframes: keys }] }
  const mix = await mixOf([clip], 30, MIX_RATE, { keyframes: [keyframes] }, hits)
  const momentAt = (frame: number) => itemSourceMomentAt(clip, frame, 30, undefined, keyframes)
  // Counts the hits up to a moment, so the number changes exactly where a hit is due: 1.0 s gives
  // 7, and it becomes 8 at 8 / 7.3, about 1.096 s.
  const hitNumber = (frame: number) => {
    const [moment, next] = [momentAt(frame), momentAt(frame + 0.01)]
    // Backward, the sound of the frame that shows begins at its end.
    return Math.floor((next < moment ? moment + 1 / 30 : moment) * HITS_PER_SECOND)
  }

  const lateness: number[] = []
  // The search stays two frames away from both ends because the window around a hit reaches 0.04
  // s, or 1.2 frames, to each side and must lie inside the mix.
  for (let frame = 2; frame < 298; frame += 0.01) {
    if (hitNumber(frame) === hitNumber(frame + 0.01)) continue
    const due = Math.round((frame * MIX_RATE) / 30)
    // Even at speed 3, hits are still some 46 ms apart, so the middle of a neighbour stays outside
    // the window.
    const reach = 0.04 * MIX_RATE
    const near = mix.subarray(due - reach, due + reach)
    const energy = near.reduce((sum, sample) => sum + sample ** 2, 0)
    // The mean place weighted by energy, counted from the start of the window; a hit that is on
    // time has its middle at reach.
    const middle = near.reduce((sum, sample, i) => sum + i * sample ** 2, 0) / energy
    // A lost hit has no middle.
    lateness.push(energy < 1 ? Number.POSITIVE_INFINITY : Math.abs(middle - reach) / MIX_RATE)
  }
  lateness.sort((a, b) => a - b)
  // Nine in ten hits must be within half a frame, about 17 ms. A lost hit counts as infinitely
  // late and sorts to the end, so a single one fails the next check.
  expect(lateness[Math.floor(lateness.length * 0.9)]! * 30, 'in frames').toBeLessThan(0.5)
  expect(lateness.at(-1)! * 30, 'the worst, in frames').toBeLessThan(0.8)
})

describe('a cut changes nothing that one hears', () => {
  const FPS = 30
  const hiss = noise(-30, 1, 3)
  // The noise repeats every second. The ten seconds added keep the index from going negative for
  // moments before 0, as the remainder takes the sign of its left side.
  const hissAt = (second: number) => hiss[(Math.round(second * MIX_RATE) + 10 * MIX_RATE) % MIX_RATE]!
  /** Words at several pitches in a noisy room. */
  const talk = (second: number) => {
    // Every third word is silent, and the others have pitches from 97 to 261 Hz. The level is zero
    // wherever the word number changes, so a new pitch brings no click.
    const word = Math.floor(second * 2.7)
    const level = word % 3 ? 0.4 * Math.sin(2.7 * Math.PI * second) ** 2 : 0
    return level * Math.sin(2 * Math.PI * (97 + 41 * (word % 5)) * second) + hissAt(second)
  }
  const effects = (...types: AudioEffectType[]) => ({
    audioEffects: types.map((type) => ({ id: type, type, params: clampAudioEffectParams(type, {}) })),
  })
  const keyed = (property: string, values: Record<number, number>) => ({
    property,
    keyframes: Object.entries(values).map(([frame, value]) => {
      return { id: frame, frame: Number(frame), value, easing: 'ease-in-out' as const }
    }),
  })
  type Row = [name: string, fields: Partial<AudioItem>, lane?: KeyframeLane]

  it('nor does a start: steady noise is down from the first moment on', async () => {
    const clip = soundClip('hiss', new Float32Array(1), {
      ...effects('noise-reduction'),
      durationInFrames: 90,
    })
    for (const sourceStart of [0, 300]) {
      // The first 0.2 s may be at most 3 dB louder than the last second, by which time the
      // reduction has settled.
      const mix = await mixOf([{ ...clip, sourceStart }], FPS, MIX_RATE, {}, hissAt)
      expect(rmsDb(mix, 0, 0.2)).toBeLessThan(rmsDb(mix, 2, 3) + 3)
    }
  })

  const rows: Row[] = [
    ...AUDIO_EFFECT_TYPES.map((type): Row => [type, effects(type)]),
    ['equaliser', { audioEqLowGainDb: 6, audioEqBand1Enabled: true, audioEqBand1FrequencyHz: 300 }],
    ['pitch', { audioPitchSemitones: 3, ...effects('reverb') }],
    ['speed', { speed: 1.3, ...effects('noise-reduction') }],
    ['reversed', { isReversed: true, speed: 0.8, ...effects('delay') }],
    ['long fades', { audioFadeIn: 4, audioFadeOut: 3.5, audioFadeInCurve: 0.5 }],
    ['volume keys', effects('compressor'), keyed('volume', { 0: -20, 150: 0 })],
    ['mix keys', effects('compressor', 'delay'), keyed('audioMix:compressor', { 0: 0, 60: 0.2 })],
    ['speed keys', effects('reverb', 'noise-reduction'), keyed('speedRamp', { 0: 0.6, 70: 1.7, 180: 1 })],
    [
      'speed keys in reverse',
      { isReversed: true, ...effects('delay') },
      keyed('speedRamp', { 20: 1, 180: 2 }),
    ],
    ['time remap', effects('chorus'), keyed('timeRemap', { 0: 12, 100: 17, 180: 14 })],
  ]

  it('nor does a cut in a voice that lowers it', async () => {
    const music = soundClip('music', new Float32Array(1), { durationInFrames: 300 })
    const voicedRanges = [{ start: 1, end: 3 }]
    for (const ducking of [{}, { voicedRanges }]) {
      const audioDucking = { duckOthersDb: -12, ...ducking }
      // At -60 dB the voice itself hardly adds to the mix, so what is measured is the music it
      // lowers.
      const voice = soundClip('voice', new Float32Array(1), {
        durationInFrames: 260,
        volume: -60,
        audioDucking,
      })
      const uncut = await mixOf([music, voice], FPS, MIX_RATE)
      const cut = await mixOf([music, ...cutUp(voice, FPS)], FPS, MIX_RATE)
      // A full sine has an RMS level of -3 dB, and 12 dB of ducking makes that -15. The stretch
      // lies inside the voiced range, clear of its ramps, so both rows give the same level.
      expect(rmsDb(uncut, 1.5, 2.5)).toBeCloseTo(-15, 0)
      expect(gainToDecibels(largestDifference(cut, uncut))).toBeLessThan(-60)
    }
  })

  const cases = rows.flatMap(([name, fields, lane]) =>
    ['clip', 'compound clip'].map((kind) => ({ name, kind, fields, lane })),
  )
  it.each(cases)('$kind: $name', { timeout: 60_000 }, async ({ kind, fields, lane }) => {
    const clip = soundClip('talk', new Float32Array(1), { sourceStart: 300, sourceEnd: 900, sourceFps: 25 })
    // 1500 frames at 30 fps and 1250 source frames at 25 fps are both 50 s, so the inner clip
    // fills its composition.
    const inner = { ...clip, durationInFrames: 1500, sourceStart: 0, sourceEnd: 1250 }
    const played =
      kind === 'clip'
        ? clip
        : {
            ...clip,
            type: 'composition' as const,
            compositionId: 'inner',
            sourceFps: undefined,
            mediaId: undefined,
          }
    const whole = { ...played, durationInFrames: 180, ...fields } as TimelineItem
    const { tracks } = compositionOf([inner])
    const compositionById = new Map([
      ['inner', { id: 'inner', items: [inner], tracks, fps: FPS, durationInFrames: 1500 } as Composition],
    ])
    const [pieces, keyframes] = [[whole], lane ? [{ itemId: whole.id, properties: [lane] }] : []]
    // This mix has to be finished before the loop below, which changes pieces and keyframes in
    // place.
    const uncut = await mixOf(pieces, FPS, MIX_RATE, { keyframes, compositionById }, talk)
    // Cuts run from left to right, each through the last piece. Those at 41 and 42 leave a piece
    // just one frame long.
    for (const frame of [41, 42, 75, 130]) {
      const last = pieces.pop()!
      const keys = keyframes.at(-1)
      const { left, right } = cutClip(last, frame, keys, { fps: FPS })!
      pieces.push(left, right)
      // Keys count from the start of their clip, so the right piece gets a copy moved by the
      // length of the left one: the cut at 42 in the piece from 41 moves them by 1. The copy goes
      // last, where the next cut looks for it.
      if (keys) keyframes.push(shiftItemKeyframes(keys, right.id, frame - last.from))
    }
    const composition = compositionOf(pieces, { keyframes, compositionById })
    const cut = await readMix(composition, MIX_RATE, talk)
    // Two silent mixes would also be equal, so the uncut one must be heard.
    expect(rmsDb(uncut, 0, 6)).toBeGreaterThan(-40)
    expect(gainToDecibels(largestDifference(cut, uncut))).toBeLessThan(-60)

    const range = { items: pieces, compositions: [...compositionById.values()], inPoint: 50, outPoint: 180 }
    // Starts at frame 50, in the middle of a piece. It has to equal the same stretch of the whole
    // mix, so effects and fades must come out as if the sound before had been played.
    const part = await readMix(convertTimelineToComposition({ ...composition, ...range }), MIX_RATE, talk)
    const rest = uncut.subarray((range.inPoint * MIX_RATE) / FPS)
    expect(gainToDecibels(largestDifference(part, rest)), 'a part alone').toBeLessThan(-60)
  })
})
