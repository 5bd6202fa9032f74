import { z } from 'zod'
import { describeCommand, relativeText, safeFolders } from '../../provider-approvals'
import type { OperationPrompt, RunContext } from '../contract'
import { askProviderQuestions } from '../questions'
import type { RequestId } from './connection'

const text = z.string().nullish()

const approvalSchema = z.object({
  command: z.union([z.string(), z.array(z.string())]).nullish(),
  cwd: text,
  reason: text,
  grantRoot: text,
  permissions: z.record(z.string(), z.unknown()).nullish(),
  networkApprovalContext: z.object({ host: text }).nullish(),
})

type Approval = z.infer<typeof approvalSchema>

const questionsSchema = z.object({
  questions: z.array(
    z.object({
      id: z.string(),
      header: text,
      question: z.string(),
      options: z.array(z.object({ label: z.string(), description: text })).nullish(),
      isOther: z.boolean().nullish(),
      isSecret: z.boolean().nullish(),
    }),
  ),
})

const COMMAND = 'item/commandExecution/requestApproval'
const FILES = 'item/fileChange/requestApproval'
const PERMISSIONS = 'item/permissions/requestApproval'
const QUESTIONS = 'item/tool/requestUserInput'

/** The answer to a request of Codex; nothing for one that this client does not know. */
export async function answerCodexRequest(
  run: RunContext,
  id: RequestId,
  method: string,
  params: unknown,
): Promise<object | undefined> {
  if (method === QUESTIONS) return answerQuestions(run, id, params)
  if (method !== COMMAND && method !== FILES && method !== PERMISSIONS) return undefined
  const asked = approvalSchema.parse(params)
  const isApproved = await run.approveNative(describeCodexApproval(method, asked, run), `codex:${id}`)
  run.signal.throwIfAborted()
  if (method !== PERMISSIONS) return { decision: isApproved ? 'accept' : 'decline' }
  return { permissions: isApproved ? (asked.permissions ?? {}) : {}, scope: 'turn' }
}

async function answerQuestions(run: RunContext, id: RequestId, params: unknown): Promise<object> {
  const { questions } = questionsSchema.parse(params)
  // What is secret never goes through the conversation.
  const open = questions.filter(({ isSecret }) => !isSecret)
  const asked = open.map(({ id, header, question, options, isOther }) => ({
    ...{ id, question, header: header ?? undefined, allowOther: isOther ?? false },
    options: options?.map(({ label, description }) => ({ label, description: description ?? undefined })),
  }))
  const answers = new Map(Object.entries((await askProviderQuestions(run, asked, `codex:${id}`)) ?? {}))
  const answerOf = (question: string) => ({ answers: answers.has(question) ? [answers.get(question)] : [] })
  return { answers: Object.fromEntries(questions.map(({ id: question }) => [question, answerOf(question)])) }
}

function describeCodexApproval(method: string, asked: Approval, run: RunContext): OperationPrompt {
  const { reason, grantRoot, permissions, networkApprovalContext } = asked
  const command = Array.isArray(asked.command) ? asked.command.join(' ') : asked.command
  const told = [
    command,
    reason,
    grantRoot && `Folder: ${grantRoot}`,
    permissions && Object.keys(permissions).length > 0 && JSON.stringify(permissions),
  ]
  const details = told.flatMap((line) => (line ? [relativeText(line, run.cwd).slice(0, 4000)] : []))
  const summary = relativeText(
    summaryOf(method, reason, grantRoot, networkApprovalContext?.host),
    run.cwd,
  ).slice(0, 160)
  return {
    summary,
    details: details.length > 0 ? details : ['The agent asked for access beyond its sandbox.'],
    ...(command && describeCommand(command, asked.cwd || run.cwd, run.cwd, safeFolders(run))),
  }
}

function summaryOf(
  method: string,
  reason: string | null | undefined,
  folder: string | null | undefined,
  host: string | null | undefined,
): string {
  if (method === PERMISSIONS) return 'Allow more access for this task?'
  if (method === FILES) return folder ? `Allow file changes in ${folder}?` : 'Allow these file changes?'
  if (host) return `Allow network access to ${host}?`
  return reason ? `Run: ${reason}` : 'Run this command?'
}
