/*
 * Checks what is decided about a frame before anything is drawn: which tracks show and in what
 * order, which transitions run, which frame a posterized layer takes its values from, and which
 * media to fetch or open early. The tests build small compositions with the fixture, run the
 * planning functions on them and compare ids, frames or progress. No pixels are involved. Many
 * expected numbers follow from 30 fps and from where the items start.
 */
import { describe, expect, it } from 'vitest'
import type { EffectEntry, Track } from '@/document/records'
import { makeComposition, makeCompoundClip, makeNested, makeSolid, makeTransition } from './frame-fixture'
import { activeTransitionsAtFrame, itemEvaluationFrame } from './frame-state'
import { collectPriorityMediaForFrames } from './priority-media'
import { buildRenderPlan, planRenderTasks, withoutGuideTracks } from './render-plan'
import { upcomingVideoAssetSwitches } from './video-asset-switches'

/**
 * Makes one track for each entry, named t0, t1 and so on, with its index as order unless the entry
 * sets another. Orders 1, 3, 1 thus give t1 on top of the list, then t0 before t2.
 */
function tracksOf(fields: Partial<Track>[]): Track[] {
  const { tracks } = makeComposition(
    fields.map((_, at) => makeSolid(`item${at}`, '#fff', { trackId: `t${at}` })),
  )
  return tracks.map((track, at) => ({ ...track, order: at, ...fields[at] }))
}

describe('buildRenderPlan', () => {
  it.each<[string, Partial<Track>[], string[]]>([
    [
      'draws the largest order first and keeps ties as listed',
      [{ order: 1 }, { order: 3 }, { order: 1 }],
      ['t1', 't0', 't2'],
    ],
    ['leaves hidden tracks out', [{}, { visible: false }], ['t0']],
    [
      'shows a solo track even when it is hidden, and only that',
      [{}, { visible: false, solo: true }],
      ['t1'],
    ],
  ])('%s', (_, fields, expected) => {
    const { trackRenderState } = buildRenderPlan({ tracks: tracksOf(fields) })
    expect(trackRenderState.visibleTracksByOrderDesc.map(({ id }) => id)).toEqual(expected)
    // Sorted on both sides, because the ids are checked for membership only; the line above checks
    // the order.
    expect([...trackRenderState.visibleTrackIds].sort()).toEqual([...expected].sort())
  })
})

it('draws a transition after the items of its track, and nothing from under an occluding track', () => {
  const composition = makeComposition([
    makeSolid('below', '#fff', { trackId: 'V1' }),
    makeSolid('left', '#fff', { trackId: 'V2', durationInFrames: 30 }),
    makeSolid('right', '#fff', { trackId: 'V2', from: 30, durationInFrames: 30 }),
    makeSolid('above', '#fff', { trackId: 'V3' }),
  ])
  const plan = buildRenderPlan({
    tracks: composition.tracks,
    transitions: [makeTransition('left', 'right', { trackId: 'V2' })],
  })
  const activeTransitions = activeTransitionsAtFrame(plan.transitionWindows, 30)
  // Every item is let through, so the lists show nothing but order and cutoff. That is why `left`
  // appears although it ends at frame 30.
  const namesAt = (occlusionCutoffOrder: number | null) =>
    planRenderTasks({ ...plan, activeTransitions, occlusionCutoffOrder, shouldRenderItem: () => true }).map(
      (task) => (task.type === 'item' ? task.item.id : task.transition.transition.id),
    )
  expect(namesAt(null)).toEqual(['below', 'left', 'right', 'left-right', 'above'])
  // With the cutoff at 2 the lowest track falls away, while V2 with its transition and V3 stay.
  expect(namesAt(2)).toEqual(['left', 'right', 'left-right', 'above'])
})

it('runs a transition from its first frame up to its last', () => {
  const items = [
    makeSolid('left', '#fff', { durationInFrames: 30 }),
    makeSolid('right', '#fff', { from: 30, durationInFrames: 30 }),
  ]
  const { tracks } = makeComposition(items)
  const { transitionWindows } = buildRenderPlan({ tracks, transitions: [makeTransition('left', 'right')] })
  const progressAt = (frame: number) => activeTransitionsAtFrame(transitionWindows, frame)[0]?.progress
  // The window covers 20 frames around the cut at 30. Frame 39 is 19 frames in, so 19 / 20 = 0.95;
  // frame 40 is already outside, and progress 1 isn't reached.
  expect([19, 20, 30, 39, 40].map(progressAt)).toEqual([undefined, 0, 0.5, 0.95, undefined])
})

