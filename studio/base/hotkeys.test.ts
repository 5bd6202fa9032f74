/*
 * Checks how bindings are written, read from key events, shown and overridden, without a page: key
 * events are plain objects, and platform, layout and settings are put in place by the tests. A
 * binding has one normal form, such as `mod+shift+z`, and the tests compare these strings.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import {
  bindingFromEvent,
  findHotkeyCommand,
  HOTKEY_COMMANDS,
  type HotkeyCommand,
  hotkeyBinding,
  hotkeyDisplayText,
  keyFromEvent,
  keyInPlace,
  normalizeBinding,
} from './hotkeys'
import { KeyboardLayoutStore } from './keyboard-layout'
import { StudioSettingsStore } from './settings'

afterEach(() => {
  vi.unstubAllGlobals()
})

const press = (code: string, key: string, modifiers: Partial<KeyboardEvent> = {}) =>
  ({
    code,
    key,
    ctrlKey: false,
    metaKey: false,
    altKey: false,
    shiftKey: false,
    ...modifiers,
  }) as KeyboardEvent

test('every default binding is in normal form and belongs to one command', () => {
  const bindings = Object.values(HOTKEY_COMMANDS).map((command) => command.binding)
  // Normalizing must leave a normal form as it is, or a pressed key would not match its default.
  expect(bindings.map(normalizeBinding)).toEqual(bindings)
  expect(new Set(bindings).size).toBe(bindings.length)
})

// An empty string is a valid answer that means no key; null means that the text is no binding.
// `constructor` is there because plain objects inherit that name.
test.each([
  ['Shift + Cmd + z', 'mod+shift+z'],
  ['option+ArrowLeft', 'alt+left'],
  ['Ctrl+[', 'mod+bracketleft'],
  ['none', ''],
  ['', ''],
  ['shift', null],
  ['a+b', null],
  ['ctrl+cmd+s', null],
  ['constructor', null],
])('"%s" is the binding %j', (typed, binding) => {
  expect(normalizeBinding(typed)).toBe(binding)
})

describe('a key press', () => {
  test('is named by its place, whatever the layout types there', () => {
    expect(keyFromEvent(press('Digit1', '&'))).toBe('1')
    expect(keyFromEvent(press('KeyQ', 'a'))).toBe('q')
    expect(keyFromEvent(press('', 'F9'))).toBe('f9')
    expect(keyFromEvent(press('ShiftLeft', 'Shift', { shiftKey: true }))).toBeNull()
  })

  test('takes Control or Command as the platform does', () => {
    expect(bindingFromEvent(press('KeyS', 's', { ctrlKey: true }))).toBe('mod+s')
    // Off the Mac the Command key makes no binding; the same press counts once the platform below
    // is stubbed.
    expect(bindingFromEvent(press('KeyS', 's', { metaKey: true }))).toBeNull()
    vi.stubGlobal('navigator', { platform: 'MacIntel' })
    expect(bindingFromEvent(press('KeyS', 's', { metaKey: true }))).toBe('mod+s')
    expect(hotkeyDisplayText('mod+shift+f9')).toBe('⌘⇧F9')
  })

  // Columns are name, place, typed character and expected binding. A typed Latin letter or
  // semicolon wins over the place; for `я`, `#` and `&` the place decides.
  test.each([
    ['German undo', 'KeyY', 'z', 'mod+z'],
    ['French undo', 'KeyW', 'z', 'mod+z'],
    ['French close tab', 'KeyZ', 'w', 'mod+w'],
    ['Dvorak save', 'Semicolon', 's', 'mod+s'],
    ['Dvorak semicolon', 'KeyZ', ';', 'mod+semicolon'],
    ['Russian undo', 'KeyZ', 'я', 'mod+z'],
    ['German number sign', 'Backslash', '#', 'mod+backslash'],
    ['French one', 'Digit1', '&', 'mod+1'],
  ])('with Control counts as what it types: %s', (_, code, key, binding) => {
    expect(bindingFromEvent(press(code, key, { ctrlKey: true }))).toBe(binding)
  })

  test('reads as it is printed on the keyboard', () => {
    const german = { KeyY: 'z', KeyZ: 'y', Backslash: '#', Minus: 'ß' }
    KeyboardLayoutStore.setState({ layout: new Map(Object.entries(german)) })
    // `mod+z` goes by what is typed and stays Z, while `shift+z` goes by place, where this layout
    // prints Y.
    const shown = ['mod+z', 'shift+z', 'y', 'mod+backslash', 'minus'].map(hotkeyDisplayText)
    expect(shown).toEqual(['Ctrl+Z', 'Shift+Y', 'Z', 'Ctrl+#', 'ß'])
    expect([keyInPlace('y', true), keyInPlace('y', false)]).toEqual(['z', 'y'])
    // The layout store is shared, so later tests would otherwise read German keys.
    KeyboardLayoutStore.setState({ layout: null })
  })
})

test('the person can change and unbind a key; names from outside find only commands', () => {
  // An empty override unbinds EXPORT instead of falling back to its default; COPY has no override
  // and keeps its own.
  StudioSettingsStore.getState().setSetting('hotkeyOverrides', { SAVE: 'f2', EXPORT: '' })
  expect((['SAVE', 'EXPORT', 'COPY'] as HotkeyCommand[]).map(hotkeyBinding)).toEqual(['f2', '', 'mod+c'])
  expect(hotkeyDisplayText('mod+delete')).toBe('Ctrl+Del')
  expect(findHotkeyCommand('BLADE_TOOL')).toBe('RAZOR_TOOL')
  expect(findHotkeyCommand('constructor')).toBeUndefined()
})
