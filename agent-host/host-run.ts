import { createHash } from 'node:crypto'
import { EDITOR_API_VERSION, type ToolReceipt } from '@quobrix/agent-core/records'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import {
  type AgentHostEvent,
  type AgentRunRequest,
  type AgentWorkspaceRoots,
  agentHostEventSchema,
  capHostEvent,
  MAX_RECEIPT,
} from '@quobrix/desktop-bridge/agent-host-protocol'
import type { RunLog } from './run-log'

/** Characters of JSON. */
const MAX_TOOL_REQUEST = 256_000
const MAX_CALLS = 400
const MAX_PENDING_CALLS = 16
/** Characters that a run may append to its messages. */
const MAX_TEXT = 2_000_000
const SILENCE_MS = 10 * 60 * 1000

/** The studio drops what it can't read, and would never answer. */
export const UNREADABLE_CALL = 'The editor could not receive the tool call.'
const CANCELLED_SUMMARY = 'The person stopped this request, so nothing was done. Completed edits are kept.'

export interface PendingCall {
  tool: ToolName
  startedAt: number
  resolve(receipt: ToolReceipt): void
  reject(error: Error): void
}

/** Whoever sends the events of a run and says what it may still do. */
export interface RunOwner {
  emit(event: AgentHostEvent): void
  authorize(scope: AgentRunRequest['scope']): Promise<void>
}

/** One run: what it says to the studio, and its editor calls with their answers. */
export class HostRun {
  readonly controller = new AbortController()
  readonly counts = { dropped: 0, nativeTools: 0, editorTools: 0, editorFailures: 0 }
  /** Settles when the run's work has ended. */
  done: Promise<void> = Promise.resolve()
  stopReason?: 'user' | 'shutdown' | 'provider-tool'
  timedOut = false
  /** Ends with the workspace or the editor that the run works in. */
  readonly scope = new AbortController()
  /** Its folders, once they are known. */
  workspace?: AgentWorkspaceRoots
  /** The editor tool that the provider stopped waiting for. */
  abandonedTool?: ToolName
  /** Whether the interrupt of a stopped run kept the provider's session. */
  interrupted: Promise<boolean> = Promise.resolve(false)
  /** Of the document, as the last receipt had it. */
  revision = 0

  readonly #calls = new Map<string, { request: string; receipt: Promise<ToolReceipt> }>()
  readonly #pending = new Map<string, PendingCall>()
  #appended = 0
  #isTextCapped = false
  #silence: NodeJS.Timeout | undefined

  constructor(
    readonly request: AgentRunRequest,
    readonly log: RunLog,
    private readonly owner: RunOwner,
  ) {
    this.scope.signal.addEventListener('abort', () => this.controller.abort())
    this.#noteLife()
  }

  get signal(): AbortSignal {
    return this.controller.signal
  }

