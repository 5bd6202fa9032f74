import { addPlanComment, MAX_PLAN_COMMENTS, openComments } from '@quobrix/agent-core/plan/comments'
import type { PlanComment, PlanScene, ProjectPlan } from '@quobrix/agent-core/plan/records'
import { MessageSquarePlus } from 'lucide'
import { type KeyboardEvent, useState } from 'react'
import { newId } from '@/base/ids'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Input } from '@/ui/kit/input'
import { useTranslate } from '@/ui/kit/use-translate'
import type { TextRange } from './narration-field'
import type { PlanEdit } from './use-planner-port'

const CommentIcon = createIcon(MessageSquarePlus, 'CommentIcon')

const LONGEST_COMMENT = 1000

interface SceneCommentsProps {
  plan: ProjectPlan
  scene: PlanScene
  field: PlanComment['field']
  marked: TextRange | null
  onEdit: ((edit: PlanEdit) => void) | null
}

/** What the person wants changed in the words of a scene; the agent reads it with the plan. */
export function SceneComments({ plan, scene, field, marked, onEdit }: SceneCommentsProps) {
  const translate = useTranslate()
  const [range, setRange] = useState<TextRange | null>(null)
  const comments = openComments(plan).filter(
    (comment) => comment.sceneId === scene.id && comment.field === field,
  )
  const isWorded = marked && scene[field].slice(marked.start, marked.end).trim() !== ''

  const add = (text: string, { start, end }: TextRange) => {
    onEdit?.((current, at) => {
      const comment = { sceneId: scene.id, field, start, end, text }
      const next = addPlanComment(current, comment, { id: newId(), at })
      // The text stays in the field.
      if (!next) throw new Error(translate('planner.comment.refused', { count: MAX_PLAN_COMMENTS }))
      setRange(null)
      return next
    })
  }
  const handleKey = (event: KeyboardEvent<HTMLInputElement>, commented: TextRange) => {
    event.stopPropagation()
    if (event.key === 'Escape') setRange(null)
    if (event.key !== 'Enter') return
    const text = event.currentTarget.value.trim()
    if (text) add(text, commented)
  }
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
      {range ? (
        <Input
          autoFocus
          maxLength={LONGEST_COMMENT}
          aria-label={translate('planner.comment.label')}
          placeholder={translate('planner.comment.placeholder')}
          onKeyDown={(event) => handleKey(event, range)}
          onBlur={({ currentTarget }) => !currentTarget.value.trim() && setRange(null)}
        />
      ) : (
        isWorded &&
        onEdit && (
          <Button
            className="quobrix-plan-comment"
            variant="secondary"
            size="xs"
            // The field must keep its marked words until the press counts.
            onPointerDown={(event) => event.preventDefault()}
            onClick={() => setRange(marked)}
          >
            <CommentIcon />
            {translate('planner.comment.add')}
          </Button>
        )
      )}
    </>
  )
}
