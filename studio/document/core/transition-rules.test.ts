/*
 * Pins the arithmetic of transitions with small clips whose frames can be worked out by hand: how
 * a duration splits around the cut, when a transition may be added, what it covers and what
 * becomes of it after an edit. Clips come from one helper that lays them end to end, and
 * transitions from another with fixed defaults, so each case states just what differs. Several
 * cases guard the order of checks or the rounding, where a small change in the rules would show
 * first.
 */
import { describe, expect, it } from 'vitest'
import type { TimelineItem, Transition } from '../records'
import { makeClip } from './timeline-fixture'
import {
  buildTransitionWindows,
  canAddTransition,
  fitTransitionPortions,
  frameInTransition,
  maxTransitionDuration,
  mergeTransitionUpdates,
  normalizeTransition,
  splitTransitionDuration,
  transitionBlockedRange,
  transitionSpansForClip,
  validateTransitions,
} from './transition-rules'

const FPS = 30
/**
 * Unless a case says otherwise, a transition takes 10 frames in the middle of the cut, 5 on each
 * side, and its id joins the clip ids: 'a' and 'b' give 'ab'.
 */
const fade = (leftClipId: string, rightClipId: string, fields: Partial<Transition> = {}): Transition => ({
  id: `${leftClipId}${rightClipId}`,
  leftClipId,
  rightClipId,
  trackId: 'V1',
  durationInFrames: 10,
  alignment: 0.5,
  type: 'crossfade',
  presentation: 'fade',
  timing: 'linear',
  ...fields,
})
/** Clips of the given lengths, one after the other, with that much source to spare at both ends. */
const row = (spare: number, ...lengths: number[]): TimelineItem[] => {
  let from = 0
  // Ids come from the six letters in turn, so a row holds at most six clips. With 100 to spare, a
  // clip of 20 frames uses source frames 100 to 120 of 220.
  return lengths.map((length, at) => {
    const clip = makeClip('abcdef'[at]!, 'V1', from, from + length, {
      sourceStart: spare,
      sourceEnd: spare + length,
      sourceDuration: length + 2 * spare,
    })
    from += length
    return clip
  })
}
const byId = (items: readonly TimelineItem[]) => new Map(items.map((item) => [item.id, item]))

// The part before the cut is rounded down and the rest goes after it: 9 at 0.5 is 4.5, so 4 and 5.
// The sum stays the given duration.
it.each([
  [9, 0.5, 4, 5],
  [9, 1, 9, 0],
  [9, 0, 0, 9],
  [10, 0.25, 2, 8],
])('of %d frames at %d, %d lie before the cut and %d after it', (frames, alignment, before, after) => {
  expect(splitTransitionDuration(frames, alignment)).toEqual({ before, after })
})

describe('canAddTransition', () => {
  const check = (left: Partial<TimelineItem>, right: Partial<TimelineItem>, frames: number, spare = 100) => {
    // The left clip covers frames 0 to 20 and the right one 20 to 32. The shorter has 12 frames,
    // so 11 is the longest transition unless a case changes the clips.
    const [a, b] = row(spare, 20, 12) as [TimelineItem, TimelineItem]
    return canAddTransition(
      { ...a, ...left } as TimelineItem,
      { ...b, ...right } as TimelineItem,
      frames,
      0.5,
      FPS,
    )
  }

  // The sound case asks for 50 frames, which is also too long; it passes only while the clip type
  // is checked before the length.
  it.each([
    ['another track', {}, { trackId: 'V2' }, 5, 'Clips must be on the same track'],
    ['a gap', {}, { from: 25 }, 5, 'Clips must meet at the cut'],
    [
      'sound, before its length is looked at',
      { type: 'audio' },
      {},
      50,
      'Transitions require video, image, graphic or composition clips',
    ],
    ['too long', {}, {}, 12, 'Transition too long. Max: 11 frames (shorter clip duration - 1)'],
  ])('refuses %s', (_, left, right, frames, reason) => {
    expect(check(left as never, right as never, frames)).toEqual({ canAdd: false, reason })
  })

  it('names the clips that lack source and tells both handles', () => {
    expect(check({}, {}, 11)).toEqual({ canAdd: true, leftHandle: 100, rightHandle: 100 })
    // The left clip ends at source frame 120, so a source of 123 leaves 3 frames. Ten frames at
    // the middle need 5 after the cut, which the left clip has to supply.
    expect(check({ sourceDuration: 123 }, {}, 10)).toEqual({
      canAdd: false,
      reason: 'Insufficient handle for transition: left clip needs 5 tail-handle frames but only has 3',
      leftHandle: 3,
      rightHandle: 100,
    })
    expect(check({}, {}, 10, 3).reason).toBe(
      'Insufficient handle for transition: left clip needs 5 tail-handle frames but only has 3; ' +
        'right clip needs 5 head-handle frames but only has 3',
    )
  })

  it('asks no handles of clips that overlap, as old projects hold them', () => {
    // The left clip ends at 20 and the right one starts at 10, so both pictures exist during the
    // overlap and a spare of 0 doesn't matter.
    expect(check({}, { from: 10 }, 10, 0).canAdd).toBe(true)
  })
})

