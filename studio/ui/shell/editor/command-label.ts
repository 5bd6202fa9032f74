import { HOTKEY_COMMANDS, type HotkeyCommand, hotkeyBinding, hotkeyDisplayText } from '@/base/hotkeys'
import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import { useTranslate } from '@/ui/kit/use-translate'

/** What a command is called, its key as menus show it, and both for a tooltip. */
export function useCommandLabel(command: HotkeyCommand): { label: string; keys: string; tooltip: string } {
  const translate = useTranslate()
  const keys = useStore(StudioSettingsStore, () => hotkeyDisplayText(hotkeyBinding(command)))
  const label = translate(`hotkeys.commands.${command}`, { defaultValue: HOTKEY_COMMANDS[command].label })
  return { label, keys, tooltip: keys ? `${label} · ${keys}` : label }
}
