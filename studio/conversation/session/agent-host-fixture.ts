/*
 * Plays the desktop host in tests. What the code under test sends through the bridge is recorded,
 * and the test answers as the agent by emitting events to the registered listeners. A typical test
 * waits for a start request, uses it to call a tool, and then waits for the reply with the
 * receipt.
 */
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import {
  type AgentAttention,
  type AgentHostEvent,
  type AgentHostRequest,
  type AgentHostResult,
  agentHostRequestSchema,
} from '@quobrix/desktop-bridge/agent-host-protocol'
import type { DesktopBridge } from '@quobrix/desktop-bridge/bridge'
import { readyAgent } from '@quobrix/desktop-bridge/ready-agent-fixture'
import { expect, vi } from 'vitest'
import { lastOf } from '@/base/known-entries'

type Request<Op extends AgentHostRequest['op']> = Extract<AgentHostRequest, { op: Op }>

/** Waits for as long as a busy machine may take to load or draw. */
export function until(check: () => void): Promise<void> {
  // Tries every 10 ms and, after 10 seconds, fails with the last error of the check.
  return vi.waitFor(check, { timeout: 10_000, interval: 10 })
}

/** For tests: a desktop host that keeps what it is asked, while the test tells what the agent does. */
export class StandInHost {
  readonly requests: AgentHostRequest[] = []
  readonly attentions: AgentAttention[] = []
  /**
   * An answer set here replaces the standard one for that operation entirely, including the
   * provider list of `discover`.
   */
  answers: Partial<Record<AgentHostRequest['op'], AgentHostResult>> = {}
  private readonly listeners = new Set<(event: AgentHostEvent) => void>()

  readonly bridge = {
    agents: async (request: AgentHostRequest) => {
      // A request that does not fit the protocol's schema rejects here and is not recorded, so a
      // test cannot pass with a malformed one.
      this.requests.push(agentHostRequestSchema.parse(request))
      const standard: AgentHostResult = {
        ok: true,
        ...(request.op === 'discover' && { providers: [readyAgent()] }),
      }
      return this.answers[request.op] ?? standard
    },
    onAgentEvent: (listener: (event: AgentHostEvent) => void) => {
      this.listeners.add(listener)
      return () => this.listeners.delete(listener)
    },
    agentAttention: (attention: AgentAttention) => this.attentions.push(attention),
  } as unknown as DesktopBridge

  emit(event: AgentHostEvent): void {
    for (const listener of this.listeners) listener(event)
  }

  sent<Op extends AgentHostRequest['op']>(op: Op): Request<Op>[] {
    return this.requests.filter((request) => request.op === op) as Request<Op>[]
  }

  /** The request of the run that started last. */
  async started(count = 1): Promise<Request<'start'>['request']> {
    // The count is the total since the host was created and must match exactly: for a second run
    // pass 2, since waiting for 1 would then time out.
    await until(() => expect(this.sent('start')).toHaveLength(count))
    return lastOf(this.sent('start')).request
  }

  callTool(run: Request<'start'>['request'], tool: ToolName, args: object, callId = 'call'): void {
    const { runId, scope } = run
    // Run id and scope come from the start request, so that the call belongs to that run.
    const call: CapabilityCall = { version: 1, runId, callId, scope, tool, args: { ...args } }
    this.emit({ type: 'tool', runId, call })
  }

  async replied(count = 1): Promise<Request<'reply'>['receipt']> {
    // Counts like `started`: all replies so far, of whichever run.
    await until(() => expect(this.sent('reply')).toHaveLength(count))
    return lastOf(this.sent('reply')).receipt
  }
}
