/*
 * Exercises grouping, ungrouping, fitting and group states against the real stores, which are
 * filled anew before each test. Places are compared as resolved transforms at a frame, not as
 * stored values, because a change of parent may rewrite what is stored while the layer must not be
 * seen to move. The tests of group states also register the follow-up that turns states into keys;
 * without it an edit of `groupStates` would leave the lanes untouched.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { resolveItemTransform } from '@/animation/values/item-transform'
import { makeLayer } from '@/animation/values/layer-fixture'
import { HistoryStore, registerEditFollowUp, stepEditorHistory } from '@/document/core/history'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { ControllerItem, GroupStates } from '@/document/records'
import { addKeyframe } from '../keys/keyframe-commands'
import { groupTrackPlacement } from './group-tracks'
import {
  captureGroupState,
  fitGroup,
  groupBoundingBox,
  groupItemsInBox,
  resyncGroupStates,
  ungroupItems,
} from './groups'
import { openLookUps } from './parents'

const canvas = { width: 1920, height: 1080, fps: 30 }
/**
 * Both layers are there at this frame: `a` covers 10 to 40 and `b` begins at 20.
 */
const at = { frame: 20, canvas }

const box = (x: number, y: number, width: number, height: number, rotation = 0) => ({
  x,
  y,
  width,
  height,
  rotation,
  opacity: 1,
})

beforeEach(() => {
  fillTimeline({
    items: [
      makeLayer('a', { x: 0, y: 0 }, { trackId: 'V1', from: 10, durationInFrames: 30 }),
      makeLayer('b', { x: 300, y: 0, rotation: 30 }, { trackId: 'V2', from: 20, durationInFrames: 40 }),
      makeLayer('under', {}, { trackId: 'V3' }),
      makeClip('sound', 'A1', 0, 10),
    ],
  })
})

const item = (id: string) => ItemsStore.getState().itemById.get(id)!
const placeOf = (id: string, frame = 20) => {
  const { x, y, width, height, rotation } = resolveItemTransform(item(id), {
    canvas,
    frame,
    ...openLookUps(),
  })
  // Rounding hides float noise, and adding 0 turns -0 into 0, which `toEqual` tells apart.
  return [x, y, width, height, rotation].map((value) => Math.round(value * 100) / 100 + 0)
}
const group = () => ItemsStore.getState().items.find((entry) => entry.type === 'controller') as ControllerItem

describe('the box around layers', () => {
  // An empty box is widened to 1 by 1. In the second case the padding makes x run from -90 to 70,
  // so the centre is -10 and the width 160. A quarter turn swaps width and height, and boxes
  // measured in their own turn of 30 degrees keep their plain size.
  it.each([
    [[box(0, 0, 0, 0)], undefined, 0, [0, 0, 1, 1]],
    [[box(0, 0, 100, 50)], [10, 20, 30, 40], 0, [-10, 10, 160, 90]],
    [[box(0, 0, 100, 50, 90)], undefined, 0, [0, 0, 50, 100]],
    [[box(0, 0, 100, 50, 30), box(0, 0, 10, 10, 30)], undefined, 30, [0, 0, 100, 50]],
  ] as const)('%#', (boxes, padding, rotation, expected) => {
    const around = groupBoundingBox(boxes, padding, rotation)!
    const numbers = [around.x, around.y, around.width, around.height].map((value) => Math.round(value) + 0)
    expect(numbers).toEqual(expected)
  })

  it('is nothing without layers', () => expect(groupBoundingBox([])).toBeUndefined())
})

