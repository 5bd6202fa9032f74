/*
 * Exercises moving, copying and linking clips against the real stores. Each test starts from the
 * timeline that beforeEach fills, or replaces it with its own, and then checks the items,
 * transitions, keyframes and undo stack that the edit left behind. The starting pair v and a is
 * linked at 20 to 40, with a later neighbour on each of the two tracks that limits how far the
 * pair can go.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '@/document/core/timeline-fixture'
import { useTimelineStore } from '@/document/core/timeline-store'
import { createTrack } from '@/document/core/tracks'
import { TransitionsStore } from '@/document/core/transitions-store'
import { canLinkItems, linkItems, unlinkItems } from './links'
import { duplicateItems, moveItem, moveItems, moveItemsWithTracks } from './move'

/**
 * The assertion hides a missing clip from the type checker; a mistyped id fails when the test
 * reads a field of it.
 */
const itemOf = (id: string) => ItemsStore.getState().itemById.get(id)!
const startsOf = (...ids: string[]) => ids.map((id) => itemOf(id).from)

// The next clip on V1 starts at 100, the next one on A1 already at 70, so the sound meets an
// obstacle before the picture does. A2 is locked and V2 empty.
beforeEach(() =>
  fillTimeline({
    items: [
      makeClip('v', 'V1', 20, 40, { linkedGroupId: 'pair' }),
      makeClip('a', 'A1', 20, 40, { linkedGroupId: 'pair' }),
      makeClip('later', 'V1', 100, 120),
      makeClip('song', 'A1', 70, 90),
    ],
    tracks: { V2: {}, A2: { locked: true } },
  }),
)

describe('moveItem', () => {
  // Asking for frame 60 means a shift of 40, but the sound would then cover 60 to 80 and run into
  // the song at 70. Both stop after 30 frames, at 50. Frame 125 lies behind both neighbours, so
  // the full shift fits. A move to V2 at the same frame has no shift, and the sound stays out of
  // it.
  it.each([
    ['with its sound', 32, undefined, [32, 32]],
    ['up to what is in the way of its sound', 60, undefined, [50, 50]],
    ['past others into free space', 125, undefined, [125, 125]],
    ['not before frame 0', -30, undefined, [0, 0]],
    ['to another track alone', 20, 'V2', [20, 20]],
    ['not to a track of the other kind', 30, 'A1', [20, 20]],
    ['not to a missing track', 30, 'V9', [20, 20]],
  ] as const)('goes %s', (_name, from, trackId, starts) => {
    moveItem('v', from, trackId)
    expect(startsOf('v', 'a')).toEqual(starts)
    // Only the row with V2 changes the track; the refused targets must leave the clip on V1.
    expect(itemOf('v').trackId).toBe(trackId === 'V2' ? 'V2' : 'V1')
    expect(itemOf('a').trackId).toBe('A1')
  })

  // The same target as in the second row above, but without the sound the picture fits at 60 to 80
  // and reaches it.
  it('leaves the sound with linked selection off', () => {
    useTimelineStore.getState().setLinkedSelectionEnabled(false)
    moveItem('v', 60)
    expect(startsOf('v', 'a')).toEqual([60, 20])
  })
})

it('leaves a clip where it is when it would land on a companion that moves along', () => {
  fillTimeline({
    items: [
      makeClip('low', 'V1', 0, 50, { linkedGroupId: 'pair' }),
      makeClip('high', 'V2', 30, 80, { linkedGroupId: 'pair' }),
    ],
  })
  // Both clips would shift by 200 frames, so their overlap at 30 to 50 would remain once they
  // share V2. The move is refused as a whole.
  moveItem('low', 200, 'V2')
  expect(itemOf('low')).toMatchObject({ from: 0, trackId: 'V1' })
})

it('moves exactly what is listed, and a crossfade with both of its clips', () => {
  fillTimeline({
    items: [makeClip('x', 'V1', 0, 40), makeClip('y', 'V1', 40, 80), makeClip('z', 'V1', 80, 120)],
    tracks: { V2: {}, V3: { locked: true } },
  })
  // The second crossfade joins y, which moves, to z, which stays on V1.
  TransitionsStore.getState().setTransitions([makeCrossfade('x', 'y'), makeCrossfade('y', 'z')])
  moveItems([
    { id: 'x', from: 10, trackId: 'V2' },
    { id: 'y', from: 50, trackId: 'V2' },
  ])
  // The match also checks the list's length, so the crossfade between y and z has to be gone.
  expect(TransitionsStore.getState().transitions).toMatchObject([{ id: 'x-y', trackId: 'V2' }])
  const { items } = ItemsStore.getState()
  moveItems([{ id: 'z', from: 0, trackId: 'V3' }])
  // Compares the list by identity: a move to the locked track must not write at all, not even
  // equal values.
  expect(ItemsStore.getState().items).toBe(items)
})

