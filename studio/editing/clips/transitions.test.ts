/*
 * Checks how transitions are placed, added, changed, dragged and removed, working on the document
 * stores themselves. Before each test a timeline is laid out whose cuts differ in how much spare
 * source they have, and the expected lengths follow from that. Results are read back from
 * TransitionsStore, and the undo stack shows whether a command wrote a step. A comparison with
 * toBe asks for the very same array, not just for equal contents.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { HistoryStore, prepareHistory, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import { indexTransitionsByClip } from '../interaction/timeline-indexes'
import { moveItem } from './move'
import { transitionChains } from './transition-chains'
import {
  addTransition,
  applyTransitionLook,
  beginTransitionDrag,
  dragTransition,
  endTransitionDrag,
  removeTransitions,
  updateTransition,
  updateTransitions,
} from './transition-commands'
import { placeTransitions, planTransitionsBetween } from './transition-placement'

const transitions = () => TransitionsStore.getState().transitions
const scene = () => ({ items: ItemsStore.getState().items, transitions: transitions(), timelineFps: 30 })

/** The first cut takes 12 frames, the second none, the third as many as wanted. */
beforeEach(() =>
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 50, { sourceStart: 50, sourceEnd: 100, sourceDuration: 106 }),
      makeClip('b', 'V1', 50, 100, { sourceStart: 6, sourceEnd: 56, sourceDuration: 56 }),
      makeClip('c', 'V1', 100, 150, { sourceStart: 0, sourceEnd: 50 }),
      makeClip('d', 'V1', 150, 200, { type: 'image' }),
      makeClip('e', 'V1', 230, 250),
      makeClip('sound', 'A1', 0, 50),
      makeClip('more', 'A1', 50, 90),
    ],
  }),
)

it('a crossfade goes when its left clip is moved behind the right one', () => {
  TransitionsStore.getState().setTransitions([makeCrossfade('a', 'b', 10)])
  moveItem('a', 300)
  expect([ItemsStore.getState().itemById.get('a')?.from, transitions()]).toEqual([300, []])
})

describe('placement', () => {
  // Clip a has 6 frames of source behind its end and b has 6 before its start, so a centred
  // transition gets 6 + 6 = 12. Between b and c neither side has a spare frame, so selecting b
  // falls back to its left cut. Clip e starts 30 frames after d ends and touches nothing.
  it.each([
    ['a', { canApply: true, maxDurationInFrames: 12, suggestedDurationInFrames: 12, rightClipId: 'b' }],
    ['b', { canApply: true, leftClipId: 'a', rightClipId: 'b' }],
    ['c', { canApply: true, leftClipId: 'c', rightClipId: 'd', suggestedDurationInFrames: 30 }],
    ['e', null],
    ['sound', null],
  ])('of the selected clip %s', (id, expected) => {
    const placement = placeTransitions({ selectedItemIds: [id], ...scene(), preferredDurationInFrames: 30 })
    if (expected) expect(placement).toMatchObject(expected)
    else expect(placement).toBeNull()
  })

  it('says what is missing when the length is fixed', () => {
    // The sound in the selection does not count as a second picture. Clip a has no left neighbour,
    // so the refusal at its right cut is what comes back.
    const request = { selectedItemIds: ['a', 'sound'], ...scene(), preferredDurationInFrames: 30 }
    expect(placeTransitions({ ...request, allowDurationClamp: false })).toMatchObject({
      canApply: false,
      maxDurationInFrames: 12,
      suggestedDurationInFrames: 30,
      reason: 'Not enough source handle for this transition placement and duration',
    })
  })

  it('of all cuts, those that have one included', () => {
    TransitionsStore.getState().setTransitions([makeCrossfade('c', 'd')])
    // The pair b and c is left out for want of handles, d and e because of the gap.
    const placements = planTransitionsBetween(ItemsStore.getState().items, transitions(), [0.5], 30)
    expect(placements.map(({ leftClipId, hasExisting }) => [leftClipId, hasExisting])).toEqual([
      ['a', false],
      ['c', true],
    ])
  })
})

describe('addTransition', () => {
  it('fits a transition into the cut', () => {
    const { id } = addTransition({ leftClipId: 'a', rightClipId: 'b', presentation: 'fade' })
    expect(transitions()).toMatchObject([{ id, trackId: 'V1', alignment: 0.5, presentation: 'fade' }])
    expect(transitions()[0]?.durationInFrames).toBeLessThanOrEqual(12)
  })

  // Each row breaks a different rule; 13 is one frame more than the cut between a and b can give.
  // A refusal must not leave an undo step.
  it.each([
    ['longer than its handles', { leftClipId: 'a', rightClipId: 'b', durationInFrames: 13 }],
    ['without handles', { leftClipId: 'b', rightClipId: 'c' }],
    ['across a gap', { leftClipId: 'd', rightClipId: 'e' }],
    ['between sounds', { leftClipId: 'sound', rightClipId: 'more' }],
    ['without its shader', { leftClipId: 'c', rightClipId: 'd', presentation: 'shader' }],
    ['from a missing clip', { leftClipId: 'gone', rightClipId: 'd' }],
  ])('refuses one %s', (_name, transition) => {
    expect(addTransition(transition).ok).toBe(false)
    expect(HistoryStore.getState().undoStack).toEqual([])
  })

  it('leaves a cut alone that has one, and a locked track', () => {
    expect(addTransition({ leftClipId: 'c', rightClipId: 'd' }).ok).toBe(true)
    // A cut that is already taken is reported as 'no-cut'.
    expect(addTransition({ leftClipId: 'c', rightClipId: 'd' })).toMatchObject({ reason: 'no-cut' })
    expect(addTransition({ leftClipId: 'sound', rightClipId: 'more' })).toMatchObject({
      reason: 'no-picture',
    })
    fillTimeline({ items: ItemsStore.getState().items, tracks: { V1: { locked: true } } })
    expect(addTransition({ leftClipId: 'a', rightClipId: 'b' })).toMatchObject({ reason: 'locked' })
  })
})

