/*
 * Edits the narration of one scene through a draft in the conversation's store. Typing writes the
 * draft, the field shows it in place of the scene's own text, and blur stores it. Enter and Escape
 * both end in a blur, so storing has a single path.
 */
import type { PlanScene, ProjectPlan } from '@quobrix/agent-core/plan/records'
import type { KeyboardEvent } from 'react'
import { newId } from '@/base/ids'
import { useStore } from '@/base/use-store'
import { draftsOf } from '@/conversation/drafts'
import { draftFor, dropScriptDraft, storeScriptDraft, typeIntoScript } from '@/conversation/script-drafts'
import { useTranslate } from '@/ui/kit/use-translate'

const LONGEST_NARRATION = 2000

export interface ScriptRange {
  start: number
  end: number
}

interface NarrationFieldProps {
  projectId: string
  plan: ProjectPlan
  scene: PlanScene
  /** From 1. */
  number: number
  isEditable: boolean
  /** The words that are marked; null for none, and while they are not stored. */
  onMark(range: ScriptRange | null): void
}

/** What is said in a scene. Enter and leaving the field keep the text, Escape the one before. */
export function NarrationField(props: NarrationFieldProps) {
  const { projectId, plan, scene, number, isEditable, onMark } = props
  const translate = useTranslate()
  const drafts = draftsOf(projectId)
  const draft = useStore(drafts, ({ script }) => draftFor(script, plan, scene))

  const type = (text: string) => {
    // The first change makes a draft with a new id, later ones reuse it. The index counts from 0,
    // so scene number 3 is stored with index 2.
    const place = draft ?? { id: newId(), sceneId: scene.id, index: number - 1 }
    typeIntoScript(projectId, { ...place, text })
  }
  const keep = () => {
    // Read from the store and not from the render, because Escape may have dropped the draft since
    // then.
    const typed = draftFor(drafts.getState().script, plan, scene)
    if (typed) storeScriptDraft(projectId, typed)
  }
  const handleKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    // Keeps typing from reaching the key handlers of parent components.
    event.stopPropagation()
    const field = event.currentTarget
    if (event.key === 'Escape') {
      // Must come before the blur, which runs `keep` and would store a draft that is still there.
      if (draft) dropScriptDraft(projectId, draft.id)
      field.blur()
    } else if (event.key === 'Enter' && !event.shiftKey) {
      // Stops the line break; Shift with Enter passes by and inserts one.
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
      readOnly={!isEditable}
      value={draft?.text ?? scene.narration}
      aria-label={translate('planner.script.narration', { number })}
      placeholder={translate('planner.script.noNarration')}
      onChange={(event) => {
        type(event.currentTarget.value)
        onMark(null)
      }}
      onSelect={({ currentTarget }) => {
        const { selectionStart: start, selectionEnd: end } = currentTarget
        // The offsets count in the shown text, so they are passed on only while that equals the
        // scene's narration.
        const isStored = !draft || draft.text === scene.narration
        onMark(isStored && end > start ? { start, end } : null)
      }}
      onKeyDown={handleKey}
      onBlur={keep}
    />
  )
}