it('brings new tracks and moves in one step', () => {
  const { tracks } = ItemsStore.getState()
  const track = createTrack({ tracks, kind: 'video', order: -1 })
  moveItemsWithTracks([track, ...tracks], [{ id: 'v', from: 0, trackId: track.id }])
  expect(spansOnTrack(track.id)).toEqual([[0, 20]])
  // Tracks and items are written separately but have to be undone together.
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})

it('copies clips with their links, crossfade and keys', () => {
  fillTimeline({
    items: [
      makeClip('x', 'V1', 0, 40, { linkedGroupId: 'pair' }),
      makeClip('sound', 'A1', 0, 40, { linkedGroupId: 'pair' }),
      makeClip('y', 'V1', 40, 80),
    ],
    keyframes: [
      {
        itemId: 'x',
        properties: [{ property: 'opacity', keyframes: [{ id: 'k', frame: 3, value: 1, easing: 'linear' }] }],
        propertyLinks: [
          {
            type: 'link',
            targetProperty: 'x',
            sourceItemId: 'y',
            sourceProperty: 'x',
            enabled: true,
            timeOffsetFrames: 0,
          },
        ],
      },
    ],
  })
  TransitionsStore.getState().setTransitions([makeCrossfade('x', 'y')])
  // The copies come back in the order of the ids, which the destructuring depends on.
  const [x, sound, y] = duplicateItems(
    ['x', 'sound', 'y'],
    [
      { from: 100, trackId: 'V1' },
      { from: 100, trackId: 'A1' },
      { from: 140, trackId: 'V1' },
    ],
  )
  // The copies form a group of their own; the originals must not appear among its members.
  expect(linkedGroupMembers(ItemsStore.getState().items, x!.id).map((item) => item.id)).toEqual([
    x!.id,
    sound!.id,
  ])
  // Index 0 is still the original crossfade, so the copied one comes second.
  expect(TransitionsStore.getState().transitions[1]).toMatchObject({ leftClipId: x!.id, rightClipId: y!.id })
  const copied = KeyframesStore.getState().getKeyframesForItem(x!.id)
  // The link of the copied x has to read from the copied y, not from the original, while the key
  // keeps its frame within the clip.
  expect(copied).toMatchObject({
    propertyLinks: [{ sourceItemId: y!.id }],
    properties: [{ keyframes: [{ frame: 3 }] }],
  })
  // Keys need fresh ids, or original and copy would share one.
  expect(copied?.properties[0]?.keyframes[0]?.id).not.toBe('k')
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})

describe('links', () => {
  it('frees picture and sound, and ties them again', () => {
    // Naming the sound alone is enough, because the edit widens to the whole group.
    unlinkItems(['a'])
    expect(itemOf('v')).toMatchObject({ linkedGroupId: 'v', embeddedAudioMuted: true })
    expect(itemOf('a').linkedGroupId).toBe('a')
    expect(canLinkItems(ItemsStore.getState().items, ['v', 'a'])).toBe(true)
    expect(linkItems(['v', 'a']).ok).toBe(true)
    expect(itemOf('v').linkedGroupId).toBe(itemOf('a').linkedGroupId)
    // Picture and sound have the same source here, so linking clears the mute that unlinking had
    // set.
    expect(itemOf('v').embeddedAudioMuted).toBeUndefined()
  })

  it('leaves a picture silent that is tied to the sound of another recorder', () => {
    // The differing media ids are the point: the recorder's sound does not come from the film, so
    // the mute has to stay.
    const film = makeClip('v', 'V1', 0, 40, { mediaId: 'film', embeddedAudioMuted: true })
    fillTimeline({ items: [film, makeClip('recorder', 'A1', 0, 40, { mediaId: 'recorder' })] })
    linkItems(['v', 'recorder'])
    expect(itemOf('v')).toMatchObject({
      linkedGroupId: itemOf('recorder').linkedGroupId,
      embeddedAudioMuted: true,
    })
  })

  it('frees a pair of an old project, which has no group', () => {
    // The shared origin and medium are all that ties these two, since neither has a linkedGroupId.
    const old = { originId: 'drop', mediaId: 'film' }
    fillTimeline({ items: [makeClip('v', 'V1', 0, 40, old), makeClip('a', 'A1', 0, 40, old)] })
    unlinkItems(['v'])
    expect(linkedGroupMembers(ItemsStore.getState().items, 'v')).toEqual([itemOf('v')])
    expect(itemOf('v').embeddedAudioMuted).toBe(true)
  })

  // In turn: a single clip, a pair that is already linked, a pair reduced to one by an unknown id,
  // and no clip at all.
  it.each([[['v']], [['v', 'a']], [['v', 'gone']], [[]]])('has nothing to link in %j', (ids) => {
    expect(linkItems(ids).ok).toBe(false)
    expect(HistoryStore.getState().undoStack).toEqual([])
  })

  it('takes the old groups into the new one', () => {
    // The sound a is not named, yet it has to come along with v.
    linkItems(['v', 'later'])
    expect(linkedGroupMembers(ItemsStore.getState().items, 'later').map((item) => item.id)).toEqual([
      'v',
      'a',
      'later',
    ])
  })
})
