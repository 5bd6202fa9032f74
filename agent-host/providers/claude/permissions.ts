import { z } from 'zod'
import type { ProviderOperation } from '../../provider-approvals'
import type { RunContext } from '../contract'
import { permitOperation } from '../permit-operation'
import { askProviderQuestions } from '../questions'

/** What Claude Code tells besides the tool and its input. */
export interface PermissionDetails {
  toolUseID: string
  /** Set when a rule of the person's organisation wants the question. */
  matchedAskRule?: object
}

/** Of a command: runs it outside the sandbox. */
const OUTSIDE = 'dangerouslyDisableSandbox'

export type PermissionAnswer =
  { behavior: 'allow'; updatedInput: Record<string, unknown> } | { behavior: 'deny'; message: string }

const questionsSchema = z.object({
  questions: z.array(
    z.object({
      question: z.string(),
      header: z.string().optional(),
      options: z.array(z.object({ label: z.string(), description: z.string().optional() })).optional(),
    }),
  ),
})

/** Answers Claude Code when it may not go on by itself: it wants to use a tool, or has a question. */
export async function answerClaude(
  run: RunContext,
  tool: string,
  input: Record<string, unknown>,
  { toolUseID, matchedAskRule }: PermissionDetails,
  isContained: boolean,
): Promise<PermissionAnswer> {
  const key = `claude:${toolUseID}`
  if (tool === 'AskUserQuestion') {
    const questions = questionsSchema
      .parse(input)
      .questions.map((question) => ({ ...question, id: question.question, allowOther: true }))
    const answers = await askProviderQuestions(run, questions, key)
    return answers
      ? { behavior: 'allow', updatedInput: { ...input, answers } }
      : { behavior: 'deny', message: 'The person gave no answer. Go on without one.' }
  }
  const operation = { ...operationOf(tool, input), managedApprovalRequired: matchedAskRule !== undefined }
  const isCommand = operation.kind === 'shell' && isContained
  const requestSandboxBypass = isCommand && input[OUTSIDE] === true
  const allowedBy = await permitOperation(
    run,
    { ...operation, isContained: isCommand, requestSandboxBypass },
    key,
  )
  if (!allowedBy) return { behavior: 'deny', message: 'The person did not allow this.' }
  // What the person is asked about would mostly fail inside.
  const updatedInput = isCommand ? { ...input, [OUTSIDE]: allowedBy === 'person' } : input
  return { behavior: 'allow', updatedInput }
}

function operationOf(tool: string, input: Record<string, unknown>): ProviderOperation {
  const field = (name: string) => (typeof input[name] === 'string' ? input[name] : undefined)
  switch (tool) {
    case 'Bash':
      return { kind: 'shell', fullCommandText: field('command'), intention: field('description') }
    case 'Read':
    case 'Glob':
    case 'Grep':
      return { kind: 'read', path: field('file_path') ?? field('path') ?? '.' }
    case 'Edit':
    case 'Write':
      return { kind: 'write', fileName: field('file_path') }
    case 'SandboxNetworkAccess':
      return { kind: 'host', url: field('host') }
    case 'WebFetch':
      return { kind: 'url', url: field('url') }
    default:
      // Named after its server, as ours are: quobrix-execute.
      return { kind: 'custom-tool', toolName: tool.replace(/^mcp__(.+?)__/, '$1-') }
  }
}
