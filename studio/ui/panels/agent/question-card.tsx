/*
 * Shows a question from the agent as a form and hands the answers to the conversation's
 * controller. What the person enters is kept as a card draft in the project's draft store, not in
 * this component, so the fields are always drawn from that draft. Submitting gathers one answer
 * per field where there is one; cancelling sends null instead. A question with a document to
 * review also words its buttons by the run mode.
 */
import type { AgentAnswers, AgentQuestion, QuestionField } from '@quobrix/agent-core/operations/questions'
import { useId, useState } from 'react'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { draftsOf, setCardDraft } from '@/conversation/drafts'
import type { ToolEntry } from '@/conversation/records'
import { autoApprovalMode } from '@/conversation/session/approval-rules'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { useConversation, useConversationState } from './conversation-context'
import { LongText } from './long-text'
import { type Answer, QuestionFieldView } from './question-field'

/**
 * One shared array, so the selector below returns the same reference each time there is no draft.
 * A literal in its place would be a new value at every call.
 */
const NOTHING_GIVEN: AgentAnswers = []

/** The agent asks; what the person answers goes on with the request. */
export function QuestionCard({ entry, question }: { entry: ToolEntry; question: AgentQuestion }) {
  const translate = useTranslate()
  const { controller, projectId, focusRequest } = useConversation()
  const runMode = useConversationState((state) => state.runMode)
  const titleId = useId()
  const given = useStore(draftsOf(projectId), ({ cards }) => cards[entry.id]?.answers ?? NOTHING_GIVEN)
  const [error, setError] = useState<string | null>(null)
  const { title, description, fields } = question
  const reviewsDocument = fields.some(({ type }) => type === 'document')
  const approvesPlan = reviewsDocument && runMode === 'plan'
  // In plan mode both flags hold for a document, so approving and handing off stand side by side.
  // In auto mode there is nothing left to hand off.
  const offersHandOff = reviewsDocument && runMode !== 'auto'

  // The result tells whether the controller took the answer. If it throws, the message shows on
  // the card and the draft stays as it is.
  const answer = (answers: AgentAnswers | null): boolean => {
    try {
      controller.answer(entry.id, answers)
      focusRequest()
      return true
    } catch (failure) {
      setError(errorText(failure as Error))
      return false
    }
  }
  // An entered answer wins even when its text is empty, so a suggestion that the person has
  // cleared does not come back.
  const answerTo = (field: QuestionField) => given.find(({ id }) => id === field.id) ?? unchangedAnswer(field)
  const change = (next: Answer) => {
    // The changed answer moves to the end, which does no harm: `submit` walks the fields, so
    // answers go out in the order of the questions.
    const answers = [...given.filter(({ id }) => id !== next.id), next]
    setCardDraft(projectId, entry.id, { question, answers })
  }
  // A field without an answer becomes an empty array, which flatMap drops. Of three fields with
  // the second unanswered, two answers are sent.
  const submit = () => answer(fields.flatMap((field) => answerTo(field) ?? []))
  const submitAndLetRun = () => {
    // The mode changes only once the answer has gone through; after a failure the agent stays in
    // its present mode.
    if (submit()) controller.applyMode('auto', autoApprovalMode())
  }
  const submitLabel = approvesPlan
    ? translate('runMode.approveAndBuild')
    : translate(reviewsDocument ? 'agentPanel.question.approveDocument' : 'agentPanel.continue')

  return (
    <article className="quobrix-agent-card" aria-labelledby={titleId}>
      <header>
        <h3 id={titleId}>{title}</h3>
      </header>
      {description && <LongText title={title} text={description} />}
      {fields.map((field) => (
        <QuestionFieldView key={field.id} field={field} answer={answerTo(field)} onChange={change} />
      ))}
      {error && <p role="alert">{error}</p>}
      <footer>
        {offersHandOff && (
          <Button size="xs" onClick={submitAndLetRun}>
            {translate('agentPanel.approveAndRun')}
          </Button>
        )}
        <Button size="xs" variant={offersHandOff ? 'secondary' : 'default'} onClick={submit}>
          {submitLabel}
        </Button>
        <Button size="xs" variant="ghost" onClick={() => answer(null)}>
          {translate('common.cancel')}
        </Button>
      </footer>
      {offersHandOff && <small>{translate('agentPanel.letItRunNote')}</small>}
    </article>
  )
}

/** A text that the agent suggests counts as it stands. */
function unchangedAnswer(field: QuestionField): Answer | undefined {
  // Only text fields have a suggestion that counts. A document that was not edited is therefore
  // left out of the answers.
  const text = field.type === 'text' ? field.initialValue : undefined
  return text ? { id: field.id, text } : undefined
}
