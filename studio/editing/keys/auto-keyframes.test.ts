/*
 * Exercises how an edit at a timeline frame turns into a keyframe, a transform, or nothing. Each
 * test starts from a fresh timeline of two adjoining clips with a crossfade, where clip A has
 * scalar and vector keys. Plans are checked as plain data first; the writing functions are then
 * run against the real stores and judged by what the item, its keys and the undo stack hold
 * afterwards.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import type { ItemKeyframes } from '@/document/records'
import {
  autoKeyframeOperation,
  classifyTransformOperation,
  commitMaskEdit,
  planVectorAutoKeyframe,
  updateTransforms,
} from './auto-keyframes'
import { writePropertyAtFrame } from './property-writer'

const transform = { x: 0, y: 0, width: 200, height: 100, rotation: 0, opacity: 1 }

/** Opacity is keyed at 10, position at 10 (roving) and 30, scale at 0; the clip begins at 100. */
const keyed: ItemKeyframes = {
  itemId: 'A',
  properties: [{ property: 'opacity', keyframes: [{ id: 'o', frame: 10, value: 1, easing: 'ease-in' }] }],
  vectorProperties: [
    {
      property: 'position',
      keyframes: [
        { id: 'p0', frame: 0, value: { x: 0, y: 0 }, easing: 'linear' },
        { id: 'p1', frame: 10, value: { x: 10, y: 0 }, easing: 'linear', roving: true },
        { id: 'p2', frame: 30, value: { x: 30, y: 60 }, easing: 'linear' },
      ],
    },
    {
      property: 'scale',
      keyframes: [{ id: 's', frame: 0, value: { x: 100, y: 100 }, easing: 'linear' }],
    },
  ],
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // A covers timeline frames 100 to 159 and B starts at 160, so a timeline frame minus 100 gives
  // the frame that A's keys use. The crossfade at their cut makes the last frames of A closed to
  // new keys.
  fillTimeline({
    items: [makeClip('A', 'V1', 100, 160, { transform }), makeClip('B', 'V1', 160, 220, { transform })],
    transitions: [makeCrossfade('A', 'B')],
    keyframes: [keyed],
  })
})

const item = (id = 'A') => ItemsStore.getState().itemById.get(id)!
const container = () => KeyframesStore.getState().getKeyframesForItem('A')!

it('plans a key where the property is keyed, and none beside the clip or in a transition', () => {
  const place = { itemId: 'A', property: 'opacity' }
  const plan = (frame: number) => autoKeyframeOperation(item(), keyed, 'opacity', 0.5, frame)
  expect(plan(110)).toEqual({ type: 'update', ...place, keyframeId: 'o', updates: { value: 0.5 } })
  expect(plan(120)).toEqual({ type: 'add', ...place, frame: 20, value: 0.5, easing: 'linear' })
  // Frame 99 is -1 on the clip, 157 is 57 and lies in the crossfade, and 160 is 60, one past the
  // last frame 59.
  expect([plan(99), plan(157), plan(160)]).toEqual([undefined, undefined, undefined])
  // Rotation has no keys and is not armed, so the edit belongs to the item itself.
  expect(autoKeyframeOperation(item(), keyed, 'rotation', 1, 110)).toBeUndefined()
})

it('adds a vector key beside a roving one instead of moving it', () => {
  const plan = (frame: number) => planVectorAutoKeyframe(item(), keyed, 'position', { x: 1, y: 2 }, frame)
  // Clip frame 10 has the roving key `p1`, which does not count as a key to update. Frame 30 has
  // the fixed key `p2`, which does.
  expect(plan(110)).toMatchObject({ type: 'vector-add', frame: 10 })
  expect(plan(130)).toMatchObject({
    type: 'vector-update',
    keyframeId: 'p2',
    updates: { value: { x: 1, y: 2 } },
  })
})

it('writes a transform and its keys as one step, without keys in transitions', () => {
  // The add at frame 58 falls in the crossfade and is dropped while writing, but the step's
  // details still count all three operations handed in.
  updateTransforms(new Map([['B', { x: 5, y: 6 }]]), {
    autoKeyframeOperations: [
      { type: 'update', itemId: 'A', property: 'opacity', keyframeId: 'o', updates: { value: 0 } },
      { type: 'add', itemId: 'A', property: 'opacity', frame: 58, value: 0, easing: 'linear' },
      { type: 'add', itemId: 'A', property: 'opacity', frame: 20, value: 0.5, easing: 'linear' },
    ],
  })
  expect(item('B').transform).toEqual({ ...transform, x: 5, y: 6 })
  expect(container().properties[0]?.keyframes.map((key) => [key.frame, key.value])).toEqual([
    [10, 0],
    [20, 0.5],
  ])
  // One entry on the stack means that a single undo takes back the transform and the keys
  // together.
  const [step, ...others] = HistoryStore.getState().undoStack
  expect(others).toEqual([])
  expect(step?.payload).toMatchObject({ operation: 'move', count: 1, autoKeyframeOperationCount: 3 })
})

it('moves a layer that had no transform yet from where it was fitted', () => {
  // The source of 400 by 300 is scaled by 3.6 to a height of 1080, hence 1440 by 1080. The patch
  // is laid over that, so x is 5.
  ItemsStore.getState()._updateItem('B', { transform: undefined, sourceWidth: 400, sourceHeight: 300 })
  updateTransforms(new Map([['B', { x: 5 }]]))
  expect(item('B').transform).toEqual({ x: 5, y: 0, width: 1440, height: 1080, rotation: 0, opacity: 1 })
})

it('records no step for an edit that changes nothing', () => {
  // Both values equal what the item already has, so no field is left to write.
  commitMaskEdit('A', { transform: { x: 0, width: 200 } })
  updateTransforms(new Map())
  expect(HistoryStore.getState().undoStack).toEqual([])
})

it.each([
  [['x'], 'move'],
  [['width', 'height'], 'resize'],
  [['x', 'width'], 'transform'],
  [[], 'transform'],
])('calls a change of %j %s', (fields, operation) => {
  expect(classifyTransformOperation(fields)).toBe(operation)
})

it('writes a field into its key, its vector or the item itself', () => {
  writePropertyAtFrame(item(), 'opacity', 0.25, 110)
  expect(container().properties[0]?.keyframes).toEqual([
    { id: 'o', frame: 10, value: 0.25, easing: 'ease-in' },
  ])

  writePropertyAtFrame(item(), 'y', 100, 115)
  const position = container().vectorProperties?.[0]?.keyframes.find((key) => key.frame === 15)
  expect(position?.value).toMatchObject({ y: 100 })
  // The roving key evens out the speed: the path is 10 plus about 63.2 long, and frame 15 of 30 is
  // halfway, at 36.6. That is 26.6 or 42% into the second leg, so x is 10 + 0.42 × 20 = 18.4.
  expect(position?.value.x).toBeCloseTo(18.4, 1)

  // Width is keyed through scale, in percent of the item's own width: 300 of 200 is 150. The
  // height part keeps its 100.
  writePropertyAtFrame(item(), 'width', 300, 100)
  expect(container().vectorProperties?.[1]?.keyframes[0]?.value).toEqual({ x: 150, y: 100 })

  writePropertyAtFrame(item(), 'rotation', 45, 110)
  expect(item().transform).toEqual({ ...transform, rotation: 45 })
})
