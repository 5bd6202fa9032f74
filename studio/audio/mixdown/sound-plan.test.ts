/*
 * Checks where `planSound` places each sound on the top-level timeline, never the samples
 * themselves. The small builders make clips, nested compositions and compound clips, and `places`
 * cuts a plan down to the fields that the first tests compare. The second suite runs a table of
 * speed and time-remap keys through the plan and measures, with `driftOf`, how far the sound
 * strays from the picture that `itemSourceTimeAt` gives for the same frame. The picture's timing
 * is thus the reference, and the sound has to agree with it.
 */
import { describe, expect, it } from 'vitest'
import { itemSourceTimeAt } from '@/animation/values/source-time'
import type {
  Composition,
  ItemKeyframes,
  Keyframe,
  TimelineItem,
  Transition,
  VideoItem,
} from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { duckingDbAt } from './ducking'
import { compositionOf, FIXTURE_FPS, soundClip, soundTrack } from './mix-fixture'
import { sourceSecondAt } from './segment-time'
import { type AudioSegment, planSound } from './sound-plan'

const silence = new Float32Array(48_000)

/**
 * Starts from a sound clip so that both kinds share their defaults. The common `mediaId` makes all
 * these clips play one medium, and `fields` come last so that a test can override anything, the
 * track included.
 */
function videoClip(id: string, from: number, fields: Partial<VideoItem> = {}): VideoItem {
  const { compositionId: _, ...clip } = soundClip(id, silence, { from, trackId: 'v1' })
  return { ...clip, type: 'video', mediaId: 'film', ...fields }
}

/**
 * The planner reads a nested composition's clips from `items`, while at the top level it gathers
 * them from the tracks. The tracks are therefore emptied here, and only their ids and settings
 * count.
 */
function nested(id: string, items: TimelineItem[], fields: Partial<Composition> = {}): Composition {
  const { tracks } = compositionOf(items)
  return {
    id,
    name: id,
    editorKind: 'sequence',
    items,
    tracks: tracks.map((track) => ({ ...track, items: [] })),
    fps: FIXTURE_FPS,
    width: 320,
    height: 180,
    durationInFrames: 300,
    ...fields,
  }
}

function compound(id: string, compositionId: string, fields: Partial<TimelineItem> = {}): TimelineItem {
  return {
    id,
    type: 'composition',
    trackId: 'v1',
    from: 0,
    durationInFrames: 30,
    label: id,
    compositionId,
    sourceStart: 0,
    ...fields,
  } as TimelineItem
}

function places(composition: ExportComposition) {
  return planSound(composition).segments.map(({ itemId, startFrame, endFrame, speed }) => ({
    itemId,
    startFrame,
    endFrame,
    speed,
  }))
}

