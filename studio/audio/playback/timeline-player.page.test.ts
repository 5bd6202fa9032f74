/*
 * Renders timelines offline through a `TimelinePlayer` and holds what comes out against a known
 * tone, the export's mix or an unedited playback. The tests get their sound from `hear`, which
 * plans a composition, waits until the player has filled, renders, and cuts off the lead-in, so
 * that sample 0 of the answer is the frame that was asked for. An edit can be put in while the
 * rendering is suspended, which makes its moment exact. Most measuring windows stay a little
 * inside a sound's edges, and levels are in decibels.
 */
import { type AudioEffectType, clampAudioEffectParams } from '@quobrix/agent-core/catalogue/audio-effects'
import { AudioSample, AudioSampleSource, BufferTarget, MkvOutputFormat, Output } from 'mediabunny'
import { describe, expect, it } from 'vitest'
import { splitClip } from '@/document/core/clip-pieces'
import type { AudioItem, Composition, Keyframe } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { getDecodedAudioWindow } from '../decode/preview-audio'
import { canvasAudio } from '../mixdown/canvas-audio'
import { compositionOf, cutUp, FIXTURE_FPS, soundClip, soundTrack } from '../mixdown/mix-fixture'
import { planSound } from '../mixdown/sound-plan'
import {
  largestClick,
  largestDifference,
  levelAt,
  noise,
  rmsDb,
  sine,
  sumOf,
  TEST_RATE,
} from '../signals-fixture'
import type { LoadWindow } from './source-player'
import { TimelinePlayer } from './timeline-player'

/**
 * Playing begins this many seconds into the rendering, and `hear` cuts the same stretch off again.
 * Both must use this value, or the expected times below shift.
 */
const START = 0.1

/**
 * The address itself serves as the key of the decoded sound here, since these clips lie in no
 * media library.
 */
const loadWindow: LoadWindow = async ({ src }, targetTimeSeconds, minReadySeconds) => {
  const file = await (await fetch(src)).blob()
  return getDecodedAudioWindow(src, file, { targetTimeSeconds, minReadySeconds })
}

/** What is heard when a timeline is played from a frame, from then on; `edited` takes its place after a second. */
async function hear(
  composition: ExportComposition,
  frame: number,
  rate: number,
  edited?: ExportComposition,
): Promise<Float32Array[]> {
  // Without the lead-in, 2.8 seconds are left to be heard, so a window measured below must end
  // before that.
  const context = new OfflineAudioContext(2, 2.9 * TEST_RATE, TEST_RATE)
  const player = new TimelinePlayer(context.destination, loadWindow)
  player.setPlan(planSound(composition), FIXTURE_FPS)
  player.play({ frame, time: START, rate, fps: FIXTURE_FPS })
  // `play` has begun to fill without waiting, so this second call is what can be awaited. The
  // context's time is still 0 and a fill reaches 3 seconds ahead, past the end of the rendering at
  // 2.9, so no later fill is needed.
  await player.fill()
  // What is rendered at once would be ahead of the sound that stretching nodes are sent.
  void context.suspend(0).then(() => setTimeout(() => context.resume(), 50))
  if (edited) {
    // The context stands still at 1.1 seconds, one second into what is heard, until the new plan
    // is filled. `setPlan` starts a fill of its own but does not hand it back, hence the second
    // one to wait for.
    void context.suspend(START + 1).then(async () => {
      player.setPlan(planSound(edited), FIXTURE_FPS)
      await player.fill()
      setTimeout(() => context.resume(), 50)
    })
  }
  const rendered = await context.startRendering()
  // Ends the player's interval, which would otherwise run on after the test.
  player.stop()
  return [0, 1].map((side) => rendered.getChannelData(side).slice(START * TEST_RATE))
}

/** Silence with a tenth of a second of tone at a second. */
function beepAt(second: number, length: number): Float32Array {
  const sound = new Float32Array(length * TEST_RATE)
  sound.set(sine(1000, -3, 0.1), second * TEST_RATE)
  return sound
}

