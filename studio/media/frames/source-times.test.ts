/*
 * Checks which sources are on screen at a frame, and at what second, with small tracks built by
 * hand. Sources are named after their clips and times are cut to tenths, so an expected pair can
 * be worked out from the clip's start, speed and offset.
 */
import { expect, it } from 'vitest'
import { makeLayer } from '@/animation/values/layer-fixture'
import type { Composition, TimelineItem, Track, Transition } from '@/document/records'
import { visibleVideosAt } from './source-times'

const FPS = 10
const video = (id: string, fields: Partial<TimelineItem> = {}) =>
  makeLayer(id, {}, { type: 'video', src: `${id}.mp4`, sourceFps: FPS, sourceStart: 0, ...fields })
const track = (id: string, items: TimelineItem[], fields: Partial<Track> = {}) =>
  ({ id, visible: true, items, ...fields }) as Track
const secondsAt = (
  tracks: Track[],
  frame: number,
  lookup: Omit<Parameters<typeof visibleVideosAt>[3], 'resolveItemSrc'>,
) =>
  visibleVideosAt(tracks, frame, FPS, { ...lookup, resolveItemSrc: ({ src }) => src }).map(
    // In tenths, as long as a frame.
    ({ src, seconds }) => [src, Math.floor(seconds * FPS) / FPS],
  )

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
    track('V2', [video('a', { speed: 2 })]),
    track('V3', [video('off')], { visible: false }),
  ]
  // Frame 10 is 1 s on the timeline. The first clip began at frame 5 and stands at 0.5 s; the
  // composition stands at its frame 20, which is 1 s at its own 20 frames a second; double speed
  // gives 2 s. The late clip and the invisible track add nothing.
  const seconds = secondsAt(tracks, 10, {
    resolveComposition: (id) => (id === 'nested' ? (nested as Composition) : undefined),
  })
  expect(seconds).toEqual([
    ['a.mp4', 0.5],
    ['inner.mp4', 1],
    ['a.mp4', 2],
  ])
})

it('finds both clips under a transition, beyond their ends', () => {
  const clips = [video('a', { durationInFrames: 60 }), video('b', { from: 60, sourceStart: 20 })]
  const fade = { leftClipId: 'a', rightClipId: 'b', durationInFrames: 20, alignment: 0.5 } as Transition
  const lookup = { transitions: [fade], resolveComposition: () => undefined }
  const tracks = [track('V1', clips)]
  // The 20 frames lie half on either side of the cut at 60, so both clips show from 50 up to, but
  // not including, 70. At 50 the right clip is 10 frames before its start, at source frame 10,
  // thus 1 s.
  expect([49, 50, 69, 70].map((frame) => Object.fromEntries(secondsAt(tracks, frame, lookup)))).toEqual([
    { 'a.mp4': 4.9 },
    { 'a.mp4': 5, 'b.mp4': 1 },
    { 'a.mp4': 6.9, 'b.mp4': 2.9 },
    { 'b.mp4': 3 },
  ])
})
