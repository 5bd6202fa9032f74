/*
 * Turns what happens in a run into changes of the list of conversation entries, and reads that
 * list back for the next request. The functions take a list and return one, replacing entries
 * instead of changing them in place, so callers can apply them inside a store update. Text and
 * activity events come in through applyText and applyRuntime, tool calls through patchToolEntry,
 * and closeEntries settles what a finished run left open. Entries made for a run have ids that
 * begin with the run id and a colon, and closeEntries finds them by that prefix.
 */
import { getCapabilityInfo } from '@quobrix/agent-core/tools/catalogue'
import type { AgentHostEvent, AgentRunRequest, RunOutcome } from '@quobrix/desktop-bridge/agent-host-protocol'
import { runText } from '@/base/run-texts'
import { MAX_ENTRIES } from '../history/saved-conversations'
import type { ConversationEntry, MessageEntry, RuntimeEntry, ToolEntry } from '../records'

type HostEvent<Type extends AgentHostEvent['type']> = Extract<AgentHostEvent, { type: Type }>

const MAX_OUTCOMES = 12
const MAX_TURNS = 12
const MAX_TURN_LENGTH = 20_000
/** Older ones are seldom looked at again, and each takes up to a quarter of a megabyte. */
const MAX_PICTURES = 4

export function addEntries(
  entries: readonly ConversationEntry[],
  ...added: ConversationEntry[]
): ConversationEntry[] {
  // The oldest entries fall off the front once the list is longer than MAX_ENTRIES.
  return [...entries, ...added].slice(-MAX_ENTRIES)
}

export function toolEntryId({ runId, callId }: { runId: string; callId: string }): string {
  // The run id must stay in front: closeEntries matches on it.
  return `${runId}:${callId}`
}

/** A patch field set to undefined clears the field. */
export function patchToolEntry(
  entries: readonly ConversationEntry[],
  id: string,
  patch: Partial<ToolEntry>,
): ConversationEntry[] {
  // An id that is not in the list changes nothing, though the result is still a new array.
  return entries.map((entry) => (entry.kind === 'tool' && entry.id === id ? { ...entry, ...patch } : entry))
}

/** What an entry had for its card. */
export const CARD_CLOSED: Partial<ToolEntry> = {
  approval: undefined,
  approvalKind: undefined,
  details: undefined,
  question: undefined,
}

export function applyText(
  entries: readonly ConversationEntry[],
  { runId, itemId, text, mode }: HostEvent<'text'>,
): ConversationEntry[] {
  const id = `${runId}:${itemId}`
  const known = entries.find((entry) => entry.id === id)
  // The first piece of an item makes the entry, whatever its mode is.
  if (known?.kind !== 'message') return addEntries(entries, { id, kind: 'message', role: 'assistant', text })
  // With "Hel" known, an appended "lo" gives "Hello"; in another mode "lo" would replace the whole
  // text.
  const next: MessageEntry = { ...known, text: mode === 'append' ? known.text + text : text }
  return entries.map((entry) => (entry === known ? next : entry))
}

export function applyRuntime(
  entries: readonly ConversationEntry[],
  event: HostEvent<'runtime'>,
  now: number,
): ConversationEntry[] {
  const idOf = (activityId: string) => `${event.runId}:runtime:${activityId}`
  const id = idOf(event.activityId)
  const { parentId } = event
  if (parentId !== undefined) {
    // Parents are looked for at the top level alone. When none is found there, the activity falls
    // through and becomes an entry of its own, so it is not lost.
    const parent = entries.find((entry) => entry.id === idOf(parentId))
    if (parent?.kind === 'runtime') {
      const next = { ...parent, parts: mergeActivity(parent.parts ?? [], id, event, now) }
      return entries.map((entry) => (entry === parent ? next : entry))
    }
  }
  return mergeActivity(entries, id, event, now).slice(-MAX_ENTRIES)
}

/** Keeps the pictures of the last few receipts alone. */
export function dropOldPictures(entries: readonly ConversationEntry[]): ConversationEntry[] {
  // Counts down from the newest entry. Only entries with pictures reach the decrement, so four of
  // them pass with 4, 3, 2 and 1 left, and the fifth meets 0 and loses its pictures.
  let left = MAX_PICTURES
  return entries
    .toReversed()
    .map((entry) => {
      if (entry.kind !== 'tool' || !entry.receipt?.images || left-- > 0) return entry
      // The rest of the receipt stays, because runOutcomes and followEdits still read it.
      const { images: _, ...receipt } = entry.receipt
      return { ...entry, receipt }
    })
    .reverse()
}

