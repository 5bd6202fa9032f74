/*
 * Builds the English command names from HOTKEY_COMMANDS, so they aren't written twice.
 */
import { entriesOf } from '@/base/entries-of'
import { HOTKEY_COMMANDS, type HotkeyCommand } from '@/base/hotkeys'

/**
 * The cast restores the exact command keys, which Object.fromEntries widens to plain strings.
 */
const commands = Object.fromEntries(
  entriesOf(HOTKEY_COMMANDS).map(([command, { label }]) => [command, label]),
) as Record<HotkeyCommand, string>

export default {
  hotkeys: { commands },
}
