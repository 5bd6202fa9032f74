/*
 * Drives the finishing tools from end to end: a batch of operations goes in through a run, and the
 * tests read the receipt, the item, keyframe and transition stores and the undo history. One
 * shared timeline holds a layer for each kind of operation and is rebuilt before each test, so a
 * test may change it freely. Two tables cover single operations, first those that succeed and then
 * those that are refused. The tests after them cover what takes several operations or batches:
 * merging, dropped keys, rollback, and what receipts and questions report.
 */
import { beforeAll, beforeEach, expect, it } from 'vitest'
import { HistoryStore, nextHistoryEntry, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { openEditor, startRun } from '../../core/editor-fixture'
// Loaded here, as the first test would run out of time on a busy machine.
import './finish-timeline'

/**
 * With y fixed at 0, layers differ only in x and size, so the layout cases can be worked out along
 * one axis.
 */
const box = (x: number, width: number, height: number) => ({
  x,
  y: 0,
  width,
  height,
  rotation: 0,
  opacity: 1,
})

/**
 * The first argument is the ID by which operations and keyframe lanes find this one effect; the
 * second is its type in the catalogue, which several effects may share.
 */
const effect = (id: string, gpuEffectType: string, params = {}) => ({
  id,
  effect: { type: 'gpu-effect' as const, gpuEffectType, params },
})

/**
 * Places a layer on frames 0 to 99 unless the fields say otherwise. The cast is needed because the
 * fields come as a plain object, so the compiler checks none of them against the layer type.
 */
const layer = (id: string, type: string, trackId: string, fields: object) =>
  ({ id, type, trackId, from: 0, durationInFrames: 100, label: id, ...fields }) as unknown as TimelineItem

/**
 * The emoji takes two string positions, so 0 to 2 covers it whole and position 1 falls inside it.
 * The letter b occurs twice, once in each span, so a search for all of them has to cross the
 * border between spans. The spans joined together must equal the text.
 */
const TITLE = layer('title', 'text', 'V2', {
  text: '😀a bold b',
  transform: box(0, 400, 100),
  textSpans: [{ text: '😀a bold ' }, { text: 'b', color: '#111111' }],
  spanLayout: 'inline',
})

/**
 * The words start at 0, 0.5 and 1 second and last 0.4 each, so the last one ends at 1.4, which is
 * also the end of the cue that holds them.
 */
const WORDS = ['One', 'two', 'three'].map((text, at) => ({
  id: `w${at}`,
  text,
  startSeconds: at * 0.5,
  endSeconds: at * 0.5 + 0.4,
}))

/**
 * Both caption layers show the same cues of the same media, one for clip a and one for clip b.
 * That sharing lets a correction made through one clip reach the other. The first cue ends at 1.4
 * and the second starts at 2, which leaves 0.6 seconds of room for shifting.
 */
const caption = (id: string, clipId: string) =>
  layer(id, 'subtitle', 'V5', {
    from: clipId === 'a' ? 0 : 100,
    mediaId: 'media',
    source: { type: 'transcript', mediaId: 'media', clipId },
    cues: [],
    transcript: {
      updatedAt: 1,
      cues: [
        { id: 'first', startSeconds: 0, endSeconds: 1.4, text: 'One two three', words: WORDS },
        { id: 'second', startSeconds: 2, endSeconds: 3, text: 'End', words: [] },
      ],
    },
  })

const group = layer('group', 'controller', 'V6', { controllerKind: 'group', transform: box(0, 500, 500) })
/**
 * The group sits at x 0, so the child has the same box in the group as in the world. A group state
 * captured at frame 0 should therefore hold x 10 for it.
 */
const inGroup = layer('child', 'shape', 'V7', {
  shapeType: 'star',
  points: 5,
  transform: box(10, 50, 50),
  transformParent: {
    parentItemId: 'group',
    childLocalReference: box(10, 50, 50),
    childWorldReference: box(10, 50, 50),
    parentReference: box(0, 500, 500),
  },
})

/**
 * Clip b carries animation of three sorts: two opacity keys, a key on an effect setting, and an
 * expression. The lane of the effect key contains the ID of the effect, "keyed", which must match
 * the effect given to clip b below; otherwise the case that refuses to change an animated effect
 * would test nothing.
 */
const KEYED: ItemKeyframes = {
  itemId: 'b',
  properties: [
    {
      property: 'opacity',
      keyframes: [
        { id: 'k1', frame: 10, value: 0, easing: 'linear' },
        { id: 'k2', frame: 20, value: 1, easing: 'linear' },
      ],
    },
    {
      property: 'effect:gpu-brightness:keyed:amount',
      keyframes: [{ id: 'k3', frame: 0, value: 0, easing: 'linear' }],
    },
  ],
  expressions: [{ type: 'expression', targetProperty: 'rotation', source: 'value', enabled: true }],
}

// Operations name effects and looks by catalogue entries, so the catalogue has to be filled before
// the first case runs. Once is enough, as no test alters it.
beforeAll(registerBuiltInEffects)

// The stores are shared by all tests, so the timeline is laid out again each time. Clips a and b
// touch at frame 100 with the transition "cut" between them, and the two "take" clips form a
// linked pair in which the sound clip carries the volume. The width key on the box belongs to its
// one extra stroke, which is why that list cannot be emptied later.
beforeEach(() => {
  openEditor()
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 100, {
        effects: [effect('grade', 'gpu-color-wheels', { exposure: 1 })],
        audioEffects: [{ id: 'ae-1', type: 'reverb', enabled: true, params: { mix: 1 } }],
      }),
      makeClip('b', 'V1', 100, 200, {
        sourceStart: 100,
        effects: [effect('keyed', 'gpu-brightness', { amount: 0 })],
      }),
      TITLE,
      layer('box', 'shape', 'V3', {
        shapeType: 'rectangle',
        fillColor: '#ff0000',
        transform: box(0, 100, 50),
        extraStrokes: [{ color: '#000000', width: 2 }],
      }),
      layer('box2', 'shape', 'V4', { shapeType: 'ellipse', transform: box(100, 100, 50) }),
      layer('box3', 'shape', 'V8', { shapeType: 'ellipse', transform: box(500, 100, 50) }),
      caption('captions', 'a'),
      caption('more captions', 'b'),
      ...[group, inGroup],
      makeClip('music', 'A1', 0, 200),
      makeClip('take', 'V9', 0, 100, { linkedGroupId: 'pair' }),
      makeClip('take sound', 'A2', 0, 100, { linkedGroupId: 'pair' }),
    ],
    transitions: [{ ...makeCrossfade('a', 'b', 20), id: 'cut' }],
    keyframes: [
      KEYED,
      {
        itemId: 'box',
        properties: [
          {
            property: 'extraStroke:0:width',
            keyframes: [{ id: 'k4', frame: 0, value: 2, easing: 'linear' }],
          },
        ],
      },
    ],
  })
})

