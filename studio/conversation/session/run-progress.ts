/*
 * Turns the events of one run into changes of the conversation store. Events come in through
 * receive, while startTool and waitForAgent mark the calls of editor tools between them. Text is
 * gathered for a moment and written in batches, and it is flushed before an activity or a tool
 * start is shown. The state line has an order of precedence: an approval or a stop holds it first,
 * then a running tool, then the agent's last status.
 */
import type { AgentHostEvent } from '@quobrix/desktop-bridge/agent-host-protocol'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { runText, stepTitle } from '@/base/run-texts'
import { reasonOf } from '@/base/text-error'
import { translate } from '@/base/translate'
import type { AgentConversationStore } from './conversation-store'
import { addEntries, applyRuntime, applyText } from './entries'

type HostEvent<Type extends AgentHostEvent['type']> = Extract<AgentHostEvent, { type: Type }>

const TEXT_FLUSH_MS = 50
const SHORTEST_THOUGHT_MS = 1500

/** Shows what the agent tells of one run: its state line, thoughts, activities, plan and words. */
export class RunProgress {
  /** Calls of editor tools in execution. */
  readonly pendingTools = new Set<string>()
  /**
   * Kept even when it could not be shown, so that waitForAgent can show it later.
   */
  private lastStatus: HostEvent<'status'> | null = null
  private thought: { since: number; text: string } | null = null
  private texts: HostEvent<'text'>[] = []
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly store: AgentConversationStore,
    private readonly runId: string,
  ) {}

  receive(event: AgentHostEvent): void {
    // Comes before the switch so that a finished thought enters the list ahead of the text or
    // activity that ended it.
    this.noteThinking(event)
    switch (event.type) {
      case 'status':
        this.lastStatus = event
        this.showStatus(event)
        break
      case 'plan':
        this.store.setState({ plan: event.steps })
        break
      case 'model':
        this.store.setState({ model: { model: event.model, effort: event.effort } })
        break
      case 'timing': {
        const { stage, elapsedMs } = event
        this.store.setState(({ timings }) => ({ timings: { ...timings, [stage]: elapsedMs } }))
        break
      }
      case 'runtime':
        // Words that came before the activity must stand above it.
        this.flushText()
        // A running activity at the top level ends the thought on display; one with a parent
        // leaves it.
        this.store.setState(({ entries, thought }) => ({
          entries: applyRuntime(entries, event, Date.now()),
          lastActivityAt: Date.now(),
          thought: event.status === 'running' && event.parentId === undefined ? null : thought,
        }))
        break
      case 'text':
        this.texts.push(event)
        // The first piece starts the timer and later ones do not restart it, so a steady stream
        // still appears about every 50 ms.
        this.timer ??= setTimeout(() => this.flushText(), TEXT_FLUSH_MS)
        break
    }
  }

  flushText(): void {
    clearTimeout(this.timer)
    this.timer = undefined
    if (this.texts.length === 0) return
    const events = this.texts
    // Emptied before the store is written, so a flush set off by that change cannot apply the same
    // pieces twice.
    this.texts = []
    this.store.setState(({ entries }) => ({
      entries: events.reduce(applyText, entries),
      lastActivityAt: Date.now(),
    }))
  }

  startTool(callId: string, title: Reason): void {
    this.flushText()
    this.pendingTools.add(callId)
    // A status from before this call would be out of date once the tool is done.
    this.lastStatus = null
    this.store.setState({ lastActivityAt: Date.now() })
    if (!this.isHeld()) this.store.setState({ status: title, activity: 'tool', thought: null })
  }

  /** Between the last tool and the agent's next word. */
  waitForAgent(): void {
    // Nothing in this class takes a call out of pendingTools: the caller has to do so first, or
    // this returns without effect.
    if (this.pendingTools.size > 0 || this.isHeld()) return
    if (this.lastStatus) {
      this.showStatus(this.lastStatus)
      return
    }
    // No status has come since the last tool began, so a general line names the agent instead.
    const { phase, providers, providerId } = this.store.getState()
    if (phase !== 'working') return
    const agent =
      providers.find(({ id }) => id === providerId)?.label ?? translate('agentPanel.start.yourAgent')
    this.store.setState({ status: runText('sent', { agent }), activity: 'continuing' })
  }

  private showStatus(event: HostEvent<'status'>): void {
    if (this.isHeld() || this.pendingTools.size > 0) return
    const { activity, intent, thought } = event
    // A thinking status without text keeps the thought on display; another activity clears it.
    const previous = activity === 'thinking' ? this.store.getState().thought : null
    this.store.setState({
      phase: event.status,
      status: reasonOf(event),
      activity: activity ?? null,
      thought: thought ?? previous,
      ...(intent && { intent }),
    })
  }

  /** A card or the person's stop has the state line. */
  private isHeld(): boolean {
    const { phase } = this.store.getState()
    return phase === 'approval' || phase === 'stopping'
  }

  private noteThinking(event: AgentHostEvent): void {
    const now = Date.now()
    if (event.type === 'status' && event.activity === 'thinking') {
      // The start time of the first status stays while thinking goes on, and a status without text
      // keeps the last one.
      this.thought = { since: this.thought?.since ?? now, text: event.thought ?? this.thought?.text ?? '' }
      return
    }
    const { thought } = this
    // Timing, model and plan events do not end a thought.
    if (!thought || event.type === 'timing' || event.type === 'model' || event.type === 'plan') return
    this.thought = null
    // A thought from 10,000 that ends at 11,200 lasted 1200 ms and leaves no entry; one that ends
    // at 12,000 does.
    if (now - thought.since < SHORTEST_THOUGHT_MS) return
    this.store.setState(({ entries }) => ({
      entries: addEntries(entries, {
        id: `${this.runId}:runtime:thought-${thought.since}`,
        kind: 'runtime',
        stage: 'execution',
        status: 'completed',
        ...stepTitle('thought'),
        message: thought.text,
        startedAt: thought.since,
        finishedAt: now,
      }),
    }))
  }
}
