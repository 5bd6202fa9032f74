/*
 * Checks how far selected keys can travel together and where a single frame ends up when it falls
 * into a blocked range. `planMove` builds the planner's maps from short rows of keys, so a case
 * reads as ids, a distance and the frames expected. The clip is 100 frames long, which makes 99
 * the last frame a key can reach.
 */
import { describe, expect, test } from 'vitest'
import { clampToAvoidBlockedRanges, planSelectedKeyframeMove } from './key-moves'
import type { RowKey } from './key-rows'

const key = (id: string, frame: number, roving = false): RowKey => ({
  id,
  frame,
  value: 0,
  easing: 'linear',
  ...(roving && { roving }),
})

function planMove(
  rows: Record<string, RowKey[]>,
  selectedIds: string[],
  deltaFrames: number,
  { locked = '', blocked = [] as { start: number; end: number }[] } = {},
) {
  const metas = Object.entries(rows).flatMap(([property, keys]) =>
    keys.map((keyframe) => [keyframe.id, { property, keyframe }] as const),
  )
  const { previewFrames } = planSelectedKeyframeMove({
    selectedIds: new Set(selectedIds),
    metaById: new Map(metas),
    isLocked: (property) => property === locked,
    keysByProperty: new Map(Object.entries(rows)),
    totalFrames: 100,
    blockedRanges: blocked,
  })(deltaFrames)
  // The planner answers with `get` and `keys` instead of a Map, so the frames are read out into an
  // object that `toEqual` can compare; null passes through.
  return (
    previewFrames && Object.fromEntries(Array.from(previewFrames.keys(), (id) => [id, previewFrames.get(id)]))
  )
}

describe('selected keys', () => {
  const opacity = [key('a', 10), key('b', 12), key('c', 20)]
  const rotation = [key('d', 50), key('e', 53)]

  test.each([
    ['stop before a key that stays', ['a'], 5, { a: 11 }],
    ['move as far as the one that gets least far', ['c', 'd'], 9, { c: 22, d: 52 }],
    ['take neighbours along that are selected, too', ['a', 'b'], -20, { a: 0, b: 2 }],
    ['stay inside the clip', ['c', 'e'], 200, { c: 66, e: 99 }],
    ['do not move by nothing', ['a'], 0, null],
  ])('%s', (_, ids, delta, expected) => {
    expect(planMove({ opacity, rotation }, ids, delta)).toEqual(expected)
  })

  test('of locked rows stay, and roving ones take their time from others', () => {
    const x = [key('r', 30, true)]
    expect(planMove({ opacity, rotation, x }, ['a', 'd', 'r'], 1, { locked: 'opacity' })).toEqual({ d: 51 })
  })

  test('stand on whole frames after a move', () => {
    expect(planMove({ x: [key('a', 10.4)] }, ['a'], 3)).toEqual({ a: 13 })
  })

  test('do not enter a transition', () => {
    const blocked = [{ start: 90, end: 100 }]
    expect(planMove({ rotation }, ['d', 'e'], 60, { blocked })).toEqual({ d: 86, e: 89 })
    // `a` would land on 12 and is cut back to 9, a way of 7. That way puts `b` on 12, inside the
    // range, so a second pass shortens it to 4 for both.
    const early = { x: [key('a', 2), key('b', 5)] }
    expect(planMove(early, ['a', 'b'], 10, { blocked: [{ start: 10, end: 15 }] })).toEqual({ a: 6, b: 9 })
  })
})

test.each([
  ['from before', 25, 10, 19],
  ['from behind', 25, 60, 30],
  ['from inside by the nearer side', 22, 23, 19],
  ['from inside, on a tie by its end', 25, 24, 30],
  ['beside it', 30, 10, 30],
])('a key that comes %s leaves the blocked range', (_, frame, from, expected) => {
  // The end is exclusive, so 30 is free. Frame 25 lies 5 from either side, and the tie goes to the
  // end.
  expect(clampToAvoidBlockedRanges(frame, from, [{ start: 20, end: 30 }])).toBe(expected)
})
