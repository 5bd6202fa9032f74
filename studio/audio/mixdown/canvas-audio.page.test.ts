/*
 * Mixes small made-up compositions with `canvasAudio` and measures what comes out. Most sounds are
 * pure tones of different pitch, so that the level of one clip can be read out of the mix while
 * others sound. The expected levels are sums in decibels of the tone, its volume, fades, ducking
 * and equalisers. `mixOf` takes the mix as a whole and `joinedWindows` puts it together from
 * windows; where both are used, they are held to the same result.
 */
import { clampAudioEffectParams } from '@quobrix/agent-core/catalogue/audio-effects'
import { describe, expect, it } from 'vitest'
import { newReason } from '@/base/text-error'
import type { Composition, CompositionItem, VideoItem } from '@/document/records'
import { normalizeAudioEq } from '@/document/values/audio-eq'
import type { ExportComposition, LeftOutItem } from '@/media/records'
import { loudnessOfChannels } from '../loudness/loudness-meter'
import { largestDifference, levelAt, noise, rmsDb, sine, sumOf, TEST_RATE } from '../signals-fixture'
import { canvasAudio } from './canvas-audio'
import { compositionOf, FIXTURE_FPS, soundClip, soundTrack } from './mix-fixture'

/**
 * Nothing aborts this one; the test of aborting brings its own signal.
 */
const { signal } = new AbortController()

/**
 * For compositions that do sound: `processAudio` answers null for the others, and reading
 * `samples` then fails the test.
 */
async function mixOf(composition: ExportComposition): Promise<[Float32Array, Float32Array]> {
  const mix = await canvasAudio.processAudio(composition, signal)
  return mix!.samples as [Float32Array, Float32Array]
}

/**
 * Keeps the length of each window beside the joined left side. The array has the length that the
 * composition asks for, so windows that run past it make `set` throw.
 */
async function joinedWindows(composition: ExportComposition) {
  const lengths: number[] = []
  const left = new Float32Array(Math.ceil((composition.durationInFrames * TEST_RATE) / composition.fps))
  let at = 0
  for await (const { samples } of canvasAudio.processAudioWindows(composition, signal)) {
    left.set(samples[0]!, at)
    at += samples[0]!.length
    lengths.push(samples[0]!.length)
  }
  return { lengths, left }
}

/** Silence before and after, so that no end is hot. */
function between(samples: Float32Array, from: number, to: number): Float32Array {
  // `from` is included and `to` is not; the length stays, so times in the result are those of the
  // input.
  return samples.map((x, i) => (i >= from * TEST_RATE && i < to * TEST_RATE ? x : 0))
}

describe('a plain clip', () => {
  it('comes out exactly, a mono one on both sides', async () => {
    const tone = between(sine(440, -6, 1.2), 0.1, 1.1)
    const [left, right] = await mixOf(compositionOf([soundClip('a', tone)]))
    // Equal to the last bit: a plain clip may pass through no gain, filter or resampling that
    // rounds, and a mono sound loses nothing by going to both sides.
    expect(left).toEqual(tone)
    expect(right).toEqual(tone)
  })

  it('is faded only at an end that is hot, within 50 ms', async () => {
    const tone = sine(440, -6, 1)
    const [left] = await mixOf(compositionOf([soundClip('a', tone)]))
    const edge = 0.05 * TEST_RATE
    // 50 ms are 2,400 samples. All between the two edges must be untouched, so a longer fade fails
    // here.
    expect(left.slice(edge, -edge)).toEqual(tone.slice(edge, -edge))
    expect(Math.abs(left.at(-1)!)).toBeLessThan(0.005)
  })

  it('starts at its source frame, at any sample rate and backwards too', async () => {
    const click = new Float32Array(2 * 44_100)
    // 20 samples that begin 1 s into the source.
    click.fill(0.5, 44_100, 44_120)
    const clip = soundClip('a', click, {
      sampleRate: 44_100,
      from: 15,
      sourceStart: 15,
      durationInFrames: 30,
    })
    // Half the height of the click, as resampling rounds its edges but leaves the half-way point
    // in place.
    const firstLoud = ([left]: [Float32Array, Float32Array]) => left.findIndex((x) => Math.abs(x) > 0.25)
    // The clip starts at 0.5 s on the timeline and 0.5 s into its source, so the click at 1 s of
    // the source is heard at 0.5 + 0.5 = 1 s, sample 48,000.
    expect(Math.abs(firstLoud(await mixOf(compositionOf([clip]))) - 48_000)).toBeLessThanOrEqual(1)
    // Played backwards from frame 50, the source reaches the end of the click after about 0.6662
    // s. That is 31,978 samples past the start of the clip at 24,000, so near sample 55,978.
    const reversed = { ...clip, sourceStart: 20, sourceEnd: 50, isReversed: true }
    // The click ends at 44,120 samples of the source and the clip begins at frame 50.
    const expected = 24_000 + (50 / 30 - 44_120 / 44_100) * TEST_RATE
    expect(Math.abs(firstLoud(await mixOf(compositionOf([reversed]))) - expected)).toBeLessThanOrEqual(1)
  })
})

