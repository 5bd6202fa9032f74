import { beforeAll, describe, expect, it } from 'vitest'
import { loadExpressionEngine } from '@/animation/drivers/expressions'
import { moveClipMarkers } from '@/animation/follow/track-follow'
import { applyPresets, applyTextMotionEffect } from '@/animation/presets/apply-presets'
import { textMotionEffect } from '@/animation/presets/catalogue'
import { refreshPresetExits } from '@/animation/presets/follow-ups'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import { worldTransformAt } from '@/animation/values/world-transforms'
import { registerEditFollowUp, runHistoryCommand } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { addMarker, attachMarkerTrigger } from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { handBondsOfRemoved } from '@/editing/clips/layer-bonds'
import { rippleDeleteItems } from '@/editing/clips/ripple'
import { splitItem } from '@/editing/clips/split'
import { trimEdge } from '@/editing/clips/time-lanes'
import { openEvaluationSession, openExpressionContext } from '@/editing/keys/evaluation-context'
import { createTextMotionState } from '@/text/drawing/glyph-motion'
import { itemEvaluationFrame } from './frame-state'

const CUT = 37
const FRAMES = [20, 36, 37, 38, 50, 61, 88, 114]
const WORDS = 'one two'

beforeAll(async () => {
  await loadExpressionEngine()
  registerEditFollowUp('removed-pieces', handBondsOfRemoved)
  registerEditFollowUp('preset-exits', refreshPresetExits)
  registerEditFollowUp('clip-markers', moveClipMarkers)
})

const { getKeyframesForItem } = KeyframesStore.getState()

/** What the layer on this track, or its piece there, looks like at a frame. */
function lookAt(trackId: string, frame: number): unknown {
  const { items, itemById } = ItemsStore.getState()
  const item = items.find(
    (other) => other.trackId === trackId && other.from <= frame && itemEnd(other) > frame,
  )
  if (!item) return undefined
  const at = itemEvaluationFrame(item, frame, 30)
  const context = openExpressionContext(at)
  const { x, y, width, rotation, opacity } = worldTransformAt(
    item,
    { ...context, getItem: (id) => itemById.get(id) },
    at,
    openEvaluationSession(),
  )
  return [x, y, width, rotation, opacity, ...lettersAt(item, frame), lineAt(item, frame)]
}

function lettersAt(item: TimelineItem, frame: number): unknown[] {
  if (item.type !== 'text') return []
  const relativeFrame = frame - item.from
  const { durationInFrames } = item
  const shown = evaluateItemAtFrame(
    item,
    getKeyframesForItem(item.id),
    relativeFrame,
    30,
    openExpressionContext(frame),
  )
  const motion = createTextMotionState(shown as typeof item, [WORDS], {
    relativeFrame,
    fps: 30,
    durationInFrames,
  })
  const units = motion.lineUnits(0)
  return [0, 5].map((letter) => motion.motionOf(0, letter, units?.[letter] ?? null, 60))
}

function lineAt(item: TimelineItem, frame: number): string | undefined {
  if (item.type !== 'subtitle') return undefined
  const seconds = (frame - item.from) / 30
  return item.cues.find((cue) => cue.startSeconds <= seconds && seconds < cue.endSeconds)?.text
}

const box = { x: 0, y: 0, width: 400, height: 200, rotation: 0, opacity: 1 }
const shape = { type: 'shape', shapeType: 'rectangle', transform: box } as ItemPatch
const title = { type: 'text', text: WORDS, transform: box } as ItemPatch
const driven = (fields: Partial<ItemKeyframes>) => () =>
  KeyframesStore.getState().setKeyframes([
    ...KeyframesStore.getState().keyframes,
    { itemId: 'layer', properties: [], ...fields },
  ])
const behaviour = (fields: object) =>
  driven({ behaviours: [{ id: 'b', targetProperty: 'x', enabled: true, ...fields } as never] })
const look = (presetId: string) => () => {
  expect(applyPresets([{ itemId: 'layer', presetId }])[0]).toMatchObject({ status: 'applied' })
}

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
  ['a handheld camera', shape, look('motion:handheld')],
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

const plain = {
  sourceStart: undefined,
  sourceEnd: undefined,
  sourceDuration: undefined,
  sourceFps: undefined,
  mediaId: undefined,
}

function fill(fields: ItemPatch): void {
  const slide = [0, 119].map((frame) => ({
    id: `k${frame}`,
    frame,
    value: frame * 3,
    easing: 'linear' as const,
  }))
  fillTimeline({
    items: [
      makeClip('layer', 'V1', 0, 120, { ...plain, ...fields }),
      makeClip('leader', 'V2', 0, 120, { ...plain, ...shape }),
    ],
    keyframes: [{ itemId: 'leader', properties: [{ property: 'x', keyframes: slide }] }],
  })
}

describe.each(CASES)('%s goes on', (_, fields, prepare) => {
  it.each([
    ['behind a cut', () => void splitItem('layer', CUT), 0],
    ['when its start is trimmed', () => void trimEdge('layer', 'start', CUT), CUT],
  ])('%s', (_, edit, from) => {
    fill(fields)
    prepare()
    const frames = FRAMES.filter((frame) => frame >= from)
    const before = frames.map((frame) => lookAt('V1', frame))
    expect(new Set(before.map((look) => JSON.stringify(look))).size).toBeGreaterThan(1)
    edit()
    expect(frames.map((frame) => lookAt('V1', frame))).toEqual(before)
  })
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
  fill({ ...shape, transformParent, trackMatte })
  driven({ propertyLinks: [{ ...link, type: 'link', enabled: true, timeOffsetFrames: 0 }] })()
  const right = splitItem('leader', CUT).rightItem!
  remove('leader')
  const [layer] = ItemsStore.getState().itemsByTrackId.get('V1')!
  expect(layer).toMatchObject({
    transformParent: { parentItemId: right.id },
    trackMatte: { itemId: right.id },
  })
  expect(getKeyframesForItem(layer!.id)?.propertyLinks).toMatchObject([{ sourceItemId: right.id }])
})

it.each([
  ['cut', () => void splitItem('layer', CUT)],
  ['trimmed', () => void runHistoryCommand('TRIM', () => trimEdge('layer', 'start', CUT))],
])('a marker on a shape stays at its moment when the shape is %s before it', (_, edit) => {
  fill(shape)
  addMarker(70, undefined, undefined, { clipId: 'layer' })
  edit()
  expect(MarkersStore.getState().markers).toMatchObject([{ frame: 70 }])
})
