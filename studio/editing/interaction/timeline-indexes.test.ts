import { describe, expect, it } from 'vitest'
import { queryIntervalIndex } from '@/document/core/interval-index'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import type { Track, Transition } from '@/document/records'
import {
  buildTrackSections,
  EnrichedItemIndex,
  expandItemWindow,
  indexTransitionsByClip,
  shrinkItemWindow,
  syncEnrichedItemIndex,
  TRACK_SECTION_GAP_PX,
  trackRowTops,
  transitionsInRange,
} from './timeline-indexes'

const idsIn = (items: readonly { id: string }[]) => items.map((item) => item.id).join('')

describe('interval index', () => {
  // A long clip hides behind a short one that begins later.
  const items = [makeClip('C', 'V1', 20, 30), makeClip('A', 'V1', 0, 10), makeClip('B', 'V2', 5, 50)]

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
    expect(queryIntervalIndex(items, { start: 0, end: 100 })).toBe(items)
    expect(queryIntervalIndex(undefined, { start: 0, end: 9 })).toBe(
      queryIntervalIndex([], { start: 0, end: 1 }),
    )
  })
})

describe('the shown window', () => {
  const row = Array.from({ length: 10 }, (_, at) => makeClip(String(at), 'V1', at * 10, at * 10 + 10))

  it('grows by the nearest clips, then takes the target', () => {
    const target = { start: 0, end: 100 }
    const first = expandItemWindow(row, { start: 40, end: 50 }, target, 2)
    expect(first).toEqual({ range: { start: 30, end: 60 }, added: 2 })
    expect(expandItemWindow(row, { start: 20, end: 100 }, target, 2)).toEqual({ range: target, added: 2 })
  })

  it('gives up the farthest clips, then takes the target', () => {
    const target = { start: 60, end: 80 }
    const first = shrinkItemWindow(row, { start: 0, end: 100 }, target, 3)
    expect(first).toEqual({ range: { start: 30, end: 100 }, removed: 3 })
    expect(shrinkItemWindow(row, { start: 50, end: 90 }, target, 2)).toEqual({ range: target, removed: 2 })
  })
})

describe('transitions', () => {
  const clips = [makeClip('A', 'V1', 0, 100), makeClip('B', 'V1', 100, 200), makeClip('C', 'V1', 200, 300)]
  const itemsById = new Map(clips.map((clip) => [clip.id, clip]))
  const make = (left: string, right: string): Transition => ({ ...makeCrossfade(left, right), trackId: 'V1' })

  it('counts the last one on a side of a clip', () => {
    const index = indexTransitionsByClip([make('A', 'B'), make('A', 'C')])
    expect(index.transitionsByClipId.get('A')?.outgoing?.rightClipId).toBe('C')
    expect(index.transitionsByTrackId.get('V1')).toHaveLength(2)
  })

  it('shows those that reach into the range or belong to a kept clip', () => {
    const both = [make('A', 'B'), make('B', 'C')]
    expect(transitionsInRange(both, itemsById, [], { start: 109, end: 150 })).toEqual([both[0]])
    expect(transitionsInRange(both, itemsById, [], { start: 110, end: 150 })).toEqual([])
    expect(transitionsInRange(both, itemsById, [clips[1]!], { start: 0, end: 1 })).toBe(both)
  })
})

it('follows the stacking order of the open timeline and keeps untouched records', () => {
  fillTimeline({
    items: [makeClip('A', 'V1', 0, 10), makeClip('B', 'V2', 0, 10), makeClip('S', 'A1', 0, 10)],
  })
  const stop = syncEnrichedItemIndex()
  const read = () => EnrichedItemIndex.getState().enrichedItemsById
  const before = read()
  expect([...before.values()].map((item) => [item.id, item.zIndex])).toEqual([
    ['A', 2],
    ['B', 1],
  ])
  ItemsStore.getState()._moveItem('B', 5)
  expect(read().get('B')).toMatchObject({ from: 5, zIndex: 1 })
  expect(read().get('A')).toBe(before.get('A'))
  stop()
  ItemsStore.getState()._moveItem('B', 9)
  expect(read().get('B')?.from).toBe(5)
})

describe('track rows', () => {
  const track = (id: string, order: number, fields: Partial<Track> = {}) =>
    ({ id, order, kind: id.startsWith('A') ? 'audio' : 'video', height: 50, ...fields }) as Track

  it('stand in sections, groups above their members', () => {
    const tracks = [
      track('A1', 4, { parentTrackId: 'G' }),
      track('V1', 2),
      track('G', 0, { isGroup: true }),
      track('V2', 1),
      track('A2', 5, { parentTrackId: 'G' }),
      track('empty', 6, { isGroup: true }),
    ]
    const rows = (list: Track[]) => buildTrackSections(list).map((row) => row.id)
    expect(rows(tracks)).toEqual(['V2', 'V1', 'G', 'A1', 'A2'])
    const collapsed = tracks.map((entry) => (entry.id === 'G' ? { ...entry, isCollapsed: true } : entry))
    expect(rows(collapsed)).toEqual(['V2', 'V1', 'G'])
  })

  it('are reckoned up and down from a known one', () => {
    const tracks = [track('V2', 0), track('V1', 1, { height: 80 }), track('A1', 2), track('A2', 3)]
    const tops = trackRowTops(tracks, new Map([['A1', 200]]))
    expect(Object.fromEntries(tops)).toEqual({
      V2: 200 - TRACK_SECTION_GAP_PX - 130,
      V1: 200 - TRACK_SECTION_GAP_PX - 80,
      A1: 200,
      A2: 250,
    })
    expect(trackRowTops(tracks, new Map()).size).toBe(0)
  })
})
