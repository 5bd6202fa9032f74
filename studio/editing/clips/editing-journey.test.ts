/*
 * Runs one editing session against the shared stores and checks that history can walk it in both
 * directions. A table of steps builds a small film and changes it, each step naming the labels of
 * the clips it may alter. The test runs them in order, records the state after each, and compares
 * the outcome with fixed spans and one evaluated pose. It then undoes back to the empty timeline
 * and redoes to the end. Later steps rely on the frames that earlier ones leave behind, so order
 * and numbers belong together.
 */
import { expect, it } from 'vitest'
import { createBehaviour } from '@/animation/drivers/behaviours'
import { evaluateEasing } from '@/animation/values/easing'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { CompositionsStore } from '@/document/core/compositions-store'
import { HistoryStore, runHistoryCommand, stepEditorHistory } from '@/document/core/history'
import { addItems } from '@/document/core/item-commands'
import { changedItemIds } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { createMediaClipItems } from '@/document/core/new-clips'
import { createTextItem } from '@/document/core/new-items'
import { liveTimeline } from '@/document/core/open-timeline'
import { fillTimeline, spansOnTrack } from '@/document/core/timeline-fixture'
import type { TimelineItem } from '@/document/records'
import { addKeyframes } from '../keys/keyframe-commands'
import { setPropertyExpression } from '../keys/property-drivers'
import { openTransformResolver } from '../structure/parents'
import { rateStretchItem } from './clip-modes'
import { moveItem } from './move'
import { closeGap } from './ripple'
import { splitItem } from './split'
import { addTransition } from './transition-commands'
import { trimItem } from './trim'

const canvas = { canvasWidth: 1920, canvasHeight: 1080 }

/** A shot of four seconds from the middle of its file, with its sound. */
function makeShot(label: string, from: number): TimelineItem[] {
  // The file has 20 × 30 = 600 frames and the shot uses 240 to 360, which leaves 240 spare frames
  // on either side for a transition to draw on.
  return createMediaClipItems({
    media: { duration: 20, fps: 30, width: 1920, height: 1080 },
    mediaId: label,
    mediaType: 'video',
    label,
    projectFps: 30,
    blobUrl: `blob:${label}`,
    sourceStart: 240,
    sourceEnd: 360,
    placements: { primary: { trackId: 'V1', from }, linkedAudio: { trackId: 'A1', from } },
    linkVideoAudio: true,
    ...canvas,
  })
}

function makeTitle(label: string, from: number): TimelineItem {
  return createTextItem({ trackId: 'V2', from, durationInFrames: 60, label, text: label, ...canvas })
}

/**
 * A shot's sound has the same label, so audio is passed over to reach the picture. A label without
 * a clip throws.
 */
const idOf = (label: string) =>
  ItemsStore.getState().items.find((item) => item.label === label && item.type !== 'audio')!.id

/** Each step with the clips that it may touch. */
const steps: { name: string; run(): unknown; touched: string[] }[] = [
  {
    name: 'ten clips on three tracks',
    run: () =>
      addItems([
        ...['beach', 'harbour', 'market', 'night'].flatMap((label, at) => makeShot(label, at * 120)),
        makeTitle('opening', 0),
        makeTitle('credits', 400),
      ]),
    touched: ['beach', 'credits', 'harbour', 'market', 'night', 'opening'],
  },
  {
    name: 'a crossfade',
    // Ids are looked up inside run because the table is built before the clips exist. A crossfade
    // is kept apart from the clips, so neither record changes.
    run: () =>
      addTransition({ leftClipId: idOf('beach'), rightClipId: idOf('harbour'), durationInFrames: 20 }),
    touched: [],
  },
  {
    name: 'a speed change',
    // At speed 2 the 120 source frames of night fill 60, so it ends at 420. The trim then ends
    // market at 330, which opens the gap from 330 to 360 that closeGap finds at 340.
    run: () => rateStretchItem(idOf('night'), 360, 60, 2),
    touched: ['credits', 'night'],
  },
  { name: 'a trim', run: () => trimItem(idOf('market'), 'end', -30), touched: ['market'] },
  { name: 'a split', run: () => splitItem(idOf('harbour'), 180), touched: ['harbour'] },
  { name: 'a ripple', run: () => closeGap('V1', 340), touched: ['credits', 'night'] },
  { name: 'a move', run: () => moveItem(idOf('night'), 360), touched: ['night'] },
  {
    name: 'keys with easing',
    run: () =>
      addKeyframes([
        { itemId: idOf('opening'), property: 'opacity', frame: 0, value: 0, easing: 'ease-in' },
        { itemId: idOf('opening'), property: 'opacity', frame: 30, value: 1 },
      ]),
    touched: [],
  },
  {
    name: 'an expression',
    run: () =>
      setPropertyExpression(idOf('opening'), {
        type: 'expression',
        enabled: true,
        targetProperty: 'rotation',
        source: 'value + time * 90',
      }),
    touched: [],
  },
  {
    name: 'a behaviour',
    run: () =>
      runHistoryCommand('SET_BEHAVIOURS', () => {
        // The store is written directly here, so the command around it is what gives this step its
        // undo entry.
        const swing = createBehaviour('oscillate', 'swing', ['position'], [])
        KeyframesStore.getState()._replaceBehaviours(idOf('opening'), [
          { ...swing, phase: 90 } as typeof swing,
        ])
      }),
    touched: [],
  },
  {
    name: 'a nested composition',
    // The new clip replaces the other two, so added and removed labels are both expected. Capitals
    // sort first, hence Finale at the front.
    run: () => createCompoundClip('Finale', [idOf('night'), idOf('credits')]),
    touched: ['Finale', 'credits', 'night'],
  },
]

