/*
 * Tries the separate checks behind the composition warnings on small made-up timelines, without
 * loading a project or asking for a GPU. The transition checks are given the clips by id and a GPU
 * flag, the parent check a list of layers, and the font check a style with a path to start from.
 * Exact messages are compared where their wording carries numbers or ids; elsewhere a code, kind
 * or path is enough.
 */
import { expect, it } from 'vitest'
import { makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import type { TimelineItem, Transition } from '@/document/records'
import { checkFontSettings } from './font-findings'
import { checkTransformParents } from './parent-findings'
import {
  checkTransitionClips,
  checkTransitionDrawable,
  checkTransitionPresentation,
} from './transition-findings'

const byId = (...items: TimelineItem[]) => new Map(items.map((item) => [item.id, item]))
const fade = makeCrossfade('a', 'b')
/**
 * Strips the opening with the transition's id, so the table below holds just the part that
 * differs.
 */
const told = (message: string) => message.replace(`Transition "${fade.id}" `, '')

// The left clip ends at 30. A right clip that starts at 31 is still close enough, and so is one
// that overlaps from 20; a start at 32 leaves 2 frames and is reported. Null stands for no
// finding.
it.each([
  ['nothing', [makeClip('a', 'V1', 0, 30), makeClip('b', 'V1', 31, 60)], null],
  ['an overlap', [makeClip('a', 'V1', 0, 30), makeClip('b', 'V1', 20, 60)], null],
  [
    'a gap',
    [makeClip('a', 'V1', 0, 30), makeClip('b', 'V1', 32, 60)],
    'clips are 2 frames apart (left ends at 30, right starts at 32) — clips must touch within 1 frame or the transition never renders',
  ],
  [
    'two tracks',
    [makeClip('a', 'V1', 0, 30), makeClip('b', 'V2', 30, 60)],
    'spans clips on different tracks ("V1" vs "V2") — it will never render',
  ],
  [
    'no clips',
    [],
    'references leftClipId "a" and rightClipId "b" which does not exist — it will never render',
  ],
])('finds %s wrong with the clips of a transition', (_, items, message) => {
  const finding = checkTransitionClips(fade, byId(...items))
  // Without a finding this passes on the null or undefined itself, and toBe(null) then accepts
  // null alone.
  expect(finding && told(finding.message)).toBe(message)
})

it('finds transitions that can not be drawn as they are meant', () => {
  // The object has an unknown direction and no presentation, so one call has to give both
  // findings, in this order.
  const blank = checkTransitionPresentation({ id: 'x', direction: 'sideways' })
  expect(blank.map(({ kind }) => kind)).toEqual(['missing_presentation', 'invalid_direction'])
  expect(blank[1]!.message).toContain('valid: from-left, from-right, from-top, from-bottom')

  // Runs the check on the crossfade with a few fields swapped, and gives the message or null, so
  // one line can compare the same transition with and without a GPU.
  const draws = (change: Partial<Transition>, gpu: boolean) =>
    checkTransitionDrawable({ ...fade, ...change }, gpu)?.message ?? null
  expect(draws({ presentation: 'glitch' }, true)).toBeNull()
  expect(draws({ presentation: 'glitch' }, false)).toBeNull()
  expect(draws({ presentation: 'unheard-of' }, true)).toContain('renders as a HARD CUT')
  expect(draws({ presentation: 'unheard-of' }, false)).toContain('Presets drawable without a GPU: ')
  expect(draws({ presentation: 'shader', shaderId: 's' }, true)).toContain('an export refuses it.')
  expect(draws({ presentation: 'shader', shaderId: 's' }, false)).toContain('(gpu_required)')
})

it('finds layers whose parents can not lead them', () => {
  const follow = (id: string, parentItemId: string, type = 'video') =>
    ({ ...makeClip(id, 'V1', 0, 30), type, transformParent: { parentItemId } }) as TimelineItem
  // “child” is the sound case and must stay out of the findings. “sound” fails because it is audio
  // with a parent, “led” because its parent is audio. “one” and “two” follow each other, and each
  // of them is reported.
  const items = [
    ...[makeClip('free', 'V1', 0, 30), follow('child', 'free'), follow('lost', 'nowhere')],
    ...[follow('sound', 'free', 'audio'), follow('led', 'sound')],
    ...[follow('one', 'two'), follow('two', 'one')],
  ]
  expect(checkTransformParents(items).map(({ itemId, kind }) => [itemId, kind])).toEqual([
    ['lost', 'parent_not_found'],
    ['sound', 'invalid_type'],
    ['led', 'invalid_type'],
    ['one', 'cycle'],
    ['two', 'cycle'],
  ])
})

it('finds font settings that do nothing, a missing family once', () => {
  // The first span names no family and so takes the missing one from the layer; it must not be
  // reported again. The second has a misspelt family of its own, the third a known one.
  const spans = [{ text: 'a' }, { text: 'b', fontFamily: 'Intre' }, { text: 'c', fontFamily: 'Inter' }]
  const missing = checkFontSettings({ fontFamily: 'Nofont Sans', textSpans: spans }, '/item')
  expect(missing.map(({ code, path }) => [code, path])).toEqual([
    ['missing_font', '/item/fontFamily'],
    ['missing_font', '/item/textSpans/1/fontFamily'],
  ])
  expect(missing[1]!.fix).toContain('such as “Inter”')

  // A weight of 900 is the end of the range and still allowed, so only the unknown feature and the
  // unknown axis are found.
  const style = { fontFamily: 'Inter', fontFeatures: { zzzz: 1 }, fontAxes: { wght: 900, none: 1 } }
  expect(checkFontSettings(style, '').map(({ path }) => path)).toEqual([
    '/fontFeatures/zzzz',
    '/fontAxes/none',
  ])
  // The unknown feature is emptied out here, so the first finding is the one about the weight, one
  // step past 900.
  const [tooHeavy] = checkFontSettings({ ...style, fontFeatures: {}, fontAxes: { wght: 901 } }, '')
  expect(tooHeavy!.message).toBe("Inter's wght axis runs from 100 to 900; 901 paints at the nearest end.")
})
