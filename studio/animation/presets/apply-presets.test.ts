/*
 * Exercises applying and removing presets against the real item, keyframe and history stores. A
 * fixture timeline is filled before each test, changes run as history commands, and small readers
 * fetch the outcome from the stores again. The follow-ups registered at the start are what carry
 * an edit, such as a resize, on to the keys of a look. Expected frames count from the start of the
 * clip, so they shift when a preset's length or a fixture's bounds change.
 */
import { beforeAll, beforeEach, expect, it, onTestFinished } from 'vitest'
import { splitClip } from '@/document/core/clip-pieces'
import {
  HistoryStore,
  registerEditFollowUp,
  runHistoryCommand,
  stepEditorHistory,
} from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import type { ItemKeyframes, KeyframeLane, MotionLayer, TimelineItem } from '@/document/records'
import {
  applyPresets,
  applyTextMotionEffect,
  motionPresetSlots,
  presetApplicationsOf,
  removePresetApplications,
} from './apply-presets'
import { textMotionEffect } from './catalogue'
import { refreshDecodeTextChanges, refreshPresetExits } from './follow-ups'
import { makeSavedPreset, setWorkspacePresetSource } from './saved-presets'

/**
 * Shared by several tests: its three words must keep matching the caption words in the karaoke
 * test at the end.
 */
const text = makeClip('title', 'V2', 0, 120, {
  type: 'text',
  text: 'one two three',
  sourceStart: undefined,
  sourceEnd: undefined,
} as Partial<TimelineItem>)

// Without these two, the tests that resize a clip or type new words would find the keys and text
// changes as they were before the edit.
beforeAll(() => {
  registerEditFollowUp('preset-exits', refreshPresetExits)
  registerEditFollowUp('text-animations', refreshDecodeTextChanges)
})

// The bounds are start and end, the end not included: clip a has frames 0 to 99, which is where
// the 99 in the expectations comes from.
beforeEach(() => fillTimeline({ items: [makeClip('a', 'V1', 0, 100), text] }))

/**
 * Reads the store at every call, since an update puts a new item in place of the old one and a
 * kept reference would show the state before it.
 */
const itemOf = (id: string) => ItemsStore.getState().itemById.get(id)!
const keyframesOf = (id: string) => KeyframesStore.getState().getKeyframesForItem(id)
const applicationsOf = (id: string) => presetApplicationsOf(itemOf(id), keyframesOf(id))
const framesOf = (id: string, property: string) =>
  keyframesOf(id)
    ?.properties.find((lane) => lane.property === property)
    ?.keyframes.map(({ frame }) => frame)
const apply = (itemId: string, presetId: string, options = {}) =>
  applyPresets([{ itemId, presetId, options }])[0]!

it('puts a look in place of the one in its slot, beside the one at the other end, in one step', () => {
  apply('a', 'motion:fade-in')
  apply('a', 'motion:fade-out')
  // The entrance takes frames 0 to 15, and the exit counts back from the last frame: 99 - 15 = 84.
  expect(framesOf('a', 'opacity')).toEqual([0, 15, 84, 99])
  const steps = HistoryStore.getState().undoStack.length
  // The slide moves x and the fade moves opacity, so the fade goes because both sit in the slot
  // "in", not because their keys collide.
  expect(apply('a', 'motion:slide-in-left')).toMatchObject({ status: 'applied', replaced: ['Fade In'] })
  // Taking the old look away and writing the new one must share a command; otherwise a single undo
  // would leave the clip without an entrance.
  expect(HistoryStore.getState().undoStack).toHaveLength(steps + 1)
  expect(
    applicationsOf('a')
      .map(({ slot }) => slot)
      .sort(),
  ).toEqual(['in', 'out'])
  expect(framesOf('a', 'x')).toEqual([0, 18])
  stepEditorHistory('undo')
  expect(applicationsOf('a').map(({ presetName }) => presetName)).toEqual(['Fade In', 'Fade Out'])
})

