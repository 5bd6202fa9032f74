/*
 * Declares the tools that put a card before the person: one asks questions, the other asks about a
 * single operation of the agent's own runtime. Each is a plain record of title, effect,
 * description and input schema. Nothing runs here. The satisfies clause checks a record against
 * ToolRecord and still keeps its exact type, so the literal effect and the schema's own type stay
 * visible to code that imports it.
 */
import { z } from 'zod'
import { agentQuestionSchema } from '../operations/questions'
import { flag, trimmedText } from '../operations/shared-fields'
import type { ToolRecord } from '../records'
import { prose } from './prose'

/**
 * The limits in the description, such as four fields and 12,000 characters, are prose for the
 * model. Input is judged by agentQuestionSchema, so a limit changed there must be changed in this
 * text too, or the model will be told a wrong bound.
 */
export const askUser = {
  title: 'Choose next steps',
  effect: 'read',
  description: prose(`
    Asks the person in one card in the conversation, with up to four fields. A field is a single or multiple
    choice, a short text, or a document to read and, if you allow it, edit (a voiceover script, on-screen
    copy, a storyboard) of up to 12,000 characters. Put long text in a document field, never in the card's
    description. Ask only for facts that you cannot infer, for a choice between real alternatives, or for
    text that the person should approve before you act. Wait for the answer: it is a preference, never a
    permission for an action, and later edits do not void it. Never ask for passwords, tokens or payment
    details.`),
  schema: agentQuestionSchema,
} satisfies ToolRecord

/** The runtime calls it; the coding agent is never offered it. */
export const requestAgentAccess = {
  title: 'Review agent operation',
  effect: 'service',
  description: prose(`
    For internal use: shows the person a review card for one operation of the coding agent's own runtime,
    such as running a command, reading or writing a file, opening a link or calling a tool of the runtime.
    The agent host calls it by itself. Never call it to get around the reviews of hosted services, uploads
    or file access. The summary is the question on the card and the details are the lines under it. The risk
    is destructive when the operation deletes or destroys something outside the agent's own folder, for the
    reason given. Only such operations, and those that nobody can judge, reach the person, unless each one must be
    approved (required), as the provider's organisation may want it (managed).`),
  schema: z.strictObject({
    summary: trimmedText(160),
    details: z.array(z.string().min(1).max(4000)).min(1).max(8),
    risk: z.enum(['routine', 'destructive']).optional(),
    command: z.string().min(1).max(4000).optional(),
    programs: z.array(z.string().min(1).max(60)).max(12).optional(),
    reason: z.string().min(1).max(160).optional(),
    required: flag,
    managed: flag,
  }),
} satisfies ToolRecord
