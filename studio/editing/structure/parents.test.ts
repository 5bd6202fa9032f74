/*
 * Checks binding layers to parents, sharing a layer among rig parents and setting up chains that
 * reach for a target, all against the real stores. The tests fill a small timeline, change it
 * through the editing functions and compare where layers show before and after, or at a later
 * frame. The expected numbers rest on the fixture's moving, turned parent, and in the chain tests
 * on layers that begin at different frames.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { resolveItemTransform } from '@/animation/values/item-transform'
import { makeKeyframes, makeLayer } from '@/animation/values/layer-fixture'
import { IDENTITY4 } from '@/base/matrix4'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { editingPorts } from '../ports'
import { openLookUps, setTransformParentForItems } from './parents'
import { addRigParent, rigIkRefusal, setRigIk } from './rigs'

const canvas = { width: 1000, height: 1000, fps: 30 }

// The parent goes from x 100 to 300 in 50 frames, 4 per frame, so it stands at 180 in frame 20 and
// at 260 in frame 40. Its turn of 90 degrees makes mistakes in the order of turning and moving
// show.
beforeEach(() => {
  fillTimeline({
    items: [
      makeLayer('parent', { x: 100, y: 50, rotation: 90 }),
      makeLayer('child', { x: 10, y: 20, width: 40, height: 30 }),
      makeLayer('other', { x: -200 }),
      makeClip('sound', 'A1', 0, 100),
    ],
    keyframes: [
      makeKeyframes('parent', {
        x: [
          [0, 100],
          [50, 300],
        ],
      }),
    ],
  })
})

const item = (id: string) => ItemsStore.getState().itemById.get(id)!
const steps = () => HistoryStore.getState().undoStack.map((entry) => entry.type)

/** Where the layer shows. */
function placeOf(id: string, frame = 20): number[] {
  const { x, y, width, height, rotation } = resolveItemTransform(item(id), {
    canvas,
    frame,
    ...openLookUps(),
  })
  // Rounding hides floating point noise. Adding 0 turns -0 into 0, which toEqual would tell apart.
  return [x, y, width, height, rotation].map((value) => Math.round(value * 100) / 100 + 0)
}

