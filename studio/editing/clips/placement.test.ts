/*
 * Checks the rules by which clips get a track and a start frame, and by which tracks are grouped.
 * A small timeline is loaded into the stores, and the functions under test read it there or take
 * tracks and items as arguments. Clips are given by start and exclusive end, so one from 0 to 50
 * leaves frame 50 free. Track lists at the head of a describe are built while tests are collected,
 * before any of them runs.
 */
import { describe, expect, it } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { ItemType, Track } from '@/document/records'
import {
  chooseTrackForItem,
  chooseTrackForPlacement,
  findFreeTrack,
  freeTracksOnTop,
  groupTracks,
  mediaTracks,
  nearestTrackOfKind,
  placeWithoutOverlap,
} from './placement'

/** Tracks from the top in this order; audio ones begin with "A". */
function tracksOf(fields: Record<string, Partial<Track>>): Track[] {
  fillTimeline({ items: [], tracks: fields })
  return ItemsStore.getState().tracks
}

describe('chooseTrackForItem', () => {
  const tracks = tracksOf({
    V1: {},
    A1: { order: 2 },
    V2: { order: 3 },
    A2: { order: 4 },
    V3: { order: 5, locked: true },
    V4: { order: 6, visible: false },
  })
  // A1 and A2 both lie one step from V2, at orders 2 and 4; for sound the tie goes to the greater
  // order. A locked or hidden preference drops out before nearness is measured, so the result is
  // V1, the first in order, and not a neighbour.
  const cases: [string, ItemType, string | undefined, object, string | null][] = [
    ['the preferred track', 'video', 'V2', {}, 'V2'],
    ['for sound the lower of two equally near', 'audio', 'V2', {}, 'A2'],
    ['the top-most without a preference', 'text', undefined, {}, 'V1'],
    ['the top-most when the preferred one is locked', 'video', 'V3', {}, 'V1'],
    ['the locked one when it may', 'video', 'V3', { includeLocked: true }, 'V3'],
    ['the top-most when the preferred one is hidden', 'video', 'V4', { includeHidden: false }, 'V1'],
    ['nothing else when it may not', 'audio', 'V2', { allowPreferredTrackFallback: false }, null],
  ]
  it.each(cases)('takes %s', (_name, itemType, preferredTrackId, options, expected) => {
    const track = chooseTrackForItem({ tracks, items: [], itemType, preferredTrackId, ...options })
    expect(track?.id ?? null).toBe(expected)
  })
})

it('rather changes the track than the time of a new item', () => {
  fillTimeline({
    items: [makeClip('x', 'V1', 0, 50), makeClip('y', 'V2', 0, 20), makeClip('z', 'V3', 0, 90)],
    tracks: { V3: { locked: true } },
  })
  const { tracks, items } = ItemsStore.getState()
  const place = (proposedFrame: number) =>
    chooseTrackForPlacement({
      tracks,
      items,
      activeTrackId: 'V1',
      proposedFrame,
      durationInFrames: 10,
      itemType: 'image',
    })
  expect(place(30)).toEqual({ trackId: 'V2', from: 30, preservedTime: true })
  expect(place(60)).toEqual({ trackId: 'V1', from: 60, preservedTime: true })
  // V2 would be free sooner, at 20, but when no track can keep frame 10 the active one wins, with
  // its first free start at 50.
  expect(place(10)).toEqual({ trackId: 'V1', from: 50, preservedTime: false })
})

it('finds a free track for a new layer, or makes one on top', () => {
  const clips = [makeClip('title', 'V2', 0, 50), makeClip('late', 'V2', 80, 90), makeClip('x', 'V1', 0, 90)]
  fillTimeline({ items: clips })
  const { tracks } = ItemsStore.getState()
  PlaybackStore.getState().setCurrentFrame(60)
  // From the playhead at 60, 20 frames end at 80, just where the late clip begins, so V2 is free.
  // With 21 they run into it, and a new row goes above.
  expect(findFreeTrack(tracks, 20, 'V1')).toEqual({ trackId: 'V2', tracks })
  const made = findFreeTrack(tracks, 21, 'V1')
  expect(made.tracks.find((track) => track.id === made.trackId)).toMatchObject({ kind: 'video', order: -1 })
  expect(findFreeTrack(made.tracks, 21)).toEqual(made)
})

