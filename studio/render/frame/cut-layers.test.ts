/*
 * Checks that cutting or trimming a layer leaves its picture as it was at each frame. A test fills
 * the timeline with `layer` on V1 and `leader` on V2, gives the layer some motion, notes the look
 * of V1, edits, and compares. A look is a JSON string of evaluated values, such as position,
 * effect parameters, letters and caret, so nothing is drawn. Later tests turn to what is tied to a
 * cut layer: followed tracks, parents, mattes, links and markers. The stores are shared by all
 * tests, which is why each one fills the timeline before it edits.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { applyAnimatedEffectParams } from '@/animation/drivers/effect-parameters'
import { loadExpressionEngine } from '@/animation/drivers/expressions'
import { attachTrackFollow } from '@/animation/follow/track-follow'
import { applyPresets, applyTextMotionEffect } from '@/animation/presets/apply-presets'
import { listPresets, textMotionEffect } from '@/animation/presets/catalogue'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import { worldTransformAt } from '@/animation/values/world-transforms'
import { runHistoryCommand } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { addMarker, attachMarkerTrigger } from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { shownTextChange, withTextChange } from '@/document/values/text-changes'
import { rippleDeleteItems } from '@/editing/clips/ripple'
import { splitItem } from '@/editing/clips/split'
import { trimEdge } from '@/editing/clips/time-lanes'
import { openEvaluationSession, openExpressionContext } from '@/editing/keys/evaluation-context'
import { addKeyframes } from '@/editing/keys/keyframe-commands'
import { setTransformParentForItems } from '@/editing/structure/parents'
import { setRigIk } from '@/editing/structure/rigs'
import { isCaretShown } from '@/text/drawing/caret'
import { createTextMotionState } from '@/text/drawing/glyph-motion'
import { wireEdits } from '../../wire-edits'
import { itemEvaluationFrame } from './frame-state'

const CUT = 37
/** In entrances, between them and exits, and in these. */
const CUTS = [5, 14, CUT, 66, 101, 113]
/**
 * Frames of each layer. The last cut, at 113, leaves a piece of 7 frames.
 */
const LENGTH = 120
const WORDS = 'one two three'
/** As its box breaks them. */
const LINES = ['one', 'two', 'three']

// Looks are evaluated without waiting, so the engine has to be loaded before the first expression
// is read.
beforeAll(async () => {
  await loadExpressionEngine()
  wireEdits()
})

/**
 * Taken from the store once, and used after every edit: it has to read the current keyframes at
 * each call.
 */
const { getKeyframesForItem } = KeyframesStore.getState()

/** What the layer on this track, or its piece there, looks like at a frame. */
function lookAt(trackId: string, frame: number): unknown {
  const { items, itemById } = ItemsStore.getState()
  // Searched by track and not by id, as the right piece of a cut has an id of its own. The end is
  // exclusive: after a cut at 37, frame 36 finds the left piece and frame 37 the right one.
  const item = items.find(
    (other) => other.trackId === trackId && other.from <= frame && itemEnd(other) > frame,
  )
  // A hole in the track becomes a look of its own, `undefined`, and so counts as a change.
  if (!item) return undefined
  // Transform and effect parameters are read at this frame, which can differ from the one asked
  // for; letters and subtitle lines are read at `frame` itself.
  const at = itemEvaluationFrame(item, frame, 30)
  const context = openExpressionContext(at)
  const { x, y, width, rotation, opacity } = worldTransformAt(
    item,
    { ...context, getItem: (id) => itemById.get(id) },
    at,
    openEvaluationSession(),
  )
  const effects = applyAnimatedEffectParams(
    item.effects ?? [],
    getKeyframesForItem(item.id),
    at - item.from,
    30,
  )
  const params = effects.map(({ effect }) => effect.params)
  const look = [x, y, width, rotation, opacity, params, ...lettersAt(item, frame), lineAt(item, frame)]
  // Two pieces may reach the same value by different sums. Rounding to six decimals drops that
  // noise: 12.0000004 becomes 12, while a shift of a thousandth of a pixel still shows.
  const exact = (_: string, value: unknown) =>
    typeof value === 'number' ? Math.round(value * 1e6) / 1e6 : value
  return JSON.stringify(look, exact)
}

/**
 * Keyframes are applied first, then the change of text, and the glyph motion is built from the
 * result, so a counter or a swapped text is part of the look. Other layers add no entries.
 */
