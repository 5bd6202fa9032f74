/*
 * Follows saved looks from capture through storage to another layer, and checks how older or
 * damaged data is read. The first two tests capture from one clip and apply to a target that
 * differs in size, so the expected numbers show which values scale and which stay. The last test
 * feeds the normalizers a mix of usable and broken entries and expects only the usable ones back.
 */
import { expect, it } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import type { ItemKeyframes, Keyframe, TextItem, TimelineItem } from '@/document/records'
import { normalizeMotionModifier, normalizeMotionPresetLibrary } from './legacy-motion-presets'
import { applySavedMotionPreset, applySavedTextPreset, presetApplyContext } from './preset-plans'
import {
  captureSavedPreset,
  makeSavedPreset,
  normalizeSavedPresets,
  type PresetCapture,
} from './saved-presets'

const key = (frame: number, value: number): Keyframe => ({ id: `${frame}`, frame, value, easing: 'linear' })
const small = { width: 1000, height: 500 }
/**
 * Twice the small frame in both directions, so distances that follow the frame double.
 */
const large = { width: 2000, height: 1000 }
const base = { x: 0, y: 0, width: 1000, height: 500, rotation: 0, opacity: 1 }

const clip = makeClip('a', 'V1', 0, 100, {
  effects: [
    { id: 'blur', effect: { type: 'gpu-effect', gpuEffectType: 'gpu-gaussian-blur', params: { radius: 9 } } },
  ],
})
/**
 * Opacity, blur radius and position give two keys each, the six that are carried. The gradient
 * stop and the key with a `group-state` source are there to be reported as not carried.
 */
const keyframes: ItemKeyframes = {
  itemId: 'a',
  properties: [
    { property: 'opacity', keyframes: [key(0, 0), key(15, 1)] },
    { property: 'effect:gpu-gaussian-blur:blur:radius', keyframes: [key(0, 30), key(15, 0)] },
    { property: 'gradientStop:0:position', keyframes: [key(0, 0)] },
    { property: 'y', keyframes: [{ ...key(3, 0), source: { kind: 'group-state' } }] },
  ],
  vectorProperties: [
    {
      property: 'position',
      keyframes: [
        { id: 'p', frame: 0, value: { x: -400, y: 50 }, easing: 'ease-out' },
        { id: 'q', frame: 15, value: { x: 100, y: 50 }, easing: 'linear' },
      ],
    },
  ],
}

const savedFrom = (capture: PresetCapture) =>
  makeSavedPreset({
    id: 'mine',
    name: 'Mine',
    library: capture.library,
    slot: capture.slot,
    entry: { capture: 'relative', content: capture.content },
  })

it('carries a look to a clip of another size, place and length', () => {
  const capture = captureSavedPreset(clip, keyframes, { fps: 30, frame: small, base })!
  expect(capture).toMatchObject({
    library: 'motion',
    slot: 'in',
    carried: [
      { part: 'keys', count: 6 },
      { part: 'effects', count: 1 },
    ],
    notCarried: [
      { part: 'groupStates', count: 1 },
      { part: 'layerSettings', count: 1 },
    ],
  })
  // What a file holds reads back as it was.
  const [preset] = normalizeSavedPresets(
    JSON.parse(JSON.stringify({ presets: [savedFrom(capture), { id: 'bad' }] })),
  )
  // The incomplete `bad` entry must not keep its valid neighbour from being read.
  expect(preset).toEqual(savedFrom(capture))

  const target = makeClip('b', 'V1', 0, 200, {
    transform: { ...base, x: 30, y: 10, width: 2000, height: 1000 },
  })
  const applyTo = (item: TimelineItem, own?: ItemKeyframes, options = {}) => {
    const setting = { applicationId: 'app', fps: 60, frame: large, oppositeSlotUsed: false }
    return applySavedMotionPreset(preset!, options, presetApplyContext(item, own, setting))
  }
  const plan = applyTo(target)
  // The first point lies 500 left of its rest at 100, which is -0.5 of a 1000 wide frame; on the
  // target that gives 30 - 0.5 * 2000 = -970. Frame 15 at 30 fps is half a second, so it lands on
  // frame 30 at 60 fps.
  expect(plan.vectorKeys[0]!.keyframes).toMatchObject([
    { frame: 0, value: { x: -970, y: 10 }, easing: 'ease-out' },
    { frame: 30, value: { x: 30, y: 10 } },
  ])
  // Opacity comes first, then the blur radius, which keeps its 30 and 0 although the frame has
  // doubled.
  expect(plan.keys.map(({ frame, value }) => [frame, value])).toEqual([
    [0, 0],
    [30, 1],
    [0, 30],
    [30, 0],
  ])
  // The target has a plain key on `x` alone, yet the position must arrive as separate `x` and `y`
  // keys with no point lane left.
  const keyedApart = applyTo(target, {
    itemId: 'b',
    properties: [{ property: 'x', keyframes: [key(90, 30)] }],
  })
  expect(keyedApart.vectorKeys).toEqual([])
  expect(keyedApart.keys.map(({ property }) => property)).toEqual(expect.arrayContaining(['x', 'y']))
  // A clip on an audio track has no place or opacity to move; the position is reported by its two
  // components.
  const sound = applyTo(makeClip('s', 'A1', 0, 200))
  expect(sound.skipped).toEqual(['opacity', 'x', 'y'])
})

