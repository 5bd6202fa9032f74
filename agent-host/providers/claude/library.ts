import { pathToFileURL } from 'node:url'
import { effortIdSchema, type ModelInfo, modelListSchema } from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'
import type { ProviderOperation } from '../../provider-approvals'
import { rejection } from '../../shared-query'
import type { TurnMessage } from '../turn'
import { PromptStream, type UserMessage } from './prompt-stream'

/** What we need of the library that drives an installed Claude Code. */
export interface ClaudeLibrary {
  query(session: {
    prompt: AsyncIterable<UserMessage>
    options: object
    /** A session of earlier runs to take up again. */
    resume?: string
    /** Asks before an operation that the options neither allow nor refuse. */
    permit?(operation: ProviderOperation, callId: string): Promise<boolean>
  }): ClaudeQuery
}

/** A session at work; reading it gives what it tells of its turns. */
export interface ClaudeQuery extends AsyncIterable<TurnMessage> {
  supportedModels(): Promise<unknown>
  interrupt(): Promise<void>
  close(): Promise<void>
}

export async function loadClaudeLibrary(file: string | undefined): Promise<ClaudeLibrary> {
  const library =
    file && ((await import(/* @vite-ignore */ pathToFileURL(file).href)) as Partial<ClaudeLibrary>)
  if (!library || typeof library.query !== 'function') {
    throw new Error('The library that drives Claude Code is missing. Update Quobrix, then refresh.')
  }
  return library as ClaudeLibrary
}

const modelsSchema = z
  .array(
    z.object({
      value: z.string(),
      displayName: z.string().min(1).max(160),
      description: z.string().max(1000).optional(),
      supportedEffortLevels: z.array(z.string().max(40)).max(20).optional(),
    }),
  )
  .max(300)

export async function listClaudeModels(
  library: ClaudeLibrary,
  { executable, cwd, env }: { executable: string; cwd: string; env: Record<string, string> },
  signal: AbortSignal,
): Promise<ModelInfo[]> {
  signal.throwIfAborted()
  const prompt = new PromptStream()
  const abortController = new AbortController()
  const abort = () => abortController.abort(signal.reason)
  signal.addEventListener('abort', abort, { once: true })
  const place = { pathToClaudeCodeExecutable: executable, cwd, env }
  const own = { settingSources: [], strictMcpConfig: true, persistSession: false, abortController }
  const query = library.query({ prompt, options: { ...place, ...own } })
  try {
    return claudeModelEntries(await Promise.race([query.supportedModels(), rejection(signal)]))
  } finally {
    signal.removeEventListener('abort', abort)
    prompt.close()
    await query.close()
  }
}

export function claudeModelEntries(models: unknown): ModelInfo[] {
  return modelListSchema.parse(
    modelsSchema
      .parse(models)
      .map(({ value, displayName, description = '', supportedEffortLevels = [] }) => ({
        ...{ id: value, label: displayName, description, isDefault: false, reasoningEffortsKnown: true },
        reasoningEfforts: supportedEffortLevels.filter((level) => effortIdSchema.safeParse(level).success),
      })),
  )
}
