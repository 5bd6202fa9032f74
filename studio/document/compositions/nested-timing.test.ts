/*
 * Checks how clips inside a compound clip map onto the timeline around it: which frames show,
 * which part of the source they play, and which sounds and pictures are found through nested
 * compositions. The helpers build a composition clip, a pair of tracks and a composition, with a
 * project rate of 30, so that the expected numbers can be worked out by hand.
 */
import { describe, expect, it, vi } from 'vitest'
import { splitClip } from '../core/clip-pieces'
import { clipSourceTiming } from '../core/source-window'
import { makeClip } from '../core/timeline-fixture'
import { createTrack } from '../core/tracks'
import { documentPorts } from '../load/ports'
import type { Composition, TimelineItem, Track } from '../records'
import {
  collectOwnedAudioSources,
  describeCompoundSources,
  mapItemIntoParent,
  mapItemThroughWrapper,
  mapThroughNestedWindow,
} from './nested-timing'

const FPS = 30
/**
 * `end` is exclusive. The media fields are cleared because this clip plays a composition; `fields`
 * comes last and can override any of them.
 */
const wrapper = (from: number, end: number, fields: Partial<TimelineItem> = {}) =>
  makeClip('wrapper', 'V1', from, end, {
    type: 'composition',
    compositionId: 'inner',
    mediaId: undefined,
    sourceStart: 0,
    sourceEnd: undefined,
    sourceFps: undefined,
    ...fields,
  } as Partial<TimelineItem>)
/**
 * The generated ids are replaced by V1 and A1, the names that the clips below use for their
 * tracks.
 */
const tracks = ['V1', 'A1'].map(
  (id, order): Track => ({
    ...createTrack({ tracks: [], kind: id === 'V1' ? 'video' : 'audio', order }),
    id,
  }),
)
const composition = (id: string, items: TimelineItem[], fields: Partial<Composition> = {}): Composition => ({
  id,
  name: id,
  editorKind: 'sequence',
  items,
  tracks,
  fps: FPS,
  width: 1920,
  height: 1080,
  durationInFrames: 100,
  ...fields,
})

describe('frames through a compound clip', () => {
  // 30 frames at speed 2 from inner frame 60 show the inner frames 60 to 120.
  const map = (itemStart: number, itemDuration: number, fields: object = {}) =>
    mapThroughNestedWindow({
      itemStart,
      itemDuration,
      wrapperDuration: 30,
      wrapperSpeed: 2,
      wrapperSourceStart: 60,
      timelineFps: FPS,
      fallbackSourceFps: FPS,
      ...fields,
    })

  // Expected are start, length, and the frames cut before and after. An item from 50 to 150 loses
  // 10 and 30 around the window. At 60 fps, 60 inner frames last one second, or 15 timeline frames
  // at double speed. A length that comes to 0.1 still gets one frame.
  it.each([
    ['its whole window', 60, 60, {}, [0, 30, 0, 0]],
    ['more than its window', 50, 100, {}, [0, 30, 10, 30]],
    ['a composition at twice the rate', 60, 60, { fallbackSourceFps: 60 }, [0, 15, 0, 0]],
    ['less than a frame', 60, 0.2, {}, [0, 1, 0, 0]],
  ] as const)('%s', (_, start, duration, fields, [from, length, before, after]) => {
    expect(map(start, duration, fields)).toMatchObject({
      mappedFrom: from,
      mappedDuration: length,
      clippedStartFrames: before,
      clippedEndFrames: after,
    })
  })

  it('nothing outside the window', () => {
    // The first item ends at 60, where the window begins, and the second begins at 120, where it
    // ends: touching is not showing.
    expect([map(0, 60), map(120, 60)]).toEqual([undefined, undefined])
  })
})

it('trims the source of an inner clip to what shows, in its own frames', () => {
  // At speed 2 and 60 fps in a project of 30, each timeline frame uses 4 source frames. The
  // wrapper shows inner frames 20 to 70, so 10 frames of the clip are cut: the source starts at 40
  // and runs 200 on, to 240.
  const inner = makeClip('inner', 'V1', 10, 110, { sourceStart: 0, sourceEnd: 400, speed: 2, sourceFps: 60 })
  const outer = wrapper(300, 350, { sourceStart: 20 })
  expect(mapItemThroughWrapper(inner, outer, FPS, FPS)).toMatchObject({
    from: 0,
    durationInFrames: 50,
    sourceStart: 40,
    sourceEnd: 240,
  })
  expect(mapItemIntoParent(inner, outer, FPS, FPS)?.from).toBe(300)
  const reversed = { ...inner, isReversed: true } as TimelineItem
  // Played backward, the cut comes off the other end: 400 - 40 = 360, and 200 less is 160.
  expect(mapItemThroughWrapper(reversed, outer, FPS, FPS)).toMatchObject({ sourceStart: 160, sourceEnd: 360 })
})

