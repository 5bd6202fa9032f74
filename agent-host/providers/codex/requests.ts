/*
 * Answers the requests in which Codex asks for approval or input. Questions and tool servers have
 * their own paths; commands, file changes and permissions are parsed into one shape and decided
 * together. If `asksAlways` is set, the rules of the run are tried first, and the person is asked
 * only when they don't let everything through. Without it, each of these three goes straight to
 * the person. The decision is then put in the form that the method expects.
 */
import type { AgentFileChange } from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'
import { ACCESS_TEXTS, askForAccess } from '@/base/run-texts'
import {
  approveProviderOperation,
  describeCommand,
  type ProviderOperation,
  relativeText,
  safeFolders,
} from '../../provider-approvals'
import type { EditorCalls, OperationPrompt, RunContext } from '../contract'
import type { RequestId } from './connection'
import { spokenCommand } from './items'
import { answerQuestions } from './questions'

const text = z.string().nullish()

const approvalSchema = z.object({
  itemId: text,
  command: z.union([z.string(), z.array(z.string())]).nullish(),
  cwd: text,
  reason: text,
  grantRoot: text,
  permissions: z.record(z.string(), z.unknown()).nullish(),
  networkApprovalContext: z.object({ host: text }).nullish(),
})

type Approval = z.infer<typeof approvalSchema>

/** A tool server of the person's own asks for something, mostly whether its tool may run. */
const elicitationSchema = z.object({
  mode: z.string(),
  serverName: z.string(),
  message: text,
  requestedSchema: z.object({ properties: z.record(z.string(), z.unknown()).nullish() }).nullish(),
})

const COMMAND = 'item/commandExecution/requestApproval'
const FILES = 'item/fileChange/requestApproval'
const PERMISSIONS = 'item/permissions/requestApproval'
const QUESTIONS = 'item/tool/requestUserInput'
const ELICITATION = 'mcpServer/elicitation/request'

type Asking = EditorCalls & Pick<RunContext, 'request' | 'cwd' | 'workspace' | 'skillPack' | 'approveNative'>

/**
 * The answer to a request of Codex; nothing for one that this client does not know. With its sandbox Codex asks only for
 * what that doesn't let through, and without one for everything.
 */
export async function answerCodexRequest(
  run: Asking,
  id: RequestId,
  method: string,
  params: unknown,
  changedFiles: ReadonlyMap<string, readonly AgentFileChange[]>,
  asksAlways = false,
): Promise<object | undefined> {
  if (method === QUESTIONS) return answerQuestions(run, id, params)
  if (method === ELICITATION) return answerElicitation(run, id, params)
  // Undefined tells the caller that the method is unknown, which differs from a refusal.
  if (method !== COMMAND && method !== FILES && method !== PERMISSIONS) return undefined
  const asked = approvalSchema.parse(params)
  // The paths come from `changedFiles`, by the id of the item. For an unknown id the list is
  // empty, so a file change can't pass by the rules and the person is asked.
  const files = changedFiles.get(asked.itemId ?? '') ?? []
  const isApproved =
    (asksAlways && (await mayGoUnasked(run, method, asked, files))) ||
    (await run.approveNative(describeCodexApproval(method, asked, files, run, !asksAlways), `codex:${id}`))
  // The run may have been stopped during the wait. Then this throws, and no decision is returned.
  run.signal.throwIfAborted()
  if (method !== PERMISSIONS) return { decision: isApproved ? 'accept' : 'decline' }
  // A yes grants just what was asked for, and a no is an empty set of permissions, as this method
  // has no `decision`.
  return { permissions: isApproved ? (asked.permissions ?? {}) : {}, scope: 'turn' }
}

/** Whether the rules of the run let through what Codex would do. */
async function mayGoUnasked(
  run: Asking,
  method: string,
  { command, cwd }: Approval,
  files: readonly AgentFileChange[],
): Promise<boolean> {
  const operations: ProviderOperation[] = files.map(({ path }) => ({ kind: 'write', fileName: path }))
  // The shell rules are asked only about commands in the run's own folder. For one elsewhere
  // without known files, no operation is left to judge and the person decides.
  if (method === COMMAND && (cwd ?? run.cwd) === run.cwd) {
    operations.push({ kind: 'shell', fullCommandText: spokenCommand(command) })
  }
  const answers = await Promise.all(operations.map((operation) => approveProviderOperation(operation, run)))
  // `every` is true for an empty list, so the length check keeps a request with nothing to judge,
  // such as one for permissions, from passing unasked. One refusal among several operations is
  // enough to ask.
  return answers.length > 0 && answers.every(Boolean)
}

/** What takes more than a yes is declined. */
async function answerElicitation(run: Asking, id: RequestId, params: unknown): Promise<object> {
  const { mode, serverName, message, requestedSchema } = elicitationSchema.parse(params)
  // A form without fields needs only consent. Forms with fields and other modes are declined
  // without a prompt, since there would be no content to send back.
  const isYesOrNo = mode === 'form' && Object.keys(requestedSchema?.properties ?? {}).length === 0
  const prompt: OperationPrompt = {
    summary: askForAccess('step', serverName),
    details: [message?.slice(0, 4000) || `${serverName} asks for your approval.`],
    required: true,
  }
  const isApproved = isYesOrNo && (await run.approveNative(prompt, `codex:${id}`))
  run.signal.throwIfAborted()
  return { action: isApproved ? 'accept' : 'decline', content: null, _meta: null }
}

function describeCodexApproval(
  method: string,
  asked: Approval,
  files: readonly AgentFileChange[],
  run: Asking,
  isRequired: boolean,
): OperationPrompt {
  const { reason, grantRoot, permissions, networkApprovalContext } = asked
  const command = spokenCommand(asked.command)
  const told = [
    command,
    reason,
    files.map(({ path }) => path).join('\n'),
    grantRoot && `Folder: ${grantRoot}`,
    permissions && Object.keys(permissions).length > 0 && JSON.stringify(permissions),
  ]
  // Empty parts are left out, and each of the others is cut to 4000 characters after its paths are
  // made relative.
  const details = told.flatMap((line) => (line ? [relativeText(line, run.cwd).slice(0, 4000)] : []))
  const summary = relativeText(
    summaryOf(method, reason, grantRoot, networkApprovalContext?.host),
    run.cwd,
  ).slice(0, 160)
  // `required` is set when the rules weren't tried first. If the request says nothing about
  // itself, a general text stands in, so the details are never empty.
  return {
    summary,
    details: details.length > 0 ? details : [ACCESS_TEXTS.beyond],
    ...(isRequired && { required: true }),
    ...(command && describeCommand(command, asked.cwd || run.cwd, run.cwd, safeFolders(run))),
  }
}

function summaryOf(
  method: string,
  reason: string | null | undefined,
  folder: string | null | undefined,
  host: string | null | undefined,
): string {
  // The method decides first. For a command, the host goes before the reason: with both given, the
  // summary names the host, and the reason still appears in the details.
  if (method === PERMISSIONS) return ACCESS_TEXTS.moreAccess
  if (method === FILES) return folder ? askForAccess('changesIn', folder) : ACCESS_TEXTS.changes
  if (host) return askForAccess('host', host)
  return reason ? `Run: ${reason}` : ACCESS_TEXTS.command
}
