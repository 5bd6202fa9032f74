/*
 * Checks the levels that drive audio behaviours and expressions, from clip to envelope. Two sines
 * serve as the timeline: a bass from frame 30 on a track turned down by 12 dB, and a voice from
 * frame 0 on a track at its own volume. Their levels can be worked out by hand, so most cases read
 * single frames through `levelsAt` and compare them with the sum.
 */
import { describe, expect, it } from 'vitest'
import { behaviourEnvelopeKey, loudnessEnvelopeKey, SILENCE_DB } from '@/animation/values/audio-envelopes'
import type { ItemKeyframes, LayerBehaviour, Track } from '@/document/records'
import { FIXTURE_FPS as fps, soundClip, soundTrack } from '../mixdown/mix-fixture'
import { sine } from '../signals-fixture'
import { audioBehaviourEnvelopes, audioEnvelopeKey } from './behaviour-audio'

type AudioBehaviour = Extract<LayerBehaviour, { type: 'audio' }>

/**
 * Gives the title one audio behaviour for each argument, with the ids `b0`, `b1` and so on. Fields
 * of the argument win over the defaults, which follow the whole mix in the full band without
 * attack or release.
 */
function drivenBy(...behaviours: Partial<AudioBehaviour>[]): ItemKeyframes {
  const scale = { lowDb: -60, highDb: 0, min: 0, max: 1, attack: 0, release: 0 }
  const common = { type: 'audio', targetProperty: 'scale', enabled: true, ...scale } as const
  return {
    itemId: 'title',
    properties: [],
    behaviours: behaviours.map((behaviour, index) => ({
      ...common,
      id: `b${index}`,
      source: 'mix',
      band: 'full',
      ...behaviour,
    })),
  }
}

const bass = soundClip('bass', sine(100, -6, 1), { from: 30 })
const voice = soundClip('voice', sine(2000, -6, 2))
const tracks = [soundTrack('low', { items: [bass], volume: -12 }), soundTrack('high', { items: [voice] })]

/**
 * Answers in the order of the behaviours. Null means that there is no envelope, or that it ends
 * before `frame`; silence is a number, `SILENCE_DB`.
 */
async function levelsAt(frame: number, keyframes: ItemKeyframes, heard: Track[] = tracks) {
  const envelopes = await audioBehaviourEnvelopes({ tracks: heard, keyframes: [keyframes], fps })
  return keyframes.behaviours!.map(
    ({ id }) => envelopes.get(behaviourEnvelopeKey('title', id))?.[frame] ?? null,
  )
}

describe('levels for audio behaviours', () => {
  it('hears the mix as loud as it plays, and an item as loud as its file is', async () => {
    const keyframes = drivenBy({}, { source: 'item', sourceItemId: 'bass' }, { band: 'low' })
    const [mix, item, low] = await levelsAt(45, keyframes)
    // A sine with its peak at -6 dB has a mean power of about -9.01 dB. The bass loses 12 more on
    // its track and comes to -21.01; as powers, 0.1256 + 0.0079 = 0.1335, which is -8.74 dB.
    expect(mix).toBeCloseTo(-8.74, 1)
    // The volume of the track plays no part when a behaviour follows an item: -9, not -21.
    expect(item).toBeCloseTo(-9, 0)
    // The low band keeps the bass, at its level in the mix, and next to nothing of the voice at
    // 2000 Hz.
    expect(low).toBeCloseTo(-21.1, 0)
    // Frame 10 lies before the bass begins, which is silence and not a missing level.
    expect(await levelsAt(10, drivenBy({ source: 'item', sourceItemId: 'bass' }))).toEqual([SILENCE_DB])
  })

  it('hears nothing of muted tracks, and knows no level of a clip that is gone', async () => {
    const muted = tracks.map((track) => ({ ...track, muted: true }))
    const keyframes = drivenBy({}, { source: 'item', sourceItemId: 'gone' })
    // The muted mix still has an envelope, filled with silence. The behaviour whose source item is
    // gone gets none.
    expect(await levelsAt(45, keyframes, muted)).toEqual([SILENCE_DB, null])
  })

  it('names a clip whose sound cannot be read', async () => {
    // With no `src` and an id that no media has, there is nothing to decode. The call must still
    // resolve and name the clip.
    const lost = { ...bass, id: 'lost', src: undefined, mediaId: 'never imported' }
    const unread: string[] = []
    const timeline = { tracks: [soundTrack('x', { items: [lost] })], keyframes: [drivenBy({})], fps }
    await audioBehaviourEnvelopes(timeline, (itemId) => unread.push(itemId))
    expect(unread).toEqual(['lost'])
  })

  it('keeps in step when the range begins within a clip', async () => {
    // The pause takes up the first half second, which are the 15 frames before the timeline
    // starts. The tone should therefore sound from frame 0; levels taken from the head of the file
    // would show the pause instead. At frame 15 the clip, and with it the envelope, has ended.
    const pause = new Float32Array(24_000)
    const late = soundClip('late', Float32Array.of(...pause, ...sine(440, -6, 0.5)), { from: -15 })
    const heard = [soundTrack('x', { items: [late] })]
    const keyframes = drivenBy({ source: 'item', sourceItemId: 'late' })
    expect((await levelsAt(1, keyframes, heard))[0]).toBeGreaterThan(-10)
    expect(await levelsAt(15, keyframes, heard)).toEqual([null])
  })

  it('rises with the attack and falls with the release', async () => {
    // The attack of 0.1 s spans three frames, so frame 32 is the third of the bass, and by frame
    // 58 the level has settled. The gap expected is 20 · log10(0.632), about -3.98 dB: the rise is
    // exponential in amplitude, not in decibels.
    const keyframes = drivenBy({ source: 'item', sourceItemId: 'bass', attack: 0.1, release: 0.2 })
    const timeline = { tracks, keyframes: [keyframes], fps }
    const envelope = (await audioBehaviourEnvelopes(timeline)).get(behaviourEnvelopeKey('title', 'b0'))!
    // 63 % of the way after the attack.
    expect(envelope[32]! - envelope[58]!).toBeCloseTo(20 * Math.log10(1 - Math.exp(-1)), 1)
  })

  it('gives expressions the loudness of the mix and of each clip', async () => {
    const expression = { type: 'expression', targetProperty: 'opacity', enabled: true } as const
    const reading = { ...drivenBy(), expressions: [{ ...expression, source: 'audioLevel("voice")' }] }
    const envelopes = await audioBehaviourEnvelopes({ tracks, keyframes: [reading], fps })
    // The expression names only the voice, yet every clip and the mix, under null, get an
    // envelope. Both lists are sorted because the order in which envelopes are finished doesn't
    // matter.
    expect([...envelopes.keys()].sort()).toEqual([null, 'bass', 'voice'].map(loudnessEnvelopeKey).sort())
    expect(envelopes.get(loudnessEnvelopeKey('voice'))![20]).toBeCloseTo(-9.01, 1)
  })

  it('asks for new levels only after a change that is heard', () => {
    const keyframes = [drivenBy({})]
    const key = (heard: Track[]) => audioEnvelopeKey({ tracks: heard, keyframes, fps })
    const [low, high] = tracks as [Track, Track]
    // A name or a height is not heard, so the key must stay the same; a volume or a start frame
    // is.
    expect(key([{ ...low, name: 'Bass', height: 90 }, high])).toBe(key(tracks))
    expect(key([{ ...low, volume: -3 }, high])).not.toBe(key(tracks))
    expect(key([low, { ...high, items: [{ ...voice, from: 3 }] }])).not.toBe(key(tracks))
  })
})