it('removes all that an application wrote and nothing else', () => {
  // This key has no source, which is what tells it from the keys that an application wrote.
  const own: ItemKeyframes = {
    itemId: 'a',
    properties: [{ property: 'x', keyframes: [{ id: 'mine', frame: 50, value: 7, easing: 'linear' }] }],
  }
  KeyframesStore.getState().setItemKeyframes(own)
  const results = [apply('a', 'motion:blur-in'), apply('a', 'motion:float'), apply('a', 'motion:handheld')]
  // One look leaves an effect and another a modifier, so the removal below has to clear more than
  // keys.
  expect(itemOf('a')).toMatchObject({ effects: [{}], motionModifiers: [{ type: 'noise' }] })
  expect(applicationsOf('a').map(({ id }) => id)).toEqual(
    results.map((result) => result.status === 'applied' && result.applicationId),
  )
  const applications = applicationsOf('a').map(({ id }) => ({ itemId: 'a', applicationId: id }))
  // Four are asked for and three counted: an id that no application has is passed over without
  // stopping the rest.
  expect(removePresetApplications([...applications, { itemId: 'a', applicationId: 'gone' }])).toBe(3)
  // An emptied list has to leave the item altogether; an empty array in its place would fail here.
  expect(itemOf('a')).not.toHaveProperty('effects')
  expect(itemOf('a')).not.toHaveProperty('motionModifiers')
  expect(keyframesOf('a')?.properties).toEqual(own.properties)
  expect(applicationsOf('a')).toEqual([])
})

it('tells for each layer why it cannot have a preset', () => {
  // The source kind marks the key as a group's. It stands on y at frame 5, inside the time of an
  // entrance that moves y, but it does not hinder a look on opacity.
  const grouped: ItemKeyframes = {
    itemId: 'a',
    properties: [
      {
        property: 'y',
        keyframes: [{ id: 'k', frame: 5, value: 0, easing: 'linear', source: { kind: 'group-state' } }],
      },
    ],
  }
  // The crossfade covers the end of clip a but not its start, so an entrance still fits while an
  // exit at the very last frame does not.
  fillTimeline({
    items: [makeClip('a', 'V1', 0, 100), makeClip('b', 'V1', 100, 200), makeClip('s', 'A1', 0, 100), text],
    keyframes: [grouped],
    transitions: [makeCrossfade('a', 'b')],
  })
  // One batch for all cases, with a valid request last: it shows that the refusals before it
  // neither stop the run nor leave anything on clip a. For an exit, atFrame is the distance from
  // the end, so 0 asks for the last frame.
  const reasons = applyPresets([
    { itemId: 'none', presetId: 'motion:fade-in' },
    { itemId: 's', presetId: 'motion:fade-in' },
    { itemId: 'title', presetId: 'motion:pop-in' },
    { itemId: 'a', presetId: 'text:waterfall' },
    { itemId: 'a', presetId: 'motion:rise-in' },
    { itemId: 'a', presetId: 'motion:fade-out', options: { atFrame: 0 } },
    { itemId: 'a', presetId: 'motion:never' },
    { itemId: 'a', presetId: 'motion:fade-in' },
  ]).map((result) => (result.status === 'skipped' ? result.reason : result.status))
  expect(reasons).toEqual([
    'missing_layer',
    'no_box',
    'scales_text',
    'not_applicable',
    'group_states',
    'transition_region',
    'unknown_preset',
    'applied',
  ])
})

// With a crossfade on both sides, frames 5 to 94 remain free. An entrance of 15 frames then runs
// from 5 to 20, an exit from 94 - 15 = 79 to 94, and a look over the whole clip from 5 to 94.
it.each([
  ['motion:push-in', 'width', [5, 94]],
  ['motion:fade-in', 'opacity', [5, 20]],
  ['motion:fade-out', 'opacity', [79, 94]],
  ['motion:pulse', 'width', [5, 10, 20]],
])('fits %s between the transitions of its clip', (presetId, property, frames) => {
  fillTimeline({
    items: [makeClip('x', 'V1', 0, 100), makeClip('a', 'V1', 100, 200), makeClip('b', 'V1', 200, 300)],
    transitions: [makeCrossfade('x', 'a'), makeCrossfade('a', 'b')],
  })
  expect(apply('a', presetId)).toMatchObject({ status: 'applied' })
  expect(framesOf('a', property)).toEqual(frames)
})