function lettersAt(item: TimelineItem, frame: number): unknown[] {
  if (item.type !== 'text') return []
  const relativeFrame = frame - item.from
  const { durationInFrames } = item
  const context = openExpressionContext(frame)
  const evaluated = evaluateItemAtFrame(item, getKeyframesForItem(item.id), relativeFrame, 30, context)
  if (evaluated.type !== 'text') return []
  const shown = withTextChange(evaluated, shownTextChange(evaluated, relativeFrame))
  const moment = { relativeFrame, fps: 30, durationInFrames }
  // The line breaks are given as a fixed list, also when the shown text is another one, so no text
  // has to be measured here.
  const motion = createTextMotionState(shown, LINES, moment)
  // Takes the first and third letter of each line, "o" and "e" of "one", which makes six motions a
  // frame. Two letters of a line tell whether the delay between them is kept.
  const letters = LINES.flatMap((_, line) =>
    [0, 2].map((letter) => motion.motionOf(line, letter, motion.lineUnits(line)?.[letter] ?? null, 60)),
  )
  const caret = shown.textCaret && isCaretShown(shown, shown.textCaret, LINES, moment)
  return [shown.text, shown.textCounter, caret, ...letters]
}

function lineAt(item: TimelineItem, frame: number): string | undefined {
  if (item.type !== 'subtitle') return undefined
  const seconds = (frame - item.from) / 30
  return item.cues.find((cue) => cue.startSeconds <= seconds && seconds < cue.endSeconds)?.text
}

const box = { x: 0, y: 0, width: 400, height: 200, rotation: 0, opacity: 1 }
const shape = { type: 'shape', shapeType: 'rectangle', transform: box } as ItemPatch
const title = { type: 'text', text: WORDS, transform: box } as ItemPatch
/**
 * Returns the step instead of running it, since `fill` has to come first. It appends to the
 * keyframes, because replacing them would take away the slide of `leader`, which springs and links
 * read.
 */
const driven = (fields: Partial<ItemKeyframes>) => () =>
  KeyframesStore.getState().setKeyframes([
    ...KeyframesStore.getState().keyframes,
    { itemId: 'layer', properties: [], ...fields },
  ])
const behaviour = (fields: object) =>
  driven({ behaviours: [{ id: 'b', targetProperty: 'x', enabled: true, ...fields } as never] })
/**
 * Expects the preset to be applied. A refused one would leave the layer as it was, and the cut
 * would be tested on the wrong thing.
 */
const look = (presetId: string) => () => {
  expect(applyPresets([{ itemId: 'layer', presetId }])[0]).toMatchObject({ status: 'applied' })
}

/**
 * `fields` go into the layer when the timeline is filled, and `prepare` runs after that, when the
 * layer is there to be changed.
 */
const CASES: [name: string, fields: ItemPatch, prepare: () => void][] = [
  [
    'an oscillation',
    shape,
    behaviour({ type: 'oscillate', amplitude: 50, frequency: 1.3, phase: 0, wave: 'sine', decay: 0.2 }),
  ],
  [
    'a wiggle',
    shape,
    behaviour({ type: 'wiggle', amplitude: 50, frequency: 2, octaves: 2, octaveMultiplier: 0.5, seed: 3 }),
  ],
  [
    'a spring',
    shape,
    behaviour({ type: 'spring-follow', sourceItemId: 'leader', stiffness: 40, damping: 4, mass: 1 }),
  ],
  [
    'a wiggle in an expression',
    shape,
    driven({
      expressions: [{ type: 'expression', targetProperty: 'x', source: 'wiggle(2, 50)', enabled: true }],
    }),
  ],
  [
    'an expression that counts from the start of its layer',
    shape,
    driven({
      expressions: [
        { type: 'expression', targetProperty: 'x', source: '(time - startTime) * 30', enabled: true },
      ],
    }),
  ],
  [
    'a counting number',
    { ...title, textCounter: { decimals: 1 } } as ItemPatch,
    () =>
      addKeyframes([
        { itemId: 'layer', property: 'counterValue', frame: 0, value: 0 },
        { itemId: 'layer', property: 'counterValue', frame: 100, value: 500 },
      ]),
  ],
  [
    'a text with a loop',
    title,
    () => void applyTextMotionEffect(['layer'], 'loop', textMotionEffect('wave', {}) as never),
  ],
  ['a text with an exit', title, look('text:waterfall-out')],
  [
    'a zoom at a marker',
    shape,
    () => {
      attachMarkerTrigger(addMarker(30), { kind: 'zoom', itemId: 'layer', scale: 2, durationInFrames: 40 })
    },
  ],
  [
    'Posterize Time',
    {
      ...shape,
      effects: [
        {
          id: 'p',
          enabled: true,
          effect: {
            type: 'gpu-effect',
            gpuEffectType: 'gpu-posterize-time',
            params: { frameRate: 7, phase: 0 },
          },
        },
      ],
    } as ItemPatch,
    behaviour({ type: 'oscillate', amplitude: 50, frequency: 1, phase: 0, wave: 'sine', decay: 0 }),
  ],
  [
    'imported subtitles',
    {
      type: 'subtitle',
      transform: box,
      source: { type: 'subtitle-import' },
      cues: [0, 1, 2, 3].map((at) => ({
        id: `${at}`,
        startSeconds: at,
        endSeconds: at + 1,
        text: `line ${at}`,
      })),
    } as ItemPatch,
    () => {},
  ],
]

