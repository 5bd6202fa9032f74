import { Columns2, Redo2, Undo2 } from 'lucide'
import { useState } from 'react'
import { useStore } from '@/base/use-store'
import type { ToolEntry } from '@/conversation/records'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import type { HistoryEntry } from '@/document/records'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { lazyPart } from '@/ui/kit/lazy-part'
import { useTranslate } from '@/ui/kit/use-translate'

const UndoIcon = createIcon(Undo2, 'UndoIcon')
const RedoIcon = createIcon(Redo2, 'RedoIcon')
const CompareIcon = createIcon(Columns2, 'CompareIcon')

const EditComparison = lazyPart(async () => (await import('./edit-comparison')).default)

/** Shows what an edit did, and takes it back, or forth again, while no other step lies in between. */
export function EditControl({ entry, title }: { entry: ToolEntry; title: string }) {
  const translate = useTranslate()
  const token = entry.receipt!.undoToken
  const [compared, setCompared] = useState<HistoryEntry | null>(null)
  const isEdit = (step: HistoryEntry | undefined) =>
    step?.type === 'AGENT_EDIT' && step.payload.callId === token
  const applied = useStore(HistoryStore, ({ undoStack, activeContextKey }) =>
    undoStack.findLast((step) => isEdit(step) && step.contextKey === activeContextKey),
  )
  const direction = useStore(HistoryStore, ({ undoStack, redoStack }) => {
    if (isEdit(undoStack.at(-1))) return 'undo'
    return isEdit(redoStack.at(-1)) ? 'redo' : null
  })
  return (
    <>
      {applied && !applied.documentsOnly && (
        <IconButton
          icon={CompareIcon}
          label={translate('agentPanel.steps.compare', { title })}
          onClick={() => setCompared(applied)}
        />
      )}
      {compared && <EditComparison step={compared} title={title} onClose={() => setCompared(null)} />}
      {direction && <StepButton direction={direction} title={title} />}
    </>
  )
}

function StepButton({ direction, title }: { direction: 'undo' | 'redo'; title: string }) {
  return (
    <IconButton
      icon={direction === 'undo' ? UndoIcon : RedoIcon}
      label={useTranslate()(`agentPanel.steps.${direction}`, { title })}
      onClick={() => stepEditorHistory(direction)}
    />
  )
}