describe('planSound', () => {
  // Of the linked pair only the sound clip is heard, or the same audio would play twice. The plan
  // goes track by track, so 'own' on v1 comes before 'sound' on a1 although it was given later.
  it('hears a clip once, where its sound lies', () => {
    const linked = { linkedGroupId: 'pair' }
    const clips = [
      videoClip('linked', 0, linked),
      soundClip('sound', silence, { ...linked, mediaId: 'film', trackId: 'a1' }),
      videoClip('own', 30),
      videoClip('muted', 60, { embeddedAudioMuted: true }),
    ]
    expect(places(compositionOf(clips)).map(({ itemId }) => itemId)).toEqual(['own', 'sound'])
  })

  it('leaves out muted, hidden and guide tracks, and the members of a muted group', () => {
    const clips = ['muted', 'hidden', 'guide', 'member', 'heard'].map((id) =>
      soundClip(id, silence, { trackId: id }),
    )
    // The track 'member' has no switch of its own that silences it; only its parent group, added
    // below with `muted`, does.
    const switches = {
      muted: { muted: true },
      hidden: { visible: false },
      guide: { guide: true },
      member: { parentTrackId: 'group' },
      heard: {},
    }
    const tracks = Object.entries(switches).map(([id, fields]) =>
      soundTrack(id, { ...fields, items: clips.filter((clip) => clip.trackId === id) }),
    )
    const group = soundTrack('group', { isGroup: true, muted: true })
    const composition = compositionOf(clips, { tracks: [group, ...tracks] })
    expect(places(composition).map(({ itemId }) => itemId)).toEqual(['heard'])
  })

  it('places what a compound clip shows of its sounds, at its speed and frame rate', () => {
    const inner = nested('inner', [soundClip('late', silence, { from: 100, durationInFrames: 100 })], {
      fps: 60,
    })
    const wrapper = compound('w', 'inner', { from: 30, durationInFrames: 45, speed: 2, sourceStart: 60 })
    // The sound lies at inner frames 100 to 200, and the wrapper enters at inner frame 60 when the
    // top level is at 30. So it starts at 30 + (100 - 60) / 4 = 40 and ends at 30 + (200 - 60) / 4
    // = 65. Its speed is 2, not 4, because half of those four frames only make up for the doubled
    // frame rate.
    const composition = compositionOf([wrapper], { compositionById: new Map([['inner', inner]]) })
    // Frames 60 to 240 of the composition pass in 45 frames, four each.
    expect(places(composition)).toEqual([{ itemId: 'late', startFrame: 40, endFrame: 65, speed: 2 }])
  })

  it('plays a composition that holds itself once', () => {
    // The composition holds a compound clip of itself. The planner carries the ids of the
    // compositions it is inside and skips one it meets again; without that the recursion would not
    // end.
    const inner = nested('inner', [soundClip('tone', silence, { trackId: 'a1' }), compound('again', 'inner')])
    const composition = compositionOf([compound('w', 'inner')], {
      compositionById: new Map([['inner', inner]]),
    })
    expect(places(composition).map(({ itemId }) => itemId)).toEqual(['tone'])
  })

  it('crosses sounds over under a transition, unless one goes on in the other', () => {
    // Ten frames with alignment 0.5 lie evenly about the cut at frame 30, so the window runs from
    // 25 to 35.
    const transition: Transition = {
      id: 't',
      leftClipId: 'a',
      rightClipId: 'b',
      trackId: 'v1',
      durationInFrames: 10,
      alignment: 0.5,
      type: 'crossfade',
      presentation: 'fade',
      timing: 'linear',
    }
    const clips = (sourceStart: number) => [videoClip('a', 0), videoClip('b', 30, { sourceStart })]
    const spans = (sourceStart: number) =>
      places(compositionOf(clips(sourceStart), { transitions: [transition] })).map(
        ({ startFrame, endFrame }) => [startFrame, endFrame],
      )
    // From 90 the second clip enters at another place in the source, so both clips are stretched
    // over the window and overlap for its ten frames.
    expect(spans(90)).toEqual([
      [0, 35],
      [25, 60],
    ])
    // From 30 the second clip goes on exactly where the first stops. Overlapping them would play
    // one sound over itself, so the plain cut stays.
    expect(spans(30)).toEqual([
      [0, 30],
      [30, 60],
    ])
  })

  it('tells where voices lower the others, within compound clips too', () => {
    const audioDucking = {
      duckOthersDb: -10,
      attackSec: 0.1,
      releaseSec: 0.2,
      voicedRanges: [{ start: 1, end: 2 }],
    }
    const voice = soundClip('voice', silence, { from: 30, durationInFrames: 90, audioDucking })
    const inner = nested('inner', [voice])
    const wrapper = compound('w', 'inner', { from: 60, durationInFrames: 75, speed: 2 })
    const composition = compositionOf([wrapper], { compositionById: new Map([['inner', inner]]) })
    const { span } = planSound(composition).voices[0]!
    // Voiced seconds 1 to 2 are inner frames 60 to 90, as the voice begins at frame 30. At speed 2
    // from top-level frame 60 they become 60 + 60 / 2 = 90 to 60 + 90 / 2 = 105.
    expect(span).toMatchObject({ itemId: 'voice', trackId: 'v1', spans: [[90, 105]] })
    // Attack and release last as long as they say in top-level time, whatever the wrapper's speed:
    // 0.1 s is three frames, 90 to 93, and 0.2 s is six, 105 to 111. The frames between them test
    // the half-way points.
    const depths = [90, 91.5, 93, 105, 108, 111].map((frame) => duckingDbAt(span, frame))
    // Adding 0 turns a negative zero from the rounding into a plain one, which `toEqual` tells
    // apart.
    expect(depths.map((db) => Math.round(db * 10) / 10 + 0)).toEqual([0, -5, -10, -10, -5, 0])
  })
})