/**
 * Looks the layer up at each call, so a read after an edit or an undo sees the new state and not a
 * reference held from before.
 */
const item = (id: string) => ItemsStore.getState().itemById.get(id)
const keys = (id: string) => KeyframesStore.getState().getKeyframesForItem(id)
/**
 * All operations passed in one call form one batch; two calls make two batches, and so two undo
 * steps when both succeed.
 */
const finish = (...operations: object[]) =>
  startRun().call('finish_timeline', { summary: 'Finish', operations })

// Each row gives a title, an operation, a reader and the part of the result that matters. The
// reader is a function because the table is built before the timeline is filled. Some numbers,
// worked out: fitting 100 by 50 into 1920 by 1080 scales by the smaller of 19.2 and 21.6, which
// gives 1920 by 960. Spreading layers at 0, 100 and 500 leaves the ends and moves the middle one
// to 250. The smooth path handle is a sixth of the way between the neighbours (0, 0) and (60, 60),
// so 10 on each axis.
it.each<[string, object, () => unknown, unknown]>([
  [
    'adds an effect with its other settings at their defaults',
    { type: 'add_effect', itemIds: ['title'], effectType: 'gpu-gaussian-blur', params: { radius: 4 } },
    () => item('title')?.effects,
    [{ effect: { gpuEffectType: 'gpu-gaussian-blur', params: { radius: 4, samples: 5 } } }],
  ],
  [
    'turns an effect off and keeps its settings',
    { type: 'update_effect', itemId: 'a', effectId: 'grade', params: {}, enabled: false },
    () => item('a')?.effects,
    [{ id: 'grade', enabled: false, effect: { params: { exposure: 1 } } }],
  ],
  [
    'puts a look in the place of a grade',
    { type: 'apply_look', itemId: 'a', lookId: 'noir', intensity: 1, effectId: 'grade' },
    () => item('a')?.effects,
    [{ id: 'grade', enabled: true, effect: { params: { lumMix: 0, exposure: 0 } } }],
  ],
  [
    'sets sound and one band of the equaliser',
    {
      type: 'set_audio',
      itemIds: ['music'],
      settings: {
        volumeDb: -6,
        eq: {
          bands: [{ band: 'lowMid', enabled: true, type: 'peaking', frequencyHz: 300, gainDb: 3, q: 1 }],
        },
      },
    },
    () => item('music'),
    { volume: -6, audioEqLowMidFrequencyHz: 300, audioEqLowMidGainDb: 3, audioEqLowMidQ: 1 },
  ],
  [
    'sets the sound of a video on the linked clip that carries it',
    { type: 'set_audio', itemIds: ['take'], settings: { volumeDb: -6 } },
    () => [item('take')?.volume, item('take sound')?.volume],
    [undefined, -6],
  ],
  [
    'appends an audio effect',
    { type: 'add_audio_effect', itemIds: ['a'], effect: 'delay' },
    () => item('a')?.audioEffects,
    [{ id: 'ae-1' }, { id: expect.stringMatching(/^ae-[0-9a-f]{8}$/), type: 'delay', enabled: true }],
  ],
  [
    'ducks a track for the whole clip',
    {
      type: 'set_ducking',
      itemIds: ['a'],
      settings: { duckOthersDb: -12, attackSec: 0.1, releaseSec: 0.2, targetTrackIds: ['A1'], signal: false },
    },
    () => item('a')?.audioDucking,
    { duckOthersDb: -12, attackSec: 0.1, releaseSec: 0.2, targetTrackIds: ['A1'] },
  ],
  [
    'changes the key on a frame and adds one beside it',
    {
      type: 'set_keyframes',
      itemId: 'b',
      property: 'opacity',
      keyframes: [
        { frame: 10, keyframeId: null, value: 0.5, easing: 'back.out(2)' },
        { frame: 15.5, keyframeId: null, value: 1, easing: { cubicBezier: [0.1, 0, 0.2, 1] } },
      ],
    },
    () => keys('b')?.properties[0]?.keyframes,
    [
      { id: 'k1', value: 0.5, easing: 'ease-out-back', easingConfig: { params: { overshoot: 2 } } },
      { frame: 15.5, easing: 'cubic-bezier', easingConfig: { bezier: { x1: 0.1, y1: 0, x2: 0.2, y2: 1 } } },
      { id: 'k2' },
    ],
  ],
  [
    'bends a path through neighbours that come later in the batch',
    {
      type: 'set_keyframes',
      itemId: 'title',
      property: 'position',
      keyframes: [
        { frame: 10, vectorValue: [60, 0], easing: 'linear', spatial: {} },
        { frame: 0, vectorValue: [0, 0], easing: 'linear' },
        { frame: 20, vectorValue: [60, 60], easing: 'linear' },
      ],
    },
    () => keys('title')?.vectorProperties?.[0]?.keyframes[1]?.spatial,
    { inTangent: { x: -10, y: -10 }, outTangent: { x: 10, y: 10 }, tangentMode: 'smooth' },
  ],
  [
    'keys a colour',
    {
      type: 'set_keyframes',
      itemId: 'title',
      property: 'textColor',
      colorInterpolation: 'srgb',
      keyframes: [{ frame: 0, color: '#FF0000', easing: 'hold' }],
    },
    () => keys('title')?.properties,
    [{ property: 'textColor', colorInterpolation: 'srgb', keyframes: [{ value: '#ff0000' }] }],
  ],
  [
    'removes keys',
    { type: 'remove_keyframes', itemId: 'b', property: 'opacity', keyframeIds: ['k1'] },
    () => keys('b')?.properties[0]?.keyframes.map(({ id }) => id),
    ['k2'],
  ],
  [
    'reverses keys',
    { type: 'keyframe_assist', itemId: 'b', property: 'opacity', assistant: { type: 'time-reverse' } },
    () => keys('b')?.properties[0]?.keyframes.map(({ value }) => value),
    [1, 0],
  ],
  [
    'links a property, without a delay of its own',
    {
      type: 'set_property_link',
      itemId: 'title',
      property: 'rotation',
      source: { itemId: 'box', property: 'rotation' },
    },
    () => keys('title')?.propertyLinks,
    [{ sourceItemId: 'box', enabled: true, timeOffsetFrames: 0 }],
  ],
  [
    'removes an expression',
    { type: 'set_expression', itemId: 'b', property: 'rotation', source: null },
    () => keys('b')?.expressions,
    [],
  ],
  [
    'numbers behaviours by their place',
    {
      type: 'set_behaviours',
      itemId: 'title',
      behaviours: [
        { type: 'inertia', targetProperty: 'rotation', enabled: true, amplitude: 1, frequency: 2, decay: 1 },
      ],
    },
    () => keys('title')?.behaviours,
    [{ id: 'behaviour-1', type: 'inertia' }],
  ],
  [
    'gives a text an entrance as long as the clip allows',
    {
      type: 'set_text_motion',
      itemIds: ['title'],
      slot: 'in',
      presetId: 'rise',
      settings: { durationFrames: 90, offsetFrames: 10 },
    },
    () => item('title')?.textMotion,
    { in: { presetId: 'rise', durationFrames: 90, offsetFrames: 10 } },
  ],
  [
    'gives a transition another look',
    {
      type: 'update_transition',
      transitionId: 'cut',
      patch: { presentation: 'dissolve', easing: 'ease-in-out-cubic', durationInFrames: 30 },
    },
    () => TransitionsStore.getState().transitions,
    [{ presentation: 'dissolve', durationInFrames: 30, easing: { type: 'ease-in-out-cubic' } }],
  ],
  [
    'recolours every span',
    { type: 'set_text_style', itemIds: ['title'], style: { color: '#00ff00' }, scope: 'all_spans' },
    () => item('title'),
    { color: '#00ff00', textSpans: [{ color: '#00ff00' }, { color: '#00ff00' }] },
  ],
  [
    'styles letters by their words and by their places',
    {
      type: 'style_text',
      itemId: 'title',
      ranges: [
        { text: 'b', occurrence: 'all', style: { underline: true } },
        { start: 0, end: 2, style: { color: '#222222' } },
      ],
    },
    () => item('title')?.textSpans,
    [
      { text: '😀', color: '#222222' },
      { text: 'a ' },
      { text: 'b', underline: true },
      { text: 'old ' },
      { text: 'b', underline: true, color: '#111111' },
    ],
  ],
  [
    'paints a gradient and dashes',
    {
      type: 'style_shape',
      itemIds: ['box'],
      style: { fillType: 'linear', gradientEndColor: '#0000ff', dashes: [4, 2], cornerRadius: 8 },
    },
    () => item('box'),
    {
      gradientStops: [{ color: '#000000' }, { color: '#0000ff' }],
      strokeDash: 4,
      strokeGap: 2,
      cornerRadius: 8,
    },
  ],
  [
    'switches on a shadow with one setting given',
    { type: 'set_layer_styles', itemIds: ['box'], styles: { dropShadow: { size: 9 } } },
    () => item('box')?.layerStyles,
    { dropShadow: { size: 9, color: '#000000' } },
  ],
  [
    'fits a box into the canvas',
    { type: 'layout', itemIds: ['box'], mode: 'fit' },
    () => item('box')?.transform,
    { x: 0, y: 0, width: 1920, height: 960 },
  ],
  [
    'spreads layers out',
    { type: 'layout', itemIds: ['box3', 'box', 'box2'], mode: 'distribute_horizontal' },
    () => ['box', 'box2', 'box3'].map((id) => item(id)?.transform?.x),
    [0, 250, 500],
  ],
  [
    'corrects a line that two clips share',
    {
      type: 'caption_edit',
      itemId: 'a',
      cueId: 'first',
      edit: { type: 'word-text', wordId: 'w1', text: '2' },
    },
    () => ['captions', 'more captions'].map((id) => item(id)?.transcript?.cues[0]?.text),
    ['One 2 three', 'One 2 three'],
  ],
  [
    'gives a group two states and a move',
    {
      type: 'set_group_states',
      itemId: 'group',
      states: [
        { id: 'one', name: 'One', captureFrame: 0 },
        { id: 'two', name: 'Two', layers: { child: { values: { x: 99 } } } },
      ],
      changes: [{ frame: 5, stateId: 'two', durationFrames: 10 }],
    },
    () => item('group')?.groupStates,
    {
      states: [{ layers: { child: { values: { x: 10 } } } }, { layers: { child: { values: { x: 99 } } } }],
      changes: [{ id: 'change-1', easing: 'ease-in-out' }],
    },
  ],
])('%s, as one undo step', async (_, operation, read, expected) => {
  // Kept from before the edit, as undo is measured against them further down.
  const { items } = ItemsStore.getState()
  const { keyframes } = KeyframesStore.getState()
  // The count is of operations in the batch, not of layers changed: one operation on a linked or
  // shared clip still reports 1.
  expect(await finish(operation)).toMatchObject({ status: 'success', data: { operations: 1 } })
  // A partial match: settings that a row leaves out are not compared, but a list must have exactly
  // the expected number of entries. This is how a row proves that an effect was replaced and not
  // added.
  expect(read()).toMatchObject(expected as object)
  // An operation may write to several layers or stores, yet one undo must take it all back.
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  stepEditorHistory('undo')
  // Full equality here, unlike the partial match above, so a stray change to a layer that the row
  // does not mention is caught as well.
  expect(ItemsStore.getState().items).toEqual(items)
  // Keys live in a store of their own, so restoring the items alone would not be enough.
  expect(KeyframesStore.getState().keyframes).toEqual(keyframes)
})

