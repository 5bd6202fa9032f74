/*
 * Turns a provider's questions into one card for the ask_user tool, and the receipt back into
 * answers under the provider's own ids. In between, questions and options are known only by
 * position, as q0 or o1, so both directions must count the same list. Without questions it returns
 * an empty record and shows no card.
 */
import { randomUUID } from 'node:crypto'
import { type AgentAnswers, agentAnswersSchema } from '@quobrix/agent-core/operations/questions'
import { z } from 'zod'
import type { EditorCalls } from './contract'

export interface ProviderQuestion {
  id: string
  header?: string
  question: string
  options?: readonly { label: string; description?: string }[]
  /** The person may write an answer instead of choosing one. */
  allowOther?: boolean
}

const MAX_QUESTIONS = 4
const MAX_OPTIONS = 8
const MAX_LABEL = 160

const answersSchema = z.object({ answers: agentAnswersSchema })

/** Asks the person in the editor's own card. Null when they declined, else the answers by question id. */
export async function askProviderQuestions(
  { signal, invoke }: EditorCalls,
  questions: readonly ProviderQuestion[],
  key: string = randomUUID(),
): Promise<Record<string, string> | null> {
  // Questions after the fourth are dropped and get no entry in the result.
  const asked = questions.slice(0, MAX_QUESTIONS)
  if (asked.length === 0) return {}
  const isAlone = asked.length === 1
  const title = isAlone ? 'Question from your agent' : 'Questions from your agent'
  const fields = asked.flatMap((question, index) => fieldsOf(question, index, isAlone))
  const receipt = await invoke('ask_user', { title, fields }, `native-question:${key}`)
  // A run stopped meanwhile throws here, so that it isn't taken for a person who declined.
  signal.throwIfAborted()
  const { data } = answersSchema.safeParse(receipt.data)
  if (receipt.status !== 'success' || !data) return null
  return Object.fromEntries(
    asked.flatMap((question, index): [string, string][] => {
      // A question left empty is missing from the record instead of having an empty text.
      const answer = answerOf(question, index, data.answers)
      return answer ? [[question.id, answer]] : []
    }),
  )
}

function fieldsOf(question: ProviderQuestion, index: number, isAlone: boolean): object[] {
  const text = question.question.trim()
  const header = question.header?.trim()
  // The description holds what the label can't: a text of 200 characters is cut to 160 in the
  // label and stands whole below it.
  const field = {
    id: `q${index}`,
    label: (header || text || 'Your answer').slice(0, MAX_LABEL),
    ...((header || text.length > MAX_LABEL) && { description: text.slice(0, 1000) }),
  }
  const options = optionsOf(question)
  // One option is no choice, so the person gets a text field.
  if (options.length < 2) return [{ ...field, type: 'text' }]
  const choice = {
    ...field,
    type: 'single',
    required: !question.allowOther,
    options: options.map(({ label, description }, number) => ({
      id: `o${number}`,
      label: label.trim().slice(0, 120),
      ...(description && { description: description.trim().slice(0, 400) }),
    })),
  }
  // Only a lone question gets a second field for an answer in one's own words. Among several, the
  // choice merely becomes optional.
  if (!question.allowOther || !isAlone) return [choice]
  const other = { id: `q${index}-other`, type: 'text', label: 'Or write your own answer', required: false }
  return [choice, other]
}

/**
 * Used for asking and for reading the answer, so ids keep their meaning: of "A", a blank and "B",
 * B is o1 both times.
 */
function optionsOf({ options = [] }: ProviderQuestion) {
  return options.filter(({ label }) => label.trim()).slice(0, MAX_OPTIONS)
}

function answerOf(question: ProviderQuestion, index: number, answers: AgentAnswers): string | undefined {
  const given = (id: string) => answers.find((answer) => answer.id === id)
  const own = given(`q${index}`)
  const chosen = optionsOf(question).find((_, number) => `o${number}` === own?.values?.[0])
  // Written words win over a chosen option. The label goes back as the provider gave it, not as
  // shortened for the card.
  return given(`q${index}-other`)?.text?.trim() || chosen?.label || own?.text?.trim()
}