/**
 * Overrides the source fields of the clip fixture, so that shapes and texts do not count as cut
 * from a media file.
 */
const plain = {
  sourceStart: undefined,
  sourceEnd: undefined,
  sourceDuration: undefined,
  sourceFps: undefined,
  mediaId: undefined,
}

function fill(fields: ItemPatch): void {
  // Moves `leader` by 3 pixels a frame: x is 0 at frame 0, 111 at frame 37 and 357 at frame 119.
  // What follows it therefore has another value at each frame.
  const slide = [0, 119].map((frame) => ({
    id: `k${frame}`,
    frame,
    value: frame * 3,
    easing: 'linear' as const,
  }))
  fillTimeline({
    items: [
      makeClip('layer', 'V1', 0, LENGTH, { ...plain, ...fields }),
      makeClip('leader', 'V2', 0, LENGTH, { ...plain, ...shape }),
    ],
    keyframes: [{ itemId: 'leader', properties: [{ property: 'x', keyframes: slide }] }],
  })
}

/**
 * Each entry is a name, the edit, and the first frame to compare. A cut takes no frame away, so it
 * is compared from 0.
 */
const cutLater = CUTS.map((cut): [string, () => void, number] => [
  `behind a cut at ${cut}`,
  () => void splitItem('layer', cut),
  0,
])
/**
 * The later cut comes first. The left piece keeps the id `layer`, so after a cut at 9 that id
 * would end there and 109 would lie outside it.
 */
const cutTwice = () => {
  splitItem('layer', 109)
  splitItem('layer', 9)
}
/**
 * Here the frames before the new start are gone, so the comparison begins at 37 and covers the 83
 * frames that are left.
 */
const trimmed = () => void trimEdge('layer', 'start', CUT)

function expectNoChange(edit: () => void, from = 0): void {
  const frames = Array.from({ length: LENGTH - from }, (_, at) => from + at)
  // The frame number goes in front of each look, so that a failing comparison names the frames
  // that differ.
  const looks = () => frames.map((frame) => `${frame}: ${lookAt('V1', frame)}`)
  const before = looks()
  // A layer that stands still would pass whatever the edit does. At least two different looks are
  // needed before the edit for the comparison to tell anything.
  expect(new Set(frames.map((frame) => lookAt('V1', frame))).size).toBeGreaterThan(1)
  edit()
  expect(looks()).toEqual(before)
}

describe.each(CASES)('%s goes on', (_, fields, prepare) => {
  it.each([...cutLater, ['when its start is trimmed', trimmed, CUT]])('%s', (_, edit, from) => {
    fill(fields)
    prepare()
    expectNoChange(edit, from)
  })

  // The layer starts at an age other than zero, so a cut that worked out the age of the right
  // piece from the cut alone would show up.
  it.each(cutLater)('%s when its start was drawn out', (_, edit) => {
    fill({ ...fields, ageAtStart: -20 })
    prepare()
    expectNoChange(edit)
  })
})

const blinking = { textCaret: { style: 'bar', widthEm: 0.1, blinkSeconds: 0.7, holdSeconds: 2 } }

it.each([
  ['a caret blinks on', 'typewriter', blinking],
  ['a text loops on once its lines are in', 'rise', {}],
])('%s behind cuts', (_, entrance, fields) => {
  // The timeline is filled anew for each cut; otherwise the second one would meet a layer that is
  // already in pieces.
  for (const [, edit] of cutLater) {
    // The entrance is set to frame 10, so the cut at 5 falls before it and the others after its
    // start. The loop runs in the same text, and both have to carry on over the cut.
    const looks = { in: textMotionEffect(entrance, { atFrame: 10 }), loop: textMotionEffect('wave', {}) }
    fill({ ...title, ...fields, textMotion: looks } as ItemPatch)
    expectNoChange(edit)
  }
})

const presets = [...listPresets({ library: 'text' }), ...listPresets({ library: 'motion' })]

it.each(presets.map(({ id, library }) => [id, library === 'text' ? title : shape] as const))(
  '%s goes on over cuts',
  (id, fields) => {
    // Seven edits for each preset: the six single cuts and the double one, whose middle piece has
    // lost both the start and the end of the layer.
    for (const edit of [...cutLater.map(([, cut]) => cut), cutTwice]) {
      fill(fields)
      look(id)()
      expectNoChange(edit)
    }
  },
)

