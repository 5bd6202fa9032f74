/*
 * Checks which commands a search finds, using the real sections, the current bindings and the
 * English texts.
 */
import { expect, test } from 'vitest'
import type { translate } from '@/base/translate'
import { textOf } from '@/locales/load-locale'
import { readHotkeyMap, SHORTCUT_SECTIONS, searchShortcuts } from './shortcut-sections'

/**
 * A key without an English text stands for itself, so a missing text shows up as a failed match
 * instead of an exception.
 */
const say = ((key: string) => textOf('en', key) ?? key) as typeof translate

test.each([
  ['a part of a command’s id', 'TOGGLE_LEFT', ['TOGGLE_LEFT_SIDE']],
  ['a typed combination', 'Cmd + Shift + Z', ['REDO']],
  ['a section’s title', 'keyframes', ['CLEAR_KEYFRAMES', 'EASY_EASE', 'EASY_EASE_IN', 'EASY_EASE_OUT']],
  ['nothing', '  ', []],
])('finds commands by %s', (_case, query, commands) => {
  const found = searchShortcuts({
    query,
    sections: SHORTCUT_SECTIONS,
    hotkeys: readHotkeyMap(),
    translate: say,
  })
  // The order counts too: results follow the catalogue, not how well they match.
  expect(found.flatMap(({ item }) => item.keys)).toEqual(commands)
})