/**
 * A linear key of value 1 for cases where only the frame or the ID matters. Fields are spread
 * last, so they override both defaults.
 */
const keyframe = (fields: object) => ({ value: 1, easing: 'linear', ...fields })

// Each row completes the title "refuses", then gives the operation, a piece of the message and,
// where the place matters, a pointer to the faulty field. Many rows sit just past a limit. The
// text motion of 90 frames with an offset of 11 needs 101 of the title's 100 frames, while 90 with
// 10 passes in the table above. The cue shifted by one second would run from 1 to 2.4, over the
// next one at 2. Key k1 moved to frame 20 would land on k2. Position 1 lies inside the emoji,
// between the edges 0 and 2.
it.each<[string, object, string, string?]>([
  [
    'a setting that the effect lacks',
    { type: 'add_effect', itemIds: ['title'], effectType: 'gpu-gaussian-blur', params: { size: 4 } },
    'Unknown gpu-gaussian-blur parameter: size.',
  ],
  [
    'an effect whose setting is keyed',
    { type: 'update_effect', itemId: 'b', effectId: 'keyed', params: { amount: 1 } },
    'This effect has animation',
  ],
  [
    'a second grade beside one that can be edited',
    { type: 'apply_look', itemId: 'a', lookId: 'noir', intensity: 1, effectId: null },
    'An editable color-wheel grade already exists.',
  ],
  [
    'a key at the end of the clip',
    { type: 'set_keyframes', itemId: 'b', property: 'opacity', keyframes: [keyframe({ frame: 100 })] },
    'Keyframes must stay inside the clip and outside transition regions. Here they take frames 10 to 99.',
  ],
  [
    'a key that moves onto another',
    {
      type: 'set_keyframes',
      itemId: 'b',
      property: 'opacity',
      keyframes: [keyframe({ frame: 20, keyframeId: 'k1' })],
    },
    'A keyframe already occupies that frame.',
  ],
  [
    'volume keys on a video that is heard through another clip',
    { type: 'set_keyframes', itemId: 'take', property: 'volume', keyframes: [keyframe({ frame: 0 })] },
    '“take” is heard through its linked clip: use the ID take sound.',
  ],
  [
    'source times for a clip without a time remap',
    { type: 'set_keyframes', itemId: 'b', property: 'timeRemap', keyframes: [keyframe({ frame: 0 })] },
    'give it one with set_time_remap',
  ],
  [
    'path handles off the path',
    {
      type: 'set_keyframes',
      itemId: 'title',
      property: 'scale',
      keyframes: [{ frame: 0, vectorValue: [1, 1], easing: 'linear', spatial: {} }],
    },
    'Path handles shape the path a layer travels; only Position keys take them.',
    '/operations/0/keyframes/0/spatial',
  ],
  [
    'a link back to where it comes from',
    {
      type: 'set_property_link',
      itemId: 'child',
      property: 'position',
      source: { itemId: 'group', property: 'position' },
    },
    'This layer is parented to that layer already and inherits its transform.',
    '/operations/0/source',
  ],
  [
    'an expression that reads a layer which is gone',
    { type: 'set_expression', itemId: 'title', property: 'rotation', source: 'prop("boxx", "rotation")' },
    'boxx',
    '/operations/0/source',
  ],
  [
    'a text motion that is longer than its clip',
    {
      type: 'set_text_motion',
      itemIds: ['title'],
      slot: 'in',
      presetId: 'rise',
      settings: { durationFrames: 90, offsetFrames: 11 },
    },
    'The text-motion duration and offset must fit inside each clip.',
  ],
  [
    'a transition longer than its clips can give',
    { type: 'update_transition', transitionId: 'cut', patch: { durationInFrames: 150 } },
    'Source handles or clip bounds prevented the exact transition update. The batch was rolled back.',
  ],
  [
    'a composition for another kind of transition',
    { type: 'update_transition', transitionId: 'cut', patch: { compositionId: 'x' } },
    "compositionId goes with presentation 'composition' only.",
  ],
  [
    'a letter cut in two',
    { type: 'style_text', itemId: 'title', ranges: [{ start: 1, end: 3, style: { underline: true } }] },
    'the nearest character edges are 0 and 2.',
    '/operations/0/ranges/0/start',
  ],
  [
    'points for a rectangle',
    { type: 'style_shape', itemIds: ['box'], style: { points: 5 } },
    'The points property does not apply to this shape.',
  ],
  [
    'operators that multiply the points of each other',
    {
      type: 'style_shape',
      itemIds: ['box'],
      style: { shapeOperators: Array(3).fill({ type: 'zigZag', size: 5, ridges: 100 }) },
    },
    'more points than can be drawn',
    '/operations/0/style/shapeOperators',
  ],
  [
    'a list that would leave its keys behind',
    { type: 'style_shape', itemIds: ['box'], style: { extraStrokes: [] } },
    'the list must keep its 1 entries',
    '/operations/0/style/extraStrokes',
  ],
  [
    'a line moved over the next one',
    { type: 'caption_edit', itemId: 'a', cueId: 'first', edit: { type: 'shift-cue', deltaSeconds: 1 } },
    'A shifted cue would overlap another caption line.',
  ],
  [
    'a colour that the layer of a state lacks',
    {
      type: 'set_group_states',
      itemId: 'group',
      states: [{ id: 'one', name: 'One', layers: { child: { colors: { nonsense: '#00ff00' } } } }],
    },
    'child has no colour nonsense: it has',
    '/operations/0/states/0/layers/child/colors/nonsense',
  ],
  [
    'keys of a text animator that is not there',
    {
      type: 'set_keyframes',
      itemId: 'title',
      property: 'textAnimator:x:rotation',
      keyframes: [keyframe({ frame: 1 })],
    },
    'This layer has no text animator x.',
  ],
  [
    'a colour of the look that captions do not have',
    {
      type: 'set_keyframes',
      itemId: 'captions',
      property: 'captionActiveColor',
      keyframes: [keyframe({ frame: 1, value: '#ff0000' })],
    },
    'no captionActiveColor colour to animate',
    '/operations/0/property',
  ],
  [
    'two states of one name',
    {
      type: 'set_group_states',
      itemId: 'group',
      states: [
        { id: 'one', name: 'One' },
        { id: 'one', name: 'Two' },
      ],
    },
    'Two states share the ID one.',
    '/operations/0/states/1/id',
  ],
])('refuses %s', async (_, operation, message, pointer) => {
  const receipt = await finish(operation)
  expect(receipt.status).toBe('invalid')
  // Only a piece is compared, because the summary may carry more than the reason itself.
  expect(receipt.summary).toContain(message)
  // Checked only for rows that give a pointer. The list must then hold exactly one error, so a
  // refusal that reports further errors fails too.
  if (pointer) expect(receipt.data).toMatchObject({ errors: [{ pointer }] })
  // The history starts empty for each test, so any entry would mean that the refused operation had
  // left something to undo.
  expect(HistoryStore.getState().undoStack).toEqual([])
})

