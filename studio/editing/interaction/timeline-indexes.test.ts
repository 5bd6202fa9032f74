/*
 * Checks the lookups built from transitions and the order of track rows, on plain lists without a
 * store. Identity matters in places: toBe asks for the very same list, toEqual only for equal
 * contents.
 */
import { describe, expect, it } from 'vitest'
import { makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import type { Track, Transition } from '@/document/records'
import { buildTrackSections, indexTransitionsByClip, transitionsInRange } from './timeline-indexes'

describe('transitions', () => {
  const clips = [makeClip('A', 'V1', 0, 100), makeClip('B', 'V1', 100, 200), makeClip('C', 'V1', 200, 300)]
  const itemsById = new Map(clips.map((clip) => [clip.id, clip]))
  const make = (left: string, right: string): Transition => ({ ...makeCrossfade(left, right), trackId: 'V1' })

  it('counts the last one on a side of a clip', () => {
    // The lookup by clip keeps only A to C as outgoing, while the one by track keeps both.
    const index = indexTransitionsByClip([make('A', 'B'), make('A', 'C')])
    expect(index.transitionsByClipId.get('A')?.outgoing?.rightClipId).toBe('C')
    expect(index.transitionsByTrackId.get('V1')).toHaveLength(2)
  })

  it('shows those that reach into the range or belong to a kept clip', () => {
    const both = [make('A', 'B'), make('B', 'C')]
    // The cut between A and B is at 100 and the crossfade has 10 frames, so it reaches up to 110:
    // a range from 109 still meets it, one from 110 does not.
    expect(transitionsInRange(both, itemsById, [], { start: 109, end: 150 })).toEqual([both[0]])
    expect(transitionsInRange(both, itemsById, [], { start: 110, end: 150 })).toEqual([])
    expect(transitionsInRange(both, itemsById, [clips[1]!], { start: 0, end: 1 })).toBe(both)
  })
})

describe('track rows', () => {
  // The kind follows from the id, so G counts as video. It still stands in the audio section,
  // because its first member is audio.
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
    // G comes after V2 and V1 despite its order of 0, and the group without members gets no row.
    expect(rows(tracks)).toEqual(['V2', 'V1', 'G', 'A1', 'A2'])
    const collapsed = tracks.map((entry) => (entry.id === 'G' ? { ...entry, isCollapsed: true } : entry))
    expect(rows(collapsed)).toEqual(['V2', 'V1', 'G'])
  })
})