describe('a transform parent', () => {
  // The fields are spread last, so an explicit parentItemId of undefined replaces 'parent' and
  // detaches.
  const bind = (childItemIds: string[], fields: object = {}) =>
    setTransformParentForItems({ childItemIds, parentItemId: 'parent', frame: 20, canvas, ...fields })

  it('is taken without a jump and then followed', () => {
    const before = placeOf('child')
    // The repeated id counts once, which is why the step below has the name for a single layer.
    expect(bind(['child', 'child'])).toBe(true)
    expect(placeOf('child')).toEqual(before)
    // Twenty frames at 4 per frame carry the child 80 further along with its parent.
    expect(placeOf('child', 40)).toEqual([before[0]! + 80, ...before.slice(1)])
    expect(steps()).toEqual(['SET_TRANSFORM_PARENT'])
  })

  it('is left without a jump, or with the own values again', () => {
    bind(['child'])
    const shown = placeOf('child', 40)
    bind(['child'], { parentItemId: undefined, frame: 40 })
    expect(placeOf('child', 40)).toEqual(shown)
    // Brings the binding back, so the second way of leaving starts from a bound layer as well.
    stepEditorHistory('undo')
    bind(['child'], { parentItemId: undefined, behavior: 'restore-local' })
    expect(placeOf('child')).toEqual([10, 20, 40, 30, 0])
    expect(item('child').transformParent).toBeUndefined()
  })

  it('leaves a still layer with its own place, by which it can be laid out', () => {
    const { x, y } = item('other').transform!
    bind(['other'])
    const [shownX] = placeOf('other', 40)
    bind(['other'], { parentItemId: undefined, frame: 40 })
    expect(item('other').transformParent).toBeUndefined()
    // The parent moved 80 between binding in frame 20 and leaving in frame 40. With no keys on the
    // layer, that distance goes into its own transform and no binding has to stay.
    expect(item('other').transform).toMatchObject({ x: x + 80, y })
    expect(placeOf('other', 40)[0]).toBe(shownX)
  })

  it('draws the layer onto it or reads its values in its space on request', () => {
    bind(['child'], { behavior: 'snap-to-parent' })
    // The pivot lands on the parent's place in frame 20, while size and rotation stay the child's
    // own.
    expect(placeOf('child')).toEqual([180, 50, 40, 30, 0])
    bind(['other'], { behavior: 'restore-local' })
    // The own values -200, 0 are turned by 90 degrees to 0, -200 and added to the parent's 180,
    // 50, which gives 180, -150.
    expect(placeOf('other')).toEqual([180, -150, 100, 100, 90])
  })

  it('takes a camera along in space, as it does any layer in 3D', () => {
    // The port is replaced by a fixed matrix, so the test sees whether the reference is asked for
    // and stored, not how it is computed.
    const read = vi.spyOn(editingPorts, 'parentReference3DAt').mockReturnValue(IDENTITY4)
    ItemsStore.getState()._updateItem('other', { type: 'camera' })
    bind(['child', 'other'])
    expect(item('other').transformParent?.parentReference3D).toEqual(IDENTITY4)
    // A flat layer in the same call gets no such key at all.
    expect(item('child').transformParent).not.toHaveProperty('parentReference3D')
    read.mockRestore()
  })

  it('is refused where it would close a loop, for sound and for layers that are gone', () => {
    bind(['child'])
    expect(bind(['parent'], { parentItemId: 'child' })).toBe(false)
    expect(bind(['parent'])).toBe(false)
    // One layer that cannot be bound refuses the whole call, so 'other' stays free too, as checked
    // below.
    expect(bind(['other', 'sound'])).toBe(false)
    expect(bind(['other'], { parentItemId: 'gone' })).toBe(false)
    expect(item('other').transformParent).toBeUndefined()
    // The parent now takes its position from 'other', so binding 'other' to it would close a loop
    // without any parent link between them.
    const trackFollow = { clipId: 'other', trackId: 'face', channels: ['position'], offset: { x: 0, y: 0 } }
    ItemsStore.getState()._updateItem('parent', { trackFollow } as ItemPatch)
    expect(bind(['other'], { parentItemId: 'parent' })).toBe(false)
    // Just the first binding left a step; the refused calls added nothing to undo.
    expect(steps()).toHaveLength(1)
  })
})

describe('rig parents', () => {
  const follow = (parentItemId: string, weight?: number) =>
    addRigParent({ itemId: 'child', parentItemId, frame: 20, canvas, weight })

  it('share the layer without a jump', () => {
    const before = placeOf('child')
    expect(follow('parent', 0.5)).toEqual({ ok: true, id: 'parent' })
    expect(placeOf('child')).toEqual(before)
    // At weight 0.5 the child takes half of the parent's 80.
    expect(placeOf('child', 40)[0]).toBeCloseTo(before[0]! + 40)
  })

  it('have ids that fit a lane key, and weights from 0 to 1', () => {
    ItemsStore.getState()._addItem(makeLayer('arm 1/2'))
    // Space and slash become dashes, and the same id a second time gets a number at its end. The
    // weights 1.7 and -0.2 end at 1 and 0.
    expect(follow('arm 1/2', 1.7)).toEqual({ ok: true, id: 'arm-1-2' })
    expect(follow('arm 1/2', -0.2)).toEqual({ ok: true, id: 'arm-1-2-2' })
    expect(item('child').rig?.parents?.map((parent) => parent.weight)).toEqual([1, 0])
  })

  it('are refused where they would close a loop', () => {
    follow('parent')
    expect(addRigParent({ itemId: 'parent', parentItemId: 'child', frame: 0, canvas })).toEqual({
      ok: false,
      reason: 'loop',
    })
  })
})

