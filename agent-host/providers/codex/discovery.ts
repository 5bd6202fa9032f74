/*
 * Starts a Codex process for a single question about its settings, account or models, and closes
 * it afterwards. `askCodex` owns that process: it greets first, then runs the callback it was
 * given, and closes the connection on success, failure and abort alike. `discoverCodex` uses it to
 * check the settings and the account before it lists the models. The list is gathered page by page
 * and is returned whole or not at all.
 */
import { effortIdSchema, type ModelInfo, modelListSchema } from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'
import { newReason } from '@/base/text-error'
import { rejection } from '../../shared-query'
import { providerEnvironment } from '../environment'
import { UnfitAgentError } from '../provider-errors'
import { CodexClosedError, CodexConnection } from './connection'
import { checkCodexPolicy, codexArguments } from './settings'

/**
 * With 100 models asked for on a page, this reaches 300. A cursor that is left after the third
 * page makes the listing fail.
 */
const MAX_PAGES = 3

const pageSchema = z.object({
  data: z.array(
    z.object({
      model: z.string(),
      displayName: z.string(),
      description: z.string().nullish(),
      isDefault: z.boolean().nullish(),
      hidden: z.boolean().nullish(),
      supportedReasoningEfforts: z.array(z.object({ reasoningEffort: z.string() })).nullish(),
      defaultReasoningEffort: z.string().nullish(),
    }),
  ),
  nextCursor: z.string().nullish(),
})

const settingsSchema = z.object({
  config: z.object({ model: z.string().nullish(), model_reasoning_effort: z.string().nullish() }),
})

/** What the person set for all their work with Codex. */
export type CodexDefaults = z.infer<typeof settingsSchema>['config'] & {
  /** Else a key of the person's own leads to the model service. */
  hasAccount: boolean
}

const accountSchema = z.object({ account: z.object({}).nullish(), requiresOpenaiAuth: z.boolean() })

/** The models of an installed Codex. */
export function discoverCodex(executable: string, cwd: string, signal: AbortSignal): Promise<ModelInfo[]> {
  return askCodex(executable, cwd, signal, async (connection) => {
    await checkCodex(connection)
    return listCodexModels(connection)
  })
}

/** Asks a process of its own, which runs no turn. */
export async function askCodex<Answer>(
  executable: string,
  cwd: string,
  signal: AbortSignal,
  ask: (connection: CodexConnection) => Promise<Answer>,
): Promise<Answer> {
  signal.throwIfAborted()
  const place = { executable, args: codexArguments(), cwd, env: providerEnvironment(executable) }
  // Requests from the process are all refused here. The callback can name `connection` before it
  // is assigned, because messages arrive only after the constructor has returned.
  const connection = new CodexConnection(place, { onRequest: (id) => connection.reject(id) })
  try {
    const answer = greetCodex(connection).then(() => ask(connection))
    // An abort ends the wait while `ask` may still be pending. Closing then rejects its open
    // requests, and as the race already listens to `answer`, that late rejection doesn't go
    // unhandled.
    return await Promise.race([answer, rejection(signal)])
  } finally {
    await connection.close()
  }
}

/** Must come before any other request. */
export async function greetCodex(connection: CodexConnection): Promise<void> {
  const introduction = {
    clientInfo: { name: 'quobrix_studio', version: '0.1.0' },
    capabilities: { experimentalApi: true },
  }
  // Only the end of the process becomes an `UnfitAgentError`. An error that Codex sends as its
  // answer is passed on unchanged.
  await connection.request('initialize', introduction).catch((error) => {
    if (!(error instanceof CodexClosedError)) throw error
    // An older one ends at settings that it doesn't know.
    throw new UnfitAgentError(newReason('errors.codexUnstarted', { said: error.said.slice(0, 300) }))
  })
  connection.notify('initialized')
}

/** Fails unless Codex can work for us: its settings allow it, and somebody is signed in. */
export async function checkCodex(connection: CodexConnection): Promise<CodexDefaults> {
  const settings = await connection.request('config/read', { includeLayers: false })
  checkCodexPolicy(settings)
  const { account, requiresOpenaiAuth } = accountSchema.parse(await connection.request('account/read', {}))
  // Codex lists its models without an account, too.
  if (!account && requiresOpenaiAuth) throw new Error('Sign in to Codex to use it here.')
  // With `requiresOpenaiAuth` true, an account is certain here, as the check above has thrown
  // otherwise. With it false, `hasAccount` is false even if Codex reports an account.
  return { ...settingsSchema.parse(settings).config, hasAccount: requiresOpenaiAuth }
}

export async function listCodexModels(connection: Pick<CodexConnection, 'request'>): Promise<ModelInfo[]> {
  // Keyed by model, so one that comes again on a later page replaces its entry but keeps its first
  // place in the order.
  const models = new Map<string, z.input<typeof modelListSchema>[number]>()
  const cursors = new Set<string>()
  let cursor: string | null = null
  for (let page = 0; page < MAX_PAGES; page++) {
    const params = { limit: 100, includeHidden: false, cursor }
    const { data, nextCursor } = pageSchema.parse(await connection.request('model/list', params))
    for (const model of data) if (!model.hidden) models.set(model.model, modelEntry(model))
    if (!nextCursor) return modelListSchema.parse([...models.values()])
    // A cursor that was seen before would lead through the same pages again, as in a, b, a. It
    // ends in the error below, not in a partial list.
    if (cursors.has(nextCursor)) break
    cursors.add(nextCursor)
    cursor = nextCursor
  }
  throw new Error('The model list could not be loaded completely. Try refreshing.')
}

function modelEntry(model: z.infer<typeof pageSchema>['data'][number]) {
  // Efforts that the protocol doesn't know are left out one by one, so that a new one in Codex
  // doesn't make the whole list fail its check. An unknown default is omitted in the same way.
  const isEffort = (effort: string | null | undefined): effort is string =>
    effortIdSchema.safeParse(effort).success
  const efforts = model.supportedReasoningEfforts?.map(({ reasoningEffort }) => reasoningEffort) ?? []
  return {
    id: model.model,
    label: model.displayName,
    description: model.description ?? '',
    isDefault: model.isDefault ?? false,
    reasoningEfforts: efforts.filter(isEffort),
    ...(isEffort(model.defaultReasoningEffort) && { defaultReasoningEffort: model.defaultReasoningEffort }),
    reasoningEffortsKnown: true,
  }
}
