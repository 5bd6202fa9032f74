import { expect, it } from 'vitest'
import type { TimelineItem, Transition } from '../records'
import {
  buildTransitionWindows,
  canAddTransition,
  fitTransitionPortions,
  maxTransitionDuration,
  mergeTransitionUpdates,
  normalizeTransition,
  transitionBlockedRange,
  transitionSpansForClip,
  transitionZones,
  validateTransitions,
} from './transition-rules'

const byId = (...items: TimelineItem[]) => new Map(items.map((item) => [item.id, item]))

/** A video of a 1000 frame source, from that source frame on. */
const cut = (id: string, from: number, end: number, sourceStart = 100) =>
  ({
    id,
    type: 'video',
    trackId: 'V1',
    from,
    durationInFrames: end - from,
    sourceStart,
    sourceEnd: sourceStart + end - from,
    sourceDuration: 1000,
    sourceFps: 30,
  }) as TimelineItem

const crossfade = (leftClipId: string, rightClipId: string, durationInFrames = 10): Transition => ({
  id: `${leftClipId}-${rightClipId}`,
  leftClipId,
  rightClipId,
  trackId: 'V1',
  durationInFrames,
  alignment: 0.5,
  type: 'crossfade',
  presentation: 'fade',
  timing: 'linear',
})

it.each([
  [10, 8, 8, 5, 5],
  [10, 7, 6, 6, 4],
  [10, 2.9, -3, 2, 0],
  [0, 5, 5, 0, 0],
  [7, 3, 4, 3, 4],
])('fits into %i frames %f incoming and %f outgoing ones', (length, incoming, outgoing, head, tail) => {
  expect(fitTransitionPortions(length, incoming, outgoing)).toEqual({
    incomingPortion: head,
    outgoingPortion: tail,
  })
})

it('lays windows around cuts, over old overlaps, and shares a clip that is too short', () => {
  const [a, b, c, d] = [cut('a', 0, 40), cut('b', 40, 50), cut('c', 50, 90), cut('d', 84, 120)]
  const transitions = [
    crossfade('c', 'd', 20),
    crossfade('b', 'c', 16),
    crossfade('a', 'b', 15),
    crossfade('a', 'gone'),
  ]
  const windows = buildTransitionWindows(transitions, byId(a, b, c, d))
  const shown = windows.map((w) => [
    w.leftClip.id,
    w.cutPoint,
    w.startFrame,
    w.endFrame,
    w.leftPortion,
    w.rightPortion,
  ])
  expect(shown).toEqual([
    ['a', 40, 33, 45, 7, 5],
    ['b', 50, 45, 58, 5, 8],
    ['c', 90, 84, 90, 6, 6],
  ])
  expect(buildTransitionWindows(transitions, byId(a, c))).toEqual([])
})

it('blocks the frames of a clip that its transitions cover', () => {
  const clip = cut('b', 40, 50)
  const transitions = [crossfade('a', 'b', 9), crossfade('b', 'c', 9)]
  expect(
    transitionSpansForClip('b', clip, transitions).map(({ start, end, role }) => [start, end, role]),
  ).toEqual([
    [0, 5, 'incoming'],
    [6, 10, 'outgoing'],
  ])
  expect([4, 5, 6].map((frame) => transitionBlockedRange(frame, 'b', clip, transitions))).toEqual([
    { start: 0, end: 5 },
    undefined,
    { start: 6, end: 10 },
  ])
  const zones = transitionZones(transitions)
  expect(zones.get('b')).toEqual({ left: 5, right: 4 })
  expect(transitionZones(transitions, zones).get('b')).toBe(zones.get('b'))
})

