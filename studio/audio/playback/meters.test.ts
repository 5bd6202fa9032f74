/*
 * Checks the meters from the planned sound to the levels of tracks. Small compositions go through
 * `planSound`, and `meterSources` picks what sounds at a frame; the levels are then read from
 * made-up waveforms with 200 peaks a second, so that expected values can be worked out by hand.
 */
import { expect, it } from 'vitest'
import type { AudioItem, Composition, Keyframe, TimelineItem } from '@/document/records'
import type { CachedWaveform } from '@/media/records'
import { compositionOf, soundClip, soundTrack } from '../mixdown/mix-fixture'
import { planSound } from '../mixdown/sound-plan'
import { type MeterSource, meterSources, mixedLevel, trackLevels } from './meters'

const FPS = 30

function waveformOf(peaks: number[], stereo = false): CachedWaveform {
  const channels = stereo ? 2 : 1
  const facts = { sampleRate: 200, duration: 1, channels, stereo, maxPeak: 1, isComplete: true }
  return { ...facts, peaks: Float32Array.from(peaks) }
}

/**
 * Stereo peaks alternate between the sides, so 400 of them are 200 a side, which is one second.
 */
const loud = new Map([['m', waveformOf(Array(400).fill(0.5), true)]])

/**
 * The clip covers frames 10 to 39; frame 40 is already outside.
 */
function sourcesAt(
  frame: number,
  fields: Partial<AudioItem> = {},
  volumeKeys: Keyframe[] = [],
): MeterSource[] {
  const clip = { from: 10, durationInFrames: 30, mediaId: 'm', trackId: 'a', ...fields }
  const keyframes = [{ itemId: 'clip', properties: [{ property: 'volume', keyframes: volumeKeys }] }]
  const { segments } = planSound(compositionOf([soundClip('clip', new Float32Array(1), clip)], { keyframes }))
  return meterSources(frame, FPS, segments)
}

it('collects only what sounds', () => {
  expect(sourcesAt(9)).toEqual([])
  expect(sourcesAt(40)).toEqual([])
  // A fade-in begins at gain 0, so its first frame does not count as sounding.
  expect(sourcesAt(10, { audioFadeIn: 0.5 })).toEqual([])
  // Frame 25 is 0.5 s into a fade of 1 s, which gives 0.5, and -20 dB is 0.1: together 0.05.
  expect(sourcesAt(25, { audioFadeIn: 1, volume: -20 })[0]!.gain).toBeCloseTo(0.05)
  expect(sourcesAt(25)[0]!.sourceTimeSeconds).toBe(0.5)
  // A single key holds its value over the whole clip: -40 dB is a gain of 0.01.
  const held = { id: 'k', frame: 0, value: -40, easing: 'linear' as const }
  expect(sourcesAt(25, {}, [held])[0]!.gain).toBeCloseTo(0.01)
})

it('sums sources by power and reads silence where there is no sound', () => {
  const [source] = sourcesAt(20)
  const one = mixedLevel([source!], loud)
  const two = mixedLevel([source!, source!], loud)
  // Even peaks of 0.5 give (0.38 + 0.34) × 0.5 = 0.36, and 0.36 to the power of 1.05 is about
  // 0.34.
  expect(one.left).toBeGreaterThan(0.3)
  expect(two.left / one.left).toBeCloseTo(Math.SQRT2)
  // Second 1.5 lies behind a waveform of one second: silent, but still resolved.
  const late = { ...source!, sourceTimeSeconds: 1.5 }
  expect(mixedLevel([late], loud)).toEqual({
    left: 0,
    right: 0,
    resolvedSourceCount: 1,
    unresolvedSourceCount: 0,
  })
  expect(mixedLevel([source!], new Map()).unresolvedSourceCount).toBe(1)
})

it('keeps the sides apart and shows a mono sound on both', () => {
  const leftOnly = new Map([
    [
      'm',
      waveformOf(
        Array.from({ length: 400 }, (_, i) => (i % 2 ? 0 : 1)),
        true,
      ),
    ],
  ])
  const mono = new Map([['m', waveformOf(Array(200).fill(1))]])
  expect(mixedLevel(sourcesAt(20), leftOnly)).toMatchObject({ right: 0 })
  const { left, right } = mixedLevel(sourcesAt(20), mono)
  expect(right).toBe(left)
})

it('gives each track its own level, groups none', () => {
  // The group is left out although the set names it, and `c` because the set does not. Track `b`
  // has no source and still gets a level, of 0.
  const tracks = [soundTrack('a'), soundTrack('b'), soundTrack('g', { isGroup: true }), soundTrack('c')]
  const levels = trackLevels(sourcesAt(20), tracks, loud, new Set(['a', 'b', 'g']))
  expect([...levels.keys()]).toEqual(['a', 'b'])
  expect(levels.get('a')!.left).toBeGreaterThan(0)
  expect(levels.get('b')!.left).toBe(0)
})

it('hears what sounds within a compound clip on its track, at the gain of both', () => {
  const inner = soundClip('voice', new Float32Array(96_000), { volume: -20 })
  const { tracks } = compositionOf([inner])
  const wrapper = { id: 'w', type: 'composition', trackId: 'v1', from: 30, durationInFrames: 60, label: 'w' }
  const composition = compositionOf([{ ...wrapper, compositionId: 'c', volume: -20 } as TimelineItem], {
    compositionById: new Map([
      ['c', { id: 'c', items: [inner], tracks, fps: FPS, durationInFrames: 60 } as Composition],
    ]),
  })
  // Frame 45 is 15 frames into the compound clip, so 0.5 s into the voice. The two gains of -20 dB
  // multiply to 0.01, and the track is the one that holds the compound clip.
  const sources = meterSources(45, FPS, planSound(composition).segments)
  expect(sources).toMatchObject([{ mediaId: 'media-voice', trackId: 'v1', sourceTimeSeconds: 0.5 }])
  expect(sources[0]!.gain).toBeCloseTo(0.01)
})