// The keys of the progress lane are tied to a behaviour by its ID, so they can exist only while
// the behaviour does. The steps build on one another: refused without it, accepted with it, and
// gone once it is removed.
it('moves a layer along its path by keys, which go with the behaviour', async () => {
  const vertex = (x: number) => ({ position: [x, 0.5], inHandle: [0, 0], outHandle: [0, 0] })
  const path = { type: 'shape', shapeType: 'path', pathVertices: [vertex(0), vertex(1)], pathClosed: false }
  // Written straight to the store, past the tools, because these layers are only material for the
  // test. One is an open path and the other a circle, so that one can be followed and the other
  // not.
  ItemsStore.getState()._addItems([
    makeClip('route', 'V3', 1000, 50, path as never),
    makeClip('ring', 'V3', 1100, 50, { type: 'shape', shapeType: 'circle' }),
  ])
  const follow = (pathItemId: string) => ({
    type: 'set_behaviours',
    itemId: 'title',
    behaviours: [
      {
        ...{ id: 'ride', type: 'follow-path', targetProperty: 'position', enabled: true, pathItemId },
        ...{ progress: 0, orientToPath: false, angleOffset: 0 },
      },
    ],
  })
  // The middle part of the property is the ID of the behaviour above, "ride". Renaming one without
  // the other makes the keys point at nothing.
  const ride = {
    type: 'set_keyframes',
    itemId: 'title',
    property: 'behaviour:ride:progress',
    keyframes: [keyframe({ frame: 0, value: 0 }), keyframe({ frame: 9, value: 100 })],
  }
  // The title has no behaviours yet, so the message ends with "none".
  expect((await finish(ride)).summary).toContain('no follow-path behaviour ride. Those it has: none.')
  // This refusal must leave the title without a behaviour; the next call sets the real one.
  expect((await finish(follow('ring'))).summary).toContain('“ring” is no path to follow.')
  expect((await finish(follow('route'))).status).toBe('success')
  // The same operation that was refused at first now passes, so the behaviour alone made the
  // difference.
  expect((await finish(ride)).status).toBe('success')
  const lanes = () => keys('title')?.properties.map(({ property }) => property)
  expect(lanes()).toContain(ride.property)
  // The list given replaces the one there, so an empty list removes the behaviour, and its
  // progress lane has to go with it.
  await finish({ type: 'set_behaviours', itemId: 'title', behaviours: [] })
  expect(lanes()).not.toContain(ride.property)
})

