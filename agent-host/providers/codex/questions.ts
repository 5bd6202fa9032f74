/*
 * Puts questions from Codex to the person through `askProviderQuestions`, for two forms of asking.
 * A request gets an object with answers by question id. A message with questions is first
 * recognised by `readQuestions`, and `askInMessage` then returns plain text to send back.
 */
import { z } from 'zod'
import type { EditorCalls } from '../contract'
import { askProviderQuestions } from '../questions'
import type { RequestId } from './connection'

const text = z.string().nullish()

const questionsSchema = z.object({
  questions: z.array(
    z.object({
      id: z.string(),
      header: text,
      question: z.string(),
      options: z.array(z.object({ label: z.string(), description: text })).nullish(),
      isOther: z.boolean().nullish(),
      isSecret: z.boolean().nullish(),
    }),
  ),
})

/** Codex waits for the answers. */
export async function answerQuestions(run: EditorCalls, id: RequestId, params: unknown): Promise<object> {
  const { questions } = questionsSchema.parse(params)
  // What is secret never goes through the conversation.
  const open = questions.filter(({ isSecret }) => !isSecret)
  const asked = open.map(({ id, header, question, options, isOther }) => ({
    id,
    question,
    header: header ?? undefined,
    allowOther: isOther ?? false,
    options: options?.map(({ label, description }) => ({ label, description: description ?? undefined })),
  }))
  // Without any answers this is an empty map, and Codex still gets a reply.
  const answers = new Map(Object.entries((await askProviderQuestions(run, asked, `codex:${id}`)) ?? {}))
  const answerOf = (question: string) => ({ answers: answers.has(question) ? [answers.get(question)] : [] })
  // Built from all questions, not just the open ones: with q1 answered "Yes" and q2 secret, q1 has
  // `["Yes"]` and q2 an empty list.
  return { answers: Object.fromEntries(questions.map(({ id: question }) => [question, answerOf(question)])) }
}

const messageSchema = z.object({
  item: z.object({
    id: z.string(),
    type: z.literal('agentMessage'),
    questions: z.array(z.object({ title: z.string(), options: z.array(z.string()).nullish() })).min(1),
  }),
})

/** Newer models go on while they ask: their questions are a message, and so is the answer. */
export type MessageWithQuestions = z.infer<typeof messageSchema>['item']

export function readQuestions(method: string, params: unknown): MessageWithQuestions | undefined {
  // Other messages fail the schema and give undefined instead of an error.
  return method === 'item/completed' ? messageSchema.safeParse(params).data?.item : undefined
}

export async function askInMessage(run: EditorCalls, message: MessageWithQuestions): Promise<string> {
  // These questions carry no ids, so their position serves as one: the first is "0", and its
  // answer is looked up by that below.
  const questions = message.questions.map(({ title, options }, index) => ({
    id: `${index}`,
    question: title,
    allowOther: true,
    options: options?.map((label) => ({ label })),
  }))
  const answers = await askProviderQuestions(run, questions, `codex:${message.id}`)
  if (!answers) return 'I leave your questions to you.'
  // Each question is repeated above its answer, as the reply is text and has no ids to match them.
  return questions.map(({ id, question }) => `${question}\n${answers[id] ?? 'As you like.'}`).join('\n\n')
}
