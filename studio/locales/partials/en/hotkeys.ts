/*
 * Names the hotkey commands and the keys on the keyboard. The command names are taken from the
 * command table, so a new command there gets its English text without an edit here, while the key
 * names are written out by hand.
 */
import { entriesOf } from '@/base/entries-of'
import { HOTKEY_COMMANDS, type HotkeyCommand } from '@/base/hotkeys'

/**
 * Keeps only the label of each entry: `save: { label: 'Save' }` would become `save: 'Save'`.
 * `Object.fromEntries` widens the keys to `string`, so the cast gives the command names back to
 * the type.
 */
const commands = Object.fromEntries(
  entriesOf(HOTKEY_COMMANDS).map(([command, { label }]) => [command, label]),
) as Record<HotkeyCommand, string>

/**
 * The `keys` entries are lowercase key names, and a lookup has to use that spelling; `mod` is
 * shown as Ctrl.
 */
export default {
  hotkeys: {
    commands,
    keys: {
      space: 'Space',
      enter: 'Enter',
      escape: 'Esc',
      delete: 'Del',
      insert: 'Ins',
      home: 'Home',
      end: 'End',
      pageup: 'PgUp',
      pagedown: 'PgDn',
      tab: 'Tab',
      mod: 'Ctrl',
      alt: 'Alt',
      shift: 'Shift',
    },
  },
}
