/*
 * Feeds `importHotkeyPreset` the shapes it accepts and compares both the resulting overrides and
 * the counts. Each row holds a name, the input, the expected overrides, and the counts in the
 * order imported, remapped, ignored, version.
 */
import { expect, test } from 'vitest'
import { importHotkeyPreset } from './hotkey-presets'

/**
 * The fields are spread last, so that a row can replace the version.
 */
const preset = (fields: object) => ({ schema: 'quobrix-studio-hotkeys', version: 2, ...fields })

// `JSON.parse` is used in one row because it makes `__proto__` an ordinary key, which an object
// literal would not. In the last row the label and the default binding give two remapped commands
// and `UNDO` a third import, while the unknown label and the bare string are ignored; its version
// is no number and becomes null.
test.each<
  [string, unknown, object, [imported: number, remapped: number, ignored: number, version: number | null]]
>([
  ['a bare record', { SAVE: 'Ctrl+Shift+S' }, { SAVE: 'mod+shift+s' }, [1, 0, 0, null]],
  ['an earlier name of a command', { BLADE_TOOL: 'b' }, { RAZOR_TOOL: 'b' }, [1, 1, 0, null]],
  ['a default binding, which is no override', { SAVE: 'mod+s' }, {}, [1, 0, 0, null]],
  ['an unbound command', { SAVE: '' }, { SAVE: '' }, [1, 0, 0, null]],
  [
    'unknown commands and impossible bindings',
    JSON.parse('{"__proto__": "a", "constructor": "a", "SAVE": "shift+mod", "EXPORT": 3}'),
    {},
    [0, 0, 4, null],
  ],
  [
    'overrides before commands',
    preset({ overrides: { SAVE: 'f2' }, commands: [{ id: 'EXPORT', binding: 'f3' }] }),
    { SAVE: 'f2' },
    [1, 0, 0, 2],
  ],
  [
    'commands told by label or default binding',
    preset({
      version: 'new',
      commands: [
        { id: 'TOOL_7', label: ' razor  TOOL ', binding: 'b' },
        { defaultBinding: 'Cmd+E', binding: 'f3' },
        { id: 'UNDO', binding: 'f4' },
        { label: 'Nothing', binding: 'f5' },
        'SAVE',
      ],
    }),
    { RAZOR_TOOL: 'b', EXPORT: 'f3', UNDO: 'f4' },
    [3, 2, 2, null],
  ],
])('imports %s', (_case, value, overrides, counts) => {
  const result = importHotkeyPreset(value)
  expect(result.overrides).toEqual(overrides)
  expect([
    result.importedCommandCount,
    result.remappedCommandCount,
    result.ignoredCommandCount,
    result.sourceVersion,
  ]).toEqual(counts)
})

test('a preset that is no record is refused', () => {
  expect(() => importHotkeyPreset([])).toThrow('Invalid hotkey preset format')
})
