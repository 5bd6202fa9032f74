import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { AgentRunRequest, ModelInfo } from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'
import { newReason, TextError } from '@/base/text-error'
import type { RunContext } from '../contract'
import { INSTRUCTIONS } from '../editor-context'
import { SessionTable, sessionEntry } from '../session-table'
import type { CodexConnection } from './connection'
import { askCodex, type CodexDefaults, checkCodex, greetCodex, listCodexModels } from './discovery'
import { EDITOR_TOOL } from './editor-tool'
import { canContainCodex, SANDBOX_NAME } from './sandbox'

const DELETE_MS = 10_000

const SANDBOX_INSTRUCTIONS =
  'Shell commands read only the project and its media, write only `authoring` and temporary files, and reach no host. Ask to run one outside the sandbox when the request needs more.'

export interface CodexThread {
  id: string
  /** It remembers the earlier turns of the conversation. */
  isResumed: boolean
  /** It has no sandbox that works, and so asks before each step. */
  asksAlways: boolean
  defaults: CodexDefaults
  models: readonly ModelInfo[]
}

/** Which thread of Codex belongs to which conversation, over restarts. */
export type CodexThreads = Pick<SessionTable, 'get' | 'set'>

const openedSchema = z.object({
  thread: z.object({ id: z.string() }),
  activePermissionProfile: z.object({ id: z.string() }).nullish(),
})

export function codexThreads({ dataFolder }: { dataFolder: string }): CodexThreads {
  return new SessionTable(join(dataFolder, 'codex-threads.json'))
}

/** The thread of the conversation, which an earlier process may have begun. */
export async function openCodexThread(
  connection: CodexConnection,
  run: RunContext,
  threads: CodexThreads,
): Promise<CodexThread> {
  await greetCodex(connection)
  const defaults = await checkCodex(connection)
  const models = await listCodexModels(connection).catch(() => [])
  const hasFullAccess = run.request.approvalMode === 'full-access'
  const asksAlways = !hasFullAccess && !(await canContainCodex(run.executable))
  const settings = threadSettings(run, asksAlways)
  const key = sessionEntry(run)
  const threadId = threads.get(key)
  const resumed =
    threadId &&
    (await connection
      .request('thread/resume', { ...settings, threadId, excludeTurns: true })
      .catch(() => undefined))
  const start = () => connection.request('thread/start', { ...settings, dynamicTools: [EDITOR_TOOL] })
  const { thread, activePermissionProfile } = openedSchema.parse(resumed || (await start()))
  // An older Codex or a managed policy may leave our sandbox out.
  if (settings.permissions && activePermissionProfile?.id !== settings.permissions) {
    throw new TextError(newReason('errors.agentSandbox', { agent: 'Codex' }))
  }
  threads.set(key, thread.id)
  return { id: thread.id, isResumed: !!resumed, asksAlways, defaults, models }
}

/** A thread goes on with the last model and effort unless its turn names others. */
export function modelOfTurn(
  { modelId, reasoningEffort }: AgentRunRequest,
  { defaults, models }: Pick<CodexThread, 'defaults' | 'models'>,
): { model?: string; effort?: string } {
  const model = modelId ?? defaults.model ?? models.find(({ isDefault }) => isDefault)?.id
  const ownEffort = modelId ? undefined : defaults.model_reasoning_effort
  const usualEffort = models.find(({ id }) => id === model)?.defaultReasoningEffort
  const effort = reasoningEffort ?? ownEffort ?? usualEffort
  return { ...(model && { model }), ...(effort && { effort }) }
}

/** Removes the conversation's thread, and what Codex kept of it. */
export async function forgetCodexThread(
  threads: CodexThreads,
  key: string,
  findExecutable: () => Promise<string | undefined>,
): Promise<void> {
  const threadId = threads.get(key)
  if (threadId === undefined) return
  threads.set(key, null)
  const executable = await findExecutable()
  if (executable === undefined) return
  const signal = AbortSignal.timeout(DELETE_MS)
  await askCodex(executable, tmpdir(), signal, (codex) => codex.request('thread/delete', { threadId }))
}

/** In full access nothing holds Codex back; what it still asks, the person answers. */
function threadSettings({ cwd, workspace, request }: RunContext, asksAlways: boolean) {
  const hasSandbox = request.approvalMode !== 'full-access' && !asksAlways
  const rights = hasSandbox
    ? {
        permissions: SANDBOX_NAME,
        approvalPolicy: 'on-request',
        runtimeWorkspaceRoots: workspace.writableRoots,
      }
    : {
        sandbox: 'danger-full-access',
        approvalPolicy: asksAlways ? 'untrusted' : 'never',
        permissions: undefined,
      }
  const developerInstructions = hasSandbox ? `${INSTRUCTIONS}\n${SANDBOX_INSTRUCTIONS}` : INSTRUCTIONS
  // Codex can also have its questions answered by a model.
  return { cwd, developerInstructions, approvalsReviewer: 'user', ...rights }
}
