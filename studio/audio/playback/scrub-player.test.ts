/*
 * Checks what is heard when the playhead is dragged: which clip is picked at a frame, with what
 * gain, which second of its source is read and for how long. Clips are plain records of 60 frames
 * at 30 fps, so a frame divided by 30 is the expected second wherever speed, reversal and cuts
 * play no part.
 */
import { expect, it, onTestFinished } from 'vitest'
import { shiftItemKeyframes } from '@/document/core/keyframe-lanes'
import { makeClip } from '@/document/core/timeline-fixture'
import type { Composition, TimelineItem, Track } from '@/document/records'
import { cutClip } from '@/editing/clips/cuts'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { soundTrack } from '../mixdown/mix-fixture'
import { pickScrubSource, scrubSourceTime, scrubWindowPeaks } from './scrub-player'

const FPS = 30
const clip = (id: string, trackId: string, fields = {}) =>
  ({ ...makeClip(id, trackId, 0, 60), mediaId: `m-${id}`, ...fields }) as TimelineItem
const pick = (
  items: TimelineItem[],
  tracks: Track[],
  frame = 30,
  findComposition?: (id: string) => Composition | undefined,
) => pickScrubSource(frame, items, tracks, FPS, () => 10, findComposition)

it('hears a sound clip before the sound of a video above it', () => {
  // The higher `order` puts `A1` below `v1`, and its sound clip is still preferred.
  const tracks = [soundTrack('v1'), soundTrack('A1', { order: 5 })]
  const items = [clip('film', 'v1'), clip('music', 'A1', { volume: -20 })]
  // Frame 30 at 30 fps is second 1, and the -20 dB of the clip are a gain of 0.1.
  expect(pick(items, tracks)).toMatchObject({ item: { id: 'music' }, timeSeconds: 1 })
  expect(pick(items, tracks)!.gain).toBeCloseTo(0.1)
  expect(pick(items, [tracks[0]!, { ...tracks[1]!, muted: true }])!.item.id).toBe('film')
})

it('hears the film below one without sound', () => {
  const { replaceMediaItems } = MediaLibraryStore.getState()
  // Only `mute` has a record in the library; `film` has none and still counts as having sound.
  replaceMediaItems([{ id: 'm-mute', mimeType: 'video/mp4' } as MediaMetadata])
  // The library store is shared, so the record must not stay for other tests.
  onTestFinished(() => replaceMediaItems([]))
  const tracks = [soundTrack('v1'), soundTrack('v2', { order: 5 })]
  expect(pick([clip('mute', 'v1')], tracks)).toBeNull()
  expect(pick([clip('mute', 'v1'), clip('film', 'v2')], tracks)!.item.id).toBe('film')
})

it('hears nothing beside a solo track that is silent there', () => {
  // No clip lies on the solo track, yet it silences the other one.
  const tracks = [soundTrack('v1'), soundTrack('A1', { solo: true })]
  expect(pick([clip('film', 'v1')], tracks)).toBeNull()
})

it('goes into compound clips', () => {
  // The inner timeline has its own rate: outer frame 30 is second 1, which is inner frame 15, and
  // that is second 1 of the source again.
  const inner = {
    id: 'inner',
    fps: 15,
    items: [clip('inside', 'A1', { volume: -20 })],
    tracks: [soundTrack('A1')],
  } as Composition
  const compound = {
    ...makeClip('compound', 'v1', 0, 60),
    type: 'composition',
    mediaId: undefined,
    sourceFps: undefined,
    compositionId: 'inner',
    volume: -20,
  } as TimelineItem
  const heard = pick([compound], [soundTrack('v1')], 30, () => inner)
  expect(heard).toMatchObject({ item: { id: 'inside' }, timeSeconds: 1 })
  // Both volumes of -20 dB count: 0.1 × 0.1.
  expect(heard!.gain).toBeCloseTo(0.01)
  // `deep` holds the compound clip itself, so it would go on without end. The lookup gives it out
  // until the wanted depth and then `inner`: 64 levels are searched, the 65th is not.
  const deep = { ...inner, items: [compound], tracks: [soundTrack('v1')] }
  const isFound = (depth: number) => {
    let level = 0
    return pick([compound], deep.tracks, 0, () => (++level < depth ? deep : inner)) !== null
  }
  expect([isFound(64), isFound(65)]).toEqual([true, false])
})

