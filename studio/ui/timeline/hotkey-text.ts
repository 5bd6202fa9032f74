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

export function tooltipWithKeys(label: string, keys: string): string {
  return keys ? `${label} · ${keys}` : label
}
