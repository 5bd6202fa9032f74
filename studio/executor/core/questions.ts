/*
 * Validates a person's answers against the question card and turns them into text for the agent.
 * The check parses the answers, compares their ids with the card, then goes field by field and
 * throws the first problem. The summary does no checking of its own, so answers should pass the
 * check first.
 */
import {
  type AgentAnswers,
  type AgentQuestion,
  agentAnswersSchema,
  type QuestionField,
} from '@quobrix/agent-core/operations/questions'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newReason, reasonOf, TextError } from '@/base/text-error'

type Answer = AgentAnswers[number]

const MAX_TEXT_ANSWER = 6000
const MAX_SUMMARY = 20_000

/** How answers are told where the words of a field don't tell them. */
interface AnswerWords {
  /** What stands before the answer. */
  nameOf(label: string): string
  unchangedDocument: string
  changedDocument(id: string, text: string): string
  none: string
}

const WORDS_FOR_AGENT: AnswerWords = {
  nameOf: (label) => `${label}:`,
  unchangedDocument: 'approved as written.',
  changedDocument: (id) => `edited by the user. Use the edited text from answers (field "${id}") exactly.`,
  none: 'Not specified',
}

/** The answers when they fit the card; throws when they don't. */
export function checkQuestionAnswers(card: AgentQuestion, answers: unknown): AgentAnswers {
  const checked = agentAnswersSchema.parse(answers)
  const byId = new Map(checked.map((answer) => [answer.id, answer]))
  const isShown = (id: string) => card.fields.some((field) => field.id === id)
  // The map keeps one answer per id, so two answers for `frame` give size 1 against length 2 and
  // are refused.
  if (byId.size < checked.length || !checked.every(({ id }) => isShown(id))) {
    throw new TextError(reasonOf('Answer only the fields shown in this question.', 'errors.answerOdd'))
  }
  for (const field of card.fields) {
    const problem = findProblem(field, byId.get(field.id))
    if (problem) throw new TextError(problem)
  }
  return checked
}

/** One line a field, with what the person wrote instead of a choice. */
export function summarizeQuestionAnswers(
  card: AgentQuestion,
  answers: AgentAnswers,
  words = WORDS_FOR_AGENT,
): string {
  const byId = new Map(answers.map((answer) => [answer.id, answer]))
  const choices = card.fields.filter(({ type }) => type === 'single')
  // Links a choice to the text field for the person's own answer by id: `look-other` belongs to
  // `look`.
  const written = new Map(choices.map(({ id }) => [`${id}-other`, id]))
  for (const [other, id] of written) {
    const answer = byId.get(other)
    // A written answer replaces the choice in this map alone: warm chosen and 'Like dusk' written
    // gives 'Look: Like dusk'. A blank one leaves the choice standing.
    if (answer && !isBlank(answer.text)) byId.set(id, answer)
  }
  return card.fields
    .filter(({ id }) => !written.has(id))
    .map((field) => `${words.nameOf(field.label)} ${tellAnswer(field, byId.get(field.id), words)}`)
    .join('\n')
    .slice(0, MAX_SUMMARY)
}

function findProblem(field: QuestionField, answer: Answer | undefined): Reason | null {
  const { label: name, required } = field
  const { text, values } = answer ?? {}
  switch (field.type) {
    case 'document':
      if (values) return reasonOf('Edit the text for this field.', 'errors.answerOdd')
      // Sending the read-only text back is fine as long as it matches exactly.
      if (!field.editable && text !== undefined && text !== field.content)
        return reasonOf(`${name} is read-only.`, 'errors.answerOdd')
      // A document without an answer stands as shown, so a required one is missing when its own
      // content is blank.
      return required && isBlank(text ?? field.content) ? newReason('errors.answerMissing', { name }) : null
    case 'text':
      if (text && text.length > MAX_TEXT_ANSWER) return newReason('errors.answerLong', { name })
      if (values) return reasonOf('Enter text for this field.', 'errors.answerOdd')
      return required && isBlank(text) ? newReason('errors.answerMissing', { name }) : null
    default: {
      const chosen = values ?? []
      const isOffered = (value: string) => field.options.some(({ id }) => id === value)
      // The set drops repeats: ['wide', 'wide'] has size 1 against length 2. An empty choice
      // passes here and is judged below.
      if (text !== undefined || !chosen.every(isOffered) || new Set(chosen).size < chosen.length) {
        return newReason('errors.answerOdd')
      }
      if (required && chosen.length === 0) return newReason('errors.choiceMissing', { name })
      return field.type === 'single' && chosen.length > 1 ? newReason('errors.choiceSingle', { name }) : null
    }
  }
}

function tellAnswer(field: QuestionField, answer: Answer | undefined, words: AnswerWords): string {
  if (field.type === 'document') {
    const text = answer?.text ?? field.content
    // Whitespace at the ends doesn't count as an edit.
    const isUnchanged = text.trim() === field.content.trim()
    return isUnchanged ? words.unchangedDocument : words.changedDocument(field.id, text)
  }
  // A choice field has text when the summary put the `-other` answer in its place. Otherwise
  // labels are joined in the card's order, not the order of choosing.
  const told =
    field.type === 'text' || answer?.text
      ? answer?.text
      : field.options
          .filter((option) => answer?.values?.includes(option.id))
          .map((option) => option.label)
          .join(', ')
  return told?.trim() ? told : words.none
}

function isBlank(text: string | undefined): boolean {
  return !text?.trim()
}
