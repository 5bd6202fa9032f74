/*
 * Plays the agent behind the desktop bridge, so that a test decides what the agent does and when.
 * Requests from the page arrive in `answer`, which records them and replies at once; events go the
 * other way through `tell`. A test first waits for a run with `startedRun`, passes that run to the
 * tool calls, and ends it with `finish`.
 */
import { join } from 'node:path'
import type { ToolReceipt } from '@quobrix/agent-core/records'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import type {
  AgentHostEvent,
  AgentHostRequest,
  AgentHostResult,
  AgentRunRequest,
} from '@quobrix/desktop-bridge/agent-host-protocol'
import { readyAgent } from '@quobrix/desktop-bridge/ready-agent-fixture'
import type { Page } from 'playwright-core'
import { expect, vi } from 'vitest'
import { type AtEnd, connectDesktop } from './desktop-host'

/** A run waits until the footage of its request is in the library. */
const PATIENCE = { timeout: 30_000 }

/** Writes a request for a teaser on the home page, which brings the folder "Harbour trip" of the home along. */
export async function writeRequest(page: Page, home: string, atEnd?: AtEnd): Promise<ScriptedAgent> {
  const picks = [join(home, 'Films')]
  const agent = await ScriptedAgent.connect(page, { home, picks }, atEnd)
  await page.reload()
  await page.getByRole('button', { name: 'Choose' }).click()
  await page.getByRole('textbox', { name: 'Your request' }).fill('Make a teaser of our trip')
  // The spread in `connect` copies the reference and not the array, so this push changes the same
  // list that was handed to the host.
  picks.push(join(home, 'Harbour trip'))
  await addToRequest(page, 'Add a folder')
  return agent
}

export async function addToRequest(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: 'Add a setting' }).click()
  await page.getByRole('menuitem', { name }).click()
}

/** As the open chat or the request on the home page goes on. */
export async function chooseRunMode(page: Page, name: 'Ask' | 'Plan' | 'Auto'): Promise<void> {
  await page.getByRole('button', { name: 'Run mode' }).click()
  await page.getByRole('radio', { name, exact: true }).click()
}

/** Does what the test says. */
class ScriptedAgent {
  private readonly requests: AgentHostRequest[] = []
  /**
   * Tool calls without a receipt yet, by call id; the function settles the promise that `tryTool`
   * returned.
   */
  private readonly waiting = new Map<string, (receipt: ToolReceipt) => void>()
  private calls = 0
  /**
   * Set once `connectDesktop` has resolved; `answer` doesn't use it, so requests may come in
   * before that.
   */
  private tell!: (event: AgentHostEvent) => Promise<void>

  static async connect(
    page: Page,
    host: { home: string; picks: string[] },
    atEnd?: AtEnd,
  ): Promise<ScriptedAgent> {
    const agent = new ScriptedAgent()
    agent.tell = await connectDesktop(page, { ...host, agents: (request) => agent.answer(request) }, atEnd)
    return agent
  }

  /**
   * `count` includes the runs that started earlier: 2 waits for the second start and returns that
   * one. A surplus start fails the wait too, as the length must match exactly.
   */
  async startedRun(count: number): Promise<AgentRunRequest> {
    const started = () => this.requests.flatMap((request) => (request.op === 'start' ? request.request : []))
    await vi.waitFor(() => expect(started()).toHaveLength(count), PATIENCE)
    const run = started().at(-1)!
    await this.tell({ type: 'status', runId: run.runId, status: 'working', message: 'Looking' })
    return run
  }

  /** What the agent gets for a call of an editor tool, which must succeed. */
  async callTool(
    request: AgentRunRequest,
    tool: ToolName,
    args: Record<string, unknown>,
  ): Promise<ToolReceipt> {
    const receipt = await this.tryTool(request, tool, args)
    expect(receipt, `${tool}: ${receipt.summary}`).toMatchObject({ status: 'success' })
    return receipt
  }

  /**
   * Gives back the receipt whatever its status, for calls that are meant to fail.
   */
  async tryTool(
    { runId, scope }: AgentRunRequest,
    tool: ToolName,
    args: Record<string, unknown>,
  ): Promise<ToolReceipt> {
    // One counter serves all tools, so ids stay distinct within an agent: a first call ends in
    // `-1`, and the next in `-2` even for another tool.
    const callId = `${tool}-${++this.calls}`
    // Registered before the event goes out, since the reply can arrive while `tell` is still
    // pending.
    const answer = new Promise<ToolReceipt>((resolve) => this.waiting.set(callId, resolve))
    await this.tell({ type: 'tool', runId, call: { version: 1, runId, callId, scope, tool, args } })
    return answer
  }

  finish({ runId }: AgentRunRequest): Promise<void> {
    return this.tell({ type: 'complete', runId, status: 'completed' })
  }

  private answer(request: AgentHostRequest): AgentHostResult {
    this.requests.push(request)
    if (request.op === 'reply') this.waiting.get(request.receipt.callId)?.(request.receipt)
    if (request.op === 'discover') return { ok: true, providers: [readyAgent()] }
    // Spreading `false` adds nothing, so only `steer` gets `accepted`.
    return { ok: true, ...(request.op === 'steer' && { accepted: true }) }
  }
}