describe('three clips with fades, ducking, speed and balance', () => {
  // The three tones lie at 220, 1,000 and 3,000 Hz, so each level below belongs to one clip.
  const music = soundClip('music', sine(220, -20, 6), { audioFadeIn: 1, audioFadeOut: 1 })
  const phrases = sumOf(between(sine(1000, -12, 6), 1.5, 2.5), between(sine(1000, -12, 6), 4, 4.8))
  const voice = soundClip('voice', phrases, {
    audioDucking: {
      duckOthersDb: -12,
      attackSec: 0.05,
      releaseSec: 0.2,
      voicedRanges: [
        { start: 1.5, end: 2.5 },
        { start: 4, end: 4.8 },
      ],
    },
  })
  // Sounds from 2 s to 4 s: its 3 s of source pass in 2 s at this speed. It is looked for at 3,000
  // Hz all the same, as speed must not change the pitch.
  const fast = soundClip('fast', sine(3000, -20, 3), {
    from: 60,
    durationInFrames: 60,
    speed: 1.5,
    audioPan: -1,
    volume: -6,
  })

  it('has every sound where it belongs', async () => {
    const [left, right] = await mixOf(compositionOf([music, voice, fast]))
    // Half way through a fade of 1 s the gain is 0.5, some −6 dB: −20 − 6 = −26.
    expect(levelAt(left, 220, 0.45, 0.55)).toBeCloseTo(-26, 0)
    // Ends 0.05 s before the phrase, the length of the attack, so that the ducking is not yet
    // measured.
    expect(levelAt(left, 220, 1.1, 1.45)).toBeCloseTo(-20, 1)
    // Under the phrase the music loses the 12 dB: −20 − 12 = −32. From 2.8 s on, after the release
    // of 0.2 s, it is back at −20.
    expect(levelAt(left, 220, 1.6, 2.4)).toBeCloseTo(-32, 1)
    expect(levelAt(left, 220, 2.8, 3.9)).toBeCloseTo(-20, 1)
    // The voice keeps its own level, since it lowers only others.
    expect(levelAt(right, 1000, 1.6, 2.4)).toBeCloseTo(-12, 1)
    expect(levelAt(right, 1000, 1.1, 1.4)).toBeLessThan(-80)
    // The fast clip lies under the first phrase until 2.5 s, and is ducked too.
    expect(levelAt(left, 3000, 2.8, 3.9)).toBeCloseTo(-26, 0)
    // −20 for the tone, −6 for its volume and −12 for the ducking make −38.
    expect(levelAt(left, 3000, 2.05, 2.45)).toBeCloseTo(-38, 0)
    expect(levelAt(left, 3000, 4.01, 4.5)).toBeLessThan(-70)
    // A balance of −1 leaves nothing on the right.
    expect(levelAt(right, 3000, 2.8, 3.9)).toBeLessThan(-70)
  })

  it('lets a voice that is cut in two not lower itself', async () => {
    const ducking = { audioDucking: { duckOthersDb: -20, attackSec: 0.1, releaseSec: 0.5 } }
    const cut = { ...ducking, trackId: 'a1', durationInFrames: 30 }
    // Both halves ask for others to be lowered by 20 dB. Were the second taken for another sound,
    // the release of the first, 0.5 s long, would still press it down right after the cut at 1 s.
    const [first, second] = [soundClip('1', sine(1000, -12, 3), cut), soundClip('2', sine(1000, -12, 3), cut)]
    const [left] = await mixOf(compositionOf([first, { ...second, from: 30, sourceStart: 30 }]))
    expect(levelAt(left, 1000, 1, 1.2)).toBeCloseTo(-12, 2)
  })

  it('gives the same samples in windows', async () => {
    const composition = compositionOf([music, voice, fast])
    const { left } = await joinedWindows(composition)
    // No tolerance: master gain, clipping and edge fades must come out the same in both paths,
    // though each has its own code for them.
    expect(largestDifference(left, (await mixOf(composition))[0])).toBe(0)
  })
})

