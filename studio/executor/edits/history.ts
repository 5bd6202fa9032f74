/*
 * Reads the editor's undo and redo stacks and steps through them one entry at a time. A step is
 * planned first and committed later: the plan looks up the next entry, checks it and describes it,
 * and the returned commit holds on to that same entry. Because the history may move in between,
 * commit repeats the checks on the entry and the guard before it touches the document. Failures of
 * either kind are thrown as stale, which tells the caller to read the history again.
 */
import type { EditHistory, HistoryEdit } from '@quobrix/agent-core/operations/timeline'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import {
  describeHistoryEntry,
  HistoryStore,
  historyGuardAllows,
  nextHistoryEntry,
  stepEditorHistory,
} from '@/document/core/history'
import { changedItemIds } from '@/document/core/item-rules'
import { currentTimeline } from '@/document/core/navigation-store'
import type { HistoryEntry } from '@/document/records'
import { editedClipIds } from '../core/edit-transaction'
import { refuseInvalid, ToolCallError } from '../core/errors'
import { fact } from '../core/facts'
import { stayingHome } from '../core/timelines'
import type { HandlerContext, ToolPlan, ToolResult } from '../records'

type Direction = 'undo' | 'redo'

/**
 * Limits a step in planning and the id list in the result. Exactly 1000 changed clips still pass;
 * 1001 are refused.
 */
const MAX_CHANGED_CLIPS = 1000

export async function readEditHistory(
  { args: { limit } }: ToolCall<'get_edit_history'>,
  { revision }: HandlerContext,
): Promise<ToolResult> {
  const { undoStack, redoStack } = HistoryStore.getState()
  // Reversing before the cut puts the last entries of a stack first: a stack of e1, e2, e3 with
  // limit 2 lists e3, e2, while undoCount still says 3. toReversed copies, so the array in the
  // store keeps its order.
  const listed = (stack: readonly HistoryEntry[]) => stack.toReversed().slice(0, limit).map(summarizeEntry)
  const data: EditHistory = {
    revision,
    undo: listed(undoStack),
    redo: listed(redoStack),
    undoCount: undoStack.length,
    redoCount: redoStack.length,
    canUndo: undoStack.length > 0,
    canRedo: redoStack.length > 0,
    sessionOnly: true,
  }
  return { summary: `${counted(undoStack.length, 'edit')} to undo, ${redoStack.length} to redo.`, data }
}

/** Steps the history by the named entry, which must be the next one; it records no step of its own. */
export async function planHistoryStep(call: CapabilityCall): Promise<ToolPlan> {
  const { entryId } = call.args as HistoryEdit
  const direction: Direction = call.tool === 'undo_edit' ? 'undo' : 'redo'
  const entry = nextHistoryEntry(direction)
  // With an empty stack the entry is undefined, its id cannot match, and the test stops before it
  // reads the snapshot.
  if (entry?.id !== entryId || entry.beforeSnapshot.projectId !== call.scope.projectId) {
    throw new ToolCallError(
      'stale',
      `That is not the next ${direction} entry in this project. Read edit history again; newer edits are never skipped.`,
    )
  }
  const { items, breadcrumbs } = entry.beforeSnapshot
  // The last breadcrumb of the snapshot picks the timeline to compare, and null stands for a
  // snapshot without breadcrumbs.
  const present = currentTimeline(breadcrumbs.at(-1)?.compositionId ?? null)
  if (changedItemIds(present?.items ?? [], items).length > MAX_CHANGED_CLIPS) {
    refuseInvalid(
      'This history entry affects more than 1,000 clips. Use the editor history controls to restore it.',
    )
  }
  checkGuard(entry, 'A newer change to the library organization or the plan must be undone first.')
  const { label, origin } = describeHistoryEntry(entry)
  return {
    summary: `${direction === 'undo' ? 'Undo' : 'Redo'}: ${label}`,
    approvalKind: 'history',
    details: [
      fact(
        'step',
        `One ${origin === 'agent' ? 'assistant batch' : 'editor action'} in the current timeline.`,
        { name: label },
      ),
      'Newer edits are never skipped. Changes during review cancel this request.',
      'Files and completed service charges stay unchanged.',
    ],
    commit() {
      // Compares the entry object itself, so a replaced entry counts as a change too.
      if (nextHistoryEntry(direction) !== entry) {
        throw new ToolCallError('stale', 'The edit history changed during review. Read it again.')
      }
      checkGuard(entry, 'The library organization or the plan changed during review.')
      return stayingHome(() => commitStep(entry, direction))
    },
  }
}

function commitStep(entry: HistoryEntry, direction: Direction): ToolResult {
  if (!stepEditorHistory(direction)) {
    throw new ToolCallError('stale', 'The edit history changed during review. Read it again.')
  }
  // After an undo the entry just undone is looked up on the redo side, and the reverse after a
  // redo. The assertion relies on a successful step leaving an entry there, so this must come
  // after stepEditorHistory.
  const changed = editedClipIds(nextHistoryEntry(direction === 'undo' ? 'redo' : 'undo')!.beforeSnapshot)
  const described = describeHistoryEntry(entry)
  return {
    changed: true,
    summary: `${direction === 'undo' ? 'Undid' : 'Redid'}: ${described.label}`,
    changedItemIds: changed.slice(0, MAX_CHANGED_CLIPS),
    data: {
      direction,
      entry: described,
      changedItemCount: changed.length,
      changedItemsTruncated: changed.length > MAX_CHANGED_CLIPS,
      nextUndoEntryId: nextHistoryEntry('undo')?.id ?? null,
      nextRedoEntryId: nextHistoryEntry('redo')?.id ?? null,
    },
  }
}

function checkGuard(entry: HistoryEntry, message: string): void {
  if (!historyGuardAllows(entry)) throw new ToolCallError('stale', message)
}

function summarizeEntry({ id, label, origin, at, payload }: HistoryEntry): EditHistory['undo'][number] {
  const { callId } = payload
  // An undoToken appears only on agent entries whose payload has a string callId; otherwise the
  // spread adds no key.
  return {
    entryId: id,
    label,
    origin,
    timestamp: at,
    ...(origin === 'agent' && typeof callId === 'string' && { undoToken: callId }),
  }
}
