import { z } from 'zod'
import { optionalRevision } from '../fields'

/** Of a document's content and of an answer's text. */
const MAX_DOCUMENT = 12_000

const questionId = z.string().regex(/^[a-zA-Z0-9_-]{1,64}$/)

const baseField = {
  id: questionId,
  label: z.string().trim().min(1).max(160),
  description: z.string().max(1000).optional(),
  required: z.boolean().default(true),
}

const choiceField = {
  ...baseField,
  options: z
    .array(
      z.strictObject({
        id: questionId,
        label: z.string().trim().min(1).max(120),
        description: z.string().max(400).optional(),
        recommended: z.boolean().optional(),
      }),
    )
    .min(2)
    .max(8)
    .refine(haveOwnIds, 'Use unique option IDs.'),
}

const questionFieldSchema = z.discriminatedUnion('type', [
  z.strictObject({ ...choiceField, type: z.literal('single') }),
  z.strictObject({ ...choiceField, type: z.literal('multiple') }),
  z.strictObject({
    ...baseField,
    type: z.literal('text'),
    placeholder: z.string().max(160).optional(),
    initialValue: z.string().max(6000).optional(),
  }),
  /** A longer text that the person reads, and may change while it is editable. */
  z.strictObject({
    ...baseField,
    type: z.literal('document'),
    content: z.string().trim().min(1).max(MAX_DOCUMENT),
    editable: z.boolean().default(true),
  }),
])

export type QuestionField = z.infer<typeof questionFieldSchema>

/** The card on which the agent asks the person. */
export const agentQuestionSchema = z.strictObject({
  /** Answers state wishes, so a changed project does not make a card stale. */
  expectedRevision: optionalRevision,
  title: z.string().trim().min(1).max(160),
  description: z.string().max(8000).optional(),
  fields: z.array(questionFieldSchema).min(1).max(4).refine(haveOwnIds, 'Use unique field IDs.'),
})

export type AgentQuestion = z.infer<typeof agentQuestionSchema>

/** Whether the answers fit their card is for the executor to say. */
export const agentAnswersSchema = z
  .array(
    z.strictObject({
      id: questionId,
      values: z.array(questionId).max(8).optional(),
      text: z.string().max(MAX_DOCUMENT).optional(),
    }),
  )
  .max(4)

export type AgentAnswers = z.infer<typeof agentAnswersSchema>

function haveOwnIds(entries: readonly { id: string }[]): boolean {
  return new Set(entries.map(({ id }) => id)).size === entries.length
}