describe('keyed values', () => {
  it('move volume and balance along', async () => {
    const clip = soundClip('a', sine(500, -12, 2))
    const key = (frame: number, value: number) => ({
      id: `${frame}`,
      frame,
      value,
      easing: 'linear' as const,
    })
    // The volume rises from −60 dB to 0 in the first second and then stays; the balance moves to
    // the right in the second one.
    const lanes = [
      { property: 'volume', keyframes: [key(0, -60), key(30, 0)] },
      { property: 'audioPan', keyframes: [key(30, 0), key(60, 1)] },
    ]
    const composition = compositionOf([clip], { keyframes: [{ itemId: 'a', properties: lanes }] })
    const [left, right] = await mixOf(composition)
    // At frame 15 the volume is −30 dB, since it moves evenly in decibels and not in gain: −12 −
    // 30 = −42.
    expect(levelAt(left, 500, 0.49, 0.51)).toBeCloseTo(-42, 0)
    expect(levelAt(right, 500, 1.1, 1.9)).toBeCloseTo(-12, 1)
    // At frame 45 the balance is 0.5, which halves the left side, −12 − 6 = −18, while the right
    // side stays at −12.
    expect(levelAt(left, 500, 1.49, 1.51)).toBeCloseTo(-18, 0)
  })
})

describe('effects', () => {
  it('come after the equalisers of clip, track and bus', async () => {
    const clip = soundClip('a', sine(1000, -30, 1), { audioEqMidGainDb: 6 })
    const audioEq = normalizeAudioEq({ midGainDb: 5 })
    const tracks = [soundTrack('track-a', { audioEq, items: [clip] })]
    const busAudioEq = normalizeAudioEq({ outputGainDb: 4 })
    const [left] = await mixOf(compositionOf([clip], { tracks, busAudioEq }))
    // The three gains add up: −30 + 6 + 5 + 4 = −15.
    expect(levelAt(left, 1000, 0.2, 0.8)).toBeCloseTo(-15, 1)
  })

  it('run on across windows, before the volume', async () => {
    const compressor = {
      id: 'c',
      type: 'compressor' as const,
      params: clampAudioEffectParams('compressor', { thresholdDb: -30, ratio: 20, kneeDb: 0 }),
    }
    const reducer = {
      id: 'n',
      type: 'noise-reduction' as const,
      params: clampAudioEffectParams('noise-reduction', { mix: 0 }),
    }
    const clip = soundClip('a', sine(400, -10, 33), { audioEffects: [reducer, compressor], volume: 6 })
    const { left, lengths } = await joinedWindows(compositionOf([clip]))
    // 33 s fall into a window of 30 s and a rest of 3 s, so the effects have to carry their state
    // over one seam.
    expect(lengths).toEqual([30 * TEST_RATE, 3 * TEST_RATE])
    // Uncompressed it would stand at −10 + 6 = −4 dB. The tone is 20 dB above the threshold, of
    // which a ratio of 20 leaves 1: −29, and −23 with the volume.
    expect(levelAt(left, 400, 1, 29)).toBeLessThan(-20)
    // A period of 400 Hz is 120 samples, so this is ten periods on each side of the seam. The
    // other stretch lies 400 whole periods earlier, at the same phase; an effect that started anew
    // at the seam would make them differ.
    const beside = left.slice(30 * TEST_RATE - 120 * 10, 30 * TEST_RATE + 120 * 10)
    const earlier = left.slice(29 * TEST_RATE - 120 * 10, 29 * TEST_RATE + 120 * 10)
    expect(largestDifference(beside, earlier)).toBeLessThan(1e-4)
  })
})