// The clip leaves out its first 30 source frames, one second, so the beep at second 2 lies on
// timeline frames 30 to 33. From frame 20 that is 10 frames away, a third of a second. Backward
// from frame 60 its end at 33 is 27 frames away: 0.9 seconds, or 0.45 at double rate.
it.each([
  { rate: 1, from: 0, expected: 1 },
  { rate: 1, from: 20, expected: 1 / 3 },
  { rate: 2, from: 0, expected: 0.5 },
  // Backward the beep begins with its end.
  { rate: -1, from: 60, expected: 0.9 },
  { rate: -2, from: 60, expected: 0.45 },
])('a beep sounds at its frame at rate $rate from frame $from', async ({ rate, from, expected }) => {
  const clip = soundClip('a', beepAt(2, 4), { sourceStart: 30, durationInFrames: 90 })
  const [left] = await hear(compositionOf([clip]), from, rate)
  // When nothing is loud enough `findIndex` gives -1, which makes a time just below zero and fails
  // the check as it should.
  const heard = left!.findIndex((sample) => Math.abs(sample) > 0.1) / TEST_RATE
  expect(Math.abs(heard - expected)).toBeLessThan(0.002)
})

describe('a timeline sounds as it is exported', () => {
  // The long cases ask for as much as they use up: 400 frames at speed 1.3 are 13.3 seconds of
  // timeline and 17.3 of the 18 seconds of sound.
  const music = (seconds = 3) =>
    sumOf(sine(220, -20, seconds), sine(3100, -26, seconds), noise(-40, seconds, 7))
  // The id repeats the type, so a clip can hold one effect of a type here, and a lane such as
  // `audioMix:compressor` finds it by that word.
  const effect = (type: AudioEffectType) => ({
    id: type,
    type,
    params: clampAudioEffectParams(type, {}),
  })
  // The id comes from the frame, so two keys of one lane must not share a frame.
  const key = (frame: number, value: number) => ({ id: `${frame}`, frame, value, easing: 'linear' as const })
  // Lanes are tied to the item `a`, the id that `one` gives its clip; a clip with another id would
  // stay unkeyed.
  const lane = (property: string, ...keyframes: Keyframe[]) => ({
    itemId: 'a',
    properties: [{ property, keyframes }],
  })
  const one = (fields: Partial<AudioItem>, more: Partial<ExportComposition> = {}) =>
    compositionOf([soundClip('a', music(), fields)], more)

  // Its 72 frames at 24 a second last three seconds, while the timeline around it counts 30 a
  // second. The compound clip below starts at inner frame 12, half a second in, and so enters in
  // the middle of the tone's one-second fade.
  const inner: Composition = {
    id: 'inner',
    name: 'Inner',
    editorKind: 'sequence',
    items: [soundClip('tone', music(), { trackId: 'inside', audioFadeIn: 1 })],
    tracks: [soundTrack('inside')],
    fps: 24,
    width: 320,
    height: 180,
    durationInFrames: 72,
  }

  it.each<[string, ExportComposition]>([
    ['plain', one({})],
    ['through a room', one({ audioEffects: [effect('reverb'), effect('delay')] })],
    ['with fades and balance', one({ audioFadeIn: 0.8, audioFadeOut: 1, audioPan: 0.5, volume: -3 })],
    [
      'with keyed volume',
      one(
        {},
        {
          keyframes: [lane('volume', key(0, -30), key(60, 0))],
        },
      ),
    ],
    [
      'with a keyed effect',
      one(
        {
          from: 10,
          audioEffects: [
            { ...effect('compressor'), params: { ...effect('compressor').params, makeupDb: 12, mix: 0 } },
          ],
        },
        { keyframes: [lane('audioMix:compressor', key(0, 1), key(60, 0.5))] },
      ),
    ],
    [
      'equalised',
      one({
        audioEqBand1Enabled: true,
        audioEqBand1FrequencyHz: 300,
        audioEqBand1SlopeDbPerOct: 24,
        audioEqHighMidGainDb: 9,
        audioEqHighGainDb: -12,
      }),
    ],
    [
      'through effects',
      one({ audioEffects: [effect('noise-reduction'), effect('chorus'), effect('compressor')] }),
    ],
    ['faster', one({ speed: 1.5, durationInFrames: 60 })],
    [
      'faster for long, through a room',
      compositionOf([
        soundClip('a', music(18), { speed: 1.3, durationInFrames: 400, audioEffects: [effect('reverb')] }),
      ]),
    ],
    ['higher for long', compositionOf([soundClip('a', music(14), { audioPitchSemitones: 3 })])],
    [
      'lower, slower and reversed',
      one({ audioPitchSemitones: -5, speed: 0.8, isReversed: true, sourceEnd: 90 }),
    ],
    ['reversed', one({ isReversed: true, sourceEnd: 90, audioFadeIn: 1 })],
    ['with speed keys', one({}, { keyframes: [lane('speedRamp', key(0, 0.5), key(90, 1.4))] })],
    [
      'with remapped time',
      one({}, { keyframes: [lane('timeRemap', key(0, 0.5), key(50, 2.5), key(90, 1))] }),
    ],
    [
      'under a voice',
      compositionOf([
        soundClip('music', music()),
        soundClip('voice', sine(900, -30, 1), {
          from: 30,
          audioDucking: { duckOthersDb: -15, attackSec: 0.1, releaseSec: 0.3 },
        }),
      ]),
    ],
    [
      'in a compound clip',
      compositionOf(
        [
          {
            id: 'compound',
            type: 'composition',
            trackId: 'v1',
            from: 15,
            durationInFrames: 60,
            label: 'Compound',
            compositionId: 'inner',
            sourceStart: 12,
            sourceFps: 24,
            volume: -4,
            audioEffects: [effect('noise-reduction')],
          },
        ],
        { compositionById: new Map([[inner.id, inner]]) },
      ),
    ],
  ])('%s', async (_name, composition) => {
    // One export serves the three starts below, as it does not depend on where playing begins.
    const mix = await canvasAudio.processAudio(composition, new AbortController().signal)
    // Starting at 37 enters a clip midway, where effects and stretching need what came before. 331
    // is for the long cases; shorter compositions skip it.
    for (const frame of [0, 37, 331]) {
      if (frame >= composition.durationInFrames) continue
      const [left] = await hear(composition, frame, 1)
      const exported = mix!.samples[0]!.subarray((frame / FIXTURE_FPS) * TEST_RATE)
      // In seconds. The shorter of the two sounds sets the end, and 0.06 seconds are left out on
      // either side.
      const end = Math.min(left!.length, exported.length) / TEST_RATE - 0.06
      // The heard part may outlast the export; what the export lacks counts as silence and lies
      // behind the measured window.
      const difference = left!.map((sample, i) => sample - (exported[i] ?? 0))
      const level = rmsDb(exported, 0.06, end)
      // Measured against the sound's own level, so a quiet case is held as strictly as a loud one:
      // the difference may have a thousandth of the amplitude.
      expect(rmsDb(difference, 0.06, end) - level, `from frame ${frame}`).toBeLessThan(-60)
    }
  })
})

