/*
 * Checks how a reversed clip gets a copy rendered backwards and how that copy then stands in for
 * it. The first tests cover what is settled before a render: length, key, frame size and
 * composition. The later ones go the other way: they put a clip on its copy and compare, frame by
 * frame, the source pictures that both show. The clips come from `clipOf`, which gives 30 timeline
 * frames over source frames 20 to 50 at equal rates, so that expected numbers can be worked out by
 * hand.
 */
import { expect, it } from 'vitest'
import { itemSourceTimeAt } from '@/animation/values/source-time'
import type { ItemPatch } from '@/document/core/item-patch'
import { makeClip } from '@/document/core/timeline-fixture'
import type { VideoItem } from '@/document/records'
import {
  buildReverseConformComposition,
  conformFrameSize,
  reverseConformDuration,
  reverseConformKey,
  reverseConformSource,
} from './reverse-conform'

const clipOf = (fields: ItemPatch = {}) =>
  makeClip('clip', 'V1', 10, 40, {
    sourceStart: 20,
    sourceEnd: 50,
    sourceDuration: 250,
    sourceFps: 30,
    sourceWidth: 1921,
    sourceHeight: 1080,
    isReversed: true,
    ...fields,
  }) as VideoItem

it('knows how long the copy is', () => {
  // Without a length of its own the clip falls back on its source window. To frame 90 that is 60
  // source frames at speed 2, so 30. Without an end the 250 frames of the source count: (250 - 30)
  // / 2 = 110. With neither, the length is unknown.
  const unknown = { durationInFrames: 0, sourceStart: 30, speed: 2 }
  expect(reverseConformDuration(clipOf({ durationInFrames: 90.4 }), 30)).toBe(90)
  expect(reverseConformDuration(clipOf({ ...unknown, sourceEnd: 90 }), 30)).toBe(30)
  expect(reverseConformDuration(clipOf({ ...unknown, sourceEnd: undefined }), 30)).toBe(110)
  expect(
    reverseConformDuration(clipOf({ ...unknown, sourceEnd: undefined, sourceDuration: undefined }), 30),
  ).toBe(0)
})

it('names equal copies alike and others apart', async () => {
  const key = await reverseConformKey(clipOf(), 30, 'preview', false)
  expect(key).toMatch(/^v4-preview-[0-9a-f]{64}$/)
  // Place, label and id don't change the pictures, so a moved or duplicated clip finds the copy
  // that exists.
  expect(await reverseConformKey(clipOf({ id: 'other', from: 400, label: 'b' }), 30, 'preview', false)).toBe(
    key,
  )
  const others = await Promise.all([
    reverseConformKey(clipOf(), 30, 'preview', true),
    reverseConformKey(clipOf(), 25, 'preview', false),
    reverseConformKey(clipOf(), 30, 'export', false),
    ...[{ mediaId: 'b' }, { sourceStart: 19 }, { speed: 2 }, { sourceFps: 25 }, { sourceWidth: 640 }].map(
      (fields) => reverseConformKey(clipOf(fields), 30, 'preview', false),
    ),
    reverseConformKey(clipOf({ mediaId: undefined, src: 'blob:a' }), 30, 'preview', false),
    reverseConformKey(clipOf({ mediaId: undefined, src: 'blob:b' }), 30, 'preview', false),
  ])
  expect(new Set([key, ...others]).size).toBe(others.length + 1)
  // An export ignores the proxy setting, so this equals the third key above, made without a proxy.
  expect(await reverseConformKey(clipOf(), 30, 'export', true)).toBe(others[2])
})