describe('compound clips and transitions', () => {
  const inner: Composition = {
    id: 'inner',
    name: 'Inner',
    editorKind: 'sequence',
    items: [soundClip('tone', sine(600, -12, 4), { audioFadeIn: 1, trackId: 'inside' })],
    tracks: [soundTrack('inside')],
    fps: FIXTURE_FPS,
    width: 320,
    height: 180,
    durationInFrames: 120,
  }
  const compositionById = new Map([[inner.id, inner]])
  // Takes frames 15 to 105 of the inner composition, 90 frames that fill 45 at double speed. It
  // sounds from 1 s to 2.5 s.
  const compound: CompositionItem = {
    id: 'compound',
    type: 'composition',
    trackId: 'v1',
    from: 30,
    durationInFrames: 45,
    label: 'Compound',
    compositionId: 'inner',
    sourceStart: 15,
    sourceEnd: 105,
    speed: 2,
    volume: -6,
  }

  it('sound through their wrapper: cut, faster and quieter', async () => {
    const composition = compositionOf([compound], { compositionById, durationInFrames: 90 })
    const [left] = await mixOf(composition)
    expect(rmsDb(left, 0, 0.99)).toBe(-200)
    // Its fade has come half way where the clip cuts in, and ends 0.25 s later.
    expect(rmsDb(left, 1, 1.02)).toBeCloseTo(-12 - 6 - 6 - 3, 0)
    expect(levelAt(left, 600, 1.3, 2.45)).toBeCloseTo(-18, 0)
    expect(rmsDb(left, 2.51, 3)).toBe(-200)
  })

  it('cross over with the pictures of their videos', async () => {
    // One second out of the middle of a source of 3 s, so that there is sound on both sides of the
    // cut for the transition to use.
    const video = (id: string, from: number, hz: number): VideoItem => {
      const clip = soundClip(id, sine(hz, -12, 3), {
        from,
        durationInFrames: 30,
        sourceStart: 30,
        trackId: 'v1',
      })
      return { ...clip, type: 'video', compositionId: undefined }
    }
    // 12 frames with their middle on the cut at 1 s: the two overlap from 0.8 s to 1.2 s.
    const crossfade = {
      id: 't',
      leftClipId: 'a',
      rightClipId: 'b',
      trackId: 'v1',
      durationInFrames: 12,
      alignment: 0.5,
      type: 'crossfade' as const,
      presentation: 'fade',
      timing: 'linear' as const,
    }
    const clips = [video('a', 0, 500), video('b', 30, 1500)]
    const [left] = await mixOf(compositionOf(clips, { transitions: [crossfade] }))
    // On the cut each is 3 dB down, −12 − 3 = −15, so that the power of both together stays level.
    expect(levelAt(left, 500, 0.99, 1.01)).toBeCloseTo(-15, 0)
    expect(levelAt(left, 1500, 0.99, 1.01)).toBeCloseTo(-15, 0)
    expect(levelAt(left, 500, 1.14, 1.18)).toBeLessThan(-25)
    expect(levelAt(left, 1500, 1.3, 1.9)).toBeCloseTo(-12, 1)

    const played = { ...crossfade, presentation: 'composition', compositionId: 'inner' }
    // With both videos muted, what is left is the sound of the composition that the transition
    // plays.
    const silent = clips.map((clip) => ({ ...clip, embeddedAudioMuted: true }))
    const [bridge] = await mixOf(compositionOf(silent, { transitions: [played], compositionById }))
    // The inner tone has a fade of 1 s, yet is expected at its full −12 dB only 0.15 s into the
    // transition.
    expect(levelAt(bridge, 600, 0.95, 1.15)).toBeCloseTo(-12, 0)
    expect(rmsDb(bridge, 1.21, 2)).toBe(-200)
  })
})