describe('a group', () => {
  it('spans its layers and leaves them where they are, in one step', () => {
    const before = [placeOf('a'), placeOf('b')]
    const made = groupItemsInBox({ childItemIds: ['a', 'b'], ...at }).group!
    // The layers run from 10 to 40 and from 20 to 60, so the group starts at 10 and lasts 50
    // frames.
    expect([made.from, made.durationInFrames, made.label]).toEqual([10, 50, 'Group'])
    expect([placeOf('a'), placeOf('b')]).toEqual(before)
    const order = (id: string) => ItemsStore.getState().tracks.find((track) => track.id === id)!.order
    expect(order('V2') < order(made.trackId) && order(made.trackId) < order('V3')).toBe(true)
    expect(HistoryStore.getState().undoStack).toHaveLength(1)
  })

  it('takes no sound', () => {
    expect(groupItemsInBox({ childItemIds: ['a', 'sound'], ...at })).toMatchObject({ reason: 'no-layers' })
    expect(groupItemsInBox({ childItemIds: [], ...at }).ok).toBe(false)
    // Refused requests leave no step to undo.
    expect(HistoryStore.getState().undoStack).toEqual([])
  })

  it('inside another one goes on moving with it', () => {
    const outer = groupItemsInBox({ childItemIds: ['a', 'b'], ...at }).group!
    // The only layer here hangs on the outer group already, so the new group takes that same
    // parent.
    const inner = groupItemsInBox({ childItemIds: ['a'], ...at }).group!
    expect(inner.transformParent?.parentItemId).toBe(outer.id)
    const before = placeOf('a')
    // The outer group is neither turned nor resized, so its shift of 70 reaches the layer
    // unchanged through the inner group.
    updateItem(outer.id, { transform: { ...outer.transform!, x: outer.transform!.x + 70 } })
    expect(placeOf('a')).toEqual([before[0]! + 70, ...before.slice(1)])
    ungroupItems({ groupItemIds: [inner.id], ...at })
    expect(item('a').transformParent?.parentItemId).toBe(outer.id)
    expect(placeOf('a')).toEqual([before[0]! + 70, ...before.slice(1)])
  })

  it('is dissolved with its track, and its layers stay', () => {
    const made = groupItemsInBox({ childItemIds: ['a', 'b'], ...at }).group!
    // With the group turned, the layers can keep their place only if the turn passes into their
    // own transforms.
    updateItem(made.id, { transform: { ...made.transform!, rotation: 45 } })
    const turned = [placeOf('a'), placeOf('b')]
    // The same id given twice dissolves the group once.
    expect(ungroupItems({ groupItemIds: [made.id, made.id], ...at }).ok).toBe(true)
    expect([placeOf('a'), placeOf('b')]).toEqual(turned)
    // Back to the four tracks of the fixture: the group's own track was left empty and went.
    expect(ItemsStore.getState().tracks).toHaveLength(4)
    expect(HistoryStore.getState().undoStack.at(-1)?.type).toBe('UNGROUP')
    expect(ungroupItems({ groupItemIds: ['a'], ...at }).ok).toBe(false)
  })

  it('is fitted round its layers in its own turn, unless its box has keys', () => {
    const made = groupItemsInBox({ childItemIds: ['a', 'b'], ...at }).group!
    updateItem(made.id, { transform: { ...made.transform!, rotation: 20 } })
    updateItem('b', { transform: { ...item('b').transform!, x: 500 } })
    const [before, width] = [[placeOf('a'), placeOf('b')], placeOf(made.id)[2]!]
    expect(fitGroup({ groupItemId: made.id, ...at })).toBe(true)
    expect([placeOf('a'), placeOf('b')]).toEqual(before)
    // `b` moved by 200 along the group's own x axis, so the box grows by just that much, whatever
    // the turn of the group.
    expect(placeOf(made.id)[2]).toBeCloseTo(width + 200)
    addKeyframe(made.id, 'x', 0, 5)
    expect(fitGroup({ groupItemId: made.id, ...at })).toBe(false)
  })
})