it('renders the clip alone, or its whole source at the rate of the source', () => {
  // The width of 1921 is odd and loses a pixel for export.
  expect([conformFrameSize(clipOf(), 'export'), conformFrameSize(clipOf(), 'preview')]).toEqual([
    { width: 1920, height: 1080 },
    { width: 960, height: 540 },
  ])
  // An earlier copy on the clip must not leak into the composition, or the new copy would be
  // rendered from the old one.
  const old = clipOf({ reverseConformSrc: 'blob:old' })
  const { tracks, ...settings } = buildReverseConformComposition(old, 30, 'export', false)
  expect(settings).toMatchObject({ fps: 30, width: 1920, height: 1080, durationInFrames: 30 })
  const item = tracks[0]!.items[0]!
  expect(item).toMatchObject({ id: 'clip:reverse-conform', from: 0, sourceStart: 20, sourceEnd: 50 })
  expect(item).not.toHaveProperty('reverseConformSrc')
  // Speed 3 and the window are left out at source level: all 250 source frames run one by one at
  // 25 a second, so that clips with other windows or speeds can use the same copy.
  const whole = buildReverseConformComposition(clipOf({ sourceFps: 25, speed: 3 }), 30, 'preview', true)
  expect([whole.fps, whole.durationInFrames]).toEqual([25, 250])
  expect(whole.tracks[0]!.items[0]).toMatchObject({ sourceStart: 0, sourceEnd: 250, speed: 1 })
})

/** The source frame that each frame of a clip shows. */
const shown = (clip: VideoItem, fps: number) =>
  Array.from({ length: clip.durationInFrames }, (_, frame) => {
    // A clip on a copy may have another source rate than before, so seconds are turned into frames
    // at the rate of the clip at hand.
    const rate = clip.sourceFps ?? fps
    return Math.round(itemSourceTimeAt(clip, clip.from + frame, fps) * rate)
  })

// The last case has lost 4 frames on its left. As it plays backwards, these are the last ones of
// its window, so `sourceEnd` falls from 50 to 46 while the copy is entered 4 frames late.
it.each([
  { speed: 1 },
  { speed: 2, sourceEnd: 80 },
  { speed: 1, from: 14, durationInFrames: 26, sourceEnd: 46, reverseConformLocalStart: 4 },
])('shows from a copy what the clip shows backwards: %o', (fields) => {
  const clip = clipOf({
    ...fields,
    reverseConformSrc: 'full',
    reverseConformPreviewSrc: 'small',
    reverseConformPreviewUsesProxy: true,
    reverseConformPreviewIsSourceLevel: true,
    reverseConformPreviewSourceDuration: 250,
  })
  const fromWhole = reverseConformSource(clip, 30, { mode: 'preview', useProxy: true })
  expect(fromWhole).toMatchObject({ src: 'small', audioSrc: 'small' })
  // Frame n of the whole copy holds source frame 249 - n. The plain clip begins at copy frame 200,
  // which is source frame 49.
  expect(shown(fromWhole, 30).map((frame) => 249 - frame)).toEqual(shown(clip, 30))

  // The full copy was rendered from the clip before the cut, so its frames are looked up in what
  // the uncut clip shows.
  const uncut = clipOf({ speed: fields.speed, ...(fields.speed === 2 && { sourceEnd: 80 }) })
  const fromCopy = reverseConformSource(clip, 30, { mode: 'export', useProxy: false })
  expect(fromCopy.src).toBe('full')
  expect(shown(fromCopy, 30).map((frame) => shown(uncut, 30)[frame])).toEqual(shown(clip, 30))
})

it('takes the copy that fits the render, or the clip itself', () => {
  const srcOf = (fields: ItemPatch, mode: 'preview' | 'export', useProxy = false) =>
    reverseConformSource(clipOf({ src: 'own', ...fields }), 30, { mode, useProxy }).src
  // A small copy made from a proxy gives way to a full one unless the preview asks for proxies. An
  // export doesn't take it even when nothing else exists.
  const small = { reverseConformPreviewSrc: 'small', reverseConformPreviewUsesProxy: true }
  expect(srcOf({}, 'preview')).toBe('own')
  expect(srcOf(small, 'export')).toBe('own')
  expect(srcOf(small, 'preview')).toBe('small')
  expect(srcOf({ ...small, reverseConformSrc: 'full' }, 'preview')).toBe('full')
  expect(srcOf({ ...small, reverseConformSrc: 'full' }, 'preview', true)).toBe('small')
})