describe('changes', () => {
  beforeEach(() =>
    TransitionsStore.getState().setTransitions([makeCrossfade('a', 'b', 8), makeCrossfade('c', 'd', 8)]),
  )

  // With alignment 1 the 8 frames would have to come from one side of the cut, and either clip has
  // just 6 to spare.
  it.each([
    [{ durationInFrames: 12 }, true],
    [{ durationInFrames: 13 }, false],
    [{ alignment: 1 }, false],
    [{ presentation: 'shader' }, false],
    [{ presentation: 'shader', shaderId: 's' }, true],
  ])('updates with %j: %s', (updates, accepted) => {
    const before = transitions()
    expect(updateTransition('a-b', updates).ok).toBe(accepted)
    if (accepted) expect(transitions()[0]).toMatchObject(updates)
    else expect(transitions()).toBe(before)
  })

  // Each transition is judged by itself: asked for 20 frames, a-b stays at 8 because its cut gives
  // no more than 12, while c-d changes. The outcome is then not ok although something was written,
  // so ok being false does not mean that nothing changed.
  it.each([
    [{ durationInFrames: 10 }, 10, 10, undefined],
    [{ durationInFrames: 20 }, 8, 20, 'no-footage'],
    [{ presentation: 'shader' }, 8, 8, 'no-shader'],
  ])('of several with %j leave those that cannot take them', (updates, first, second, reason) => {
    const outcome = updateTransitions(['a-b', 'c-d'].map((id) => ({ id, updates })))
    expect(outcome).toMatchObject(reason ? { ok: false, reason } : { ok: true })
    expect(transitions().map(({ durationInFrames }) => durationInFrames)).toEqual([first, second])
    // The batch makes one step, or none if no transition changed. In this table a length of c-d
    // above 8 stands for a change.
    expect(HistoryStore.getState().undoStack).toHaveLength(second > 8 ? 1 : 0)
  })

  it('replaces the whole look by a copied one', () => {
    // shaderId and presetId are set first, so that a value left over from the old look would make
    // toEqual fail. The timing is not listed in the expectation because the fixture already has
    // the same one.
    updateTransition('a-b', { presentation: 'shader', shaderId: 's', presetId: 'p' })
    applyTransitionLook('a-b', { presentation: 'wipe', direction: 'from-left', timing: 'linear' })
    expect(transitions()[0]).toEqual({
      ...makeCrossfade('a', 'b', 8),
      presentation: 'wipe',
      direction: 'from-left',
    })
  })

  it('removes them', () => {
    removeTransitions(['a-b', 'gone'])
    expect(transitions().map((transition) => transition.id)).toEqual(['c-d'])
  })
})

describe('a dragged value', () => {
  beforeEach(() =>
    TransitionsStore.getState().setTransitions([makeCrossfade('a', 'b', 8), makeCrossfade('c', 'd', 8)]),
  )
  const lengths = () => transitions().map(({ durationInFrames }) => durationInFrames)
  const steps = () => HistoryStore.getState().undoStack.length
  const changeTo = (durationInFrames: number) => () => ({ durationInFrames })

  it('shows at once, where it fits, and is one step at the end', () => {
    const before = transitions()
    const drag = beginTransitionDrag(['a-b', 'c-d'])
    // a-b could take the 10 but ends at 8, because each call starts from the values at the
    // beginning of the drag, not from the call before: 25 does not fit, so the original 8 shows
    // again. c-d follows up to 25.
    for (const frames of [10, 20, 25]) dragTransition(drag, changeTo(frames))
    expect([lengths(), steps()]).toEqual([[8, 25], 0])
    // The value given at the end is what gets written, 12 for both, whatever was shown last.
    expect(endTransitionDrag(drag, changeTo(12))).toBe(true)
    expect([lengths(), steps()]).toEqual([[12, 12], 1])
    stepEditorHistory('undo')
    expect(transitions()).toBe(before)
  })

  it('goes back when the drag is called off', () => {
    const before = transitions()
    const drag = beginTransitionDrag(['c-d'])
    dragTransition(drag, changeTo(20))
    expect(endTransitionDrag(drag, null)).toBe(false)
    expect(transitions()).toBe(before)
  })

  it('is written before an agent edits meanwhile', () => {
    const drag = beginTransitionDrag(['c-d'])
    dragTransition(drag, changeTo(20))
    // prepareHistory writes the 20 shown so far as the one step of the drag. The drag's own end
    // then returns false.
    prepareHistory()
    expect([lengths(), steps()]).toEqual([[8, 20], 1])
    expect(endTransitionDrag(drag, changeTo(30))).toBe(false)
  })
})

it.each([
  [
    ['c', 'a', 'b', 'e'],
    [['a', 'b', 'c'], ['e']],
  ],
  [
    ['a', 'c'],
    [['a'], ['c']],
  ],
  [['d', 'c'], [['c', 'd']]],
])('finds the rows that transitions make of %j', (ids, chains) => {
  // The transitions join a to d in one row, but only the given ids count: without b, a and c fall
  // apart. A chain runs in the order of its transitions, so d and c come back as c, d.
  const joined = [makeCrossfade('a', 'b'), makeCrossfade('b', 'c'), makeCrossfade('c', 'd')]
  expect(transitionChains(ids, indexTransitionsByClip(joined).transitionsByClipId)).toEqual(chains)
})