// Two batches touch the same word and the same entrance, each with other settings. The second must
// merge with what the first left and not reset it.
it('keeps the settings that a later operation leaves out', async () => {
  const style = (fields: object) => ({
    type: 'style_caption_words',
    itemId: 'a',
    cueId: 'first',
    wordIds: ['w1'],
    patch: { style: fields },
  })
  const entrance = (settings: object) => ({
    type: 'set_text_motion',
    itemIds: ['title'],
    slot: 'in',
    presetId: 'rise',
    settings,
  })
  await finish(style({ color: '#ff0000' }), entrance({ durationFrames: 33, order: 'backward' }))
  // Neither the colour nor the duration and order are repeated here; they have to come from what
  // is stored.
  await finish(style({ underline: true }), entrance({ intensity: 2 }))
  const { itemById } = ItemsStore.getState()
  // The operation names clip a, but the style lands on the caption layer of that clip. Word w1 is
  // the second of three, hence the empty objects around it.
  expect(itemById.get('captions')).toMatchObject({
    transcript: { cues: [{ words: [{}, { style: { color: '#ff0000', underline: true } }, {}] }, {}] },
  })
  expect(itemById.get('title')).toMatchObject({
    textMotion: { in: { durationFrames: 33, order: 'backward', intensity: 2 } },
  })
})

