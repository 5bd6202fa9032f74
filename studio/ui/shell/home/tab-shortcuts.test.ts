/*
 * Checks the mapping from key presses to tab actions with a table of cases: each row pairs a bare
 * press with the expected shortcut, or null where a modifier is absent or one too many is held.
 */
import { expect, test } from 'vitest'
import { tabShortcutOf } from './tab-shortcuts'

test.each([
  [{ code: 'KeyT', key: 't', ctrlKey: true }, { action: 'new' }],
  [{ code: 'KeyT', key: 'T', ctrlKey: true, shiftKey: true }, { action: 'reopen' }],
  [{ code: 'KeyW', key: 'w', ctrlKey: true }, { action: 'close' }],
  [
    { code: 'Digit1', key: '1', ctrlKey: true },
    { action: 'select', index: 0 },
  ],
  [
    { code: 'Tab', key: 'Tab', ctrlKey: true, shiftKey: true },
    { action: 'cycle', offset: -1 },
  ],
  [{ code: 'Tab', key: 'Tab' }, null],
  [{ code: 'Digit1', key: '1', shiftKey: true }, null],
  [{ code: 'KeyW', key: 'w', ctrlKey: true, altKey: true }, null],
])('the keys %o mean %o', (press, shortcut) => {
  expect(tabShortcutOf(press as KeyboardEvent)).toEqual(shortcut)
})
