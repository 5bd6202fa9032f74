import { randomUUID } from 'node:crypto'
import type { ProviderOperation } from '../../provider-approvals'
import type { RunContext } from '../contract'
import { permitOperation } from '../permit-operation'
import { askProviderQuestions } from '../questions'
import type { CopilotSandbox } from './sandbox'

/** What Copilot wants to do; most kinds name it as we do. */
export interface PermissionRequest extends ProviderOperation {
  toolCallId?: string
  /** Of the kind `mcp`, whose tools are named after it. */
  serverName?: string
}

export type PermissionAnswer = { kind: 'approve-once' } | { kind: 'reject'; feedback: string }

/** Without a word on it the turn would end. */
const DECLINED = { kind: 'reject', feedback: 'The person did not allow this.' } as const

export async function permitCopilot(
  run: RunContext | undefined,
  { toolCallId, serverName, ...request }: PermissionRequest,
  sandbox?: CopilotSandbox,
): Promise<PermissionAnswer> {
  if (!run) return DECLINED
  const { toolName = '' } = request
  const isNamed = toolName.startsWith(`${serverName}-`)
  const operation =
    request.kind === 'mcp'
      ? { ...request, kind: 'custom-tool', toolName: isNamed ? toolName : `${serverName}-${toolName}` }
      : { ...request, isContained: sandbox !== undefined }
  // One call of a tool may need several permissions.
  const { fullCommandText, fileName, path, url } = request
  const key = [
    'copilot',
    toolCallId ?? randomUUID(),
    request.kind,
    fullCommandText ?? fileName ?? path ?? url,
  ].join(':')
  const allowedBy = await permitOperation(run, operation, key)
  // With a bypass Copilot runs the command outside by itself.
  if (allowedBy && toolCallId && request.kind === 'shell' && !request.requestSandboxBypass) {
    await sandbox?.begin(toolCallId, allowedBy === 'person')
  }
  return allowedBy && !run.signal.aborted ? { kind: 'approve-once' } : DECLINED
}

export interface UserInputRequest {
  question: string
  choices?: string[]
  allowFreeform?: boolean
}

export async function askForCopilot(
  run: RunContext | undefined,
  { question, choices = [], allowFreeform = true }: UserInputRequest,
): Promise<{ answer: string; wasFreeform: boolean }> {
  const options = choices.map((label) => ({ label }))
  const asked = { id: 'answer', question, options, allowOther: allowFreeform }
  const answer = (run && (await askProviderQuestions(run, [asked])))?.answer
  if (answer === undefined)
    return { answer: 'The person gave no answer. Go on without one.', wasFreeform: true }
  return { answer, wasFreeform: !choices.includes(answer) }
}
