import { useStore } from '@/base/use-store'
import { HistoryStore } from '@/document/core/history'
import { useTranslate } from '@/ui/kit/use-translate'

/** What the next undo or redo concerns. */
export function useHistoryStep(direction: 'undo' | 'redo'): { label: string; isPossible: boolean } {
  const translate = useTranslate()
  const entry = useStore(HistoryStore, ({ undoStack, redoStack }) =>
    (direction === 'undo' ? undoStack : redoStack).at(-1),
  )
  const command = translate(`hotkeys.commands.${direction.toUpperCase()}`)
  return { label: entry ? `${command}: ${entry.label}` : command, isPossible: entry !== undefined }
}