it('puts text looks on texts, one a slot', () => {
  apply('title', 'text:typewriter-caret', { caret: { style: 'block' } })
  expect(itemOf('title').textCaret).toMatchObject({ style: 'block' })
  // The new look lives in the text motion of the item, hence an id made from the slot, while the
  // one it replaces left a caret. Both count as the same slot.
  expect(apply('title', 'text:rise')).toMatchObject({
    applicationId: 'text-motion:in',
    replaced: ['Typewriter Caret'],
  })
  expect(itemOf('title')).not.toHaveProperty('textCaret')
  expect(itemOf('title')).not.toHaveProperty('textAnimators')
  // Two ids but one update, as clip a is not a text.
  expect(applyTextMotionEffect(['title', 'a'], 'out', textMotionEffect('sink'))).toBe(1)
  // This look exists for entrances only, so the call refuses it before it reaches the item.
  expect(applyTextMotionEffect(['title'], 'out', textMotionEffect('rise'))).toBe(0)
  expect(motionPresetSlots(itemOf('title')).map(({ slot }) => slot)).toEqual(['in', 'out'])
  removePresetApplications([{ itemId: 'title', applicationId: 'text-motion:in' }])
  expect(Object.keys(itemOf('title').textMotion!)).toEqual(['out'])
})

it('keeps an exit at the end of its clip, parks it without room and brings it back', () => {
  apply('a', 'motion:fade-in')
  // The exit ends 4 frames before the last one, so its keys start out on 80 and 95. That distance
  // has to survive the resizes below.
  apply('a', 'motion:fade-out', { atFrame: 4 })
  const resize = (durationInFrames: number) =>
    runHistoryCommand('UPDATE_ITEM', () => ItemsStore.getState()._updateItem('a', { durationInFrames }))
  resize(90)
  // The last frame is now 89: 89 - 4 = 85, and 15 frames earlier is 70.
  expect(framesOf('a', 'opacity')).toEqual([0, 15, 70, 85])
  resize(20)
  // In 20 frames the exit would have to end on 15 and start on 0, right on top of the entrance.
  // Its keys stay where they were, beyond the end of the clip, and its id is noted as parked.
  expect(framesOf('a', 'opacity')).toEqual([0, 15, 70, 85])
  expect(itemOf('a').parkedExitIds).toHaveLength(1)
  resize(60)
  // There is room again: 59 - 4 = 55, and the start on 40 is clear of the entrance.
  expect(framesOf('a', 'opacity')).toEqual([0, 15, 40, 55])
  expect(itemOf('a')).not.toHaveProperty('parkedExitIds')
})

it('leaves the exit of a cut clip to its last piece', () => {
  apply('a', 'motion:fade-out')
  runHistoryCommand('UPDATE_ITEM', () => {
    const pieces = splitClip(itemOf('a'), 40, 30)!
    ItemsStore.getState()._putPieces([pieces])
    const { keyframes, setKeyframes } = KeyframesStore.getState()
    const lane = keyframesOf('a')!.properties[0]!
    // Keys count from the start of their own clip, so those of the right piece move back by the 40
    // frames cut off: 84 and 99 become 44 and 59.
    const shifted = lane.keyframes.map((key) => ({ ...key, frame: key.frame - 40 }))
    setKeyframes([...keyframes, { itemId: pieces.right.id, properties: [{ ...lane, keyframes: shifted }] }])
    // Ten frames shorter than the cut left it, so the exit has to move from 44 and 59 to 34 and
    // 49.
    ItemsStore.getState()._updateItem(pieces.right.id, { durationInFrames: 50 })
  })
  const right = ItemsStore.getState().itemsByTrackId.get('V1')![1]!
  // The left piece now ends at the cut, yet its keys stay put; an exit moved to its new end would
  // play in the middle of the shot.
  expect(framesOf('a', 'opacity')).toEqual([84, 99])
  expect(framesOf(right.id, 'opacity')).toEqual([34, 49])
})

it('decodes other words once they are typed, up to the first change that a person made', () => {
  apply('title', 'text:decode')
  const edit = (patch: Partial<TimelineItem>) =>
    runHistoryCommand('UPDATE_ITEM', () => ItemsStore.getState()._updateItem('title', patch as never))
  edit({ text: 'four' })
  expect(itemOf('title').textChanges!.at(-1)).toMatchObject({ text: 'four' })
  // It has no mark of a preset, so it counts as made by a person and must outlive every
  // regeneration.
  const own = { id: 'own', frame: 8, text: 'mine' }
  edit({ text: 'fifty', textChanges: [...itemOf('title').textChanges!, own] })
  expect(itemOf('title').textChanges!.at(-1)).toEqual(own)
  expect(apply('title', 'text:decode').status).toBe('applied')
  // The changes for the new word come every 2 frames and stop before frame 8, where the person's
  // own change takes over.
  expect(itemOf('title').textChanges).toMatchObject([
    { frame: 0 },
    { frame: 2 },
    { frame: 4 },
    { frame: 6 },
    own,
  ])
})