it.each(['layer', 'film'])('a layer stays on the face that it follows when %s is cut', (id) => {
  // A sample every 5 frames, from 0 to 120. The cut at 37 falls between those at 35 and 40, so the
  // piece behind it begins between two samples.
  const face = Array.from({ length: 25 }, (_, at) => ({
    frame: at * 5,
    x: 400 + 300 * Math.sin(at),
    y: 300,
    width: 100 + 5 * at,
    height: 120,
  }))
  const motionTracks = [{ id: 'face', label: 'Face', kind: 'face', samples: face, mediaId: 'media' }]
  for (const cut of CUTS) {
    fill(shape)
    ItemsStore.getState()._addItem(makeClip('film', 'V3', 0, LENGTH, { motionTracks } as ItemPatch))
    attachTrackFollow('layer', {
      clipId: 'film',
      trackId: 'face',
      channels: ['position', 'scale'],
      smoothing: 6,
    })
    // V1 is compared in both runs, also when the followed film is the one that is cut and the
    // layer stays whole.
    expectNoChange(() => void splitItem(id, cut))
  }
})

it.each(['layer', 'lower'])('a chain keeps its pose when %s alone is cut', (bone) => {
  fill(shape)
  const place = (x: number, y: number) => ({ ...plain, ...shape, transform: { ...box, x, y } }) as ItemPatch
  ItemsStore.getState()._addItems([
    makeClip('lower', 'V3', 0, LENGTH, place(100, 40)),
    makeClip('hand', 'V4', 0, LENGTH, place(200, 0)),
  ])
  const canvas = { width: 1920, height: 1080, fps: 30 }
  // Builds the chain from its root: `lower` hangs on `layer`, then `hand` on `lower`. All stand at
  // their places of frame 0 when they are tied.
  setTransformParentForItems({ childItemIds: ['lower'], parentItemId: 'layer', frame: 0, canvas })
  setTransformParentForItems({ childItemIds: ['hand'], parentItemId: 'lower', frame: 0, canvas })
  expect(setRigIk('hand', { targetItemId: 'leader', bones: 2 }).ok).toBe(true)
  // Frame 20 lies in the left piece, 37 is the first of the right one, and 90 is well inside it.
  // All three tracks are compared, as a cut bone can shift what hangs below it.
  const poses = () =>
    [20, CUT, 90].map((frame) => ['V1', 'V3', 'V4'].map((trackId) => lookAt(trackId, frame)))
  const before = poses()
  splitItem(bone, CUT)
  expect(poses()).toEqual(before)
})

const link = { targetProperty: 'x', sourceItemId: 'leader', sourceProperty: 'x' } as const

it.each([
  [
    'deleted',
    (id: string) => void runHistoryCommand('REMOVE_ITEMS', () => ItemsStore.getState()._removeItems([id])),
  ],
  ['ripple-deleted', (id: string) => void rippleDeleteItems([id])],
])('what hangs on a layer keeps to the piece that is left when its head is %s', (_, remove) => {
  const transformParent = { parentItemId: 'leader' } as TimelineItem['transformParent']
  const trackMatte = { itemId: 'leader', mode: 'alpha' } as const
  // The layer is tied to `leader` in three ways, as parent, matte and source of a link, and each
  // of them has to be moved to the other piece.
  fill({ ...shape, transformParent, trackMatte })
  driven({ propertyLinks: [{ ...link, type: 'link', enabled: true, timeOffsetFrames: 0 }] })()
  // The left piece keeps the id `leader`, so removing that id takes the head away and leaves the
  // piece from frame 37 on.
  const right = splitItem('leader', CUT).rightItem!
  remove('leader')
  // Read from the store again, as the removal may have put a new record in place of the layer.
  const [layer] = ItemsStore.getState().itemsByTrackId.get('V1')!
  expect(layer).toMatchObject({
    transformParent: { parentItemId: right.id },
    trackMatte: { itemId: right.id },
  })
  expect(getKeyframesForItem(layer!.id)?.propertyLinks).toMatchObject([{ sourceItemId: right.id }])
})

it.each([
  ['cut', () => void splitItem('layer', CUT)],
  ['trimmed', () => void runHistoryCommand('TRIM_ITEM', () => trimEdge('layer', 'start', CUT))],
])('a marker on a shape stays at its moment when the shape is %s before it', (_, edit) => {
  fill(shape)
  addMarker(70, undefined, undefined, { clipId: 'layer' })
  edit()
  // The list has to have this one entry: a second marker, left on the other piece, would fail too.
  expect(MarkersStore.getState().markers).toMatchObject([{ frame: 70 }])
})
