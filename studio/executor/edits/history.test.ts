/*
 * Tests undo and redo as tool calls on an editor whose history holds two label edits. The first
 * test walks one step back and forth by the ids that the history reports; the second covers
 * refusals, for an entry that is not the newest and for a step that touches too many clips.
 */
import { beforeEach, expect, it } from 'vitest'
import { HistoryStore } from '@/document/core/history'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { EditorSnapshot } from '@/document/records'
import { openEditor, startRun } from '../core/editor-fixture'

// Each test starts with two undo entries, and the label reads Second.
beforeEach(() => {
  openEditor()
  updateItem('a', { label: 'First' })
  updateItem('a', { label: 'Second' })
})

const label = () => ItemsStore.getState().itemById.get('a')?.label

it('steps back and forth by the entries that the history names', async () => {
  const { call, asked } = startRun()
  const { data } = await call('get_edit_history', {})
  const { undo } = data as { undo: { entryId: string; origin: string }[] }
  expect(undo).toMatchObject([{ origin: 'editor' }, { origin: 'editor' }])
  // The tool lists the newest entry first, so undoing index 0 brings back First. The same entry is
  // then next to redo, and index 1 next to undo.
  const undone = await call('undo_edit', { entryId: undo[0]!.entryId })
  expect(undone).toMatchObject({
    status: 'success',
    changedItemIds: ['a'],
    data: { direction: 'undo', nextUndoEntryId: undo[1]!.entryId, nextRedoEntryId: undo[0]!.entryId },
  })
  expect(label()).toBe('First')
  expect(asked[0]).toMatchObject({ kind: 'history' })
  await call('redo_edit', { entryId: undo[0]!.entryId })
  expect(label()).toBe('Second')
})

it('skips no newer edit, and leaves very large steps to the person', async () => {
  // The store keeps the oldest entry first, the reverse of the tool's list.
  const [older, newest] = HistoryStore.getState().undoStack
  const { call } = startRun()
  expect(await call('undo_edit', { entryId: older!.id })).toMatchObject({ status: 'stale' })
  // One clip above the limit of 1,000. The timeline holds a single clip, so going back to this
  // snapshot would bring in the other thousand.
  const many = Array.from({ length: 1001 }, (_, at) => makeClip(`c${at}`, 'V1', at, at + 1))
  const beforeSnapshot: EditorSnapshot = { ...newest!.beforeSnapshot, items: many }
  fillTimeline({ items: [makeClip('a', 'V1', 0, 100)] })
  HistoryStore.setState({ undoStack: [{ ...newest!, beforeSnapshot }] })
  const receipt = await startRun().call('undo_edit', { entryId: newest!.id })
  expect(receipt).toMatchObject({
    status: 'invalid',
    summary: expect.stringContaining('more than 1,000 clips'),
  })
})
