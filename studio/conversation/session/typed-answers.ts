/*
 * Puts the answers of a question card into words, either for a message of the person or for the
 * draft of the next one. takeBackAnswers goes through the project's card drafts and leaves those
 * whose question is still open in the conversation.
 */
import type { AgentAnswers, AgentQuestion } from '@quobrix/agent-core/operations/questions'
import { translate } from '@/base/translate'
import { summarizeQuestionAnswers } from '@/executor/core/questions'
import { draftsOf, setCardDraft } from '../drafts'
import type { AgentConversationStore } from './conversation-store'
import { joinTexts } from './prompt'

/** Answers in the words of their card, for the person to read. */
export function tellAnswers(question: AgentQuestion, answers: AgentAnswers): string {
  return summarizeQuestionAnswers(question, answers, {
    nameOf: (label) => (/[?？]$/.test(label) ? label : `${label}:`),
    unchangedDocument: translate('agentPanel.question.unchanged'),
    changedDocument: (_id, changed) => changed,
    none: translate('agentPanel.question.noAnswer'),
  })
}

/** What was typed on cards that have closed without it goes on in the next message. */
export function takeBackAnswers(projectId: string, store: AgentConversationStore): void {
  const { entries } = store.getState()
  const isOpen = (id: string) =>
    entries.some((entry) => entry.id === id && 'question' in entry && entry.question)
  for (const [id, { question, answers }] of Object.entries(draftsOf(projectId).getState().cards)) {
    if (isOpen(id)) continue
    // Comes before the check for text, so drafts with only choices go too.
    setCardDraft(projectId, id)
    if (!answers.some(({ text }) => text?.trim())) continue
    // Fields without an answer are dropped, or the text would list them as not answered.
    const answered = question.fields.filter((field) => answers.some((answer) => answer.id === field.id))
    const text = tellAnswers({ ...question, fields: answered }, answers)
    // Goes before the present draft, so text from a second card lands ahead of the first.
    store.setState(({ draft }) => ({ draft: joinTexts([text, draft]) }))
  }
}