describe('a clip whose speed is keyed', () => {
  const keys = (...values: [frame: number, value: number, easing?: string][]) =>
    values.map(([frame, value, easing = 'linear'], at) => ({
      id: String(at),
      frame,
      value,
      easing,
    })) as Keyframe[]

  // Each row holds a title, the keyed property, its keys and further clip fields. The two rows
  // without keys must stay first, since other tests drop them with `slice(2)`.
  const cases = [
    ['constant speed', 'speedRamp', keys(), { speed: 1.3 }],
    ['constant speed in reverse', 'speedRamp', keys(), { speed: 0.7, isReversed: true }],
    ['speed keys', 'speedRamp', keys([0, 1], [300, 2]), {}],
    [
      'speed keys in reverse',
      'speedRamp',
      keys([0, 1], [90, 0.5, 'ease-in-out'], [300, 3]),
      { isReversed: true },
    ],
    ['time remap with a way back', 'timeRemap', keys([0, 2], [150, 7, 'ease-in-out'], [300, 4]), {}],
    ['a held time that jumps', 'timeRemap', keys([0, 0], [100, 3.3, 'hold'], [200, 12], [300, 15]), {}],
  ] as const

  it.each(cases.slice(2))('sounds the same from a sound of its own: %s', (_, property, keyframes, fields) => {
    const source = { sourceStart: 30, sourceEnd: 900, sourceDuration: 900, ...fields }
    const clip = videoClip('clip', 10, { durationInFrames: 300, ...source })
    // Only the video has keys. The linked sound, which starts 20 frames later and is shorter, must
    // still follow them at the same timeline frames.
    const lanes = { itemId: 'clip', properties: [{ property, keyframes }] }
    const linked = { linkedGroupId: 'pair', mediaId: 'film', durationInFrames: 260, ...source }
    const items = [{ ...clip, linkedGroupId: 'pair' }, soundClip('sound', silence, { ...linked, from: 30 })]
    const late = planSound(compositionOf(items, { keyframes: [lanes] })).segments
    const { segments } = planSound(compositionOf([clip], { keyframes: [lanes] }))
    expect(late.map(({ itemId }) => itemId)).toContain('sound')
    // Frame 260 is 250 frames into the video and 230 into the sound, so both are still playing
    // there.
    const at = 10 + 250
    const secondOf = (list: typeof late) =>
      sourceSecondAt(
        list.find(({ startFrame, endFrame }) => startFrame <= at && endFrame > at)!,
        at,
        FIXTURE_FPS,
      )
    expect(Math.abs(secondOf(late) - secondOf(segments)) * FIXTURE_FPS).toBeLessThan(0.5)
  })

  /** Seconds by which the sound is further from the middle of the frame that shows than half a frame. */
  function driftOf(
    clip: TimelineItem,
    keyframes: ItemKeyframes,
    segments: readonly AudioSegment[],
    { fps, sourceFps, sourceStart = 0 }: { fps: number; sourceFps: number; sourceStart?: number },
  ): number {
    let drift = 0
    for (let frame = clip.from; frame < clip.from + clip.durationInFrames; frame++) {
      // Sound and picture are compared at the middle of a frame, since a shown frame stands for a
      // stretch of time and not for its first instant.
      const middle = frame + 0.5
      const shown = itemSourceTimeAt(clip, frame, fps, { keyframes }) + 0.5 / sourceFps
      for (const segment of segments) {
        // A piece is silent until its own stage begins.
        if (Math.max(segment.startFrame, segment.entryFrame) > middle) continue
        if (segment.endFrame <= middle) continue
        const distance = Math.abs(sourceStart + sourceSecondAt(segment, middle, fps) - shown)
        // Half of the coarser step is allowed: the source time that passes in one output frame, or
        // one source frame. At 60 fps, speed 1 and a 24 fps source that is 1/48 s. Only the excess
        // counts, and the result is never below 0.
        drift = Math.max(drift, distance - Math.max(segment.speed / fps, 1 / sourceFps) / 2)
      }
    }
    return drift
  }

  const rates = [24, 25, 30, 60].flatMap((fps) => [24, 25, 30, 60].map((sourceFps) => ({ fps, sourceFps })))

  it.each(cases)('stays within half a frame of its picture: %s', (_, property, keyframes, fields) => {
    // Rows without keys get a container with no properties, so that the constant speeds are tested
    // as unkeyed clips.
    const lanes = { itemId: 'clip', properties: keyframes.length > 0 ? [{ property, keyframes }] : [] }
    for (const rate of rates) {
      const source = { sourceFps: rate.sourceFps, sourceStart: 30, sourceEnd: 1500, sourceDuration: 1500 }
      const clip = videoClip('clip', 10, { durationInFrames: 300, ...source, ...fields })
      const { segments } = planSound(compositionOf([clip], { fps: rate.fps, keyframes: [lanes] }))
      expect(segments.at(-1)!.endFrame).toBe(310)
      // All sixteen pairs of rates run within one test, so the message names the pair that failed.
      expect(driftOf(clip, lanes, segments, rate), JSON.stringify(rate)).toBeLessThan(0.006)
    }
  })

  it('plays a whole compound clip backward at one speed, to its first frame', () => {
    // A reversed compound clip has no keys here, yet the planner sends it through the same
    // piecewise path as keyed ones. It must still come out as one piece at speed 1.
    const inner = nested('inner', [videoClip('film', 0, { durationInFrames: 60 })], { durationInFrames: 60 })
    const whole = { durationInFrames: 60, sourceEnd: 60, isReversed: true }
    const timeline = { compositionById: new Map([['inner', inner]]) }
    expect(places(compositionOf([compound('clip', 'inner', whole)], timeline))).toEqual([
      { itemId: 'film', startFrame: 0, endFrame: 60, speed: 1 },
    ])
  })

  it.each(cases.slice(2))('takes along what a compound clip holds: %s', (_, property, keyframes, fields) => {
    // The film covers inner frames 40 to 1440, which encloses the 60 to 900 that the compound clip
    // may show, so its edges never fall within the measured range.
    const film = videoClip('film', 40, { durationInFrames: 1400, sourceDuration: 1400 })
    const inner = nested('inner', [film], { durationInFrames: 1500 })
    const place = { from: 10, durationInFrames: 300, sourceStart: 60, sourceEnd: 900, ...fields }
    const clip = compound('clip', 'inner', place)
    const lanes = { itemId: 'clip', properties: [{ property, keyframes }] }
    const timeline = { keyframes: [lanes], compositionById: new Map([['inner', inner]]) }
    const { segments } = planSound(compositionOf([clip], timeline))
    expect(segments.at(-1)!.endFrame).toBe(310)
    // The film's own second 0 lies at inner frame 40, so 40 / 30 seconds are added to turn its
    // source time into the composition's time, which is what the compound clip shows.
    const rate = { fps: 30, sourceFps: 30, sourceStart: 40 / 30 }
    expect(driftOf(clip, lanes, segments, rate)).toBeLessThan(0.006)
  })
})