// With 6 spare frames on each side, 12 splits into 6 and 6, while 13 would need 7 after the cut.
// At alignment 0 all frames lie after it, so the left clip's 6 are the limit. The third row stops
// at 30 - 1.
it.each([
  ['handles', 6, 0.5, 12],
  ['handles on one side', 6, 0, 6],
  ['the shorter clip', 100, 0.5, 29],
  ['no source to spare', 0, 0.5, 0],
])('finds the longest transition, held by %s', (_, spare, alignment, frames) => {
  const [left, right] = row(spare, 50, 30) as [TimelineItem, TimelineItem]
  expect(maxTransitionDuration(left, right, alignment, FPS)).toBe(frames)
  expect(canAddTransition(left, right, frames + 1, alignment, FPS).canAdd).toBe(false)
})

// The second row shows the rounding: 7 and 6 shrink to 5 and 4 of 10 frames, and the frame left
// over goes to the incoming side because both lack 2. The third shows fractions cut off and
// negatives read as 0.
it.each([
  [10, 8, 8, 5, 5],
  [10, 7, 6, 6, 4],
  [10, 2.9, -3, 2, 0],
  [0, 5, 5, 0, 0],
])('fits into %d frames %d incoming and %d outgoing ones', (length, incoming, outgoing, head, tail) => {
  expect(fitTransitionPortions(length, incoming, outgoing)).toEqual({
    incomingPortion: head,
    outgoingPortion: tail,
  })
})

describe('what transitions cover', () => {
  it('shares a clip that is too short for both', () => {
    expect(fitTransitionPortions(20, 5, 5)).toEqual({ incomingPortion: 5, outgoingPortion: 5 })
    expect(fitTransitionPortions(7, 5, 5)).toEqual({ incomingPortion: 4, outgoingPortion: 3 })
    const clips = row(100, 40, 8, 40)
    // Each transition wants 10 frames of 'b', which has only 8, so each gets 4. The outer sides
    // keep their 10, giving 30 to 44 and 44 to 58. The input is out of order to show the sorting,
    // and the one with an unknown clip is skipped.
    const windows = buildTransitionWindows(
      [fade('b', 'c', { durationInFrames: 20 }), fade('a', 'b', { durationInFrames: 20 }), fade('a', 'gone')],
      byId(clips),
    )
    expect(windows.map((window) => [window.startFrame, window.cutPoint, window.endFrame])).toEqual([
      [30, 40, 44],
      [44, 48, 58],
    ])
  })

  it('covers the overlap of old projects', () => {
    const [a, b] = [makeClip('a', 'V1', 0, 50), makeClip('b', 'V1', 40, 90)]
    expect(buildTransitionWindows([fade('a', 'b')], byId([a, b]))).toMatchObject([
      { startFrame: 40, endFrame: 50, durationInFrames: 10 },
    ])
  })

  it('keeps keys and cuts out, the first frame included and the last not', () => {
    const clip = makeClip('b', 'V1', 50, 100)
    const transitions = [fade('a', 'b'), fade('b', 'c')]
    const spans = transitionSpansForClip('b', clip, transitions)
    // Spans count from the clip's own start, so the clip standing at timeline frame 50 still
    // begins at 0.
    expect(spans.map(({ start, end, role }) => [start, end, role])).toEqual([
      [0, 5, 'incoming'],
      [45, 50, 'outgoing'],
    ])
    const blocked = [0, 4, 5, 44, 45, 49].map((frame) => frameInTransition(frame, clip, transitions))
    expect(blocked).toEqual([true, true, false, false, true, true])
  })

  it('leaves a frame free between the transitions of a short clip', () => {
    const clip = makeClip('b', 'V1', 40, 50)
    // Nine frames split into 4 and 5: the incoming transition takes 5 at the head, the outgoing
    // one 4 at the tail, and of the 10 frames only frame 5 is free.
    const transitions = [fade('a', 'b', { durationInFrames: 9 }), fade('b', 'c', { durationInFrames: 9 })]
    expect([4, 5, 6].map((frame) => transitionBlockedRange(frame, 'b', clip, transitions))).toEqual([
      { start: 0, end: 5 },
      undefined,
      { start: 6, end: 10 },
    ])
  })
})

