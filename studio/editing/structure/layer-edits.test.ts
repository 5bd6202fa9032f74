/*
 * Exercises edits of single layers against the real stores: plain fields with their true-or-false
 * answers, the drag of a puppet pin, and the cut of a composition to its in and out points. Each
 * test fills the timeline first, calls an edit, then reads the stores back for items, keyframes,
 * markers and undo steps. The stores are shared, so a test relies on that filling and not on what
 * an earlier test left.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { makeKeyframes, makeLayer } from '@/animation/values/layer-fixture'
import { createCompositeComposition } from '@/document/compositions/compositions'
import { CompositionsStore } from '@/document/core/compositions-store'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { releaseLiveEdits } from '@/document/core/live-edits'
import { MarkersStore } from '@/document/core/markers-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import { trimCompositionToActiveRegion } from './composition-trim'
import { setConstraints, setLayerSwitches, setTrackMatte } from './layer-fields'
import { beginPuppetPinDrag, movePuppetPin } from './puppet-pins'

const item = (id: string) => ItemsStore.getState().itemById.get(id)!

describe('fields of layers', () => {
  beforeEach(() => fillTimeline({ items: [makeLayer('a'), makeLayer('b')] }))

  it('tell whether a layer changed', () => {
    const matte = { itemId: 'a', mode: 'alpha' } as const
    expect(setTrackMatte(['a', 'b'], matte)).toBe(true)
    // Layer a is in the list and is also the matte, so it is passed over: a layer does not become
    // its own matte.
    expect([item('a').trackMatte, item('b').trackMatte]).toEqual([undefined, matte])
    expect(setTrackMatte(['b'], matte)).toBe(false)
    expect(setTrackMatte(['b'], { ...matte, itemId: 'gone' })).toBe(false)
    expect(setLayerSwitches(['a'], { threeD: true })).toBe(true)
    // Motion blur was not set on the layer, so switching it off changes nothing and the answer is
    // false.
    expect(setLayerSwitches(['a'], { motionBlur: false })).toBe(false)
    expect(item('a').threeD).toBe(true)
    expect(setConstraints(['a'], { horizontal: 'left' })).toBe(true)
    // An empty set of constraints takes the field off the item altogether, which still counts as a
    // change.
    expect(setConstraints(['a'], {})).toBe(true)
    expect('constraints' in item('a')).toBe(false)
    // Four calls answered true and made one undo step each; the three that answered false left
    // none.
    expect(HistoryStore.getState().undoStack).toHaveLength(4)
  })
})

describe('a puppet pin', () => {
  beforeEach(() => {
    const pins = [{ id: 'p', x: 0.5, y: 0.5 }]
    // The layer starts at frame 10 and the playhead stands at 30, so keys land on frame 20 of the
    // layer. The quarter turn makes the axes of the pin differ from those of the canvas.
    fillTimeline({ items: [makeLayer('a', { width: 200, rotation: 90 }, { from: 10, puppet: { pins } })] })
    PlaybackStore.getState().setCurrentFrame(30)
  })

  const keys = () =>
    KeyframesStore.getState()
      .getKeyframesForItem('a')
      ?.properties.map(({ property, keyframes }) => [
        property,
        keyframes.map((key) => [key.frame, Math.round(Number(key.value) * 100) / 100]),
      ])

  it('is keyed once, when it is let go', () => {
    const drag = beginPuppetPinDrag('a', 'p', { x: 960, y: 540 })!
    expect(drag.local).toEqual({ x: 0.5, y: 0.5 })
    movePuppetPin(drag, { x: 960, y: 600 })
    // Only the last position counts. From the start the pointer went 25 right and 50 down, which
    // in the turned layer is 50 along its width and 25 back along its height: 0.5 + 50/200 = 0.75
    // and 0.5 - 25/100 = 0.25.
    movePuppetPin(drag, { x: 985, y: 590 })
    expect(keys()).toBeUndefined()
    drag.hold()
    expect(drag.wrote).toBe(true)
    expect(keys()).toEqual([
      ['puppetPin:p:x', [[20, 0.75]]],
      ['puppetPin:p:y', [[20, 0.25]]],
    ])
    expect(HistoryStore.getState().undoStack).toHaveLength(1)
  })

  it('that was not moved writes nothing', () => {
    const drag = beginPuppetPinDrag('a', 'p', { x: 960, y: 540 })!
    releaseLiveEdits()
    expect([drag.wrote, keys()]).toEqual([false, undefined])
    expect(beginPuppetPinDrag('a', 'gone', { x: 0, y: 0 })).toBeUndefined()
  })
})

it('cuts a 2D composition to its in and out points, each picture at its moment', () => {
  fillTimeline({ items: [] })
  expect(trimCompositionToActiveRegion()).toBe(false)
  const id = createCompositeComposition({ fps: 30, width: 100, height: 100, durationInFrames: 200 })
  CompositionNavigationStore.getState().enterComposition(id)
  const tracks = ['V1', 'V2'].map((trackId) => ({ id: trackId, order: 0 }) as never)
  ItemsStore.getState().setTracks(tracks)
  // With the in point at 50, the first clip loses 40 frames at its head and the last one ends
  // exactly there, so it goes, together with its keyframe entry.
  ItemsStore.getState().setItems([
    makeClip('across', 'V1', 10, 80),
    makeClip('within', 'V1', 90, 190),
    makeClip('before', 'V2', 0, 50),
  ])
  KeyframesStore.getState().setKeyframes([
    makeKeyframes('across', { opacity: [[60, 1]] }),
    makeKeyframes('before', {}),
  ])
  MarkersStore.getState().setMarkers([20, 60, 170].map((frame) => ({ id: `${frame}`, frame, color: '' })))
  MarkersStore.getState().setInOutPoints(50, 150)
  expect(trimCompositionToActiveRegion()).toBe(true)
  // Everything moves back by 50. The second clip keeps its tail, 190 - 50 = 140, though the
  // composition is now 100 frames long.
  expect(spansOnTrack('V1')).toEqual([
    [0, 30],
    [40, 140],
  ])
  expect(item('across')).toMatchObject({ sourceStart: 50, sourceEnd: 80 })
  // Keys count from the start of their clip, so 60 becomes 20 once 40 frames are cut off its head.
  expect(
    KeyframesStore.getState().keyframes.map((entry) => entry.properties[0]?.keyframes[0]?.frame),
  ).toEqual([20])
  expect(MarkersStore.getState()).toMatchObject({ inPoint: 0, outPoint: 100, markers: [{ frame: 10 }] })
  expect(CompositionsStore.getState().getComposition(id)?.durationInFrames).toBe(100)
  expect(trimCompositionToActiveRegion()).toBe(false)
})
