/*
 * Checks how timed text changes are looked up, added, removed and edited, on one item whose words
 * turn from 'one' to 'two' at frame 20. The shared item is only read, so the cases do not depend
 * on their order.
 */
import { expect, it } from 'vitest'
import type { TextItem } from '../records'
import {
  addTextChange,
  removeTextChange,
  routeToTextChange,
  shownTextChange,
  withTextChange,
} from './text-changes'

const item = {
  id: 'title',
  type: 'text',
  text: 'one',
  textSpans: [{ text: 'one', color: '#ff0000' }],
  spanLayout: 'inline',
  fontSize: 40,
  textChanges: [{ id: 'b', frame: 20, text: 'two' }],
} as TextItem
const shownAt = (frame: number) => withTextChange(item, shownTextChange(item, frame))

it('shows the words of a frame without the spans of other words', () => {
  // Before the first change the very same object comes back, not a copy. From frame 20 on, the
  // spans must go because they spell 'one'.
  expect(shownAt(19)).toBe(item)
  expect(shownAt(20)).toMatchObject({ text: 'two', fontSize: 40 })
  expect(shownAt(20)).not.toHaveProperty('textSpans')
})

it('starts a change from what shows there, once a frame and never on the first', () => {
  const changes = addTextChange(item, 10, 'a')
  expect(changes.map((change) => [change.id, change.text])).toEqual([
    ['a', 'one'],
    ['b', 'two'],
  ])
  expect(changes[0]).toMatchObject({ textSpans: item.textSpans, fontSize: 40 })
  // At frame 30 the copy starts from change b, so it has no spans, while the font size still comes
  // from the item.
  expect(addTextChange(item, 30, 'c')[1]).toEqual({ id: 'c', frame: 30, text: 'two', fontSize: 40 })
  expect([addTextChange(item, 20, 'c'), addTextChange(item, 0, 'c')]).toEqual([
    item.textChanges,
    item.textChanges,
  ])
  expect(removeTextChange(item, 20)).toEqual([])
})

it('leads an edit of the words into the change that shows', () => {
  const update = { text: 'new', color: '#00ff00', label: 'Title' }
  // The label is no part of a text state and stays on the item, while words and colour move into
  // the change.
  expect(routeToTextChange(item, shownTextChange(item, 25), update)).toEqual({
    label: 'Title',
    textChanges: [{ id: 'b', frame: 20, text: 'new', color: '#00ff00' }],
  })
  expect(routeToTextChange(item, null, update)).toBe(update)
  const elsewhere = { label: 'Title' }
  expect(routeToTextChange(item, shownTextChange(item, 25), elsewhere)).toBe(elsewhere)
})