describe('the master', () => {
  // A burst of noise every half second that falls to nothing within 1,200 samples, 25 ms. Over the
  // quiet tone this gives high peaks at a low loudness, so the gain cannot be had without the
  // limiter.
  const hits = noise(-6, 31, 9).map((x, i) => x * Math.max(0, 1 - (i % 24_000) / 1200))
  const music = sumOf(sine(220, -26, 31), hits)
  const loudness = { integratedLufs: -14, truePeakDbtp: -1 }

  it('meets its loudness under the ceiling, whole and in windows', async () => {
    const composition = compositionOf([soundClip('a', music)], { loudness })
    const mix = await canvasAudio.processAudio(composition, signal)
    const { left, lengths } = await joinedWindows(composition)
    expect(lengths).toEqual([30 * TEST_RATE, TEST_RATE])
    expect(mix!.master!.gainDb).toBeGreaterThan(3)
    // The whole mix is mastered by a worker request and the windows by a search for one gain; both
    // must land within 0.1 of the target.
    for (const side of [mix!.samples[0]!, left]) {
      const heard = loudnessOfChannels([side, side], TEST_RATE)
      expect(Math.abs(heard.integratedLufs! - loudness.integratedLufs)).toBeLessThan(0.1)
      expect(heard.truePeakDbtp).toBeLessThanOrEqual(loudness.truePeakDbtp + 0.01)
    }
  })

  it('holds only what is beyond full scale', async () => {
    const loud = between(sine(100, 3, 1), 0.1, 0.9)
    const [left] = await mixOf(compositionOf([soundClip('a', loud)]))
    // Without a loudness target the peaks are cut at full scale and nothing around them is turned
    // down: 3 dB is about 1.41, which becomes 1.
    expect(left).toEqual(loud.map((x) => Math.max(-1, Math.min(1, x))))
  })
})

describe('what cannot be heard', () => {
  const tone = soundClip('good', between(sine(440, -6, 1), 0.1, 0.9))
  // The address can be read, but its bytes are no sound, so it is the decoding that fails.
  const broken = { ...tone, id: 'broken', src: URL.createObjectURL(new Blob(['no sound'])) }

  it('is left out with a word about it, or ends a strict mix', async () => {
    const leftOut: LeftOutItem[] = []
    const composition = compositionOf([tone, broken])
    const mix = await canvasAudio.processAudio(composition, signal, false, (item) => leftOut.push(item))
    expect(levelAt(mix!.samples[0]!, 440, 0.2, 0.8)).toBeCloseTo(-6, 1)
    expect(leftOut).toEqual([{ itemId: 'broken', reason: newReason('errors.itsSoundUndecoded') }])
    await expect(canvasAudio.processAudio(composition, signal, true)).rejects.toThrow()
  })

  it('gives no mix', async () => {
    const muted = compositionOf([tone], { tracks: [soundTrack('x', { muted: true, items: [tone] })] })
    expect(await canvasAudio.processAudio(muted, signal)).toBeNull()
    expect(await canvasAudio.hasCompositionAudio(muted)).toBe(false)
    expect(await canvasAudio.hasCompositionAudio(compositionOf([tone]))).toBe(true)
    // A generator has no null to answer with, so it throws, and only once its first window is
    // asked for.
    await expect(joinedWindows(muted)).rejects.toThrow('Audio timeline has no segments to mix')
  })

  it('ends with the signal', async () => {
    const aborted = AbortSignal.abort()
    await expect(canvasAudio.processAudio(compositionOf([tone]), aborted)).rejects.toMatchObject({
      name: 'AbortError',
    })
  })
})

describe('the packets of a file', () => {
  const clip = soundClip('a', sine(440, -6, 1))
  // Each differs in one thing from the composition that may be copied, so a null is owed to that
  // thing alone.
  const changes: [name: string, ExportComposition][] = [
    ['a volume', compositionOf([{ ...clip, volume: 1 }])],
    ['a fade', compositionOf([{ ...clip, audioFadeOut: 0.5 }])],
    ['another length', compositionOf([clip], { durationInFrames: 29 })],
    ['a later start in the source', compositionOf([{ ...clip, sourceStart: 1 }])],
    ['a range that begins within it', compositionOf([{ ...clip, from: -10 }], { durationInFrames: 30 })],
    ['a second sound', compositionOf([clip, { ...clip, id: 'b' }])],
    ['a loudness', compositionOf([clip], { loudness: { integratedLufs: -14, truePeakDbtp: -1 } })],
    ['a master gain', compositionOf([clip], { masterBusDb: -1 })],
  ]

  it('may be copied when nothing changes its sound', () => {
    const plan = canvasAudio.getAudioPacketPassthroughPlan(compositionOf([clip]))
    expect(plan).toEqual({ src: clip.src, durationSeconds: 1 })
  })

  it.each(changes)('may not be copied with %s', (_name, composition) => {
    expect(canvasAudio.getAudioPacketPassthroughPlan(composition)).toBeNull()
  })
})
