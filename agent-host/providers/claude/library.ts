/*
 * Loads the agent SDK from a path given at run time and asks it for the account and its models.
 * Listing opens a session whose prompt stream stays empty, so no turn is started, puts two
 * questions to it and closes it again. Answers arrive as unknown and are used only once a schema
 * has accepted them.
 */
import { pathToFileURL } from 'node:url'
import { effortIdSchema, type ModelInfo, modelListSchema } from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'
import { rejection } from '../../shared-query'
import { PromptStream, type UserMessage } from './prompt-stream'

/** What we use of `@anthropic-ai/claude-agent-sdk`, which drives an installed Claude Code. */
export interface ClaudeLibrary {
  query(session: { prompt: AsyncIterable<UserMessage>; options: object }): ClaudeQuery
}

/** A session at work; reading it gives its messages. */
export interface ClaudeQuery extends AsyncIterable<unknown> {
  accountInfo(): Promise<unknown>
  supportedModels(): Promise<unknown>
  setModel(model: string | undefined): Promise<void>
  applyFlagSettings(settings: { effortLevel: string | null }): Promise<void>
  /** Takes back a message that waits for its turn. Not every version can. */
  cancelAsyncMessage?(uuid: string): Promise<unknown>
  interrupt(): Promise<unknown>
  close(): void
}

/**
 * An absolute path must become a file URL, since import() would read a Windows drive letter as a
 * scheme. The cast checks nothing.
 */
export async function loadClaudeLibrary(file: string): Promise<ClaudeLibrary> {
  return (await import(/* @vite-ignore */ pathToFileURL(file).href)) as ClaudeLibrary
}

const accountSchema = z.object({ apiKeySource: z.string().nullish(), tokenSource: z.string().nullish() })

/**
 * One entry outside these limits fails the whole list, because parse throws.
 */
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

/** Fails for want of a sign-in, which the list itself doesn't need. */
export async function listClaudeModels(
  library: ClaudeLibrary,
  { executable, cwd, env }: { executable: string; cwd: string; env: Record<string, string> },
  signal: AbortSignal,
): Promise<ModelInfo[]> {
  // A listener added to a signal that has already aborted never fires, so that case is settled
  // first.
  signal.throwIfAborted()
  const prompt = new PromptStream()
  const abortController = new AbortController()
  const abort = () => abortController.abort(signal.reason)
  signal.addEventListener('abort', abort, { once: true })
  const place = { pathToClaudeCodeExecutable: executable, cwd, env }
  const own = { settingSources: [], strictMcpConfig: true, persistSession: false, abortController }
  const query = library.query({ prompt, options: { ...place, ...own } })
  try {
    const answers = Promise.all([query.accountInfo(), query.supportedModels()])
    const [account, models] = await Promise.race([answers, rejection(signal)])
    const { apiKeySource, tokenSource } = accountSchema.parse(account)
    // A null key source with 'none' throws; a missing tokenSource passes.
    if (!apiKeySource && tokenSource === 'none') throw new Error('Claude Code is not logged in.')
    return claudeModelEntries(models)
  } finally {
    // Runs on failure too: the caller's signal may outlive this query, and closing the prompt lets
    // its reader finish.
    signal.removeEventListener('abort', abort)
    prompt.close()
    query.close()
  }
}

/**
 * Effort levels that the protocol's schema refuses are dropped singly, so an unfamiliar one
 * doesn't cost the model its entry.
 */
function claudeModelEntries(models: unknown): ModelInfo[] {
  return modelListSchema.parse(
    modelsSchema
      .parse(models)
      .map(({ value, displayName, description = '', supportedEffortLevels = [] }) => ({
        id: value,
        label: displayName,
        description,
        isDefault: false,
        reasoningEffortsKnown: true,
        reasoningEfforts: supportedEffortLevels.filter((level) => effortIdSchema.safeParse(level).success),
      })),
  )
}
