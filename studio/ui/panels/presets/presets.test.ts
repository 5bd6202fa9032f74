/*
 * Tests the helpers behind the preset and effect tiles, from refusals, toasts and apply options to
 * the pictures that stand for an animation. Before each test the timeline is emptied and a notice
 * presenter is installed that writes into the shared array told, so toasts can be compared as
 * plain strings. Translation is replaced by a function that returns its key, which keeps the
 * expectations free of wording. Small builders make the lanes and behaviours for the table of
 * saved animations.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { findPreset } from '@/animation/presets/catalogue'
import type { SavedMotion, SavedText } from '@/animation/presets/records'
import { installNoticePresenter } from '@/base/notices'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { ItemType } from '@/document/records'
import { effectPreviewStage } from './effect-preview'
import { presetAppliedToast, presetUnavailableReason } from './preset-outcome'
import { presetPreviewStyle } from './preset-preview-style'
import { presetApplyOptions } from './preset-settings'
import { savedMotionPicture } from './saved-motion'
import { textPresetPose } from './text-preset-tiles'

/**
 * The assertion isn't checked at run time, so the ids used here have to be in the catalogue.
 */
const presetOf = (id: string) => findPreset(id).preset!
const nameKey = (key: string) => key
const told: string[] = []

beforeEach(() => {
  fillTimeline({ items: [] })
  // Emptied in place, because the presenters of all tests push into this one array.
  told.length = 0
  installNoticePresenter(({ kind, title }) => told.push(`${kind} ${title}`))
})

test('the picture covers the stage of an effect preview', () => {
  const effects = [{ gpuEffectType: 'gpu-invert', params: {} }]
  const square = { width: 100, height: 100 }
  const { original, processed } = effectPreviewStage('plate', square, effects, { width: 320, height: 180 })
  // The square is scaled by 3.2, the larger of 320 / 100 and 180 / 100, so it runs over the stage
  // in height instead of leaving bars at the sides.
  expect(original.item.transform).toMatchObject({ width: 320, height: 320 })
  expect(original.item.effects).toBeUndefined()
  expect(processed.item.effects).toMatchObject([{ id: 'preview-0', effect: effects[0] }])
})

// A row holds the preset, the types of the chosen clips and the expected reason, where null means
// that it can be applied. One unfit clip refuses the whole choice: the fade passes on video alone
// but not once audio is added.
test.each([
  ['text:rise', [], 'editor.animatePresets.selectClipFirst'],
  ['text:rise', ['video'], 'presets.saved.textOnly'],
  ['motion:fade-in', ['video'], null],
  ['motion:pop-in', ['video', 'text'], 'editor.animatePresets.scalesText'],
  ['motion:fade-in', ['video', 'audio'], 'editor.animatePresets.incompatibleProperty'],
])('%s on %j is refused with %s', (id, types, reason) => {
  const clips = types.map((type) =>
    makeClip(type, type === 'audio' ? 'A1' : 'V1', 0, 100, { type: type as ItemType }),
  )
  expect(presetUnavailableReason(presetOf(id), clips, nameKey)).toBe(reason)
})

test('the weightiest outcome is told', () => {
  const result = { itemId: 'a', presetId: 'p' }
  const applied = { ...result, status: 'applied', applicationId: 'x' } as const
  const skipped = (reason: 'no_room' | 'transition_region') =>
    ({ ...result, status: 'skipped', reason }) as const
  // A spy in place of plain nameKey, so that the values passed along with the key can be checked
  // too.
  const translate = vi.fn(nameKey)
  presetAppliedToast([skipped('no_room'), skipped('transition_region')], 'Rise', translate)
  presetAppliedToast([{ ...applied, skippedParts: ['blur'], replaced: ['Pop'] }], 'Rise', translate)
  presetAppliedToast([{ ...applied, replaced: ['Pop', 'Pop'] }, skipped('no_room')], 'Rise', translate)
  // One toast for each call, in order: a blocked transition goes before missing room, parts left
  // out go before a replaced preset, and a replacement is told even though a second clip was
  // skipped.
  expect(told).toEqual([
    'warning editor.animatePresets.transitionBlocked',
    'info presets.saved.leftOut',
    'success presets.saved.appliedReplacing',
  ])
  // Pop was replaced on two counts but is named once.
  expect(translate).toHaveBeenLastCalledWith('presets.saved.appliedReplacing', {
    name: 'Rise',
    replaced: 'Pop',
  })
})

test('settings scale the length of a preset and leave what was not changed to it', () => {
  const rise = presetOf('text:rise')
  // A scale of 1 and an absent stagger both mean unchanged, so none of them shows up in the
  // options.
  expect(presetApplyOptions(rise, { durationScale: 1, intensityScale: 1 })).toEqual({})
  // The preset's own length comes to about 18 frames on this canvas, which a scale of 2 turns into
  // 36.
  expect(presetApplyOptions(rise, { durationScale: 2, intensityScale: 0.5, staggerFrames: 12 })).toEqual({
    durationFrames: 36,
    intensity: 0.5,
    staggerFrames: 12,
  })
})

