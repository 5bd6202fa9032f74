/*
 * Sets the form of a conversation's file and converts entries to it. On the way in, the schema
 * checks the whole file and the oldest entries beyond the limit are cut; on the way out,
 * `keepEntry` turns tool and runtime entries into 'history' steps and strips messages of what
 * belongs to a live run. What tools report is of unknown shape, so asset and operation ids are
 * picked from it with a check of their types.
 */
import { idSchema } from '@quobrix/agent-core/fields'
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import { providerIdSchema } from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'
import { stepTitle } from '@/base/run-texts'
import type { ConversationEntry, KeptStep, RuntimeEntry, ToolEntry } from '../records'

/**
 * Holds for reading a file and for adding to a conversation; the newest entries stay.
 */
export const MAX_ENTRIES = 240

const MAX_TITLE = 160
const MAX_SUMMARY = 2000
const MAX_CHANGED_IDS = 1000
const MAX_OUTPUT = 8000
const MAX_FILES = 32

/**
 * Loose objects let further fields through unchecked, such as `native` or `assetIds`. Tool and
 * runtime entries have no place here: an entry must pass `keepEntry` before it is written, since a
 * single one of another kind makes the whole file unreadable.
 */
const keptEntrySchema = z.discriminatedUnion('kind', [
  z.looseObject({
    id: z.string(),
    kind: z.literal('message'),
    role: z.enum(['user', 'assistant']),
    text: z.string(),
  }),
  z.looseObject({ id: z.string(), kind: z.literal('notice'), text: z.string() }),
  z.looseObject({
    id: z.string(),
    kind: z.literal('history'),
    title: z.string(),
    status: z.string(),
    summary: z.string(),
    changedItemIds: z.array(z.string()),
  }),
])

/** A conversation as its file has it. Times are milliseconds since 1970. */
const savedConversationSchema = z.object({
  version: z.literal(1),
  id: idSchema,
  projectId: z.string(),
  title: z.string(),
  createdAt: z.number(),
  updatedAt: z.number(),
  /** The agent was at work when it was last saved. */
  interrupted: z.boolean(),
  draft: z.string().default(''),
  providerId: providerIdSchema.nullable().default(null),
  modelId: z.string().nullable().default(null),
  effort: z.string().nullable().default(null),
  entries: z.array(keptEntrySchema),
})

/**
 * The schema knows just the fields it checks, so the entries get the type that the rest of the
 * program uses.
 */
export type SavedConversation = Omit<z.infer<typeof savedConversationSchema>, 'entries'> & {
  entries: ConversationEntry[]
}

/** Null for a file that holds something else. */
export function readSavedConversation(stored: unknown): SavedConversation | null {
  // A mismatch does not throw; it leaves `data` undefined.
  const { data } = savedConversationSchema.safeParse(stored)
  return data ? { ...data, entries: data.entries.slice(-MAX_ENTRIES) as ConversationEntry[] } : null
}

/** What is kept of an entry once its run is over. */
export function keepEntry(entry: ConversationEntry): ConversationEntry {
  switch (entry.kind) {
    case 'tool':
      return keepToolEntry(entry)
    case 'runtime':
      return keepRuntimeEntry(entry)
    case 'message': {
      // Both fields are taken out by name and the rest is kept, so a message saved halfway does
      // not come back as pending.
      const { pending: _, targets: __, ...message } = entry
      return message
    }
    // Notices and history steps already have the form that the schema accepts.
    default:
      return entry
  }
}

/** The library assets that a tool made, as its receipt names them. */
export function assetIdsOf({ receipt }: Pick<ToolEntry, 'receipt'>): string[] | undefined {
  // A receipt may name one asset, a list of assets or bare ids. `{ asset: { assetId: 'a' },
  // assetIds: ['a', 'b'] }` gives ['a', 'b'].
  const { asset, assets, assetIds } = factsOf(receipt?.data)
  const named = [asset, ...(Array.isArray(assets) ? assets : [])].map((entry) => factsOf(entry).assetId)
  const ids = [...named, ...(Array.isArray(assetIds) ? assetIds : [])].filter((id) => typeof id === 'string')
  // Undefined instead of an empty list, so that callers can leave the field out with a simple
  // check.
  return ids.length > 0 ? [...new Set(ids)] : undefined
}

/** Also of a tool that still runs: the agent names the operation. */
export function operationIdOf({ call, receipt }: Pick<ToolEntry, 'call' | 'receipt'>): string | undefined {
  // The receipt is spread last, so its id wins over the one in the call.
  const { operationId } = { ...call.args, ...factsOf(receipt?.data) }
  return typeof operationId === 'string' ? operationId : undefined
}

/**
 * A tool that runs or waits for approval is kept as 'interrupted', because nothing will carry it
 * on once it is read from the file. A save in the middle of a run writes this too, and a save
 * after the tool ends replaces it.
 */
function keepToolEntry(entry: ToolEntry): KeptStep {
  const { id, title, titleKey, call, status, summary, key, values, startedAt, finishedAt, receipt, undone } =
    entry
  const assetIds = assetIdsOf(entry)
  const operationId = operationIdOf(entry)
  return {
    id,
    kind: 'history',
    title: cutText(title, MAX_TITLE),
    ...(titleKey && { titleKey }),
    tool: call.tool,
    status: status === 'running' || status === 'approval' ? 'interrupted' : status,
    summary,
    ...(key && { key, values }),
    startedAt,
    ...(finishedAt !== undefined && { finishedAt }),
    changedItemIds: receipt?.changedItemIds.slice(0, MAX_CHANGED_IDS) ?? [],
    ...(undone && { undone }),
    ...(assetIds && { assetIds }),
    ...(operationId && { operationId }),
  }
}

/**
 * Any status not listed here is kept as 'interrupted'.
 */
const KEPT_STATUS: Partial<Record<RuntimeEntry['status'], string>> = { completed: 'success', failed: 'error' }

/**
 * Steps of the tool stage keep their own title, the end of their output and their first files.
 * Those of other stages get a general title, and no output is kept.
 */
function keepRuntimeEntry(entry: RuntimeEntry): KeptStep {
  const { id, stage, title, titleKey, status, message, key, values } = entry
  const { startedAt, finishedAt, output = '', files = [] } = entry
  const isTool = stage === 'tool'
  return {
    id,
    kind: 'history',
    ...(isTool && title ? { title, titleKey } : stepTitle(isTool ? 'ownTool' : 'connection')),
    ...(isTool && { tool: 'native_tool' }),
    status: KEPT_STATUS[status] ?? 'interrupted',
    summary: cutText(message, MAX_SUMMARY),
    ...(key && { key, values }),
    ...(startedAt !== undefined && { startedAt }),
    ...(finishedAt !== undefined && { finishedAt }),
    changedItemIds: [],
    ...(isTool && { native: { output: output.slice(-MAX_OUTPUT), files: files.slice(0, MAX_FILES) } }),
  }
}

/**
 * Null and plain values give an empty object, so callers can destructure without a check. An array
 * passes as it is; the fields asked of it are simply undefined.
 */
function factsOf(value: unknown): Record<string, unknown> {
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
}