const currentState = () => ({
  ...liveTimeline(),
  compositions: CompositionsStore.getState().compositions,
})

it('edits a film, undoes it all and does it again', () => {
  fillTimeline({ items: [], tracks: { V2: {}, V1: {}, A1: {} } })
  // Index 0 is the empty timeline, so states[n] follows n steps. The deep copy reveals a later
  // edit that changes a live object in place, which the reference alone would hide.
  const states = [{ live: currentState(), value: structuredClone(currentState()) }]
  for (const { run, touched } of steps) {
    const before = ItemsStore.getState().items
    run()
    const live = currentState()
    // A removed clip is found only in the earlier items and a new one only in the later, so both
    // are needed.
    const labelOf = new Map([...before, ...live.items].map((item) => [item.id, item.label]))
    const labels = changedItemIds(before, live.items).map((id) => labelOf.get(id))
    // The set folds a picture and its sound, or both halves of a split, into one label. Lists in
    // the table must be sorted.
    expect([...new Set(labels)].sort()).toEqual(touched)
    states.push({ live, value: structuredClone(live) })
  }

  // Night alone would start at 360; the last span starts at 330 because Finale covers credits too.
  expect(spansOnTrack('V1')).toEqual([
    [0, 120],
    [120, 180],
    [180, 240],
    [240, 330],
    [330, 420],
  ])
  expect(spansOnTrack('A1')).toEqual(spansOnTrack('V1'))
  // Frame 15 is half a second, so the expression adds 0.5 × 90 = 45, and opacity is halfway
  // between its keys before easing.
  const opening = openTransformResolver(15, { width: 1920, height: 1080, fps: 30 })
  expect(opening.resolveLocal(ItemsStore.getState().itemById.get(idOf('opening'))!)).toMatchObject({
    x: expect.closeTo(-20),
    rotation: 45,
    opacity: evaluateEasing(0.5, 'ease-in'),
  })
  // A step that recorded two entries, or none, would put the walk below out of line with the
  // states.
  expect(HistoryStore.getState().undoStack).toHaveLength(steps.length)

  const expectState = (at: number) => {
    const { live, value } = states[at]!
    const now = currentState()
    expect(now).toEqual(value)
    for (const list of ['items', 'tracks', 'transitions', 'keyframes', 'compositions'] as const) {
      // Equal copies would pass the check above; this one demands the very lists that were live.
      expect(now[list]).toBe(live[list])
    }
  }
  for (let at = steps.length - 1; at >= 0; at--) {
    expect(stepEditorHistory('undo')).toBe(true)
    expectState(at)
  }
  expect(stepEditorHistory('undo')).toBe(false)
  for (let at = 1; at <= steps.length; at++) {
    expect(stepEditorHistory('redo')).toBe(true)
    expectState(at)
  }
  expect(stepEditorHistory('redo')).toBe(false)
})