it('pieces of a slow clip also run on when they are played backward', () => {
  const film = makeClip('film', 'V1', 0, 100, { sourceStart: 0, sourceEnd: 50, speed: 0.5 })
  // At half speed, 33 frames use 16.5 source frames. The left piece must end at exactly that
  // fraction, where the right one begins; rounding would skip or repeat part of a frame at the
  // join.
  const { left, right } = splitClip(film, 33, FPS)!
  const outer = wrapper(0, 100, { isReversed: true, sourceEnd: 100 } as never)
  // The reversed wrapper plays the right piece first, hence this order.
  const [first, last] = [right, left].map(
    (piece) => clipSourceTiming(mapItemThroughWrapper(piece, outer, FPS, FPS)!).sourceEnd,
  )
  expect([first, last]).toEqual([50, 16.5])
})

describe('sounds inside', () => {
  const collect = (items: TimelineItem[], compositions: Composition[], path?: string[]) =>
    collectOwnedAudioSources(
      items,
      tracks,
      FPS,
      new Map([['media', 25]]),
      new Map(compositions.map((entry) => [entry.id, entry])),
      path,
    ).map((source) => [source.itemId, source.from, source.durationInFrames, source.sourceStart])

  it('are found through two levels, each at its place', () => {
    const deep = composition('deep', [makeClip('sound', 'A1', 0, 100, { sourceStart: 0 })])
    const inner = composition('inner', [
      wrapper(10, 60, { id: 'w2', compositionId: 'deep', sourceStart: 5 } as never),
    ])
    // The outer clip starts at inner frame 20, which is 10 frames into `w2`; with its own start of
    // 5 that gives 15 in the deepest composition. The plain video clip counts as a source too.
    const items = [wrapper(200, 230, { sourceStart: 20 }), makeClip('plain', 'V1', 0, 50)]
    expect(collect(items, [deep, inner])).toEqual([
      ['sound', 200, 30, 15],
      ['plain', 0, 50, 0],
    ])
  })

  it('are none for footage without a sound track', () => {
    const isSilentMedia = vi.spyOn(documentPorts, 'isSilentMedia').mockReturnValue(true)
    // The same kind of clip does count in the case above, so only the mocked answer makes the
    // difference.
    expect(collect([makeClip('silent', 'V1', 0, 50)], [])).toEqual([])
    isSilentMedia.mockRestore()
  })

  it('are those that one hears', () => {
    const pair = { linkedGroupId: 'pair' }
    const inner = composition('inner', [
      makeClip('carried', 'V1', 0, 50, pair),
      makeClip('sound', 'A1', 0, 50, pair),
    ])
    const muted = composition('inner', inner.items, {
      tracks: tracks.map((track) => ({ ...track, muted: true })),
    })
    // Linked picture and sound clips count once, not twice.
    expect(collect([wrapper(0, 50)], [inner])).toHaveLength(1)
    expect(collect([wrapper(0, 50)], [muted])).toEqual([])
    expect(collect([wrapper(0, 50, { embeddedAudioMuted: true })], [inner])).toEqual([])
  })

  it('end where a composition would play inside itself', () => {
    const loop = composition('inner', [makeClip('sound', 'A1', 0, 100), wrapper(0, 100)])
    // The composition contains a clip of itself: its sound is collected on the first pass, and the
    // second is refused.
    expect(collect([wrapper(0, 100)], [loop])).toHaveLength(1)
    // With the id already on the path, not even the first pass is made. An unknown composition
    // also gives an empty list.
    expect(collect([wrapper(0, 100)], [loop], ['inner'])).toEqual([])
    expect(collect([wrapper(0, 100)], [])).toEqual([])
  })
})

it('tells what a compound clip shows and sounds like', () => {
  const inner = composition('inner', [makeClip('video', 'V1', 0, 50, { sourceStart: 7 })])
  const describe = (items: TimelineItem[]) =>
    describeCompoundSources(items, tracks, undefined, new Map(), new Map([['inner', inner]]))
  // The visual source is the video inside the compound clip, not the wrapper. Its sound comes
  // before the song, so it gives the audio media, and the two together make multiple sources.
  expect(describe([wrapper(0, 50), makeClip('music', 'A1', 0, 50, { mediaId: 'song' })])).toMatchObject({
    visualMediaId: 'media',
    audioMediaId: 'media',
    hasMultipleOwnedAudioSources: true,
    visualSource: { itemId: 'video', sourceStart: 7 },
  })
  expect(describe([])).toMatchObject({ hasOwnedAudio: false, visualSource: undefined })
})
