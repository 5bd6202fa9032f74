/*
 * Checks the numbers and limits that text presets must keep, from the catalogue through to the
 * changes and slots they make. One title clip serves all cases, varied by the fields that a case
 * needs. Sizes, key frames and spans are compared with exact values, so a change to a preset's
 * timing or to the clip's defaults shows up here.
 */
import { expect, it } from 'vitest'
import type { TextItem } from '@/document/records'
import { applyAnimatorTextPreset, buildSelectorKeys } from './animator-presets'
import { findPreset, listPresets, textMotionEffect } from './catalogue'
import { decodeChangesForAnimator } from './decode-changes'
import { applyTextPreset, layoutTextMotionSlots } from './preset-plans'
import type { AnimatorPreset } from './records'

/**
 * The cast allows a clip with only the fields that matter here. It starts at frame 100, so placed
 * slots are expected from there, and a font size of 100 turns a distance of 1.1 into 110.
 */
const title = (fields: Partial<TextItem> = {}): TextItem =>
  ({
    id: 'title',
    type: 'text',
    trackId: 'V1',
    from: 100,
    durationInFrames: 120,
    label: 'Title',
    text: 'one two three',
    fontSize: 100,
    ...fields,
  }) as TextItem

const animatorPreset = (id: string) => findPreset(id).preset as AnimatorPreset
/**
 * The space and the slash are deliberate test input: in the animator's id both have to become
 * hyphens, while the source keeps the text unchanged.
 */
const context = { fps: 30, applicationId: 'app 1/2' }

it('sizes the letters’ way by the text and its strength, and tags all it makes', () => {
  const preset = animatorPreset('text:waterfall')
  const apply = (intensity: number) =>
    applyAnimatorTextPreset(preset, title(), { intensity }, context).animators[0]!
  // The preset lasts 0.5 seconds, which is 15 frames at 30 a second.
  expect(apply(1)).toMatchObject({
    id: 'preset-app-1-2-1',
    properties: { opacity: 0 },
    selectors: [{ type: 'stagger', direction: 'in', durationFrames: 15 }],
    source: { applicationId: 'app 1/2', presetId: 'text:waterfall', library: 'text' },
  })
  // The way of -1.1 times the font size gives -110 at full strength and -55 at half.
  expect(apply(1).properties.position![1]).toBeCloseTo(-110)
  expect(apply(0.5).properties.position![1]).toBeCloseTo(-55)
  // Strength shortens the way but not the fade: at 0 the letters still start from nothing.
  expect(apply(0).properties.opacity).toBe(0)
})

it.each([
  [
    'fill',
    [12, 30, 48],
    [
      [0, 0],
      [12, 1],
      [30, 2],
      [48, 3],
    ],
  ],
  [
    'step',
    [12, 30, 48],
    [
      [0, -1],
      [12, 0],
      [30, 1],
      [48, 2],
      [57, 3],
    ],
  ],
  [
    'step',
    [0, 30, 30],
    [
      [0, 0],
      [30, 2],
      [39, 3],
    ],
  ],
] as const)('leads a %s through the words reached at %j', (mode, unitFrames, keys) => {
  const preset = animatorPreset('text:word-highlight')
  const options = { unitFrames: [...unitFrames] }
  const built = buildSelectorKeys(preset, mode, title(), options, 30)
  // `fill` counts the words reached, while `step` names the current one, so it starts at -1 until
  // frame 12. It then moves past the last word 9 frames (0.3 seconds at 30) after that is reached:
  // 48 + 9 = 57. Two words reached at frame 30 leave one key with the later value, 2, and a first
  // word at 0 takes the place of -1.
  expect(built.map(({ frame, value }) => [frame, value])).toEqual(keys)
  expect(built.every(({ easing }) => easing === 'hold')).toBe(true)
})

it('decodes a text within the changes that it may have, and ends on its words', () => {
  const item = title({
    textSpans: [{ text: 'one ' }, { text: 'two three', color: '#ff0000' }],
    spanLayout: 'inline',
  })
  // The default lets a plan without text changes fail on the length check below instead of
  // throwing.
  const { animators, textChanges = [] } = applyTextPreset(
    animatorPreset('text:decode'),
    item,
    { seed: 4 },
    context,
  )
  expect(textChanges.length).toBeGreaterThan(3)
  // The last change must bring back the spans with their colours as well as the words.
  expect(textChanges.at(-1)).toMatchObject({ text: item.text, textSpans: item.textSpans })
  for (const { text, textSpans } of textChanges) {
    expect(text).toHaveLength(item.text.length)
    expect(textSpans!.map((span) => span.text).join('')).toBe(text)
    // The space between the first two words must stay in place while the letters around it change.
    expect(text[3]).toBe(' ')
  }
  // A limit of 5 is used in full, while a limit of 1 gives no changes at all.
  expect(decodeChangesForAnimator(item, animators[0]!, 4, 30, 5)).toHaveLength(5)
  expect(decodeChangesForAnimator(item, animators[0]!, 4, 30, 1)).toBeUndefined()
})

it('gives a slot only what it can hold', () => {
  // The order `edges` falls back to `forward`, and `words` is turned into the slot's own `word`.
  expect(textMotionEffect('rise', { order: 'edges', basedOn: 'words', atFrame: 9 })).toMatchObject({
    presetId: 'rise',
    order: 'forward',
    unit: 'word',
    offsetFrames: 9,
  })
  expect(textMotionEffect('wave', { atFrame: 9 })).not.toHaveProperty('offsetFrames')
})

it('places the looks of a text, also where they overlap', () => {
  // Without a stagger each look lasts exactly its duration, whatever the number of words.
  const slot = (presetId: string, durationFrames: number, offsetFrames = 0) => ({
    ...textMotionEffect(presetId, { durationFrames, staggerFrames: 0 }),
    offsetFrames,
  })
  const spansOf = (item: TextItem) =>
    layoutTextMotionSlots(item).map(({ slot: name, fromFrame, toFrame }) => [name, fromFrame, toFrame])
  const looks = { in: slot('rise', 30), loop: slot('wave', 20), out: slot('sink', 30) }
  // The exit is laid back from the clip's end, 140 - 30 = 110, and so overlaps the entrance up to
  // 130. No gap remains between them, so the loop gets no span.
  expect(spansOf(title({ durationInFrames: 40, textMotion: looks }))).toEqual([
    ['in', 100, 130],
    ['out', 110, 140],
  ])
  // An offset of 500 is held to 120 - 30 = 90, which puts the entrance at 190 to 220, on top of
  // the exit.
  expect(spansOf(title({ textMotion: { ...looks, in: slot('rise', 30, 500) } }))).toEqual([
    ['in', 190, 220],
    ['out', 190, 220],
  ])
  expect(spansOf(title({ textMotion: looks, textCounter: {} }))).toEqual([])
})

it('has every look that a slot stores, and finds what was nearly named', () => {
  const slots = listPresets({ library: 'text' }).filter(({ engine }) => engine === 'text-motion')
  // Eight entrances, five exits and four loops.
  expect(slots).toHaveLength(17)
  expect(findPreset('text:waterfal')).toEqual({ missing: 'text:waterfal', meant: 'text:waterfall' })
  expect(findPreset('motion:fade').meant).toBe('motion:fade-in')
  expect(findPreset('transition:whip-push').transition?.presentation).toBe('slide')
  // A name that plain objects inherit must neither be found nor lead to a suggestion.
  expect(findPreset('constructor')).toEqual({ missing: 'constructor' })
})
