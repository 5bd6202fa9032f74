/*
 * Tries the batch rules of applyTrackOperations on the tracks in the store, then the edit_tracks
 * call that writes them. The apply helper reads the store without writing its result back, so
 * repeated calls in one test start from the same tracks. The last test does go through the store,
 * where the effect of one call is seen by the next.
 */
import type { TrackOperation } from '@quobrix/agent-core/operations/tracks'
import { beforeEach, expect, it } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { openEditor, startRun } from '../core/editor-fixture'
import { applyTrackOperations } from './track-operations'

// The gaps between the orders 2, 5 and 9 show whether places are reused or renumbered. V3 is the
// one track placed in the group here, so removing it would empty the group.
beforeEach(() => {
  openEditor()
  fillTimeline({
    items: [makeClip('a', 'V1', 0, 100)],
    tracks: {
      A1: { order: 2 },
      A2: { order: 5 },
      A3: { order: 9 },
      V2: { order: 10, locked: true },
      group: { order: 11, isGroup: true },
      V3: { order: 12, parentTrackId: 'group' },
    },
  })
})

function apply(...operations: TrackOperation[]) {
  const { tracks, items } = ItemsStore.getState()
  const after = applyTrackOperations(tracks, items, operations)
  return { ...after, orderOf: new Map(after.tracks.map(({ id, order }) => [id, order])) }
}

it('hands the places of siblings out anew and keeps the other records', () => {
  const { tracks } = ItemsStore.getState()
  // A1, A2 and A3 hold 2, 5 and 9, so the reversed list gives 2 to A3, leaves 5 with A2 and gives
  // 9 to A1.
  const after = apply({ type: 'reorder', trackIds: ['A3', 'A2', 'A1'] })
  expect(['A3', 'A2', 'A1'].map((id) => after.orderOf.get(id))).toEqual([2, 5, 9])
  // toBe compares identity: a track that keeps its place must come back as the same object, not as
  // an equal copy.
  expect(after.tracks.find(({ id }) => id === 'A2')).toBe(tracks.find(({ id }) => id === 'A2'))
  // The store still has the initial order, so this asks for what is already there.
  expect(apply({ type: 'reorder', trackIds: ['A1', 'A2', 'A3'] }).changed).toBe(false)
})

it('adds tracks outside of all others and removes a group with its last track', () => {
  // The group has to be named along with V3, as removing V3 alone is refused.
  const { orderOf, tracks } = apply(
    { type: 'add', kind: 'video', name: 'Titles' },
    { type: 'remove_empty', trackIds: ['V3', 'group'] },
  )
  const added = tracks.find(({ name }) => name === 'Titles')!
  expect(added.order).toBe(Math.min(...orderOf.values()))
  expect(orderOf.has('group')).toBe(false)
})

const unlock = { type: 'update', trackId: 'V2', patch: { locked: false } } as const

// Each row gives a batch and a part of the message it must be refused with, since toThrow looks
// for a string within the message.
it.each<[string, TrackOperation[], string]>([
  ['a second edit', [unlock, { type: 'update', trackId: 'V2', patch: { name: 'x' } }], 'only once per batch'],
  [
    'more than an unlock',
    [{ type: 'update', trackId: 'V2', patch: { locked: false, muted: true } }],
    'A locked track only accepts an explicit unlock',
  ],
  ['an empty patch', [{ type: 'update', trackId: 'V1', patch: {} }], 'Specify a track property'],
  ['a track with clips', [{ type: 'remove_empty', trackIds: ['V1'] }], 'Only empty tracks can be removed.'],
  ['a group that is left empty', [{ type: 'remove_empty', trackIds: ['V3'] }], 'would also remove its group'],
  ['a group that is not', [{ type: 'remove_empty', trackIds: ['group'] }], 'A group still contains tracks.'],
  ['an incomplete order', [{ type: 'reorder', trackIds: ['A2', 'A1'] }], 'Provide every media sibling'],
  ['a locked track', [{ type: 'group', trackIds: ['V1', 'V2'] }], 'is locked. Unlock it first.'],
])('refuses %s', (_, operations, message) => {
  expect(() => apply(...operations)).toThrow(message)
})

it('writes the list as one edit, or tells that nothing has to change', async () => {
  const { call } = startRun()
  expect(await call('edit_tracks', { operations: [unlock] })).toMatchObject({ status: 'success' })
  // The call before has unlocked V2 in the store, so the same patch now matches the record.
  expect(await call('edit_tracks', { operations: [unlock] })).toMatchObject({ status: 'no-op' })
  const added = await call('edit_tracks', { operations: [{ type: 'add', kind: 'audio', name: 'SFX' }] })
  expect(added).toMatchObject({ status: 'success', data: { newTracks: [{ name: 'SFX', kind: 'audio' }] } })
})