test('a card that only fades has a ramp in place of outlines', () => {
  expect(presetPreviewStyle({ motion: 'enter', from: { opacity: 0 } })).toMatchObject({
    ghosts: null,
    ramp: 'in',
  })
  // This pose fades as well, but because it also moves it gets outlines and no ramp.
  expect(presetPreviewStyle({ motion: 'exit', to: { x: -1, opacity: 0 } })).toMatchObject({
    ghosts: { near: { x: -0.5 } },
    variables: { '--mpv-to-x': '-100%', '--mpv-far-x': '-100%' },
    ramp: null,
  })
})

test('a sample text holds only what the preset gives it', () => {
  const pose = (id: string) => {
    const preset = presetOf(id)
    // The throw narrows the type to what textPresetPose takes, and names the id should the
    // catalogue no longer fit.
    if (preset.library !== 'text' || 'entry' in preset) throw new Error(id)
    return textPresetPose(preset, 'Title', { width: 320, height: 180, fontSize: 40 }).item
  }
  expect(pose('text:rise')).toMatchObject({ textMotion: { in: { presetId: 'rise' } } })
  // A preset told through textMotion must not bring an empty list of animators along.
  expect(pose('text:rise')).not.toHaveProperty('textAnimators')
  expect(pose('text:waterfall').textAnimators).toHaveLength(1)
})

/**
 * The index of a value serves as its time: keys(-1, 0) has -1 at t 0 and 0 at t 1.
 */
const keys = (...values: number[]) => values.map((value, t) => ({ t, value, easing: 'linear' as const }))
/**
 * Returns a whole piece of content, ready to be spread over the empty one; a row with two lanes
 * therefore joins their lanes arrays.
 */
const lane = (property: string, ...values: number[]) => ({ lanes: [{ property, keys: keys(...values) }] })
const rule = (type: string, targetProperty: string) => ({ type, targetProperty })

// A row holds the expected motion, the further fields of the picture, and the content that
// replaces the empty parts. The slide fades too, yet is shown as a slide, since a move outweighs a
// change of opacity.
test.each<[string, object, object]>([
  ['fade', {}, lane('opacity', -1, 0)],
  ['slide', { angle: 90 }, { lanes: [...lane('y', -0.5, 0).lanes, ...lane('opacity', -1, 0).lanes] }],
  ['shake', {}, lane('x', 0, 0.1, -0.1, 0)],
  ['bounce', {}, lane('y', -0.5, 0, -0.1, 0)],
  ['scale-up', {}, lane('width', -1, 0)],
  ['scale-down', {}, { vectorLanes: [{ property: 'scale', keys: keys(1, 0).map(pointKey) }] }],
  ['pulse', {}, lane('height', 0, 0.2, 0)],
  ['spin', {}, lane('rotation', 0, 360)],
  ['wobble', {}, lane('rotation', 0, 9, -9, 0)],
  ['drift', {}, { behaviours: [rule('oscillate', 'position')] }],
  ['wiggle', {}, { behaviours: [rule('wiggle', 'x')] }],
  ['micro-shake', {}, { behaviours: [rule('wiggle', 'position'), rule('wiggle', 'rotation')] }],
])('a saved animation that does a %s is shown doing so', (motion, details, kept) => {
  // The cast is needed because only the fields that savedMotionPicture reads are filled in.
  const content = {
    kind: 'motion',
    lanes: [],
    vectorLanes: [],
    behaviours: [],
    ...kept,
  } as unknown as SavedMotion
  const picture = savedMotionPicture({ slot: 'in', entry: { capture: 'relative', content } })
  expect(picture).toEqual({ motion, ...details })
})

test('a saved text animation that ends with its letters rising goes up', () => {
  // In the out slot a letter goes from rest to the offset, so y runs from 0 to -0.5. That is
  // upward on a screen, and the angle is -90.
  const animators = [{ properties: { position: [0, -0.5] }, selectors: [] }]
  const content = { kind: 'text', animators, lanes: [] } as unknown as SavedText
  const picture = savedMotionPicture({ slot: 'out', entry: { capture: 'relative', content } })
  expect(picture).toEqual({ motion: 'slide', angle: -90 })
})

/**
 * Gives both axes the same number and keeps time and easing. It has to stay a function
 * declaration: the table above calls it while the module loads, before this line is reached.
 */
function pointKey({ value, ...key }: ReturnType<typeof keys>[number]) {
  return { ...key, value: { x: value, y: value } }
}