it('sizes a saved text look by the text that takes it', () => {
  const title = (id: string, fontSize: number, fields = {}) =>
    ({ id, type: 'text', from: 0, durationInFrames: 90, text: 'Hi', fontSize, ...fields }) as TextItem
  const animator = {
    id: 'own',
    name: 'Rise',
    enabled: true,
    properties: { position: [0, 20], tracking: 4, rotation: 9 },
    selectors: [{ id: 's', type: 'stagger', direction: 'in', basedOn: 'words' }],
  }
  const lanes: ItemKeyframes = {
    itemId: 't',
    properties: [{ property: 'textAnimator:own:positionY', keyframes: [key(0, 20), key(15, 40)] }],
  }
  const item = title('t', 40, { textAnimators: [animator] })
  const capture = captureSavedPreset(item, lanes, { fps: 30, frame: small, base })!
  expect(capture).toMatchObject({ library: 'text', libraries: ['text'], slot: 'in' })
  // Lengths follow the font size: 20 at size 40 is 0.5, which makes 40 at size 80, and tracking
  // goes from 4 to 8. Rotation is no length and stays 9. The lane must name the animator's new id
  // instead of `own`.
  const application = applySavedTextPreset(savedFrom(capture), title('u', 80), {
    applicationId: 'app',
    fps: 30,
  })
  expect(application).toMatchObject({
    animators: [{ id: 'preset-app-1', properties: { position: [0, 40], tracking: 8, rotation: 9 } }],
    keys: [
      {
        property: 'textAnimator:preset-app-1:positionY',
        keyframes: [{ value: 40 }, { frame: 15, value: 80 }],
      },
    ],
  })
  // The empty context works only because the kind of preset is checked before anything is read
  // from it.
  expect(() => applySavedMotionPreset(savedFrom(capture), {}, {} as never)).toThrow(
    'not a saved motion preset',
  )
})

it('reads what it can of the older library', () => {
  const entry = { id: 'a', name: 'A', sourceItemType: 'video', properties: [] }
  const lane = { property: 'opacity', keyframes: [key(0, 0)] }
  const textMotion = { in: { presetId: 'rise' } }
  // Two entries survive: the first loses just its lane without keyframes, and the text entry is
  // kept for its `textMotion`, which does not count on a video. `toString` is a name that every
  // plain object inherits, so looking up item types carelessly would accept it.
  const library = {
    presets: [
      { ...entry, properties: [lane, { property: 'x' }] },
      { ...entry, textMotion },
      { ...entry, sourceItemType: 'text', textMotion },
      { ...entry, sourceItemType: 'toString', properties: [lane] },
      entry,
      null,
    ],
  }
  expect(
    normalizeMotionPresetLibrary(library).map(({ sourceItemType, properties }) => [
      sourceItemType,
      properties.length,
    ]),
  ).toEqual([
    ['video', 1],
    ['text', 0],
  ])
  // A bare list without the `presets` wrapper yields nothing.
  expect(normalizeMotionPresetLibrary(library.presets)).toEqual([])
  expect(normalizeSavedPresets(library).map(({ appliesTo, properties }) => [appliesTo, properties])).toEqual([
    [['video'], ['opacity']],
    [['text'], []],
  ])
  expect(normalizeSavedPresets(null)).toEqual([])
  // Numbers out of range are pulled to the nearest limit: amplitude 5 to 2, frequency 0 to 0.01,
  // gain 3 to 2. The gain given as a string is dropped, not converted, and absent fields get
  // defaults.
  expect(
    normalizeMotionModifier({
      id: 'm',
      type: 'sway',
      amplitude: 5,
      frequency: 0,
      channelGains: { x: 3, y: '1' },
    }),
  ).toEqual({
    version: 2,
    id: 'm',
    type: 'sway',
    enabled: true,
    amplitude: 2,
    frequency: 0.01,
    phaseFrames: 0,
    seed: 0,
    channelGains: { x: 2 },
  })
})
