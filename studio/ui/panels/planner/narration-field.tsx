import type { PlanScene } from '@quobrix/agent-core/plan/records'
import { editSceneNarration } from '@quobrix/agent-core/plan/revise'
import { type KeyboardEvent, useState } from 'react'
import { useTranslate } from '@/ui/kit/use-translate'
import type { PlanEdit } from './use-planner-port'

const LONGEST_NARRATION = 2000

export interface TextRange {
  start: number
  end: number
}

interface NarrationFieldProps {
  scene: PlanScene
  number: number
  onEdit: ((edit: PlanEdit) => void) | null
  /** The words that are marked; null for none, and while they are not stored. */
  onMark(range: TextRange | null): void
}

/** What is said in a scene. Enter and leaving the field keep the text, Escape the one before. */
export function NarrationField({ scene, number, onEdit, onMark }: NarrationFieldProps) {
  const translate = useTranslate()
  const [draft, setDraft] = useState<string | null>(null)

  const keep = () => {
    setDraft(null)
    if (draft !== null && draft.trim() !== scene.narration) {
      onEdit?.((plan, at) => editSceneNarration(plan, scene.id, draft, at))
    }
  }
  const handleKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    event.stopPropagation()
    const field = event.currentTarget
    if (event.key === 'Escape') {
      setDraft(null)
      // The draft is gone only with the next drawing.
      setTimeout(() => field.blur())
    } else if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault()
      field.blur()
    }
  }
  return (
    <textarea
      dir="auto"
      className="quobrix-plan-narration"
      rows={1}
      maxLength={LONGEST_NARRATION}
      spellCheck
      readOnly={!onEdit}
      value={draft ?? scene.narration}
      aria-label={translate('planner.script.narration', { number })}
      placeholder={translate('planner.script.noNarration')}
      onChange={(event) => {
        setDraft(event.currentTarget.value)
        onMark(null)
      }}
      onSelect={({ currentTarget }) => {
        const { selectionStart: start, selectionEnd: end } = currentTarget
        const isStored = draft === null || draft === scene.narration
        onMark(isStored && end > start ? { start, end } : null)
      }}
      onKeyDown={handleKey}
      onBlur={keep}
    />
  )
}
