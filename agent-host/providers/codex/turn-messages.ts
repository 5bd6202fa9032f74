/*
 * Turns the notices Codex sends during a turn into the turn messages that the providers share. A
 * notice is looked up by its method, checked against the schema for that method and then mapped to
 * a text, state, plan, usage or end message. Failures go through one function that sorts them into
 * refused sign-in, lost connection or something else, and a refused sign-in ends the turn even if
 * Codex means to retry. Nothing is kept between calls, so the pieces of a text belong together by
 * their item id alone.
 */
import { z } from 'zod'
import { newReason, TextError } from '@/base/text-error'
import { workingStatus } from '../contract'
import { RefusedAccountError } from '../provider-errors'
import { headlineOf, type TurnMessage } from '../turn'
import { type CodexItem, codexItemSchema, describeCodexItem } from './items'

/**
 * Fits an object keyed by the kind of error, such as `{ responseStreamDisconnected: {
 * httpStatusCode: 503 } }`. A plain string such as `unauthorized` does not fit and is compared
 * separately.
 */
const httpErrorSchema = z.record(z.string(), z.object({ httpStatusCode: z.number().nullish() }))

const turnErrorSchema = z.object({ message: z.string(), codexErrorInfo: z.unknown() })

const CONNECTION_ERRORS = [
  'httpConnectionFailed',
  'responseStreamConnectionFailed',
  'responseStreamDisconnected',
]

const text = z.string()

/** What Codex tells of a turn, by its method. */
const NOTICES = {
  'item/started': z.object({ item: codexItemSchema }),
  'item/completed': z.object({ item: codexItemSchema }),
  'item/agentMessage/delta': z.object({ itemId: text, delta: text }),
  'turn/plan/updated': z.object({
    plan: z.array(z.object({ step: text, status: z.enum(['pending', 'inProgress', 'completed']) })),
  }),
  'thread/tokenUsage/updated': z.object({
    tokenUsage: z.object({
      /** Of the last request to the model. */
      last: z.object({
        inputTokens: z.number(),
        cachedInputTokens: z.number(),
        outputTokens: z.number(),
        reasoningOutputTokens: z.number(),
      }),
    }),
  }),
  error: z.object({ error: turnErrorSchema, willRetry: z.boolean() }),
  'turn/completed': z.object({
    turn: z.object({ status: text, error: turnErrorSchema.nullish() }),
  }),
}

/** Steps of the model itself, which show in the state line. */
const STATES: Readonly<Record<string, 'thinking' | 'compacting'>> = {
  reasoning: 'thinking',
  contextCompaction: 'compacting',
}

/**
 * Pairs each method with its own params, so that the switch on `method` also narrows `params`.
 */
type Notice = {
  [Method in keyof typeof NOTICES]: { method: Method; params: z.infer<(typeof NOTICES)[Method]> }
}[keyof typeof NOTICES]

/** Nothing for what this client has no use for. */
export function readTurnMessage(method: string, params: unknown, cwd: string): TurnMessage | undefined {
  // An own-key check, since a method called `toString` would otherwise be found on the prototype.
  // Unknown methods are passed over here, while a known one with params that don't fit throws in
  // `parse`.
  if (!Object.hasOwn(NOTICES, method)) return undefined
  const read = NOTICES[method as keyof typeof NOTICES].parse(params)
  return turnMessage({ method, params: read } as Notice, cwd)
}

function turnMessage({ method, params }: Notice, cwd: string): TurnMessage | undefined {
  switch (method) {
    case 'item/agentMessage/delta':
      return { type: 'text', itemId: params.itemId, text: params.delta, mode: 'append' }
    case 'item/started':
      return stateOf(params.item) ?? describeCodexItem(params.item, true, cwd)
    case 'item/completed': {
      const { id, type, text, summary } = params.item
      // For an item type outside `STATES` this yields nothing, even if it has a summary.
      if (summary?.length) return stateOf(params.item)
      if (type !== 'agentMessage') return describeCodexItem(params.item, false, cwd)
      // The whole text takes the place of the deltas sent under the same item id.
      return text ? { type: 'text', itemId: id, text, mode: 'replace', final: true } : undefined
    }
    case 'turn/plan/updated': {
      const steps = params.plan.map(({ step, status }) => ({
        title: step,
        status: status === 'inProgress' ? ('in_progress' as const) : status,
      }))
      return { type: 'plan', steps }
    }
    case 'thread/tokenUsage/updated': {
      const { inputTokens, cachedInputTokens, outputTokens, reasoningOutputTokens } = params.tokenUsage.last
      const cached = { cacheReadTokens: cachedInputTokens, reasoningTokens: reasoningOutputTokens }
      return { type: 'usage', usage: { inputTokens, outputTokens, ...cached } }
    }
    case 'error': {
      // Built before `willRetry` is looked at, because its class matters too: a 503 with a retry
      // ahead shows as retrying, a 401 ends the turn.
      const failure = codexFailure(params.error)
      // Codex would try a refused key six times.
      if (!params.willRetry || failure instanceof RefusedAccountError) return { type: 'end', error: failure }
      return workingStatus('Codex', 'retrying')
    }
    case 'turn/completed': {
      const { status, error } = params.turn
      // A status other than `completed` counts as a failure even without an error; `codexFailure`
      // then supplies a general reason.
      return { type: 'end', ...(status !== 'completed' && { error: codexFailure(error) }) }
    }
  }
}

function stateOf({ type, summary }: CodexItem): TurnMessage | undefined {
  const activity = STATES[type]
  if (!activity) return undefined
  const thought = headlineOf(summary?.at(-1) ?? '')
  return { ...workingStatus('Codex', activity), ...(thought && { thought }) }
}

/** Why a turn failed, as the person reads it. */
function codexFailure(error: z.infer<typeof turnErrorSchema> | null | undefined): Error {
  if (!error) return new TextError(newReason('errors.agentEnded', { agent: 'Codex' }))
  const { message, codexErrorInfo } = error
  // Takes the first kind named in the info. If the info doesn't fit the schema, both `kind` and
  // `info` stay undefined and the checks below fall through.
  const [kind, info] = Object.entries(httpErrorSchema.safeParse(codexErrorInfo).data ?? {})[0] ?? []
  const status = info?.httpStatusCode
  // Has to come before the connection check: a `responseStreamDisconnected` with status 403 is a
  // refused sign-in, not a lost connection.
  if (codexErrorInfo === 'unauthorized' || status === 401 || status === 403) {
    return new RefusedAccountError(newReason('errors.agentSignInRefused', { agent: 'Codex' }))
  }
  // With a status the server did answer, so a 503 goes on to show the message from Codex instead.
  if (kind && CONNECTION_ERRORS.includes(kind) && !status) {
    return new TextError(newReason('errors.agentOffline', { agent: 'Codex' }))
  }
  return new TextError(message ? { message } : newReason('errors.agentUnfinished', { agent: 'Codex' }))
}
