import { cutText } from './cut-text'
import type { PlanComment, PlanContent } from './records'

export const MAX_PLAN_COMMENTS = 60

export type OpenPlanComment = PlanComment & { end?: number; detached?: true }

/** The quote's place in the text that lies nearest to where it stood; null when the text no longer has it. */
export function commentRange(
  text: string,
  comment: Pick<PlanComment, 'quote' | 'start'>,
): { start: number; end: number } | null {
  const { quote, start } = comment
  let nearest = -1
  for (let found = text.indexOf(quote); found >= 0; found = text.indexOf(quote, found + 1)) {
    if (nearest < 0 || Math.abs(found - start) < Math.abs(nearest - start)) nearest = found
  }
  return nearest < 0 ? null : { start: nearest, end: nearest + quote.length }
}

function commentedText(
  content: Pick<PlanContent, 'scenes'>,
  comment: Pick<PlanComment, 'sceneId' | 'field'>,
): string {
  return content.scenes.find(({ id }) => id === comment.sceneId)?.[comment.field] ?? ''
}

/** The unresolved comments where they stand now, or detached when their quote is gone. */
export function openComments(content: Pick<PlanContent, 'scenes' | 'comments'>): OpenPlanComment[] {
  return content.comments
    .filter(({ resolved }) => !resolved)
    .map((comment) => {
      const range = commentRange(commentedText(content, comment), comment)
      return range ? { ...comment, ...range } : { ...comment, detached: true }
    })
}

/**
 * Comments on a stretch of a scene's text; null when the stretch or the comment is blank, or when the plan
 * is full of open comments. A full plan forgets its first resolved one.
 */
export function addPlanComment<Plan extends Pick<PlanContent, 'scenes' | 'comments'>>(
  plan: Plan,
  request: Pick<PlanComment, 'sceneId' | 'field' | 'text'> & { start: number; end: number },
  made: { id: string; at: number },
): Plan | null {
  const { sceneId, field } = request
  const span = commentedText(plan, request).slice(request.start, request.end)
  const start = request.start + span.length - span.trimStart().length
  const quote = cutText(span, 300)
  const text = cutText(request.text, 1000)
  if (!quote || !text) return null

  const comments = [...plan.comments, { id: made.id, sceneId, field, quote, start, text, at: made.at }]
  while (comments.length > MAX_PLAN_COMMENTS) {
    const settled = comments.findIndex(({ resolved }) => resolved)
    if (settled < 0) return null
    comments.splice(settled, 1)
  }
  return { ...plan, comments }
}
