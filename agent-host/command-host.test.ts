import { runCommandLine } from '@quobrix/agent-core/commands/run'
import type { ToolReceipt } from '@quobrix/agent-core/records'
import { afterEach, expect, it, vi } from 'vitest'
import type { AgentHost } from './agent-host'
import { CommandHosts } from './command-host'

afterEach(() => void vi.useRealTimers())

it('lets a terminal collect a long call later, and an agent’s tool wait for it', async () => {
  vi.useFakeTimers()
  let finish = (_: ToolReceipt) => {}
  const call = vi.fn(() => new Promise<ToolReceipt>((done) => (finish = done)))
  const host = { call, noteOf: () => 'on the person' } as unknown as AgentHost
  const hosts = new CommandHosts(host, { pictureFolder: '/nowhere' })
  const create = (isTerminal: boolean) =>
    hosts.create({ cwd: '/', isTerminal, signal: new AbortController().signal })

  const started = runCommandLine(['project', 'save'], create(true))
  await vi.advanceTimersByTimeAsync(8000)
  const { exit, text } = await started
  expect(exit).toBe(75)
  expect(text).toContain('Still running: on the person.')
  const collected = runCommandLine(['wait', JSON.parse(text).waiting], create(true))
  const receipt = { tool: 'save_project', status: 'success', summary: 'Saved.', changedItemIds: [] }
  finish(receipt as unknown as ToolReceipt)
  expect(await collected).toMatchObject({ exit: 0, text: expect.stringContaining('Saved.') })
  expect(call).toHaveBeenCalledTimes(1)

  const open = runCommandLine(['project', 'save'], create(false))
  await vi.advanceTimersByTimeAsync(60_000)
  finish(receipt as unknown as ToolReceipt)
  expect(await open).toMatchObject({ exit: 0 })
})

it('keeps a call that a terminal has yet to collect, however many come after it', async () => {
  vi.useFakeTimers()
  const receipt = { tool: 'save_project', status: 'success', summary: 'Saved.', changedItemIds: [] }
  let finish = (_: ToolReceipt) => {}
  const call = vi
    .fn(async () => receipt as unknown as ToolReceipt)
    .mockImplementationOnce(() => new Promise((done) => (finish = done)))
  const hosts = new CommandHosts({ call, noteOf: () => undefined } as unknown as AgentHost, {
    pictureFolder: '/nowhere',
  })
  const run = (argv: string[], isTerminal: boolean) =>
    runCommandLine(argv, hosts.create({ cwd: '/', isTerminal, signal: new AbortController().signal }))
  const started = run(['project', 'save'], true)
  await vi.advanceTimersByTimeAsync(8000)
  const { waiting } = JSON.parse((await started).text)
  for (let index = 0; index < 150; index++) await run(['project', 'save'], false)
  finish(receipt as unknown as ToolReceipt)
  expect(await run(['wait', waiting], true)).toMatchObject({ exit: 0 })
})
