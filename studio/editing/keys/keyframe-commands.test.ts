/*
 * Tests the keyframe commands against the real stores, filled anew before each test with three
 * clips, a crossfade and a locked track. The cases look at three things: the keys that end up in
 * the store, the steps on the undo stack, and the warnings. A refused edit has to leave both the
 * keys and the undo stack as they were, and an edit of many keys has to be a single step.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import { setTimeRemapEnabled } from '../clips/clip-modes'
import {
  addKeyframe,
  addKeyframes,
  addVectorKeyframe,
  removeKeyframes,
  setDiscreteKeyframes,
  trimAnimationToBounds,
  updateKeyframes,
} from './keyframe-commands'

const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})

// A and B meet on V1 and share the crossfade, which blocks frames 55 to 59 of A and 0 to 4 of B. C
// stands alone on the locked V2.
beforeEach(() => {
  warn.mockClear()
  // The crossfade covers the last 5 frames of A and the first 5 of B.
  fillTimeline({
    items: [makeClip('A', 'V1', 0, 60), makeClip('B', 'V1', 60, 120), makeClip('C', 'V2', 0, 60)],
    tracks: { V2: { locked: true } },
    transitions: [makeCrossfade('A', 'B')],
  })
})

/**
 * Undefined when the item has no such lane, but an empty list when the lane is there without keys.
 */
const keysOf = (itemId: string, property = 'opacity') =>
  KeyframesStore.getState()
    .getKeyframesForItem(itemId)
    ?.properties.find((lane) => lane.property === property)
    ?.keyframes.map((key) => [key.frame, key.value])

const steps = () => HistoryStore.getState().undoStack.map((entry) => [entry.type, entry.payload])

describe('adding keys', () => {
  it('keeps the id of a key that is written over', () => {
    const id = addKeyframe('A', 'opacity', 10, 0.5)
    expect(addKeyframe('A', 'opacity', 10, 1)).toBe(id)
    expect(keysOf('A')).toEqual([[10, 1]])
  })

  it.each([
    ['in a transition', () => addKeyframe('A', 'opacity', 56, 1), 'Cannot add keyframe in transition region'],
    [
      'of source time without time remap',
      () => addKeyframe('A', 'timeRemap', 0, 1),
      'Enable time remap before adding source-time keyframes',
    ],
    [
      'of speed under a time remap',
      () => {
        // Turning the remap on is a history step of its own. It is cleared so that the check for
        // an empty undo stack sees only what the refused key did.
        setTimeRemapEnabled({ itemIds: ['A'], enabled: true, fps: 30 })
        HistoryStore.getState().clearHistory()
        return addKeyframe('A', 'speedRamp', 0, 1)
      },
      'Turn off time remap before adding speed-ramp keyframes',
    ],
    [
      'of a vector in a transition',
      () => addVectorKeyframe('B', 'position', { frame: 0, value: { x: 1, y: 1 } }),
      'Cannot add keyframe in transition region',
    ],
  ])('refuses a key %s', (_, add, message) => {
    expect(add()).toBe('')
    expect(steps()).toEqual([])
    expect(warn.mock.calls[0]?.[0]).toContain(message)
  })

  it('leaves out the blocked keys of a list and records the rest as one step', () => {
    // Of frames 0, 10 and 57 only the last lies in the crossfade, so two ids come back and the
    // step counts two.
    const entry = (frame: number) => ({ itemId: 'A', property: 'opacity', frame, value: 1 })
    expect(addKeyframes([entry(0), entry(10), entry(57)])).toHaveLength(2)
    expect(steps()).toEqual([['ADD_KEYFRAMES', { count: 2 }]])
    expect(warn.mock.calls[0]?.[1]).toEqual({ originalCount: 3, validCount: 2 })
    expect(addKeyframes([entry(57)])).toEqual([])
    expect(setDiscreteKeyframes([{ itemId: 'A', property: 'isReversed', frame: 57, value: true }])).toEqual(
      [],
    )
    // Still the one step from the first call: lists that are blocked as a whole record nothing.
    expect(steps()).toHaveLength(1)
  })

  it('holds speed keys to speeds that a clip can play', () => {
    // The index serves as the frame, which gives 0 at frame 0, -3 at frame 1 and 1000 at frame 2.
    // The first two rise to 0.01 and the last falls to 100.
    addKeyframes([0, -3, 1000].map((value, frame) => ({ itemId: 'A', property: 'speedRamp', frame, value })))
    expect(keysOf('A', 'speedRamp')?.map(([, value]) => value)).toEqual([0.01, 0.01, 100])
  })

  it('changes nothing on a locked track', () => {
    expect(addKeyframe('C', 'opacity', 0, 1)).toBe('')
    expect(addKeyframes([{ itemId: 'C', property: 'opacity', frame: 0, value: 1 }])).toEqual([])
    expect(steps()).toEqual([])
  })
})

it('moves no key into a transition, but changes one that stands there', () => {
  // Written straight to the store, because the command would refuse the key at frame 57.
  KeyframesStore.getState()._addKeyframes([
    { itemId: 'A', property: 'opacity', frame: 10, value: 0 },
    { itemId: 'A', property: 'opacity', frame: 57, value: 0 },
  ])
  const [moved, standing] = KeyframesStore.getState().getKeyframesForItem('A')!.properties[0]!.keyframes
  updateKeyframes([
    { itemId: 'A', property: 'opacity', keyframeId: moved!.id, updates: { frame: 58 } },
    { itemId: 'A', property: 'opacity', keyframeId: standing!.id, updates: { value: 1 } },
  ])
  // The move from 10 to 58 was dropped, yet the new value in the same call still reached the key
  // at 57.
  expect(keysOf('A')).toEqual([
    [10, 0],
    [57, 1],
  ])
})

it('removes number and vector keys in one step, which undo takes back', () => {
  const opacity = addKeyframe('A', 'opacity', 10, 1)
  const first = addVectorKeyframe('A', 'position', { frame: 0, value: { x: 0, y: 0 } })
  addVectorKeyframe('A', 'position', { frame: 20, value: { x: 9, y: 0 } })
  const before = KeyframesStore.getState().keyframes
  removeKeyframes([
    { itemId: 'A', property: 'opacity', keyframeId: opacity },
    { itemId: 'A', property: 'position', keyframeId: first },
  ])
  const left = KeyframesStore.getState().getKeyframesForItem('A')!
  expect(left.vectorProperties?.[0]?.keyframes.map((key) => key.frame)).toEqual([20])
  // The emptied lane stays in place, hence an empty list and not undefined.
  expect(keysOf('A')).toEqual([])
  stepEditorHistory('undo')
  // Compares by identity: undo puts back the very object from before, not an equal copy.
  expect(KeyframesStore.getState().keyframes).toBe(before)
})

it('cuts the animation at the last frame of the clip, where it keeps its value', () => {
  addKeyframes([
    { itemId: 'A', property: 'opacity', frame: 39, value: 0 },
    { itemId: 'A', property: 'opacity', frame: 79, value: 1 },
  ])
  // The clip's last frame is 59, halfway from 39 to 79, so the value there is 20 / 40 = 0.5. The
  // key at 79 is the one that went.
  expect(trimAnimationToBounds('A')).toBe(1)
  expect(keysOf('A')).toEqual([
    [39, 0],
    [59, 0.5],
  ])
  expect(trimAnimationToBounds('A')).toBe(0)
  // One step for adding and one for the first cut; the second cut changed nothing and left no
  // step.
  expect(steps()).toHaveLength(2)
})
