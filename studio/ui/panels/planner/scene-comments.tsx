/*
 * Lists the open comments on one text field of a scene and lets the person add another about
 * marked words. A new remark begins as a draft in the project's draft store and becomes a comment
 * of the plan only when it is stored. The draft therefore outlives this component. While a draft
 * exists, its field takes the place of the comment button, so one remark is written at a time.
 */
import { openComments } from '@quobrix/agent-core/plan/comments'
import type { PlanComment, PlanScene, ProjectPlan } from '@quobrix/agent-core/plan/records'
import { MessageSquarePlus } from 'lucide'
import type { KeyboardEvent } from 'react'
import { newId } from '@/base/ids'
import { useStore } from '@/base/use-store'
import { draftsOf, type ScriptDraft } from '@/conversation/drafts'
import { draftFor, dropScriptDraft, storeScriptDraft, typeIntoScript } from '@/conversation/script-drafts'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Input } from '@/ui/kit/input'
import { useTranslate } from '@/ui/kit/use-translate'
import type { ScriptRange } from './narration-field'

const CommentIcon = createIcon(MessageSquarePlus, 'CommentIcon')

/**
 * Counted in characters of the input, which stops taking text at this length.
 */
const LONGEST_COMMENT = 1000

interface SceneCommentsProps {
  projectId: string
  plan: ProjectPlan
  scene: PlanScene
  /** From 1. */
  number: number
  field: PlanComment['field']
  /**
   * Null when no words are marked; without a draft, neither field nor button is shown then.
   */
  marked: ScriptRange | null
  isEditable: boolean
}

/** What the person wants changed in the words of a scene; the agent reads it with the plan. */
export function SceneComments(props: SceneCommentsProps) {
  const { projectId, plan, scene, number, field, marked, isEditable } = props
  const translate = useTranslate()
  // Finds the remark being written for this scene and field, and renders again as it is typed.
  const draft = useStore(draftsOf(projectId), ({ script }) => draftFor(script, plan, scene, field))
  const comments = openComments(plan).filter(
    (comment) => comment.sceneId === scene.id && comment.field === field,
  )
  // The end is not included: start 0 and end 4 in 'Wind curls off' give 'Wind'. Marked blanks
  // alone offer no button.
  const quote = marked ? scene[field].slice(marked.start, marked.end) : ''

  // Opens a draft and leaves the plan alone. Besides the scene's id it notes the position from 0,
  // so scene 1 is stored with index 0.
  const begin = ({ start }: ScriptRange) =>
    typeIntoScript(projectId, {
      id: newId(),
      sceneId: scene.id,
      index: number - 1,
      text: '',
      remarkOn: { field, quote, start },
    })
  return (
    <>
      {comments.length > 0 && (
        <ul className="quobrix-plan-comments">
          {comments.map(({ id, quote, text }) => (
            <li key={id}>
              <q>{quote}</q> {text}
            </li>
          ))}
        </ul>
      )}
      {draft ? (
        <RemarkField key={draft.id} projectId={projectId} draft={draft} />
      ) : (
        marked &&
        quote.trim() &&
        isEditable && (
          <Button
            className="quobrix-plan-comment"
            variant="secondary"
            size="xs"
            // The field must keep its marked words until the press counts.
            onPointerDown={(event) => event.preventDefault()}
            onClick={() => begin(marked)}
          >
            <CommentIcon />
            {translate('planner.comment.add')}
          </Button>
        )
      )}
    </>
  )
}

/** Enter adds the remark, and so does a request to the agent; Escape drops it. */
function RemarkField({ projectId, draft }: { projectId: string; draft: ScriptDraft }) {
  const translate = useTranslate()
  // Keys stay inside this field, so handlers further up do not act on them too. An Enter that only
  // confirms a composed character, as in Japanese input, does not send the remark, and Enter on a
  // blank one does nothing. Leaving the field drops a blank remark but keeps one with words.
  const handleKey = (event: KeyboardEvent) => {
    event.stopPropagation()
    if (event.key === 'Escape') dropScriptDraft(projectId, draft.id)
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    if (draft.text.trim()) storeScriptDraft(projectId, draft)
  }
  return (
    <Input
      // One that was left half written waits without taking the cursor.
      autoFocus={draft.text === ''}
      maxLength={LONGEST_COMMENT}
      value={draft.text}
      aria-label={translate('planner.comment.label')}
      placeholder={translate('planner.comment.placeholder')}
      onChange={(event) => typeIntoScript(projectId, { ...draft, text: event.currentTarget.value })}
      onKeyDown={handleKey}
      onBlur={() => !draft.text.trim() && dropScriptDraft(projectId, draft.id)}
    />
  )
}