// Keys are stored apart from the layers, so removing an animator, a selector, a repeater or a
// morph must also clear the lanes that name it. The test keys all of them, then takes them away in
// two steps.
it('takes the keys of an animator, a repeater and a morph away with them', async () => {
  const range = { type: 'range', units: 'percentage', start: 0, end: 100, offset: 0, amount: 100 }
  const selector = {
    id: 's',
    ...range,
    mode: 'add',
    basedOn: 'characters',
    shape: 'square',
    smoothness: 100,
    easeHigh: 0,
    easeLow: 0,
  }
  const animator = { id: 'a', name: 'A', enabled: true, properties: { rotation: 9 }, selectors: [selector] }
  // Called with no animators it gives an empty list, which removes those the title has.
  const animate = (...animators: object[]) => ({ type: 'set_text_animators', itemId: 'title', animators })
  // The morph is null unless given, so repeat(null) takes away both the repeater and the morph.
  const repeat = (shapeRepeater: object | null, shapeMorph: object | null = null) => ({
    type: 'style_shape',
    itemIds: ['box2'],
    style: { shapeRepeater, shapeMorph },
  })
  const key = (itemId: string, property: string) => ({
    type: 'set_keyframes',
    itemId,
    property,
    keyframes: [keyframe({ frame: 1, value: 50 })],
  })
  // Lists the title's lanes before those of box2, the order in which the expected names are
  // written below.
  const lanes = () =>
    ['title', 'box2'].flatMap((id) =>
      (KeyframesStore.getState().getKeyframesForItem(id)?.properties ?? []).map(({ property }) => property),
    )
  // The first two belong to the title and the last two to box2; the choice of layer by index
  // further down relies on this order.
  const keyed = [
    'textAnimator:a:rotation',
    'textAnimator:a:selector:s:end',
    'shapeRepeater:copies',
    'morphProgress',
  ]
  // The animator, repeater and morph must exist before the next batch can key them.
  await finish(animate(animator), repeat({ copies: 3 }, { shapeType: 'star' }))
  await finish(...keyed.map((property, at) => key(at < 2 ? 'title' : 'box2', property)))
  expect(lanes()).toEqual(keyed)
  // The animator keeps its ID while its selector gets a new one. Only the lane of selector s may
  // go; the animator's rotation keys stay.
  await finish(animate({ ...animator, selectors: [{ ...selector, id: 'other' }] }))
  expect(lanes()).toEqual([keyed[0], keyed[2], keyed[3]])
  await finish(animate(), repeat(null))
  expect(lanes()).toEqual([])
  // Both entries have the same ID. The pointer names index 1, so the repeat is blamed and not the
  // first use.
  expect(await finish(animate(animator, animator))).toMatchObject({
    data: { errors: [{ pointer: '/operations/0/animators/1/id' }] },
  })
})

