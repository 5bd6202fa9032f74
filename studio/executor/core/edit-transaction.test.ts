/*
 * Tests agent edits on a small timeline that is filled anew before each test: a free clip, a
 * protected one, one on a locked track and one that an earlier agent call made. The `edit` helper
 * sends store mutations through `runAgentEdit` under the call id `call`; the tests then read its
 * result or the stores. They cover ownership marks, refusals that restore the former state,
 * changes made by hand, the limits on counts, and the lookup of clips by id.
 */
import { beforeEach, expect, it } from 'vitest'
import { createBehaviour } from '@/animation/drivers/behaviours'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { TimelineItem } from '@/document/records'
import { findClips, findEditableClips, runAgentEdit } from './edit-transaction'

const { _addItem, _updateItem, _updateItems, _removeItems } = ItemsStore.getState()

beforeEach(() =>
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 100),
      makeClip('mine', 'V1', 100, 200, { ownership: { protected: true } }),
      makeClip('fixed', 'V2', 0, 50),
      makeClip('made', 'V3', 0, 50, { ownership: { madeByAgent: { callId: 'earlier' } } }),
    ],
    tracks: { V2: { locked: true } },
  }),
)

function edit(mutate: () => void, allowOverride = false) {
  const run = () => {
    mutate()
    return { seen: true }
  }
  return runAgentEdit('call', 'Edit', run, undefined, { allowOverride })
}

function ownershipOf(id: string): TimelineItem['ownership'] {
  return ItemsStore.getState().itemById.get(id)?.ownership
}

it('marks what it makes, and tells what changed', () => {
  // The new clip claims to be protected. The expected ownership shows that the agent's mark
  // replaces that claim instead of joining it.
  const made = makeClip('new', 'V1', 300, 400, { ownership: { protected: true } })
  const result = edit(() => {
    _addItem(made)
    _updateItem('a', { label: 'Intro' })
  })
  expect(ownershipOf('new')).toEqual({ madeByAgent: { callId: 'call' } })
  expect(result).toMatchObject({ changed: true, undoToken: 'call', data: { seen: true } })
  // The clips come in the order of the timeline, not of the edits: `new` was added before `a` was
  // renamed.
  expect(result.data.clips.map(({ id }) => id)).toEqual(['a', 'new'])
  // The label is `Intro` already, so this adds no undo step and the result has no token.
  const repeated = edit(() => _updateItem('a', { label: 'Intro' }))
  expect(repeated).toMatchObject({ changed: false, changedItemIds: [] })
  expect(repeated.undoToken).toBeUndefined()
})

// Each row has a name, a mutation and a part of the expected message. Keyframes and behaviours are
// kept in another store than clips, so they need rows of their own. `the end of a lock` moves its
// clip to V1, which is free, and is still refused: the track that the clip had before the edit
// counts.
it.each([
  ['a clip on a locked track', () => _updateItem('fixed', { label: 'x' }), 'on a locked track'],
  [
    'keys of a clip on a locked track',
    () => void KeyframesStore.getState()._addKeyframe('fixed', 'opacity', 0, 0.5),
    'on a locked track',
  ],
  ['the end of a lock', () => _updateItem('fixed', { trackId: 'V1', from: 500 }), 'on a locked track'],
  ['a protected clip', () => _updateItem('mine', { label: 'x' }), 'is protected from agent edits. Ask'],
  ['the loss of a protected clip', () => _removeItems(['mine']), 'so it cannot be removed'],
  [
    'keys of a protected clip',
    () => void KeyframesStore.getState()._addKeyframe('mine', 'opacity', 0, 0.5),
    'is protected',
  ],
  [
    'behaviours of a protected clip',
    () =>
      KeyframesStore.getState().setItemKeyframes({
        itemId: 'mine',
        properties: [],
        behaviours: [createBehaviour('wiggle', 'shake', ['position'], [])],
      }),
    'is protected',
  ],
])('refuses %s and puts all back', (_, mutate, message) => {
  const { items } = ItemsStore.getState()
  // Renaming `a` would be allowed alone. It goes first to show that a refusal takes back the whole
  // batch, down to the same `items` array.
  const both = () => {
    _updateItem('a', { label: 'First' })
    mutate()
  }
  expect(() => edit(both)).toThrow(message)
  expect(ItemsStore.getState().items).toBe(items)
  expect(KeyframesStore.getState().keyframes).toEqual([])
})

it('lets the person’s own changes win unless it may override them', () => {
  // An agent made this clip, so only the volume that was set by hand stands in the way. With the
  // override the edit passes, and the clip keeps the mark of the earlier call.
  updateItem('made', { volume: -6 })
  const louder = () => _updateItem('made', { volume: 3 })
  expect(() => edit(louder)).toThrow('Your changes win: volume on made')
  expect(edit(louder, true).changed).toBe(true)
  expect(ownershipOf('made')).toEqual({ madeByAgent: { callId: 'earlier' } })
})

it('changes a thousand clips at most', () => {
  const many = Array.from({ length: 1001 }, (_, at) => makeClip(`clip-${at}`, 'V1', at * 10, at * 10 + 10))
  fillTimeline({ items: many })
  const rename = (count: number) => () =>
    _updateItems(many.slice(0, count).map(({ id }) => [id, { label: `New ${id}` }]))
  expect(() => edit(rename(1001))).toThrow('affects too many clips')
  // This starts from the same 1001 clips, as the refused edit left no trace. All 1000 ids are
  // returned, but only the first 100 clips are described.
  const result = edit(rename(1000))
  expect(result.changedItemIds).toHaveLength(1000)
  expect(result.data.clips).toHaveLength(100)
})

it('finds each clip once, and names those that are gone', () => {
  const id = 'c0ffee00-1111-4222-8333-444455556666'
  fillTimeline({ items: [makeClip(id, 'V1', 0, 10)], tracks: { V1: { locked: true } } })
  expect(findClips([id, id])).toHaveLength(1)
  expect(() => findEditableClips([id])).toThrow('locked track')
  // Six ids are unknown, yet only five are listed as errors.
  const unknown = ['x1', 'x2', 'x3', 'x4', 'x5', 'x6']
  expect(() => findClips(unknown)).toThrow(
    expect.objectContaining({
      message: 'Clip x1 no longer exists. Read the timeline again.',
      data: { errors: expect.objectContaining({ length: 5 }) },
    }),
  )
})