it('holds the values of a layer with Posterize Time, and never from before its start', () => {
  const params = { frameRate: 10, phase: 0 }
  const effect: EffectEntry = {
    id: 'p',
    effect: { type: 'gpu-effect', gpuEffectType: 'gpu-posterize-time', params },
  }
  const item = { from: 5, effects: [effect] }
  // 30 fps at a rate of 10 makes steps of 3 frames, counted from the start of the layer: 5, 8, 11.
  // Frame 10 is 5 frames in, within the second step, and so holds 8.
  expect([5, 6, 7, 8, 10, 11].map((frame) => itemEvaluationFrame(item, frame, 30))).toEqual([
    5, 5, 5, 8, 8, 11,
  ])
  expect(itemEvaluationFrame({ from: 5 }, 7, 30)).toBe(7)
  // Half a step of phase puts the first hold at 5 + ceil(-0.5 * 3) = 4, one frame before the layer
  // begins; the result is kept at 5.
  const late = { ...effect, effect: { ...effect.effect, params: { ...params, phase: 0.5 } } }
  expect(itemEvaluationFrame({ from: 5, effects: [late] }, 5, 30)).toBe(5)
})

it('leaves out guide tracks with their items and the transitions that these take part in', () => {
  const { tracks } = makeComposition([makeSolid('a', '#fff'), makeSolid('b', '#fff', { trackId: 'V2' })])
  const items = tracks.flatMap((track) => track.items)
  const transitions = [makeTransition('a', 'b')]
  const whole = { tracks, items, transitions }
  // Without a guide track everything comes through unchanged.
  expect(withoutGuideTracks(whole)).toEqual(whole)
  const guided = tracks.map((track) => ({ ...track, guide: track.id === 'V2' }))
  const left = withoutGuideTracks({ ...whole, tracks: guided })
  expect(left.items.map(({ id }) => id)).toEqual(['a'])
  // `a` stays, but its transition goes, as the other side `b` lay on the guide track.
  expect(left.transitions).toEqual([])
})

it('finds the media of chosen frames through nested compositions, and ends where these hold themselves', () => {
  // `again` shows the composition that it lies in, so a search that didn't stop there would go on
  // without end.
  const inner = makeNested('inner', [
    makeSolid('early', '', { type: 'image', durationInFrames: 10 }),
    makeSolid('late', '', { type: 'video', from: 10, durationInFrames: 10 }),
    makeCompoundClip('again', 'inner', { trackId: 'V2' }),
  ])
  const { tracks, fps } = makeComposition([
    makeCompoundClip('clip', 'inner'),
    makeSolid('photo', '', { type: 'image', trackId: 'V2' }),
  ])
  const timeline = { tracks, fps, compositionById: new Map([['inner', inner]]) }
  expect(collectPriorityMediaForFrames({ ...timeline, frames: [0] })).toEqual({
    image: ['early', 'photo'],
    video: [],
    lottie: [],
  })
  // The order of the frames decides the order of the ids: 12 finds `late` and `photo`, then 0 adds
  // `early`. The second 12 adds nothing.
  expect(collectPriorityMediaForFrames({ ...timeline, frames: [12, 0, 12] })).toEqual({
    image: ['photo', 'early'],
    video: ['late'],
    lottie: [],
  })
})

it.each([
  ['just before the switch', 40, 41, ['clip:other@45']],
  ['too early', 20, 21, []],
  ['at the switch', 44, 45, []],
  ['after a jump', 30, 41, []],
  ['backward', 42, 41, []],
  ['at the first frame', null, 41, []],
])('opens the other file of a keyed video ahead of the playhead: %s', (_, previousFrame, frame, expected) => {
  const clip = makeSolid('clip', '', { type: 'video', mediaId: 'first', from: 15, sourceStart: 0 })
  // Keys count from the start of the clip, so the one at 30 falls on timeline frame 15 + 30 = 45.
  // From frame 41 a window of 10 frames reaches it; from 21 it ends at 31, too early.
  const keys = [0, 30, 90].map((at) => ({ id: `${at}`, frame: at, value: at === 0 ? 'first' : 'other' }))
  const keyframes = {
    itemId: 'clip',
    properties: [],
    discreteProperties: [{ property: 'videoAssetId', keyframes: keys }],
  }
  // Each case gets a fresh `opened` set, so no case sees what another has opened.
  const request = { previousFrame, frame, windowFrames: 10, fps: 30, opened: new Set<string>() }
  const switches = upcomingVideoAssetSwitches({
    ...request,
    candidates: [clip],
    keyframesOf: () => keyframes,
  })
  expect(switches.map(({ key }) => key)).toEqual(expected)
})