// The operation that fails stands last, after two that are valid by themselves, so the test shows
// that a batch is undone as a whole and not merely stopped.
it('writes nothing when a later operation fails, and all of a batch as one step', async () => {
  const crop = { type: 'set_crop', itemIds: ['a'], crop: { top: 0.1, bottom: 0, left: 0, right: 0 } }
  const fade = {
    type: 'set_keyframes',
    itemId: 'a',
    property: 'opacity',
    keyframes: [keyframe({ frame: 0 })],
  }
  const { items } = ItemsStore.getState()
  const tooLong = { type: 'update_transition', transitionId: 'cut', patch: { durationInFrames: 150 } }
  // 150 frames are more than the clips can give to the transition, as in the table of refusals.
  expect(await finish(crop, fade, tooLong)).toMatchObject({ status: 'invalid' })
  // The crop came before the failing operation, so it would still show here if the batch had been
  // applied in part.
  expect(ItemsStore.getState().items).toEqual(items)
  // The same crop and fade pass without the third operation, which shows that they were not the
  // cause of the refusal.
  expect(await finish(crop, fade)).toMatchObject({ status: 'success', data: { operations: 2 } })
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})

// The clip itself stays as it was and only the keyframe store changes, so a comparison of items
// alone would report nothing.
it('names a clip of which only the keys changed, also when that is undone', async () => {
  const { call } = startRun()
  // Frame 15 lies between the keys at 10 and 20, so this adds a key and replaces none.
  const keyframes = [{ frame: 15, keyframeId: null, value: 0.5, easing: 'linear' }]
  const operations = [{ type: 'set_keyframes', itemId: 'b', property: 'opacity', keyframes }]
  expect(await call('finish_timeline', { summary: 'Fade', operations })).toMatchObject({
    changedItemIds: ['b'],
    data: { clips: [{ id: 'b' }] },
  })
  // Read after the edit, as the entry does not exist before it. Undo takes the ID of the entry it
  // is meant for.
  const { id } = nextHistoryEntry('undo')!
  expect(await call('undo_edit', { entryId: id })).toMatchObject({ changedItemIds: ['b'] })
})

