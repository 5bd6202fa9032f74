/*
 * Turns the outcome of a tool call into a receipt for the agent. Success and failure share the
 * call's identifying fields and a summary of limited length. Errors of the tools' own class keep
 * their message, status and data; whatever else was thrown goes through redaction and gets advice
 * that depends on the tool's effect. Refused arguments become an error of the first kind, ready
 * for the failure path.
 */
import { idSchema } from '@quobrix/agent-core/fields'
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { CapabilityCall, ToolReceipt } from '@quobrix/agent-core/records'
import { effectOf } from '@quobrix/agent-core/tools/names'
import { listOptionsOnce, tellSchemaIssues, toToolIssue } from '@quobrix/agent-core/wording/issues'
import { onOneLine } from '@quobrix/agent-core/wording/outside-text'
import type { z } from 'zod'
import type { ToolResult } from '../records'
import { ToolCallError } from './errors'

const MAX_SUMMARY = 2000
const MAX_CHANGED_IDS = 1000
const MAX_REASON = 240
/** A hostile message costs no more than this. */
const MAX_READ = 4000
const MAX_ISSUES = 8

const TRANSCRIPT_HINT =
  ' Use {"target":{"type":"asset","assetId":"<existing asset ID>"}} for source speech or {"target":{"type":"clip","itemId":"<existing clip ID>"}} for clip-mapped speech. Do not pass top-level assetId, itemId, expectedRevision or null optional fields.'

export function successReceipt(call: CapabilityCall, result: ToolResult, revision: number): ToolReceipt {
  const { summary, changed, changedItemIds = [], undoToken, data, images } = result
  const [image] = images ?? []
  // Only an explicit false in `changed` makes a no-op; undefined counts as success. Images are
  // passed on for visual tools alone, and just the first one.
  return {
    ...callFields(call),
    status: changed === false ? 'no-op' : 'success',
    summary: told(call, summary),
    revision,
    // Files from elsewhere may have other ids, with which nobody could read the receipt.
    changedItemIds: changedItemIds.filter((id) => idSchema.safeParse(id).success).slice(0, MAX_CHANGED_IDS),
    ...(undoToken && { undoToken }),
    ...(data !== undefined && { data }),
    ...(image && effectOf(call.tool) === 'visual' && { images: [image] }),
  }
}

export function failureReceipt(call: CapabilityCall, error: unknown, revision: number): ToolReceipt {
  const fields = { ...callFields(call), revision, changedItemIds: [] }
  // Unknown errors may quote links, paths or keys from elsewhere, so their message is not used as
  // it is.
  if (!(error instanceof ToolCallError))
    return { ...fields, status: 'error', summary: tellFault(call, error) }
  const { status, message, data } = error
  return { ...fields, status, summary: told(call, message), ...(data && { data }) }
}

/** A name with a line break must not add a line to a receipt; only the person's answers may have several. */
function told({ tool }: CapabilityCall, summary: string): string {
  return cutText(tool === 'ask_user' ? summary : onOneLine(summary), MAX_SUMMARY)
}

/** Whether every call of the tool names the revision that it was made for. */
export function needsRevision(schema: z.ZodType): boolean {
  // A schema without a shape, or without the field, ends in undefined and thus false. An optional
  // field accepts undefined, so just a required one gives true.
  const { expectedRevision } = 'shape' in schema ? (schema.shape as Record<string, z.ZodType>) : {}
  return expectedRevision?.safeParse(undefined).success === false
}

/** What the schema refused, as issues that the agent can mend. */
export function invalidArgumentsError(
  { tool, args }: CapabilityCall,
  { issues }: z.ZodError,
  schema: z.ZodType,
): ToolCallError {
  const names = 'shape' in schema ? Object.keys(schema.shape as object) : []
  const listed = new Map<string, string>()
  // Cut twice, as one schema issue can become several told ones: 8 issues with two each give 16,
  // of which 8 are kept.
  const errors = issues
    .slice(0, MAX_ISSUES)
    .flatMap((issue) =>
      tellSchemaIssues([issue], { schema, input: args }).map((told) =>
        toToolIssue(
          issue,
          listOptionsOnce(told, listed),
          issue.path.length === 0 ? names : [],
          told.missing ?? false,
        ),
      ),
    )
    .slice(0, MAX_ISSUES)
  const messages = errors.map(({ message }) => message).join(' ')
  const hint = tool === 'read_transcript' ? TRANSCRIPT_HINT : ''
  return new ToolCallError(
    'invalid',
    `Invalid ${tool} arguments: ${messages}${hint} Correct the arguments and retry with a new call ID. Nothing was executed.`,
    { errors },
  )
}

/** One line without links, secrets and paths, for whoever reads on outside the studio. */
export function redactErrorMessage(error: unknown): string {
  const text = error instanceof Error ? error.message : typeof error === 'string' ? error : ''
  const [line = ''] = text.split(/[\r\n]/, 1)
  // The order matters. Links go before paths, whose pattern would otherwise take the part after
  // the colon. Bearer values go before the named keys, whose pattern then skips `Bearer [hidden]`
  // and so keeps the scheme readable. Paths need two segments, so `and/or` stays.
  const redacted = line
    .slice(0, MAX_READ)
    .replace(/\b[a-z][a-z\d+.-]*:\/\/\S*/gi, '[link]')
    .replace(/\b(?:blob|data|file):\S*/gi, '[link]')
    .replace(/\b(bearer|basic)(\s+)\S+/gi, '$1$2[hidden]')
    .replace(
      /(api[-_]?key|token|secret|password|authorization|cookie)(["']?\s*[:=]\s*)(?!["']?(?:bearer|basic)\s+\[hidden\])(?:"(?:[^"\\]|\\.)*"?|'(?:[^'\\]|\\.)*'?|\S+)/gi,
      '$1$2[hidden]',
    )
    .replace(/(?:~|\b[a-z]:)?(?:[\\/][^\s\\/]+(?: [^\s\\/]+)*){2,}[\\/]?/gi, '[path]')
    .replace(/[\w+/=]{32,}/g, '[hidden]')
  // Shortened after the replacements: a 40-character key cut to 20 would no longer match the last
  // pattern.
  const reason = cutText(redacted, MAX_REASON)
  if (!reason) return 'An unexpected error, with no message.'
  // The fault texts put another sentence after this one.
  return /[.!?]$/.test(reason) ? reason : `${reason}.`
}

function callFields({
  runId,
  callId,
  tool,
}: CapabilityCall): Pick<ToolReceipt, 'version' | 'runId' | 'callId' | 'tool'> {
  return { version: 1, runId, callId, tool }
}

function tellFault({ tool }: CapabilityCall, error: unknown): string {
  const reason = redactErrorMessage(error)
  // Files and exports may have been written before the error, so those two tell the agent to look
  // first; the default states that no edits were committed.
  switch (effectOf(tool)) {
    case 'asset':
      return `Asset work could not be confirmed: ${reason} Inspect the media library before retrying; a file or handle commit may already have completed.`
    case 'delivery':
      return `Delivery could not be confirmed: ${reason} Check the saved project or export job before retrying; a disk commit may already have completed.`
    default:
      return `The operation could not complete: ${reason} No edit batch was committed.`
  }
}
