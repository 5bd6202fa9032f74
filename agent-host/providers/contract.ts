import { join } from 'node:path'
import type { ToolReceipt } from '@quobrix/agent-core/records'
import type { ToolArgs } from '@quobrix/agent-core/tools/catalogue'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import type {
  AgentHostEvent,
  AgentRunRequest,
  AgentWorkspaceRoots,
  ModelInfo,
  ProviderInfo,
} from '@quobrix/desktop-bridge/agent-host-protocol'
import { runText } from '@/base/run-texts'
import type { RunLog } from '../run-log'
import type { UsageReport } from '../usage-totals'

/** A coding agent as it was found on this machine. */
export interface Installation {
  provider: ProviderInfo
  executable?: string
  models?: ModelInfo[]
}

/** How the `quobrix` commands of a coding agent reach the open app. */
export interface CommandLineAttachment {
  socket: string
  token: string
  /** Holds the `quobrix` command. */
  bin: string
  toolbelt?: { bin: string }
}

/** An edit may wait for the person, or render for hours. */
const LONGEST_CALL_MS = 24 * 60 * 60 * 1000

/** Our commands as an MCP server, for agents that would rather not run them in a shell. */
export function editorServer({ bin, socket, token }: CommandLineAttachment) {
  const env = { QUOBRIX_SOCKET: socket, QUOBRIX_TOKEN: token }
  return { command: join(bin, 'quobrix'), args: ['mcp'], env, timeout: LONGEST_CALL_MS }
}

type WithoutRun<Event> = Event extends { runId: string } ? Omit<Event, 'runId'> : never

/** What an adapter may tell about its run. */
export type ProviderEvent = WithoutRun<
  Extract<AgentHostEvent, { type: 'plan' | 'timing' | 'model' | 'status' | 'runtime' | 'text' }>
>

/** The state line while the agent works. */
export function workingStatus(
  agent: string,
  activity: 'waiting' | 'thinking' | 'responding' | 'compacting' | 'retrying' | 'settling',
) {
  return { type: 'status', status: 'working', ...runText(activity, { agent }), activity } as const
}

/** The question on the card that shows an operation to the person. */
export type OperationPrompt = ToolArgs<'request_agent_access'>

export interface EditorCalls {
  signal: AbortSignal
  invoke(
    tool: ToolName,
    args: Record<string, unknown>,
    callId: string,
    purpose?: string,
    sequence?: string,
  ): Promise<ToolReceipt>
}

export interface RunContext extends EditorCalls {
  request: AgentRunRequest
  executable: string
  /** The project's folder. */
  cwd: string
  workspace: AgentWorkspaceRoots
  skillPack?: string
  log: RunLog
  /** What the editor shows now, for the prompt. */
  editorContext: string
  emit(event: ProviderEvent): boolean
  /** Whether the person lets the operation happen. */
  approveNative(prompt: OperationPrompt, callId: string): Promise<boolean>
  addUsage(report: UsageReport): void
}

/** One coding agent at work; it may serve several runs of a conversation. */
export interface ProviderRuntime {
  matches(context: RunContext): boolean
  /** One turn, to its end. */
  run(context: RunContext): Promise<void>
  /** Ends its process too, by force when that does not go by itself. */
  close(): Promise<void>
  /** False when the running turn can't take the message now. */
  steer(text: string): Promise<boolean>
  /** Stops the running turn; true when the session lives on. */
  interrupt(): Promise<boolean>
}

/** Equal for runs that one session can serve: its folders and rights were fixed when it began. */
export function sessionKey({ request, executable, cwd }: RunContext): string {
  const { providerId, conversationId, scope, approvalMode } = request
  const hasFullAccess = approvalMode === 'full-access'
  return JSON.stringify([
    ...[providerId, executable, cwd, conversationId ?? request.runId],
    ...[scope.accountKey, scope.workspaceId, scope.projectId, hasFullAccess],
  ])
}