// The edit names clip a, but clip b shows the same cue. The user has to learn this from the
// question, so the test reads the details of what was asked and not the receipt.
it('names the other clips that a caption correction reaches', async () => {
  const { call, asked } = startRun()
  const edit = { type: 'hidden', hidden: true }
  const operations = [{ type: 'caption_edit', itemId: 'a', cueId: 'first', edit }]
  await call('finish_timeline', { summary: 'Hide', operations })
  expect(asked[0]?.details).toContain(
    'Shared caption correction also affects clips: b. Footage is not cut or retimed.',
  )
})

// Other operations take the IDs of effects, audio effects, keys and transitions, so the inspection
// has to give them out. Clips come back in the order asked for. The second lane of clip b, with a
// total of 1, is the keyed brightness.
it('reads the ids that finishing operations take', async () => {
  const receipt = await startRun().call('inspect_finishing', { itemIds: ['a', 'b'] })
  expect(receipt.data).toMatchObject({
    clips: [
      { effects: [{ effectId: 'grade' }], audio: { audioEffects: [{ id: 'ae-1' }] } },
      {
        keyframes: [{ property: 'opacity', points: [{ id: 'k1' }, { id: 'k2' }], total: 2 }, { total: 1 }],
        animation: { expressions: [{ property: 'rotation', source: 'value' }], evaluationIssues: [] },
        transitions: [{ transitionId: 'cut', leftClipId: 'a' }],
      },
    ],
  })
})

// Strokes are kept as one JSON text in a setting of the effect, so each painting has to read the
// old text, add to it and write it back.
it('paints Liquify strokes over those before, or starts over', async () => {
  ItemsStore.getState()._updateItem('a', { effects: [effect('warp', 'gpu-liquify', { strokes: '' })] })
  const stroke = (x: number) => ({ tool: 'warp', size: 0.1, pressure: 50, points: [{ x, y: 0.5 }] })
  const paint = (x: number, fields = {}) => ({
    type: 'paint_liquify',
    itemId: 'a',
    effectId: 'warp',
    strokes: [stroke(x)],
    ...fields,
  })
  // Strokes go in with points as objects of x and y but are stored as pairs, so the expected
  // values below are nested lists: strokes, then points, then the two numbers.
  const painted = () => {
    const { aspect, strokes } = JSON.parse(
      String(ItemsStore.getState().itemById.get('a')!.effects![0]!.effect.params.strokes),
    )
    return [aspect, strokes.map(({ points }: { points: number[][] }) => points)]
  }
  const run = startRun()
  // Both paintings are in one batch, so the second must build on the result of the first and not
  // on the state before the batch.
  await run.call('finish_timeline', { summary: 'Push', operations: [paint(0.1), paint(0.2)] })
  expect(painted()).toEqual([1920 / 1080, [[[0.1, 0.5]], [[0.2, 0.5]]]])
  // With replace set, the two earlier strokes go and only the one at 0.3 is left.
  await run.call('finish_timeline', { summary: 'Again', operations: [paint(0.3, { replace: true })] })
  expect(painted()).toEqual([1920 / 1080, [[[0.3, 0.5]]]])
  // Fills the effect with 500 strokes directly, already in the stored form with points as pairs.
  // One more stroke must then be refused, not dropped without a word.
  const full = { strokes: Array.from({ length: 500 }, () => ({ ...stroke(0), points: [[0, 0]] })), aspect: 1 }
  ItemsStore.getState()._updateItem('a', {
    effects: [
      effect('warp', 'gpu-liquify', { strokes: JSON.stringify(full) }),
      effect('x', 'gpu-brightness'),
    ],
  })
  const refusal = async (operation: object) =>
    (await run.call('finish_timeline', { summary: 'More', operations: [operation] })).summary
  expect(await refusal(paint(0.1))).toContain('The painting would not hold:')
  // The ID belongs to an effect of clip a, but to a brightness effect, so finding the effect is
  // not enough: its type counts too.
  expect(await refusal(paint(0.1, { effectId: 'x' }))).toContain('paint_liquify paints a Liquify effect.')
})

// A setting can be stored and still have no visible result. The edit goes through, and the summary
// says what is missing.
it('tells of settings that show only with another one', async () => {
  const paint = (style: object) => finish({ type: 'style_shape', itemIds: ['box'], style })
  // The box has an outline width of 0 and a solid fill, so the outline colour and the gradient
  // angle each bring a note, in this order and in one sentence row that ends with a single full
  // stop.
  expect((await paint({ strokeColor: '#ff0000', gradientAngle: 30 })).summary).toMatch(
    /has no outline yet: its strokeWidth is 0\. .* shows no gradient: its fillType is solid\.$/,
  )
  // This batch gives the outline a width and the fill a gradient, so nothing set on the box stays
  // hidden and the notes must not come back.
  expect((await paint({ strokeWidth: 4, fillType: 'linear' })).summary).not.toContain('shows no')
})