describe('after an edit', () => {
  it('leaves transitions of other clips unjudged', () => {
    const far = fade('c', 'gone')
    // The transition names a clip that isn't in the list, yet stays valid, because neither of its
    // ids is among the edited or removed ones.
    expect(validateTransitions(['a'], row(100, 50, 50), [far], [], FPS)).toEqual({
      valid: [far],
      repaired: [],
      broken: [],
    })
  })

  it('gives a transition whose clip is gone to the next one that meets the cut', () => {
    const [a, , c] = row(100, 50, 20, 50) as [TimelineItem, TimelineItem, TimelineItem]
    // Closing the gap moves 'c' to frame 50, where 'a' ends. Left at 70 it is still the next clip,
    // but 20 frames away, so the transition breaks.
    const closed = [a, { ...c, from: 50 }]
    const { repaired } = validateTransitions(['c'], closed, [fade('a', 'b')], ['b'], FPS)
    expect(repaired).toMatchObject([
      {
        action: 'Clip reassigned: right clip replaced with adjacent clip',
        repaired: { leftClipId: 'a', rightClipId: 'c' },
      },
    ])
    const open = validateTransitions([], [a, c], [fade('a', 'b')], ['b'], FPS)
    expect(open).toMatchObject({ repaired: [], broken: [{ transitionId: 'ab' }] })
  })

  it('puts no second transition on a cut', () => {
    const [a, , c] = row(100, 50, 20, 50) as [TimelineItem, TimelineItem, TimelineItem]
    const there = fade('a', 'c')
    // Without 'b', the first transition would become a second one from 'a' to 'c', so it is
    // dropped and the existing one stays.
    const outcome = validateTransitions([], [a, { ...c, from: 50 }], [fade('a', 'b'), there], ['b'], FPS)
    expect(outcome).toMatchObject({ valid: [there], repaired: [], broken: [{ transitionId: 'ab' }] })
  })

  it('shortens what no longer fits, follows clips to their track and drops what has no cut', () => {
    const clips = row(100, 50, 6, 50)
    const shorter = validateTransitions(['b'], clips, [fade('a', 'b')], [], FPS)
    // The middle clip has 6 frames, which allows 5 at most.
    expect(shorter.repaired[0]?.repaired.durationInFrames).toBe(5)
    const moved = clips.map((clip) => ({ ...clip, trackId: 'V2' }))
    expect(
      validateTransitions(['a', 'b'], moved, [fade('a', 'b', { durationInFrames: 4 })], [], FPS).repaired,
    ).toMatchObject([{ repaired: { trackId: 'V2', durationInFrames: 4 } }])
    const apart = clips.map((clip) => (clip.id === 'b' ? { ...clip, from: 60 } : clip))
    expect(validateTransitions(['b'], apart, [fade('a', 'b')], [], FPS).broken).toHaveLength(1)
  })
})

// Out of range numbers are pulled to the nearest bound, an unknown timing becomes linear, and
// unusable easing and properties are dropped. A shader look without a shader id turns into a
// dissolve.
it('loads clean transitions', () => {
  expect(
    normalizeTransition(
      fade('a', 'b', {
        durationInFrames: 0.2,
        alignment: 3,
        timing: 'spring' as never,
        presentation: 'shader',
        easing: { type: 'cubic-bezier', bezier: { x1: 2, y1: 0, x2: 1, y2: 1 } },
        properties: { blur: 2, color: '#ff0000', junk: 'url(x)' },
      }),
    ),
  ).toEqual({
    ...fade('a', 'b', { durationInFrames: 1, alignment: 1, presentation: 'dissolve' }),
    properties: { blur: 2, color: '#ff0000' },
  })
})

it('lets go of the shader when another look comes', () => {
  const shader = fade('a', 'b', { presentation: 'shader', shaderId: 's', shaderValues: { x: 1 } })
  expect(mergeTransitionUpdates(shader, { presentation: 'fade' })).toEqual({
    presentation: 'fade',
    shaderId: undefined,
    shaderValues: undefined,
  })
  // A patch that doesn't name a look keeps the current one, so the shader stays untouched.
  expect(mergeTransitionUpdates(shader, { durationInFrames: 4.4 })).toEqual({ durationInFrames: 4 })
})