/** What the end of a run leaves open. */
export function closeEntries(
  entries: readonly ConversationEntry[],
  runId: string,
  hasFailed: boolean,
  now: number,
): ConversationEntry[] {
  // Goes down into the parts even when the activity itself is over, since a part may still be
  // open. What has already ended keeps its status and time.
  const close = (entry: RuntimeEntry): RuntimeEntry => {
    const parts = entry.parts && { parts: entry.parts.map(close) }
    const isOpen = entry.status === 'running' || entry.status === 'recovering'
    const ended = { status: hasFailed ? 'failed' : 'completed', finishedAt: now } as const
    return { ...entry, ...parts, ...(isOpen && ended) }
  }
  return entries.map((entry) => {
    // Stands before the prefix test because a message of the person has an id of its own, without
    // the run id. Messages still queued are left as they are.
    if (entry.kind === 'message' && entry.pending === 'sent') return { ...entry, pending: undefined }
    if (!entry.id.startsWith(`${runId}:`)) return entry
    if (entry.kind === 'runtime') return close(entry)
    if (entry.kind !== 'tool' || (entry.status !== 'running' && entry.status !== 'approval')) return entry
    const { message: summary, key } = runText(hasFailed ? 'stepLeft' : 'stepStopped')
    const status = hasFailed ? 'error' : 'cancelled'
    // A call that waited for an answer also loses its card here, as the run that asked is over.
    return { ...entry, ...CARD_CLOSED, status, summary, key, finishedAt: now }
  })
}

/** Entries follow what the person undoes and redoes; the same list when nothing moved. */
export function followEdits(
  entries: ConversationEntry[],
  editStateOf: (undoToken: string) => NonNullable<ToolEntry['editState']>,
): ConversationEntry[] {
  const next = entries.map((entry) => {
    if (entry.kind !== 'tool' || !entry.receipt?.undoToken) return entry
    const editState = editStateOf(entry.receipt.undoToken)
    // An unknown state says nothing about the edit, so the flag from before is kept.
    const undone = editState === 'unknown' ? entry.undone : editState === 'undone'
    const isSame = entry.editState === editState && entry.undone === undone
    return isSame ? entry : { ...entry, editState, undone }
  })
  return next.every((entry, at) => entry === entries[at]) ? entries : next
}

/** True when the run did something that the person would not want done twice. */
export function hasActed(entries: readonly ConversationEntry[], runId: string): boolean {
  return entries.some((entry) => {
    if (entry.kind !== 'tool' || entry.call.runId !== runId) return false
    // A tool that the catalogue does not know has no effect listed and therefore counts as having
    // acted. So does a call that failed, because the status is not looked at.
    const effect = getCapabilityInfo(entry.call.tool)?.effect
    return effect !== 'read' && effect !== 'navigate'
  })
}

/** The results of earlier steps, as the next request tells the agent. */
export function runOutcomes(entries: readonly ConversationEntry[]): RunOutcome[] {
  return entries
    .flatMap((entry): RunOutcome[] => {
      // A history entry holds the result itself and brings no undo token, hence the unknown edit
      // state.
      if (entry.kind === 'history' && entry.tool) {
        const { tool, status, summary, changedItemIds, undone = false } = entry
        return [{ tool, status, summary, changedItemIds, undone, editState: 'unknown' }]
      }
      // Without a receipt there is no result to tell, as with a call that is still running.
      if (entry.kind !== 'tool' || !entry.receipt) return []
      const { tool, status, summary, changedItemIds, undoToken } = entry.receipt
      return [
        {
          tool,
          status,
          summary,
          changedItemIds,
          undone: entry.undone ?? false,
          ...(undoToken && { undoToken }),
          ...(entry.editState && { editState: entry.editState }),
        },
      ]
    })
    .slice(-MAX_OUTCOMES)
}

/** What was said before the messages that make up the next prompt. */
export function earlierTurns(
  entries: readonly ConversationEntry[],
  promptIds: ReadonlySet<string>,
): AgentRunRequest['history'] {
  // The messages of the prompt are left out, or the agent would read them twice; pending ones are
  // left out too. The limit on turns applies after this choice, so tool entries do not use it up.
  return entries
    .flatMap((entry) =>
      entry.kind === 'message' && entry.text && !entry.pending && !promptIds.has(entry.id)
        ? [{ role: entry.role, text: entry.text.slice(0, MAX_TURN_LENGTH) }]
        : [],
    )
    .slice(-MAX_TURNS)
}

/**
 * Updates the activity with this id or appends it. It serves both the whole list and the parts of
 * one activity, which is why the entry type is generic.
 */
function mergeActivity<Entry extends ConversationEntry>(
  list: readonly Entry[],
  id: string,
  event: HostEvent<'runtime'>,
  now: number,
): Entry[] {
  const known = list.find((entry) => entry.id === id)
  const { stage, status, message, key, values, title, titleKey, output, files } = event
  const isOver = status === 'completed' || status === 'failed'
  // Builds on the known entry, so the start time of the first event survives, as do a title,
  // output or files that a later event does not repeat. The message, key and values are replaced
  // each time, even by undefined.
  const next: RuntimeEntry = {
    ...(known?.kind === 'runtime' ? known : { startedAt: now }),
    id,
    kind: 'runtime',
    stage,
    status,
    message,
    key,
    values,
    ...(title !== undefined && { title, titleKey }),
    ...(output !== undefined && { output }),
    ...(files && { files }),
    ...(isOver && { finishedAt: now }),
  }
  const entry = next as ConversationEntry as Entry
  return known ? list.map((other) => (other === known ? entry : other)) : [...list, entry]
}