  /** False when the event did not reach the studio. */
  emit(event: AgentHostEvent): boolean {
    if (this.signal.aborted || this.#isStoppedByPerson()) return false
    const checked = this.#check(event)
    if (!checked) return false
    this.#noteLife()
    if (checked.type === 'text' && !this.#takeText(checked)) return false
    if (checked.type === 'runtime' && checked.stage === 'tool' && checked.status !== 'running') {
      this.counts.nativeTools++
      if (checked.status === 'failed') {
        this.log.record('native.failed', { title: checked.title, message: checked.message.slice(0, 300) })
      }
    }
    this.owner.emit(checked)
    return true
  }

  /** What the studio learns of a run that may say nothing else any more. */
  emitEnd(event: Extract<AgentHostEvent, { type: 'revoked' | 'complete' }>): void {
    const checked = this.#check(event)
    if (checked) this.owner.emit(checked)
  }

  /** One editor call; the same id with the same arguments is one call. */
  async invoke(
    tool: ToolName,
    args: Record<string, unknown>,
    callId: string,
    purpose?: string,
    sequence?: string,
  ): Promise<ToolReceipt> {
    const { runId, scope } = this.request
    const id = hostCallId(runId, callId)
    if (this.#isStoppedByPerson()) return this.#cancelledReceipt(id, tool)
    if (this.signal.aborted) throw new Error('Agent run stopped.')
    await this.owner.authorize(scope)
    if (this.#isStoppedByPerson()) return this.#cancelledReceipt(id, tool)
    const request = JSON.stringify({ tool, args, sequence })
    if (request.length > MAX_TOOL_REQUEST) throw new Error('Tool request limit exceeded')
    const earlier = this.#calls.get(id)
    if (earlier) {
      if (earlier.request === request) return earlier.receipt
      throw new Error('Tool call ID reused with different arguments')
    }
    if (this.#calls.size >= MAX_CALLS || this.#pending.size >= MAX_PENDING_CALLS) {
      this.log.record('tool.limit', { calls: this.#calls.size, pending: this.#pending.size })
      throw new Error('Agent tool limit reached')
    }
    this.counts.editorTools++
    this.log.record('tool.call', { tool, call: id.slice(0, 12), argsChars: request.length })
    const receipt = new Promise<ToolReceipt>((resolve, reject) => {
      this.#pending.set(id, { tool, startedAt: performance.now(), resolve, reject })
    })
    const call = { version: EDITOR_API_VERSION, runId, callId: id, scope, tool, args } as const
    const isSent = this.emit({
      type: 'tool',
      runId,
      call: sequence === undefined ? call : { ...call, sequence },
      ...(purpose !== undefined && { purpose }),
    })
    if (!isSent) {
      this.#pending.delete(id)
      throw new Error(UNREADABLE_CALL)
    }
    this.#calls.set(id, { request, receipt })
    return receipt
  }

  /** The studio's answer to a call. */
  async accept(receipt: ToolReceipt): Promise<void> {
    if (this.signal.aborted) return
    await this.owner.authorize(this.request.scope)
    const call = this.#pending.get(receipt.callId)
    if (!call && this.#isStoppedByPerson()) return
    if (call?.tool !== receipt.tool) throw new Error('Unknown editor tool reply')
    if (JSON.stringify(receipt).length > MAX_RECEIPT) throw new Error('Editor tool result limit exceeded')
    this.#pending.delete(receipt.callId)
    this.revision = receipt.revision
    const { tool, status } = receipt
    const hasFailed = status !== 'success' && status !== 'no-op'
    if (hasFailed) this.counts.editorFailures++
    this.log.record('tool.result', {
      tool,
      call: receipt.callId.slice(0, 12),
      status,
      ms: Math.round(performance.now() - call.startedAt),
      ...(hasFailed && { summary: receipt.summary.slice(0, 400) }),
    })
    this.#noteLife()
    call.resolve(receipt)
  }

  /** The provider learns that the person stopped; the studio hears of these calls no more. */
  cancelPendingCalls(): void {
    for (const [id, call] of this.#pending) call.resolve(this.#cancelledReceipt(id, call.tool))
    this.#pending.clear()
  }

  /** The provider no longer waits for an editor call, so nobody could act on its result. */
  abandon(tool: ToolName): void {
    if (this.signal.aborted || this.stopReason) return
    this.stopReason = 'provider-tool'
    this.abandonedTool = tool
    this.controller.abort()
  }

  end(): void {
    clearTimeout(this.#silence)
    this.controller.abort()
    for (const call of this.#pending.values()) call.reject(new Error('Agent run stopped.'))
    this.#pending.clear()
    this.#calls.clear()
  }

  #isStoppedByPerson(): boolean {
    return this.stopReason === 'user'
  }

  /** Nothing when the event is not one that the studio takes for this run. */
  #check(event: AgentHostEvent): AgentHostEvent | undefined {
    const { data, error } = agentHostEventSchema.safeParse(capHostEvent(event))
    if (data?.runId === this.request.runId) return data
    this.counts.dropped++
    this.log.record('event.dropped', { type: event.type, issue: error?.issues[0]?.message ?? 'scope' })
    return undefined
  }

  #takeText(event: Extract<AgentHostEvent, { type: 'text' }>): boolean {
    if (event.mode === 'append') this.#appended += event.text.length
    if (this.#appended <= MAX_TEXT) return true
    if (!this.#isTextCapped) this.log.record('text.capped', { chars: this.#appended })
    this.#isTextCapped = true
    return false
  }

  #cancelledReceipt(callId: string, tool: ToolName): ToolReceipt {
    const { runId } = this.request
    const call = { version: EDITOR_API_VERSION, runId, callId, tool } as const
    const { revision } = this
    return { ...call, status: 'cancelled', summary: CANCELLED_SUMMARY, revision, changedItemIds: [] }
  }

  #noteLife(): void {
    clearTimeout(this.#silence)
    this.#silence = setTimeout(() => {
      // The person may take longer over a question than a provider may be silent.
      if (this.#pending.size > 0) return this.#noteLife()
      this.timedOut = true
      this.controller.abort()
    }, SILENCE_MS)
    this.#silence.unref()
  }
}

/** Provider call ids take any form; the studio's are ids. */
export function hostCallId(runId: string, callId: string): string {
  return createHash('sha256').update(`${runId}\n${callId}`).digest('hex').slice(0, 32)
}