it('tells why two clips can not take a transition', () => {
  const reason = (left: TimelineItem, right: TimelineItem, frames: number) =>
    canAddTransition(left, right, frames).reason
  expect(reason(cut('a', 0, 20), cut('b', 20, 32), 12)).toBe(
    'Transition too long. Max: 11 frames (shorter clip duration - 1)',
  )
  expect(reason(cut('a', 0, 20), cut('b', 20, 32), 11)).toBeUndefined()
  expect(reason(cut('a', 0, 20), cut('b', 22, 32), 4)).toBe('Clips must meet at the cut')
  expect(reason(cut('a', 0, 20), { ...cut('b', 20, 32), trackId: 'V2' }, 4)).toBe(
    'Clips must be on the same track',
  )
  expect(reason(cut('a', 0, 20), { ...cut('b', 20, 32), type: 'audio' } as TimelineItem, 4)).toBe(
    'Transitions require video, image, graphic or composition clips',
  )
  const shortTail = cut('a', 0, 20, 977)
  expect(reason(shortTail, cut('b', 20, 40), 10)).toBe(
    'Insufficient handle for transition: left clip needs 5 tail-handle frames but only has 3',
  )
  expect(reason(shortTail, cut('b', 20, 40, 2), 10)).toBe(
    'Insufficient handle for transition: left clip needs 5 tail-handle frames but only has 3; right clip needs 5 head-handle frames but only has 2',
  )
  expect(reason(shortTail, cut('b', 10, 40, 0), 10)).toBeUndefined()
})

it.each([
  [0.5, 6],
  [0, 3],
  [1, 19],
])('finds the longest transition at alignment %f', (alignment, frames) => {
  const [left, right] = [cut('a', 0, 20, 977), cut('b', 20, 60, 100)]
  expect(maxTransitionDuration(left, right, alignment, 30)).toBe(frames)
  expect(canAddTransition(left, right, frames, alignment).canAdd).toBe(true)
  expect(canAddTransition(left, right, frames + 1, alignment).canAdd).toBe(false)
})

it('keeps, shortens, reassigns and drops transitions after an edit', () => {
  const items = [cut('a', 0, 40), cut('c', 40, 50), cut('d', 50, 90), cut('e', 100, 140)]
  const untouched = crossfade('d', 'e')
  const [tooLong, lostRight, lostTwin, apart] = [
    crossfade('c', 'd', 30),
    crossfade('a', 'b'),
    crossfade('b', 'c'),
    crossfade('d', 'e'),
  ]
  expect(validateTransitions(['x'], items, [untouched]).valid).toEqual([untouched])

  const outcome = validateTransitions(['c', 'e'], items, [tooLong, lostRight, lostTwin, apart], ['b'])
  expect(outcome.valid).toEqual([])
  expect(
    outcome.repaired.map(({ repaired, action }) => [repaired.leftClipId, repaired.rightClipId, action]),
  ).toEqual([
    ['c', 'd', 'Shortened from 30 to 9 frames'],
    ['a', 'c', expect.stringMatching(/^Clip reassigned: right clip replaced with adjacent clip/)],
  ])
  expect(outcome.broken.map(({ transitionId, reason }) => [transitionId, reason])).toEqual([
    [lostTwin.id, 'A clip of this transition is gone'],
    [apart.id, 'Clips must meet at the cut'],
  ])
})

it('cleans stored values and updates', () => {
  const stored = {
    ...crossfade('a', 'b', 10.6),
    timing: 'spring',
    easing: { type: 'cubic-bezier', bezier: { x1: 2, y1: 0, x2: 1, y2: 1 } },
    presentation: 'shader',
    presetName: '',
    properties: { zoom: 2, color: '#FF0000', junk: 'red' },
  } as unknown as Transition
  const clean = normalizeTransition(stored)
  expect(clean).toMatchObject({ durationInFrames: 11, timing: 'linear', presentation: 'dissolve' })
  expect(clean.properties).toEqual({ zoom: 2, color: '#FF0000' })
  expect(Object.keys(clean)).not.toContain('easing')
  expect(Object.keys(clean)).not.toContain('presetName')

  const shader = { ...crossfade('a', 'b'), presentation: 'shader', shaderId: 's', shaderValues: { a: 1 } }
  expect(mergeTransitionUpdates(shader, { alignment: 3 })).toEqual({ alignment: 1 })
  expect(mergeTransitionUpdates(shader, { presentation: 'wipe' })).toEqual({
    presentation: 'wipe',
    shaderId: undefined,
    shaderValues: undefined,
  })
})