// Twelve semitones are an octave, so 500 Hz must arrive as 1000 Hz. The silence around the tone
// proves the pace: had the clip simply run twice as fast, the tone would sound from 0.5 to 1
// second, where the test wants quiet.
it('a clip is heard at another pitch and its own pace', async () => {
  const tone = new Float32Array(3 * TEST_RATE)
  tone.set(sine(500, -12, 1), TEST_RATE)
  const [left] = await hear(compositionOf([soundClip('a', tone, { audioPitchSemitones: 12 })]), 0, 1)
  expect(levelAt(left!, 1000, 1.1, 1.9)).toBeCloseTo(-12, 0)
  expect(levelAt(left!, 500, 1.1, 1.9)).toBeLessThan(-50)
  expect(rmsDb(left!, 0, 0.95)).toBeLessThan(-60)
  expect(rmsDb(left!, 2.05, 2.5)).toBeLessThan(-60)
})

/** A tone in packets whose time stamps the container rounds to milliseconds. */
async function toneFilm(hz: number, seconds: number): Promise<Blob> {
  const target = new BufferTarget()
  const film = new Output({ format: new MkvOutputFormat(), target })
  const source = new AudioSampleSource({ codec: 'pcm-f32' })
  film.addAudioTrack(source)
  await film.start()
  const tone = sine(hz, -6, seconds)
  // The last packet is shorter when the length is no multiple of 1024, since `slice` stops at the
  // end.
  for (let at = 0; at < tone.length; at += 1024) {
    const data = tone.slice(at, at + 1024)
    const timestamp = at / TEST_RATE
    const format = 'f32-planar'
    await source.add(new AudioSample({ data, format, numberOfChannels: 1, sampleRate: TEST_RATE, timestamp }))
  }
  // The target has its buffer once this has settled, not before.
  await film.finalize()
  return new Blob([target.buffer!], { type: 'video/x-matroska' })
}