describe('a chain', () => {
  // Runs after the outer setup and fills the timeline anew: hand hangs on lower, lower on upper.
  // Upper begins at 30 and lower at 10, which the test of moved keys relies on.
  beforeEach(() => {
    fillTimeline({
      items: [
        makeLayer('upper', { x: 0, y: 0 }, { from: 30 }),
        makeLayer('lower', { x: 100, y: 40 }, { from: 10 }),
        makeLayer('hand', { x: 200, y: 0 }),
        makeLayer('target', { x: 150, y: 100 }),
      ],
    })
    setTransformParentForItems({ childItemIds: ['lower'], parentItemId: 'upper', frame: 30, canvas })
    setTransformParentForItems({ childItemIds: ['hand'], parentItemId: 'lower', frame: 30, canvas })
  })

  const reach = (bones: number, fields: object = {}) =>
    setRigIk('hand', { targetItemId: 'target', bones, ...fields })

  it('begins so many parents above its tip', () => {
    // Only two parents stand above the hand, so three bones find no root. Below, 0 is raised to
    // one bone and 1.6 rounds to two.
    expect(reach(3)).toEqual({ ok: false, reason: 'not-below' })
    expect(reach(0)).toEqual({ ok: true, rootId: 'lower' })
    expect(reach(1.6)).toEqual({ ok: true, rootId: 'upper' })
    // Lower was the root a moment ago; choosing another root for the same tip takes the chain off
    // the old one.
    expect(item('lower').rig).toBeUndefined()
    expect(item('upper').rig?.ik).toEqual({
      tipItemId: 'hand',
      targetItemId: 'target',
      bend: 'clockwise',
      weight: 1,
    })
  })

  it('bends to the side on which it stands, and reaches its target', () => {
    reach(2, { at: { frame: 30, canvas } })
    expect(item('upper').rig?.ik?.bend).toBe('clockwise')
    // Both bones are about 107.7 long and the target about 180.3 from the root, so it lies within
    // reach and the hand meets it exactly.
    expect(placeOf('hand', 30).slice(0, 2)).toEqual([150, 100])
    ItemsStore.getState()._updateItem('upper', { rig: undefined })
    // Lower goes up by 80 and takes the hand with it, and the hand's own 80 brings it back to its
    // height. Thus the joint alone changes sides.
    ItemsStore.getState()._updateItemTransform('lower', { y: -40 })
    ItemsStore.getState()._updateItemTransform('hand', { y: 80 })
    reach(2, { at: { frame: 30, canvas } })
    expect(item('upper').rig?.ik?.bend).toBe('counterclockwise')
  })

  it('takes the keys of its weight along to a new root, at their place on the timeline', () => {
    reach(1, { weight: 0.4 })
    KeyframesStore.getState()._addKeyframe('lower', 'rigIk:weight', 50, 0.5)
    reach(2)
    const lane = (id: string) =>
      KeyframesStore.getState()
        .getKeyframesForItem(id)
        ?.properties.find((entry) => entry.property === 'rigIk:weight')?.keyframes
    expect(lane('lower')).toEqual([])
    // Frame 50 in lower, which begins at 10, is frame 60 of the timeline, and that is frame 30 in
    // upper, which begins at 30.
    expect(lane('upper')?.map((key) => key.frame)).toEqual([30])
    // The second call names no weight, so the one set before must come along from the old root.
    expect(item('upper').rig?.ik?.weight).toBe(0.4)
  })

  it('takes no target that hangs on it and no bone of another chain', () => {
    // Lower hangs on upper, so a chain from upper that reaches for it would chase its own bone.
    expect(rigIkRefusal('upper', 'hand', 'lower')).toBe('loop')
    ItemsStore.getState()._addItem(makeLayer('finger'))
    setTransformParentForItems({ childItemIds: ['finger'], parentItemId: 'hand', frame: 30, canvas })
    reach(2)
    // Two bones up from the finger lie hand and lower, which already belong to the chain that
    // begins at upper.
    expect(setRigIk('finger', { targetItemId: 'target', bones: 2 })).toEqual({
      ok: false,
      reason: 'other-chain',
    })
  })
})
