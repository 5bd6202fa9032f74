import { COMMAND_ROWS } from '@quobrix/agent-core/commands/command-rows'
import type { CapabilityCall, ToolReceipt } from '@quobrix/agent-core/records'
import { getCapabilityInfo } from '@quobrix/agent-core/tools/catalogue'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { toolNameKey } from '@/base/run-texts'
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
    const title = titleOf(call, purpose)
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
    this.store.setState(({ entries }) =>
      entries.some((known) => known.id === id) ? {} : { entries: addEntries(entries, entry) },
    )
    return title
  }

  showReceipt(call: CapabilityCall, receipt: ToolReceipt): void {
    const { status, summary, undoToken } = receipt
    // An edit without words of the agent is called after what it did.
    const isUnnamed = undoToken && !call.args.summary
    const title = isUnnamed ? summary.split(/\.(?:\s|$)|\n/, 1)[0] : undefined
    this.patch(call, { status, receipt, summary, finishedAt: Date.now(), ...(title && { title }) })
    this.followHistory()
    this.store.setState(({ entries }) => ({ entries: dropOldPictures(entries) }))
  }

  patch(call: Pick<CapabilityCall, 'runId' | 'callId'>, patch: Partial<ToolEntry>): void {
    this.store.setState(({ entries }) => ({ entries: patchToolEntry(entries, toolEntryId(call), patch) }))
  }

  followHistory(): void {
    this.store.setState(({ entries }) => ({
      entries: followEdits(entries, (undoToken) => this.executor.getEditState(undoToken)),
    }))
  }
}

/** What the agent says that an edit does tells more than the name of its tool, which its commands fill in for it. */
function titleOf({ tool, args }: CapabilityCall, purpose?: string): Reason {
  if (purpose) return { message: purpose }
  const { title } = getCapabilityInfo(tool)
  const { summary } = args
  const told = typeof summary === 'string' ? summary.trim().replace(/\.$/, '') : ''
  const isFilledIn =
    summary === title || COMMAND_ROWS.some((row) => row.tool === tool && row.summary === summary)
  return told && !isFilledIn ? { message: told } : { message: told || title, key: toolNameKey(tool) }
}
