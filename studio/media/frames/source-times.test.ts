import { expect, it } from 'vitest'
import { makeLayer } from '@/animation/values/layer-fixture'
import type { Composition, TimelineItem, Track, Transition } from '@/document/records'
import {
  clipDecoderPrewarmEntries,
  clipRangeDecoderPrewarmEntries,
  planVideoPreseek,
  resolveVideoSourceTimesAt,
} from './source-times'

const FPS = 10
const video = (id: string, fields: Partial<TimelineItem> = {}) =>
  makeLayer(id, {}, { type: 'video', src: `${id}.mp4`, sourceFps: FPS, sourceStart: 0, ...fields })
const track = (id: string, items: TimelineItem[], fields: Partial<Track> = {}) =>
  ({ id, visible: true, items, ...fields }) as Track

it('finds the source times on screen, through nested compositions', () => {
  const nested = {
    id: 'nested',
    fps: 20,
    tracks: [track('V1', [])],
    items: [video('inner', { sourceFps: 20 })],
  }
  const compound = (id: string, fields = {}) =>
    makeLayer(id, {}, { type: 'composition', compositionId: 'nested', sourceFps: 20, ...fields })
  const tracks = [
    track('V1', [video('a', { from: 5 }), video('late', { from: 90 }), compound('c')]),
    track('V2', [video('a', { speed: 2 }), video('unknown', { sourceFps: undefined })]),
    track('V3', [video('off')], { visible: false }),
  ]
  const times = resolveVideoSourceTimesAt(tracks, 10, FPS, {
    requireExplicitSourceFps: true,
    resolveComposition: (id) => (id === 'nested' ? (nested as unknown as Composition) : undefined),
    resolveItemSrc: (item) => item.src,
  })
  expect(Object.fromEntries(times)).toEqual({ 'a.mp4': [0.5, 2], 'inner.mp4': [1] })
})

it('finds both clips under a transition, beyond their ends', () => {
  const clips = [video('a', { durationInFrames: 60 }), video('b', { from: 60, sourceStart: 20 })]
  const fade = { leftClipId: 'a', rightClipId: 'b', durationInFrames: 20, alignment: 0.5 } as Transition
  const lookup = { transitions: [fade], resolveComposition: () => undefined }
  const tracks = [track('V1', clips)]
  const timesAt = (frame: number) =>
    Object.fromEntries(
      resolveVideoSourceTimesAt(tracks, frame, FPS, { ...lookup, resolveItemSrc: ({ src }) => src }),
    )
  expect([49, 50, 69, 70].map(timesAt)).toEqual([
    { 'a.mp4': [4.9] },
    { 'a.mp4': [5], 'b.mp4': [1] },
    { 'a.mp4': [6.9], 'b.mp4': [2.9] },
    { 'b.mp4': [3] },
  ])
})

it('names where the decoders of clips begin', () => {
  const clips = [video('a', { sourceStart: 3 }), makeLayer('shape')]
  expect(clipDecoderPrewarmEntries(clips, 2, FPS)).toEqual([{ src: 'a.mp4', timestamp: 0.5 }])
  const slow = [video('slow', { speed: 0.5 })]
  const entries = clipRangeDecoderPrewarmEntries(slow, 0, 4, FPS)
  expect(entries.map(({ timestamp }) => timestamp)).toEqual([0, 0.1])
})

it('looks ahead for retimed clips', () => {
  const tracks = [track('V1', [video('plain', { from: 11 }), video('fast', { from: 14, speed: 2 })])]
  expect(planVideoPreseek(tracks, 10, 3)).toBeNull()
  expect(planVideoPreseek(tracks, 10, 4)).toEqual({
    itemIds: ['fast'],
    visibilityFrame: 14,
    preseekFrame: 14,
  })
})