it('finds the tracks on which a picture is not covered', () => {
  const tracks = tracksOf({ V5: {}, V4: { locked: true }, V3: {}, V2: {}, V1: {}, A1: {} })
  // Must follow tracksOf, which empties the items: freeTracksOnTop looks up the clips in the
  // store.
  ItemsStore.getState().setItems([makeClip('title', 'V2', 0, 50), makeClip('shot', 'V1', 0, 90)])
  const namesAt = (from: number) => freeTracksOnTop(tracks, from, 10).map(({ id }) => id)
  // The title ends at 50, so at 45 it still stops the search at V2, and at 50 no longer. V4 is
  // left out for its lock but does not stop the search.
  expect([namesAt(45), namesAt(50), namesAt(90)]).toEqual([
    ['V5', 'V3'],
    ['V5', 'V3', 'V2'],
    ['V5', 'V3', 'V2', 'V1'],
  ])
})

it('places new items one after the other where they would overlap', () => {
  fillTimeline({ items: [makeClip('x', 'V1', 10, 20)] })
  const added = [
    makeClip('late', 'V1', 15, 25),
    makeClip('early', 'V1', 12, 17),
    makeClip('free', 'V1', 40, 50),
  ]
  const placed = placeWithoutOverlap(added)
  // Clips are placed by start but returned in the order given: early goes behind x, to 20, and
  // ends at 25, where late then starts.
  expect(placed.map((item) => item.from)).toEqual([25, 20, 40])
  expect(placed[2]).toBe(added[2])
})

describe('track groups', () => {
  const tracks = tracksOf({ V1: {}, V2: { height: 90 }, V3: {}, A1: {}, 'V-group': { isGroup: true } })

  it('put their members in the place of the top-most one', () => {
    // The ids are given bottom first, yet order and height come from V2, the upper one.
    const { tracks: grouped, groupId } = groupTracks(tracks, ['V3', 'V2'], '  Titles ')
    expect(grouped.find((track) => track.id === groupId)).toMatchObject({
      name: 'Titles',
      isGroup: true,
      order: 1,
      height: 90,
    })
    expect(mediaTracks(grouped).map((track) => track.id)).toEqual(['V1', 'V2', 'V3', 'A1'])
  })

  // Naming V1 twice finds two members, so comparing the counts would not catch it; the check for
  // duplicates does.
  it.each([
    [['V1', 'V1'], 'x', 'Name each track once.'],
    [['V9'], 'x', 'A track no longer exists. Read the track list for current IDs.'],
    [[], 'x', 'Choose at least one track to group.'],
    [['V-group'], 'x', 'Groups do not nest: choose media tracks.'],
    [['V1', 'A1'], 'x', 'A group holds tracks of one kind: picture tracks or sound tracks, not both.'],
    [['V1'], '  ', 'A group needs a name.'],
  ])('refuse %j named "%s"', (ids, name, message) => {
    expect(() => groupTracks(tracks, ids, name)).toThrow(message)
  })
})

it('passes over locked tracks, also those of a locked group', () => {
  const tracks = tracksOf({
    V1: {},
    V2: { parentTrackId: 'group' },
    group: { isGroup: true, locked: true },
    V3: {},
    A1: {},
  })
  const reference = tracks.find((track) => track.id === 'V3')!
  // V2 is nearer, but the lock of its group counts for it too.
  expect(nearestTrackOfKind(tracks, reference, 'video', 'above')?.id).toBe('V1')
  expect(nearestTrackOfKind(tracks, reference, 'audio', 'below')?.id).toBe('A1')
  expect(nearestTrackOfKind(tracks, reference, 'video', 'below')).toBeUndefined()
})
