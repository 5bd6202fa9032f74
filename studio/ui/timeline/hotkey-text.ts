import { type HotkeyCommand, hotkeyBinding, hotkeyDisplayText } from '@/base/hotkeys'
import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import { useKeyboardLayout } from '@/ui/kit/use-keyboard-layout'
import { useTranslate } from '@/ui/kit/use-translate'

/** What has no words of its own is called as the command on its key. */
export type CommandWords =
  { label: string; hotkey?: HotkeyCommand } | { label?: undefined; hotkey: HotkeyCommand }

/** What a command is called, its key or nothing, and both for a tooltip. */
export function useCommandWords({ label, hotkey }: CommandWords) {
  // The names of keys change with the language and the keyboard.
  const translate = useTranslate()
  useKeyboardLayout()
  const keys = useStore(StudioSettingsStore, () => (hotkey ? hotkeyDisplayText(hotkeyBinding(hotkey)) : ''))
  const name = label === undefined ? translate(`hotkeys.commands.${hotkey}`) : label
  return { label: name, keys, tooltip: tooltipWithKeys(name, keys) }
}

export function tooltipWithKeys(label: string, keys: string): string {
  return keys ? `${label} · ${keys}` : label
}
