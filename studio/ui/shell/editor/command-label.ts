import type { HotkeyCommand } from '@/base/hotkeys'
import { useTranslate } from '@/ui/kit/use-translate'
import { tooltipWithKeys, useHotkeyText } from '@/ui/timeline/hotkey-text'

/** What a command is called, its key as menus show it, and both for a tooltip. */
export function useCommandLabel(command: HotkeyCommand): { label: string; keys: string; tooltip: string } {
  const translate = useTranslate()
  const keys = useHotkeyText(command)
  const label = translate(`hotkeys.commands.${command}`)
  return { label, keys, tooltip: tooltipWithKeys(label, keys) }
}
