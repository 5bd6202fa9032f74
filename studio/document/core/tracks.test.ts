/*
 * Checks how tracks are named, grouped, locked, shown and rebuilt from their items, on plain lists
 * without a store. Several cases compare with `toBe`, because callers may rely on getting the same
 * list or record back when nothing had to change.
 */
import { expect, it } from 'vitest'
import type { Track } from '../records'
import { makeClip } from './timeline-fixture'
import {
  createTrack,
  editableTrack,
  normalizeTrackGroups,
  rebuildTracksFromItems,
  renumberDefaultTrackNames,
  resolveTracks,
  ungroupTracks,
  visibleTracks,
} from './tracks'

/**
 * `createTrack` draws a new id, so the given one is put over it. With no other tracks the name is
 * taken as it is.
 */
const track = (id: string, order: number, fields: Partial<Track> = {}): Track => ({
  ...createTrack({ tracks: [], kind: id.startsWith('A') ? 'audio' : 'video', order, name: id }),
  id,
  ...fields,
})
const names = (tracks: readonly Track[]) => tracks.map((entry) => entry.name)

it('makes a track with a free name and the switches of its source', () => {
  const tracks = [track('V1', 0), track('V2', 1), track('Music', 2)]
  const source = track('V1', 0, { locked: true, height: 90, color: '#ff0000' })
  // V1 and V2 are taken, so counting from 1 stops at 3.
  expect(createTrack({ tracks, kind: 'video', order: 3 })).toMatchObject({
    name: 'V3',
    height: 64,
    syncLock: true,
  })
  // A taken name of one's own gets a number, beginning with 2.
  expect(createTrack({ tracks, kind: 'video', order: 3, name: 'Music', source })).toMatchObject({
    name: 'Music 2',
    locked: true,
    height: 90,
    color: '#ff0000',
  })
})

it('counts default names away from the middle and leaves the others', () => {
  const tracks = [track('V1', 0), track('Music', 1), track('V1', 2), track('A5', 3), track('A9', 4)]
  const renamed = renumberDefaultTrackNames(tracks)
  // Video counts from the highest `order` back: the track at 2 is V1 and the one at 0 becomes V2.
  // Audio counts forward, so A5 and A9 close up to A1 and A2.
  expect(names(renamed)).toEqual(['V2', 'Music', 'V1', 'A1', 'A2'])
  expect(renamed[2]).toBe(tracks[2])
  expect(renumberDefaultTrackNames(renamed)).toBe(renamed)
})

it('drops empty groups and lost parents', () => {
  const tracks = [
    track('G', 0, { isGroup: true }),
    track('V1', 1, { parentTrackId: 'G' }),
    track('Empty', 2, { isGroup: true, parentTrackId: 'G' }),
    track('V2', 3, { parentTrackId: 'gone' }),
  ]
  // Empty loses its parent, as groups don't nest, and then goes because no track names it as
  // parent. V2 only loses a parent that isn't there.
  const clean = normalizeTrackGroups(tracks)
  expect(names(clean)).toEqual(['G', 'V1', 'V2'])
  expect(clean[2]).not.toHaveProperty('parentTrackId')
  expect(normalizeTrackGroups(clean)).toBe(clean)
  // Without V1 as a member G is empty, so it goes as well.
  expect(names(ungroupTracks(clean, 'G'))).toEqual(['V1', 'V2'])
})

it('locks the members of a locked group', () => {
  const tracks = [
    track('G', 0, { isGroup: true, locked: true }),
    track('V1', 1, { parentTrackId: 'G' }),
    track('V2', 2),
  ]
  expect(resolveTracks(tracks).map((entry) => entry.locked)).toEqual([true, true, false])
  expect(() => editableTrack(tracks, 'V1')).toThrow('locked')
  expect(() => editableTrack(tracks, 'gone')).toThrow('no longer exists')
  // The list's own record comes back, not the copy made to work out the locks.
  expect(editableTrack(tracks, 'V2')).toBe(tracks[2])
})

it('shows the solo tracks alone', () => {
  const tracks = [track('V1', 0), track('V2', 1, { visible: false }), track('A1', 2)]
  expect(names(visibleTracks(tracks))).toEqual(['V1', 'A1'])
  // One solo track is enough to leave out the others, visible or not.
  expect(names(visibleTracks([...tracks, track('A2', 3, { solo: true })]))).toEqual(['A2'])
})

it('gives items without a track a new one', () => {
  const items = [makeClip('one', 'V1', 0, 5), makeClip('lost', 'A9', 0, 5), makeClip('two', 'V1', 5, 9)]
  // The highest `order` is 4, so the track made for A9 gets 5. The given tracks come out sorted,
  // V1 before V2.
  const rebuilt = rebuildTracksFromItems(items, [track('V2', 4), track('V1', 2)])
  expect(rebuilt.map((entry) => [entry.id, entry.order, entry.items.map((item) => item.id)])).toEqual([
    ['V1', 2, ['one', 'two']],
    ['V2', 4, []],
    ['A9', 5, ['lost']],
  ])
  expect(rebuilt[2]?.kind).toBe('audio')
})