it('a tone has no click where it was cut, nor where more of it is decoded', async () => {
  const src = URL.createObjectURL(await toneFilm(440, 14))
  const sourceFps = 24_000 / 1001
  // Source frame 84 lies about 3.5 seconds into the film, between packet borders counted in whole
  // seconds. The 300 timeline frames last 10 seconds, so the clip ends near 13.5, inside the
  // film's 14.
  const timing = { sourceStart: 84, sourceFps, durationInFrames: 300 }
  // The one-sample sound merely gives the clip its shape; `src` then puts the film in its place.
  const clip = { ...soundClip('tone', new Float32Array(1), timing), src }
  for (const pieces of [[clip], cutUp(clip, FIXTURE_FPS)]) {
    const [left] = await hear(compositionOf(pieces), 0, 1)
    // A sine's RMS lies 3 dB below its peak, hence -9 for a tone made at -6.
    expect(rmsDb(left!, 0.1, 2.7)).toBeCloseTo(-9, 0)
    expect(largestClick(left!.subarray(0.1 * TEST_RATE, 2.7 * TEST_RATE), 440)).toBeLessThan(1e-3)
  }
  URL.revokeObjectURL(src)
})

describe('what is edited while it plays', () => {
  const sound = sumOf(sine(220, -12, 4), noise(-40, 4, 7))
  const effects = (['reverb', 'noise-reduction'] as const).map((type) => {
    return { id: type, type, params: clampAudioEffectParams(type, {}) }
  })
  // The frame must lie inside the clip, because the answer of `splitClip` is taken to be there.
  const cutAt = (clip: AudioItem, frame: number) => {
    const { left, right } = splitClip(clip, frame, FIXTURE_FPS)!
    return [left, right] as [AudioItem, AudioItem]
  }

  it.each<[string, Partial<AudioItem>]>([
    ['plain sound', {}],
    ['effects', { audioEffects: effects }],
    ['a stretched sound', { speed: 1.3, durationInFrames: 90 }],
  ])('goes on without a hole over a cut and its undo: %s', async (_name, fields) => {
    const clip = soundClip('a', sound, fields)
    const whole = compositionOf([clip])
    const cut = compositionOf(cutAt(clip, 31))
    // The same sound without an edit is the measure for both directions.
    const [expected] = await hear(whole, 0, 1)
    // The edit comes at frame 30 and the cut lies at 31, so the player has a thirtieth of a second
    // between them. Going from `cut` to `whole` is the undo, where two lines may become one.
    for (const [before, after] of [[whole, cut] as const, [cut, whole] as const]) {
      const [heard] = await hear(before, 0, 1, after)
      expect(largestDifference(heard!, expected!)).toBeLessThan(1e-3)
    }
  })

  // The cut at frame 60 is second 2, one second after the edit. By then the player has already
  // planned past it, so the shortened clip must take back sound and the lengthened one must add to
  // it.
  it('ends where it was cut off, and goes on where it was drawn out', async () => {
    const clip = soundClip('a', sine(220, -12, 4))
    const [left, right] = cutAt(clip, 60)
    const [shorter] = await hear(compositionOf([clip]), 0, 1, compositionOf([left]))
    expect(rmsDb(shorter!, 0.9, 1.98)).toBeCloseTo(-15, 0)
    expect(rmsDb(shorter!, 2.01, 2.7)).toBeLessThan(-100)
    const [longer] = await hear(compositionOf([left]), 0, 1, compositionOf([left, right]))
    // One decimal asks for a match within 0.05 dB across the edit and the old end, closer than the
    // half decibel allowed above.
    expect(rmsDb(longer!, 0.9, 2.7)).toBeCloseTo(-15, 1)
    expect(largestClick(longer!.subarray(0.1 * TEST_RATE, 2.7 * TEST_RATE), 220)).toBeLessThan(1e-3)
  })
})
