import { type HotkeyCommand, hotkeyBinding, hotkeyDisplayText } from '@/base/hotkeys'
import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import { useKeyboardLayout } from '@/ui/kit/use-keyboard-layout'
import { useTranslate } from '@/ui/kit/use-translate'

/** A command's key as menus and tooltips show it; empty when it has none. */
export function useHotkeyText(command: HotkeyCommand | undefined): string {
  // The names of keys change with the language and the keyboard.
  useTranslate()
  useKeyboardLayout()
  return useStore(StudioSettingsStore, () => (command ? hotkeyDisplayText(hotkeyBinding(command)) : ''))
}

/** What has no words of its own is called as the command on its key. */
export type CommandWords =
  { label: string; hotkey?: HotkeyCommand } | { label?: undefined; hotkey: HotkeyCommand }

export function useCommandWords({ label, hotkey }: CommandWords): { label: string; keys: string } {
  const translate = useTranslate()
  const keys = useHotkeyText(hotkey)
  return { label: label === undefined ? translate(`hotkeys.commands.${hotkey}`) : label, keys }
}

export function tooltipWithKeys(label: string, keys: string): string {
  return keys ? `${label} · ${keys}` : label
}
