/*
 * Reads and writes the user's own key bindings, kept in the settings as differences from the
 * default keys.
 */
import { HOTKEY_COMMANDS, type HotkeyCommand } from '@/base/hotkeys'
import { StudioSettingsStore } from '@/base/settings'
import { HOTKEY_COMMAND_IDS, type HotkeyMap } from './shortcut-sections'

type HotkeyOverrides = Readonly<Record<string, string>>

/** Whom a key would be taken from. */
export function otherCommandOn(
  binding: string,
  command: HotkeyCommand,
  hotkeys: HotkeyMap,
): HotkeyCommand | undefined {
  // Commands without a key hold an empty binding too, so an empty one must not match them.
  return HOTKEY_COMMAND_IDS.find((other) => other !== command && binding && hotkeys[other] === binding)
}

/** An empty binding leaves the command without a key. */
export function rebindCommand(command: HotkeyCommand, binding: string, takenFrom?: HotkeyCommand): void {
  // Edited as a copy and stored in one go, so both commands change together. A binding equal to
  // the default is dropped: with a default of mod+k, rebinding to mod+k removes the entry.
  const overrides = { ...StudioSettingsStore.getState().hotkeyOverrides }
  const bind = (target: HotkeyCommand, to: string) => {
    if (to === HOTKEY_COMMANDS[target].binding) delete overrides[target]
    else overrides[target] = to
  }
  if (takenFrom) bind(takenFrom, '')
  bind(command, binding)
  replaceHotkeyOverrides(overrides)
}

export function replaceHotkeyOverrides(overrides: HotkeyOverrides): void {
  StudioSettingsStore.getState().setSetting('hotkeyOverrides', { ...overrides })
}