it('places the track of a group beside those of its layers', () => {
  // Carries just the fields that the placement reads, hence the cast.
  const track = (id: string, order: number, parentTrackId?: string) =>
    ({ id, order, ...(parentTrackId && { parentTrackId }) }) as ReturnType<
      typeof ItemsStore.getState
    >['tracks'][number]
  const on = (...ids: string[]) => ids.map((trackId) => ({ trackId }))
  const flat = [track('p', 3), track('q', 5), track('r', 9)]
  // The lowest of the two is 5, and 6 is free before the next track at 9.
  expect(groupTrackPlacement(on('p', 'q'), flat, 'below')).toEqual({ order: 6 })
  expect(groupTrackPlacement(on('p', 'q'), flat, 'above')).toEqual({ order: 3 })
  // With no track found, all tracks count, so the place is after the last one: 9 + 1.
  expect(groupTrackPlacement(on('gone'), flat, 'below')).toEqual({ order: 10 })
  // The dragged track at 3.5 comes before 4, so the group takes 3.5 and stays directly below `p`.
  expect(groupTrackPlacement(on('p'), [...flat, track('dragged', 3.5)], 'below')).toEqual({ order: 3.5 })
  const nested = [track('G', 1), track('p', 1, 'G'), track('q', 2, 'G'), track('r', 3)]
  expect(groupTrackPlacement(on('p'), nested, 'below')).toEqual({ order: 2, parentTrackId: 'G' })
  // The layers lie on different levels, so `G` with its members and `r` are weighed at the top
  // level; the smallest order is 1 and no parent track is given.
  expect(groupTrackPlacement(on('p', 'r'), nested, 'above')).toEqual({ order: 1 })
})

describe('group states', () => {
  beforeEach(() => registerEditFollowUp('group-states', resyncGroupStates))
  // Registering under the same name replaces the follow-up, so the tests outside this block run
  // without it.
  afterEach(() => registerEditFollowUp('group-states', () => {}))

  // The change begins at frame 5 and takes 10 frames, which puts keys at 5 and 15. Group and layer
  // both start at 10, so the frames are the same for either.
  const states = (x: number): GroupStates => ({
    states: [
      { id: 's', name: 'Start', layers: { a: { values: { x: 0, opacity: 1 } } } },
      { id: 'e', name: 'End', layers: { a: { values: { x, opacity: 1 }, hidden: true } } },
    ],
    changes: [{ id: 'c', frame: 5, stateId: 'e', durationFrames: 10, easing: 'linear' }],
  })
  const laneOf = (property: string) =>
    KeyframesStore.getState()
      .getKeyframesForItem('a')
      ?.properties.find((lane) => lane.property === property)
      ?.keyframes.map((key) => [key.frame, key.value])

  it('are keyed on the layers and follow edits, undo and redo', () => {
    const made = groupItemsInBox({ childItemIds: ['a'], ...at }).group!
    updateItem(made.id, { groupStates: states(100) })
    expect(laneOf('x')).toEqual([
      [5, 0],
      [15, 100],
    ])
    // The end state hides the layer, so its key is 0 although the state lists an opacity of 1.
    expect(laneOf('opacity')).toEqual([
      [5, 1],
      [15, 0],
    ])
    const keyed = KeyframesStore.getState().keyframes
    updateItem(made.id, { groupStates: states(200) })
    expect(laneOf('x')?.at(-1)).toEqual([15, 200])
    stepEditorHistory('undo')
    // The very same object, not just an equal one: the follow-up also runs on undo, finds the keys
    // in place and writes nothing.
    expect(KeyframesStore.getState().keyframes).toBe(keyed)
    updateItem(made.id, { groupStates: undefined })
    // The lane itself remains, with no keys in it.
    expect(laneOf('x')).toEqual([])
  })

  it('leave keys made by hand alone', () => {
    const made = groupItemsInBox({ childItemIds: ['a'], ...at }).group!
    addKeyframe('a', 'x', 5, 33)
    updateItem(made.id, { groupStates: states(100) })
    // The key made by hand holds frame 5, so the state's key there is dropped, while the one at 15
    // is written.
    expect(laneOf('x')).toEqual([
      [5, 33],
      [15, 100],
    ])
  })

  it('are captured as the layers show, and kept by them when the group goes', () => {
    const made = groupItemsInBox({ childItemIds: ['a'], ...at }).group!
    updateItem(made.id, { groupStates: states(100) })
    const shown = captureGroupState(made.id, 20).get('a')
    // Frame 20 is frame 10 of the layer, halfway between the keys at 5 and 15: x is 50 and opacity
    // 0.5.
    expect(shown?.values).toMatchObject({ x: 50, width: 100, opacity: 0.5 })
    const place = placeOf('a')
    ungroupItems({ groupItemIds: [group().id], ...at })
    expect(laneOf('x')).toEqual([])
    expect(placeOf('a')).toEqual(place)
    expect(item('a').transform?.opacity).toBe(0.5)
  })
})
