/*
 * Turns tool calls of the agent into entries of the conversation store and keeps them current. A
 * call is shown as running first; its receipt later patches the same entry, found again through
 * the id that toolEntryId makes from the call. The edit states of entries come from the executor,
 * asked by undo token.
 */
import type { CapabilityCall, ToolReceipt } from '@quobrix/agent-core/records'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { callTitle } from '@/executor/core/call-titles'
import type { EditorExecutor } from '@/executor/core/editor-executor'
import type { ToolEntry } from '../records'
import type { AgentConversationStore } from './conversation-store'
import { addEntries, dropOldPictures, followEdits, patchToolEntry, toolEntryId } from './entries'

/** The agent's tools as steps of the conversation. */
export class ToolSteps {
  constructor(
    private readonly store: AgentConversationStore,
    private readonly executor: EditorExecutor,
  ) {}

  /** Answers its title. */
  show(call: CapabilityCall, purpose?: string): Reason {
    const title: Reason = purpose ? { message: purpose } : callTitle(call)
    const id = toolEntryId(call)
    const entry: ToolEntry = {
      id,
      kind: 'tool',
      call,
      title: title.message,
      titleKey: title.key,
      summary: '',
      status: 'running',
      startedAt: Date.now(),
    }
    // A call shown twice keeps its first entry and startedAt; the empty patch changes nothing.
    this.store.setState(({ entries }) =>
      entries.some((known) => known.id === id) ? {} : { entries: addEntries(entries, entry) },
    )
    return title
  }

  showReceipt(call: CapabilityCall, receipt: ToolReceipt): void {
    const { status, summary, undoToken } = receipt
    // An edit without words of the agent is called after what it did.
    const isUnnamed = undoToken && !call.args.summary
    // The first sentence or line becomes the title: "Moved 1.5 s. Gap closed" gives "Moved 1.5 s",
    // as a period only splits before white space or the end.
    const title = isUnnamed ? summary.split(/\.(?:\s|$)|\n/, 1)[0] : undefined
    this.patch(call, { status, receipt, summary, finishedAt: Date.now(), ...(title && { title }) })
    this.followHistory()
    this.store.setState(({ entries }) => ({ entries: dropOldPictures(entries) }))
  }

  patch(call: Pick<CapabilityCall, 'runId' | 'callId'>, patch: Partial<ToolEntry>): void {
    this.store.setState(({ entries }) => ({ entries: patchToolEntry(entries, toolEntryId(call), patch) }))
  }

  /**
   * Looks the states up afresh, so it can be called again after undo or redo.
   */
  followHistory(): void {
    this.store.setState(({ entries }) => ({
      entries: followEdits(entries, (undoToken) => this.executor.getEditState(undoToken)),
    }))
  }
}
