import { Redo2, Undo2 } from 'lucide'
import { useStore } from '@/base/use-store'
import type { ToolEntry } from '@/conversation/records'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import type { HistoryEntry } from '@/document/records'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'

const UndoIcon = createIcon(Undo2, 'UndoIcon')
const RedoIcon = createIcon(Redo2, 'RedoIcon')

/** Takes an edit back, or forth again, while no other step lies in between. */
export function EditControl({ entry }: { entry: ToolEntry }) {
  const translate = useTranslate()
  const token = entry.receipt!.undoToken
  const direction = useStore(HistoryStore, ({ undoStack, redoStack, activeContextKey }) => {
    const isEdit = (step: HistoryEntry | undefined) =>
      step?.type === 'AGENT_EDIT' && step.payload.callId === token && step.contextKey === activeContextKey
    if (isEdit(undoStack.at(-1))) return 'undo'
    return isEdit(redoStack.at(-1)) ? 'redo' : null
  })
  const label = direction && translate(`agentPanel.steps.${direction}`, { title: entry.title })
  return (
    <>
      {entry.undone && <small>{translate('agentPanel.steps.undone')}</small>}
      {direction && (
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label={label!}
          data-tooltip={label!}
          onClick={() => stepEditorHistory(direction)}
        >
          {direction === 'undo' ? <UndoIcon /> : <RedoIcon />}
        </Button>
      )}
    </>
  )
}
