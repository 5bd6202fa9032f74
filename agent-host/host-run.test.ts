import { EDITOR_API_VERSION, type ToolReceipt } from '@quobrix/agent-core/records'
import type { AgentHostEvent } from '@quobrix/desktop-bridge/agent-host-protocol'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { HostRun } from './host-run'
import { RunLog } from './run-log'
import { scope } from './stand-in-fixture'
import { terminalFor } from './terminal-event'

let events: AgentHostEvent[]
let run: HostRun

beforeEach(() => {
  events = []
  const request = { runId: 'run', providerId: 'codex', scope, prompt: 'Cut it', history: [] } as const
  const owner = { emit: (event: AgentHostEvent) => void events.push(event), authorize: async () => {} }
  run = new HostRun({ ...request, history: [] }, new RunLog('/dev/null'), owner)
})

afterEach(() => {
  run.end()
  vi.useRealTimers()
})

const called = async (count: number) => {
  await vi.waitFor(() => expect(events).toHaveLength(count))
  return events.flatMap((event) => (event.type === 'tool' ? [event.call] : []))
}

function receipt(callId: string, changes: Partial<ToolReceipt> = {}): ToolReceipt {
  const call = { version: EDITOR_API_VERSION, runId: 'run', callId, tool: 'list_clips' } as const
  return {
    ...call,
    status: 'success',
    summary: 'Done.',
    revision: 1,
    changedItemIds: [],
    ...changes,
  } as ToolReceipt
}

describe('an editor call', () => {
  it('asked twice is one call, and its id takes no other arguments', async () => {
    const both = [run.invoke('list_clips', { a: 1 }, 'x y'), run.invoke('list_clips', { a: 1 }, 'x y')]
    const [call] = await called(1)
    await run.accept(receipt(call!.callId))
    expect(await Promise.all(both)).toMatchObject([{ status: 'success' }, { status: 'success' }])
    await expect(run.invoke('list_clips', {}, 'x y')).rejects.toThrow('Tool call ID reused')
    expect(events).toHaveLength(1)
  })

  it('takes only its own answer, and no endless one', async () => {
    run.invoke('list_clips', {}, 'a').catch(() => {})
    const [call] = await called(1)
    await expect(run.accept(receipt('other'))).rejects.toThrow('Unknown editor tool reply')
    await expect(run.accept(receipt(call!.callId, { tool: 'save_project' }))).rejects.toThrow('Unknown')
    const data = 'x'.repeat(512_000)
    await expect(run.accept(receipt(call!.callId, { data }))).rejects.toThrow('result limit exceeded')
  })

  it('is refused while too many wait', async () => {
    for (let index = 0; index < 16; index++) run.invoke('list_clips', {}, `${index}`).catch(() => {})
    await called(16)
    await expect(run.invoke('list_clips', {}, 'more')).rejects.toThrow('Agent tool limit reached')
  })

  it('is cancelled after the person’s stop, also once the run has ended', async () => {
    run.stopReason = 'user'
    expect(await run.invoke('list_clips', {}, 'late')).toMatchObject({ status: 'cancelled' })
    run.end()
    expect(await run.invoke('list_clips', {}, 'later')).toMatchObject({ status: 'cancelled' })
    expect(events).toEqual([])
  })
})

describe('an event', () => {
  it('of another run or shape never leaves', () => {
    expect(run.emit({ type: 'revoked', runId: 'other' })).toBe(false)
    expect(run.emit({ type: 'plan', runId: 'run', steps: [{ title: ' ', status: 'pending' }] })).toBe(false)
    expect(run.counts.dropped).toBe(2)
  })

  it('adds no text to a message without end', () => {
    const more = {
      type: 'text',
      runId: 'run',
      itemId: 'm',
      text: 'x'.repeat(100_000),
      mode: 'append',
    } as const
    const sent = Array.from({ length: 22 }, () => run.emit(more))
    expect(sent.filter(Boolean)).toHaveLength(20)
  })
})

describe('the end', () => {
  const end = () => terminalFor(run, 'Codex CLI', new Error('Broken')).message

  it('of a silent provider comes after ten minutes, but not while the person is asked', async () => {
    vi.useFakeTimers()
    const silent = new HostRun(run.request, run.log, { emit: () => {}, authorize: async () => {} })
    const waiting = new HostRun(run.request, run.log, { emit: () => {}, authorize: async () => {} })
    waiting.invoke('ask_user', {}, 'a').catch(() => {})
    await vi.advanceTimersByTimeAsync(10 * 60_000)
    expect([silent.timedOut, waiting.timedOut]).toEqual([true, false])
    expect(terminalFor(silent, 'Codex CLI', null).message).toMatch(/^Codex CLI stopped responding/)
    waiting.end()
  })

  it('names the call that the provider gave up', () => {
    expect(end()).toBe('Broken')
    run.abandon('save_project')
    expect(end()).toMatch(/^Codex CLI stopped waiting for "Save project", so the request ended\./)
  })
})
