import { newId } from '@/base/ids'
import type { MessageEntry } from '../records'
import { sendPointedTargets, takePointedTargets } from '../targets/message-targets'
import { PointedTargetStore } from '../targets/pointed-targets'
import type { AgentBridgeClient } from './bridge-client'
import type { AgentConversationStore } from './conversation-store'
import { addEntries } from './entries'
import { composePrompt, joinTexts, MAX_PROMPT } from './prompt'

/** What a message no longer has once it is part of a request. */
export const DELIVERED = { pending: undefined, targets: undefined }

/** What the person writes while the agent works. */
export class MessageQueue {
  /** Messages that the run took. */
  delivered = 0
  private isDelivering = false
  /** The agent takes no messages while it works. */
  private isRefused = false

  constructor(
    private readonly store: AgentConversationStore,
    private readonly connection: AgentBridgeClient,
  ) {}

  /** The agent of another run may take messages. */
  startRun(): void {
    this.delivered = 0
    this.isRefused = false
  }

  add(text: string): void {
    const message = { id: newId(), kind: 'message', role: 'user', text, pending: 'queued' } as const
    const targets = takePointedTargets()
    this.store.setState(({ entries, laterDraft }) => ({
      entries: addEntries(entries, { ...message, ...(targets.length > 0 && { targets }) }),
      draft: laterDraft,
      laterDraft: '',
    }))
  }

  /** Those that the agent does not have yet, in order. */
  waiting(): MessageEntry[] {
    const { entries } = this.store.getState()
    return entries.filter((entry) => entry.kind === 'message' && entry.pending === 'queued') as MessageEntry[]
  }

  /** As many of them as one request takes. */
  nextRequest(): MessageEntry[] {
    const messages = this.waiting()
    const isTooLong = (count: number) => joinMessages(messages.slice(0, count)).length > MAX_PROMPT
    while (isTooLong(messages.length)) messages.pop()
    return messages
  }

  withdraw(entryId: string, { edit }: { edit: boolean }): void {
    const entry = this.waiting().find(({ id }) => id === entryId)
    if (!entry) return
    this.store.setState(({ entries, draft }) => ({
      entries: entries.filter((other) => other !== entry),
      ...(edit && { draft: joinTexts([entry.text, draft]) }),
    }))
    if (edit) for (const target of entry.targets ?? []) PointedTargetStore.getState().point(target)
  }

  /** Back into the draft, in the order in which they were written. */
  withdrawAll(): void {
    for (const { id } of this.waiting().reverse()) this.withdraw(id, { edit: true })
  }

  /** Hands them to the working agent one by one, until it takes no more. */
  async deliver(runId: string, isCurrent: () => boolean): Promise<void> {
    if (this.isDelivering || this.isRefused) return
    this.isDelivering = true
    try {
      for (let [next] = this.waiting(); next && isCurrent(); [next] = this.waiting()) {
        const { id, text, targets = [] } = next
        const pointedLines = sendPointedTargets(targets).map(({ line }) => line)
        if (!(await this.connection.steer(runId, composePrompt(text, { pointedLines })))) {
          this.isRefused = true
          break
        }
        this.delivered++
        this.store.setState(({ entries }) => ({
          entries: entries.map((entry) =>
            entry.id === id ? { ...entry, ...DELIVERED, pending: 'sent' } : entry,
          ),
        }))
      }
    } catch {
      this.isRefused = true
    } finally {
      this.isDelivering = false
    }
  }

  get isBusy(): boolean {
    return this.isDelivering
  }
}

export function joinMessages(messages: readonly MessageEntry[]): string {
  return joinTexts(messages.map(({ text }) => text))
}
