/*
 * Holds each timeline check against its limits, with values just inside and just outside them. The
 * layers are built so that a case breaks one rule at a time, and the expected frame and layer show
 * where a finding must point.
 */
import { expect, it } from 'vitest'
import type { ItemPatch } from '@/document/core/item-patch'
import type { Marker, TimelineItem } from '@/document/records'
import { makeLayer, makeView } from '../review-fixture'
import { checkCutsOnBeat, checkEndCard, checkLightingJumps, checkSound } from './timeline-checks'

const picture = makeLayer('picture', 'video', { durationInFrames: 100 })

/**
 * By default the sound starts with the picture, so its length alone decides whether it outlasts
 * the 100 frames.
 */
function sound(length: number, fields: ItemPatch = {}): TimelineItem {
  return makeLayer('bed', 'audio', { trackId: 'A1', durationInFrames: length, ...fields })
}

it.each<[string, TimelineItem[], string[]]>([
  ['a frame too long', [picture, sound(101)], ['sound_past_picture 100 bed']],
  ['alone', [sound(101)], []],
  ['at the highest gain', [picture, sound(100, { volume: 6 })], []],
  ['over it', [picture, sound(100, { volume: 6.5 })], ['loud_clip undefined bed']],
  ['missing', [picture], ['no_sound undefined undefined']],
])('judges sound %s', (_, items, expected) => {
  const found = checkSound(makeView(items), 'social')
  expect(found.map(({ code, frame, itemId }) => `${code} ${frame} ${itemId}`)).toEqual(expected)
})

// At 30 fps, 90 frames are exactly 3 s, 91 are 3.03 s and past the tolerance, and 30 are 1 s and
// too short.
it.each([
  [90, 'promo', []],
  [91, 'promo', ['fail']],
  [30, 'other', ['warn']],
] as const)('holds an end card of %d frames to its time in a %s video', (length, kind, severities) => {
  const beat = (id: string, from: number, durationInFrames: number) =>
    makeLayer(id, 'composition', { from, durationInFrames, compositionId: id })
  const view = makeView([beat('Hook', 0, 60), beat('Outro', 60, length)])
  expect(checkEndCard(view, kind).map(({ severity }) => severity)).toEqual(severities)
})

it('holds cuts against the beats of the music', () => {
  // Each clip has its own media, as a join within one source would not count as a cut.
  const clip = (id: string, from: number) =>
    makeLayer(id, 'video', { from, durationInFrames: 30, mediaId: id })
  const view = makeView([clip('a', 0), clip('b', 30), clip('c', 60), sound(90)])
  const beat = (frame: number): Marker => ({ id: `${frame}`, frame, color: '#fff', clipId: 'bed' })
  expect(checkCutsOnBeat(view, [])).toEqual([])
  // The cut at 30 is one frame off and passes. The marker at 60 has a label that names no bar, so
  // the cut there is measured against 57.
  const [finding, ...others] = checkCutsOnBeat(view, [beat(31), beat(57), { ...beat(60), label: 'Intro' }])
  expect(others).toEqual([])
  expect(finding).toMatchObject({ frame: 60, itemId: 'c' })
  expect(finding!.message).toContain("is 3 frames off the music's beat (frame 57)")
  expect(checkCutsOnBeat(view, [beat(31), beat(57), { ...beat(60), label: 'Bar 2' }])).toEqual([])
  // With nothing but bars marked there are no beats to judge by, although the cuts are 15 frames
  // away.
  expect(checkCutsOnBeat(view, [{ ...beat(45), label: 'Bar 1' }])).toEqual([])
})

it('finds lights that go out over a lit layer', () => {
  const logo = makeLayer('logo', 'text', { threeD: true, from: 10, durationInFrames: 60 })
  // The logo shows from 10 to 70: a light of 80 frames spans it, one of 40 ends in the middle.
  const light = (from: number, length: number) =>
    makeLayer('key', 'light', { from, durationInFrames: length, light: { lightType: 'spot' } })
  expect(checkLightingJumps(makeView([logo, light(0, 80)]))).toEqual([])
  const [finding] = checkLightingJumps(makeView([logo, light(0, 40)]))
  expect(finding).toMatchObject({ severity: 'fail', frame: 40, itemId: 'key' })
  expect(finding!.message).toMatch(
    /^the light “key” ends at 1\.33 s while “logo”, .* from 0\.33 s to 2\.33 s/,
  )
})
