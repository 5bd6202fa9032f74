/*
 * Checks which clips a frame range finds, by hand-picked edges and against a plain scan. Ranges
 * and clips both leave out their end frame, and results keep list order.
 */
import { expect, it } from 'vitest'
import { queryIntervalIndex } from './interval-index'
import { makeClip } from './timeline-fixture'

const idsIn = (items: readonly { id: string }[]) => items.map((item) => item.id).join('')
// A long clip hides behind a short one that begins later.
const items = [makeClip('C', 'V1', 20, 30), makeClip('A', 'V1', 0, 10), makeClip('B', 'V2', 5, 50)]

// From 10 to 20, A has just ended and C has not begun, so only B shows. B begins before C but
// follows it in the list, hence CB.
it.each([
  [40, 45, 'B'],
  [10, 20, 'B'],
  [9, 10, 'AB'],
  [50, 60, ''],
  [25, 26, 'CB'],
])('finds what shows from %i to %i, in list order', (start, end, found) => {
  expect(idsIn(queryIntervalIndex(items, { start, end }))).toBe(found)
})

it('answers as a scan of the whole list does', () => {
  const many = Array.from({ length: 400 }, (_, at) => {
    const from = (at * 7919) % 1000
    return makeClip(String(at), 'V1', from, from + 1 + ((at * 104729) % 90))
  })
  for (let start = -10; start < 1100; start += 13) {
    const end = start + (start % 5) * 20 + 1
    const scanned = many.filter((item) => item.from < end && item.from + item.durationInFrames > start)
    expect(queryIntervalIndex(many, { start, end })).toEqual(scanned)
  }
})

it('gives back the very list when nothing is left out', () => {
  // `toBe` matters: callers get the same list, even for empty answers.
  expect(queryIntervalIndex(items, { start: 0, end: 100 })).toBe(items)
  expect(queryIntervalIndex(undefined, { start: 0, end: 9 })).toBe(
    queryIntervalIndex([], { start: 0, end: 1 }),
  )
})