// Behind the end, the last frame, 59, is held. The source end is exclusive, so a clip reversed
// over 0 to 100 starts at frame 99. At double speed, 30 frames pass 60 of the source, which is 2
// s.
it.each([
  ['its first frame', 0, {}, 0],
  ['behind its end', 90, {}, 59 / 30],
  ['a reversed clip', 0, { isReversed: true, sourceStart: 0, sourceEnd: 100 }, 99 / 30],
  ['double speed', 30, { speed: 2 }, 2],
])('reads the source at %s', (_name, frame, fields, seconds) => {
  expect(scrubSourceTime(clip('a', 'A1', fields), frame, FPS, 10)).toBeCloseTo(seconds)
  expect(scrubSourceTime(clip('a', 'A1', fields), frame, FPS, 0)).toBeNull()
})

it('hears a cut clip with speed keys as the whole one', () => {
  // The speed rises from 1 at frame 0 to 3 at frame 50, so the cut at 31 falls within the ramp.
  const lane = {
    property: 'speedRamp',
    keyframes: [0, 50].map((frame) => ({
      id: `${frame}`,
      frame,
      value: 1 + frame / 25,
      easing: 'linear' as const,
    })),
  }
  const keys = { itemId: 'a', properties: [lane] }
  const whole = clip('a', 'A1')
  const { left, right } = cutClip(whole, 31, keys, { fps: FPS })!
  // Keys count from the start of their clip, so those of the right piece are shifted by the 31
  // frames cut off.
  const cutKeys = [keys, shiftItemKeyframes(keys, right.id, 31)]
  const tracks = [soundTrack('A1')]
  // One frame on each side of the cut.
  for (const frame of [10, 40]) {
    const heard = pickScrubSource(frame, [whole], tracks, FPS, () => 10, undefined, [keys])
    const cut = pickScrubSource(frame, [left, right], tracks, FPS, () => 10, undefined, cutKeys)
    expect(cut!.timeSeconds).toBeCloseTo(heard!.timeSeconds)
    // Shows that the speed keys count at all: without them both times would be equal to the
    // frame's second.
    expect(heard!.timeSeconds).toBeGreaterThan(frame / FPS)
  }
})

it('is over where the clip is, unless the next piece goes on', () => {
  // The left piece holds frames 0 to 30, so at frame 30 only one frame is left, unless the right
  // piece carries the sound on.
  const { left, right } = cutClip(clip('a', 'A1'), 31, undefined, { fps: FPS })!
  const lengthAt = (frame: number, items: TimelineItem[]) =>
    pick(items, [soundTrack('A1')], frame)!.lengthSeconds
  expect(lengthAt(30, [left])).toBeCloseTo(1 / 30)
  expect(lengthAt(30, [left, right])).toBe(lengthAt(10, [left]))
})

it('measures both sides in a short stretch of the slice', () => {
  const sides = [Float32Array.of(0, 0.2, -0.9, 1), Float32Array.of(0.5, 0.1, 0, 0)]
  // At 2 samples a second, a window of 1 s from 10.5 holds samples 1 and 2 of a slice that begins
  // at 10. The 0.5 before and the 1 after stay out, and -0.9 counts by its size.
  const buffer = {
    sampleRate: 2,
    length: 4,
    numberOfChannels: 2,
    getChannelData: (side: number) => sides[side],
  }
  const peaksAt = (timeSeconds: number) =>
    scrubWindowPeaks({
      buffer: buffer as object as AudioBuffer,
      sliceStartTimeSeconds: 10,
      timeSeconds,
      windowSeconds: 1,
    })
  expect(peaksAt(10.5)).toEqual({ left: expect.closeTo(0.9), right: expect.closeTo(0.1) })
  // Second 12 is sample 4, just past the slice.
  expect(peaksAt(12)).toEqual({ left: 0, right: 0 })
})
