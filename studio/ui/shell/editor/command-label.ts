import type { HotkeyCommand } from '@/base/hotkeys'
import { tooltipWithKeys, useCommandWords } from '@/ui/timeline/hotkey-text'

/** What a command is called, its key as menus show it, and both for a tooltip. */
export function useCommandLabel(command: HotkeyCommand): { label: string; keys: string; tooltip: string } {
  const words = useCommandWords({ hotkey: command })
  return { ...words, tooltip: tooltipWithKeys(words.label, words.keys) }
}
