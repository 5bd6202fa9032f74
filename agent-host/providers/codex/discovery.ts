import { effortIdSchema, type ModelInfo, modelListSchema } from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'
import { rejection } from '../../shared-query'
import { providerEnvironment } from '../environment'
import { CodexConnection } from './connection'
import { checkCodexPolicy, codexArguments } from './settings'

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

/** The models of an installed Codex, asked of a process of its own. */
export async function discoverCodex(
  executable: string,
  cwd: string,
  signal: AbortSignal,
): Promise<ModelInfo[]> {
  signal.throwIfAborted()
  const place = { executable, args: codexArguments(undefined), cwd, env: providerEnvironment(executable) }
  const connection = new CodexConnection(place, { onRequest: (id) => connection.reject(id) })
  try {
    const models = greetCodex(connection).then(() => listCodexModels(connection))
    return await Promise.race([models, rejection(signal)])
  } finally {
    await connection.close()
  }
}

/** Must come before any other request. */
export async function greetCodex(connection: CodexConnection): Promise<void> {
  await connection.request('initialize', {
    clientInfo: { name: 'quobrix_studio', version: '0.1.0' },
    capabilities: { experimentalApi: true },
  })
  connection.notify('initialized')
  checkCodexPolicy(await connection.request('config/read', { includeLayers: false }))
}

export async function listCodexModels(connection: Pick<CodexConnection, 'request'>): Promise<ModelInfo[]> {
  const models = new Map<string, z.input<typeof modelListSchema>[number]>()
  const cursors = new Set<string>()
  let cursor: string | null = null
  for (let page = 0; page < MAX_PAGES; page++) {
    const params = { limit: 100, includeHidden: false, cursor }
    const { data, nextCursor } = pageSchema.parse(await connection.request('model/list', params))
    for (const model of data) if (!model.hidden) models.set(model.model, modelEntry(model))
    if (!nextCursor) return modelListSchema.parse([...models.values()])
    if (cursors.has(nextCursor)) break
    cursors.add(nextCursor)
    cursor = nextCursor
  }
  throw new Error('The model list could not be loaded completely. Try refreshing.')
}

function modelEntry(model: z.infer<typeof pageSchema>['data'][number]) {
  const isEffort = (effort: string | null | undefined) => effortIdSchema.safeParse(effort).success
  const efforts = model.supportedReasoningEfforts?.map(({ reasoningEffort }) => reasoningEffort) ?? []
  return {
    id: model.model,
    label: model.displayName,
    description: model.description ?? '',
    isDefault: model.isDefault ?? false,
    reasoningEfforts: efforts.filter(isEffort),
    ...(isEffort(model.defaultReasoningEffort) && { defaultReasoningEffort: model.defaultReasoningEffort! }),
    reasoningEffortsKnown: true,
  }
}
