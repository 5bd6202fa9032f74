/*
 * Runs command lines through `CommandHosts` on a stub of `AgentHost`, to see what becomes of calls
 * that outlast their client and of files named on the line. Every `create` is a new client, so a
 * later `wait` can only find a call through the `CommandHosts` they share. The slow calls are held
 * back with `finish`, while a fake clock moves past the time that a terminal waits.
 */
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runCommandLine } from '@quobrix/agent-core/commands/run'
import type { ToolReceipt } from '@quobrix/agent-core/records'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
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

  // Not awaited yet: the answer only comes once the clock below has moved.
  const started = runCommandLine(['project', 'save'], create(true))
  // Exactly as long as a terminal waits, so the timer wins over the open call.
  await vi.advanceTimersByTimeAsync(8000)
  const { exit, text } = await started
  expect(exit).toBe(75)
  expect(text).toContain('Still running: on the person.')
  // Another client collects the call by the id that the first one was given.
  const collected = runCommandLine(['wait', JSON.parse(text).waiting], create(true))
  const receipt = { tool: 'save_project', status: 'success', summary: 'Saved.', changedItemIds: [] }
  finish(receipt as unknown as ToolReceipt)
  expect(await collected).toMatchObject({ exit: 0, text: expect.stringContaining('Saved.') })
  // `wait` joined the open call and didn't send the save a second time.
  expect(call).toHaveBeenCalledTimes(1)

  const open = runCommandLine(['project', 'save'], create(false))
  // Far beyond the 8 seconds of a terminal. This client has no timer and stays until the receipt
  // comes.
  await vi.advanceTimersByTimeAsync(60_000)
  finish(receipt as unknown as ToolReceipt)
  expect(await open).toMatchObject({ exit: 0 })
})

it('brings a terminal’s files into the project and tells where the editor saves', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quobrix-files-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const project = join(folder, 'projects', 'film')
  await mkdir(project, { recursive: true })
  await writeFile(join(folder, 'my boat.mp4'), 'boat')
  const seen: string[] = []
  const call = async (_: string, { projectFiles }: { projectFiles: string[] }) => {
    // Read during the call, because the copies are removed once it has settled.
    for (const path of projectFiles) seen.push(path, await readFile(join(project, path), 'utf8'))
    const relPath = 'projects/film/exports/a.srt'
    return { status: 'success', summary: `Saved as ${relPath}.`, changedItemIds: [], data: { relPath } }
  }
  const hosts = new CommandHosts({ call, projectFolder: async () => project } as unknown as AgentHost, {
    pictureFolder: '/nowhere',
  })
  const commands = () => hosts.create({ cwd: folder, isTerminal: true, signal: new AbortController().signal })
  const { text } = await runCommandLine(['media', 'import', '--project-files', 'my boat.mp4'], commands())
  expect(seen).toEqual([expect.stringMatching(/^authoring\/.*\/my-boat\.mp4$/), 'boat'])
  // The editor names the path from its own root; a terminal gets the whole path, which it can
  // open.
  expect(JSON.parse(text).summary).toBe(`Saved as ${join(project, 'exports', 'a.srt')}.`)
  // The answer doesn't wait for the removal, so the file may be there a moment longer.
  await vi.waitFor(() => expect(existsSync(join(project, seen[0]!))).toBe(false))
  await expect(
    runCommandLine(['media', 'import', '--project-files', '/none.mp4'], commands()),
  ).rejects.toThrow('There is no file /none.mp4.')
})

it('keeps a call that a terminal has yet to collect, however many come after it', async () => {
  vi.useFakeTimers()
  const receipt = { tool: 'save_project', status: 'success', summary: 'Saved.', changedItemIds: [] }
  let finish = (_: ToolReceipt) => {}
  // Only the first call stays open; those after it answer at once.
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
  // Each of these drops its own entry when done, and none may push out the one still waiting.
  for (let index = 0; index < 150; index++) await run(['project', 'save'], false)
  finish(receipt as unknown as ToolReceipt)
  expect(await run(['wait', waiting], true)).toMatchObject({ exit: 0 })
})