it('puts a preset of the older form beside the motion that a layer has, and takes only that away again', () => {
  // The clip itself carries the same modifier and motion layer that the preset brings. Removal can
  // therefore not go by content; it has to go by the source that an application writes on its
  // copies.
  const modifier = {
    id: 'm',
    type: 'noise',
    enabled: true,
    amplitude: 1,
    frequency: 1,
    phaseFrames: 0,
    seed: 0,
  }
  const track = { property: 'x', blend: 'add' as const, keyframes: [] }
  const motion: MotionLayer = {
    id: 'l',
    name: 'Drift',
    enabled: true,
    tracks: [track],
    source: 'saved-preset',
    sourcePresetId: 'old',
  }
  const lane = (...frames: number[]) => ({
    property: 'x',
    keyframes: frames.map((frame) => ({ id: `k${frame}`, frame, value: frame, easing: 'linear' as const })),
  })
  // As long as the clip, so the keys keep their frames without scaling.
  const legacy = {
    id: 'old',
    name: 'Old',
    sourceItemType: 'video' as const,
    effects: [],
    createdAt: 0,
    sourceDurationInFrames: 100,
    motionModifiers: [modifier],
    motionLayers: [motion],
  }
  const saved = (id: string, properties: KeyframeLane[]) =>
    makeSavedPreset({
      id,
      name: id,
      library: 'motion',
      slot: 'emphasis',
      entry: { capture: 'absolute', legacy: { ...legacy, properties } },
    })
  const presets = [saved('still', []), saved('keyed', [lane(0, 50)])]
  setWorkspacePresetSource(() => presets.map((entry) => ({ entry, scope: 'test' })))
  // The source is shared by the whole module, so leaving it set would offer these presets to later
  // tests.
  onTestFinished(() => setWorkspacePresetSource(() => []))
  const own = { ...makeClip('a', 'V1', 0, 100), motionModifiers: [modifier], motionLayers: [motion] }
  fillTimeline({ items: [own], keyframes: [{ itemId: 'a', properties: [lane(50, 60)] }] })

  apply('a', 'saved:still')
  const again = apply('a', 'saved:still')
  // Two entries and not three: the second application took the place of the first, while the
  // clip's own entry stayed in front.
  expect(itemOf('a')).toMatchObject({ motionModifiers: [modifier, {}], motionLayers: [motion, {}] })
  const merged = applyPresets([{ itemId: 'a', presetId: 'saved:keyed', merge: true }])[0]!
  // The preset keys 0 and 50, the clip 50 and 60. Merging adds just the 0, as frame 50 already has
  // a key of the clip.
  expect(framesOf('a', 'x')).toEqual([0, 50, 60])
  const applications = [again, merged].map((result) => ({
    itemId: 'a',
    applicationId: result.status === 'applied' ? result.applicationId : '',
  }))
  expect(removePresetApplications(applications)).toBe(2)
  expect(itemOf('a')).toEqual(own)
  expect(framesOf('a', 'x')).toEqual([50, 60])
  apply('a', 'saved:keyed')
  // Without merging the whole lane gives way, so the clip's own key on 60 is gone too, although
  // the preset has nothing there.
  expect(framesOf('a', 'x')).toEqual([0, 50])
})

it('lights up words as a caption speaks them, also after the caption has moved', () => {
  // One word a second. The first is not in the title, so the title's words start at seconds 1, 2
  // and 3, which are frames 30, 60 and 90.
  const words = ['so', 'one', 'two', 'three'].map((word, at) => ({
    id: word,
    text: word,
    startSeconds: at,
    endSeconds: at + 1,
  }))
  const cue = { id: 'c', startSeconds: 0, endSeconds: 4, text: 'so one two three', words }
  const captions = makeClip('cap', 'V3', 0, 120, {
    type: 'subtitle',
    cues: [cue],
    source: { type: 'subtitle-import' },
  } as never)
  fillTimeline({ items: [text, captions] })
  apply('title', 'text:karaoke-fill', { wordsFrom: 'cap' })
  const frames = () => keyframesOf('title')!.properties[0]!.keyframes.map(({ frame }) => frame)
  expect(frames()).toEqual([0, 30, 60, 90])
  // Only the caption is edited, so the title's keys have to be timed anew behind the command. The
  // three word keys move by 10 and the opening key stays on 0.
  runHistoryCommand('UPDATE_ITEM', () => ItemsStore.getState()._updateItem('cap', { from: 10 }))
  expect(frames()).toEqual([0, 40, 70, 100])
})
