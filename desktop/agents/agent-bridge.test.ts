/*
 * Runs `startAgentHost` with a real child process, whose program is written to a temporary folder.
 * A start request travels to that program, which asks back for the workspace; the broker's answer
 * or refusal returns to it and comes out as the message of a `complete` event. One bridge serves
 * the whole test, so each run also shows what state the runs before it left behind.
 */
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { AgentHostEvent, AgentRunRequest } from '@quobrix/desktop-bridge/agent-host-protocol'
import { expect, it, onTestFinished, vi } from 'vitest'
import { startAgentHost } from './agent-bridge'

/** Asks for the folders of each run and tells what it got; the prompt "break" ends it. */
const PROGRAM = `
const { spawn } = require('node:child_process')
const complete = (runId, message) =>
  process.send({ kind: 'event', event: { type: 'complete', runId, status: 'completed', message } })
let runId
let attached = 'nothing'
process.on('message', ({ kind, id, request, roots, failure }) => {
  if (kind === 'answer') return complete(runId, failure ?? roots.cwd + ' with ' + attached)
  if (kind === 'workspace-closed') return complete('closed')
  if (kind !== 'request') return
  if (request.op === 'attach') attached = request.scope.projectId
  process.send({ kind: 'result', id, result: { ok: true } })
  if (request.op !== 'start') return
  runId = request.request.runId
  if (request.request.prompt.startsWith('hang')) {
    const [, port] = request.request.prompt.split(' ')
    spawn(process.execPath, ['-e', 'require("node:net").connect(' + port + ', "127.0.0.1")'])
    setTimeout(() => { for (;;); }, 20)
  } else if (request.request.prompt === 'break') setTimeout(() => process.exit(1), 20)
  else process.send({ kind: 'open-workspace', id: 1, scope: request.request.scope })
})
process.on('disconnect', () => process.exit())
`

it('serves the window through one process, and starts a new one when that breaks', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quobrix-bridge-'))
  const program = join(folder, 'agent-host.cjs')
  writeFileSync(program, PROGRAM)
  const closing = new AbortController()
  const events: AgentHostEvent[] = []
  const broker = {
    authorizeAgent(accountKey: string) {
      // The text of this error comes back as the message of run `b`.
      if (accountKey !== 'me') throw new Error('Not allowed.')
      return closing.signal
    },
    agentWorkspace: async ({ projectId }: { projectId: string }) => ({
      cwd: `/disk/${projectId}`,
      writableRoots: [],
      readableRoots: [],
    }),
  }
  const places = { dataFolder: folder, logFolder: folder, supportFolder: folder, bin: folder }
  const bridge = startAgentHost(broker, { program, places, openLink: () => {} })
  onTestFinished(async () => {
    // Comes first, because the program and its logs lie in the folder that is removed next.
    await bridge.close()
    rmSync(folder, { recursive: true })
  })
  bridge.onEvent((event) => events.push(event))
  const scope = { accountKey: 'me', workspaceId: 'w', projectId: 'film', compositionId: null, epoch: 'e' }
  const run = async (runId: string, prompt: string, accountKey = 'me') => {
    const request: AgentRunRequest = {
      runId,
      providerId: 'codex',
      scope: { ...scope, accountKey },
      prompt,
      history: [],
    }
    expect(await bridge.request({ op: 'start', request })).toEqual({ ok: true })
    // Looks at the last event only, so each run needs an id of its own: with a repeated one the
    // earlier event would match at once.
    await expect.poll(() => events.at(-1)).toMatchObject({ type: 'complete', runId })
    return events.at(-1)
  }
  await bridge.request({ op: 'attach', scope })
  expect(await run('a', 'cut')).toMatchObject({ message: '/disk/film with film' })
  expect(await run('b', 'cut', 'somebody')).toMatchObject({ message: 'Not allowed.' })
  // The program answers the request and exits 20 ms later, so the start succeeds and the failure
  // arrives as an event.
  expect(await run('c', 'break')).toMatchObject({ status: 'failed', message: /^The agent host stopped\./ })
  // `attached` begins as "nothing" in a new process. That "film" is told here, though the test
  // attached only once, shows that the bridge attached the new process again.
  expect(await run('d', 'cut')).toMatchObject({ message: '/disk/film with film' })

  // `agentEnd` is declared below, which works because this function runs only once something
  // connects.
  const agent = vi.fn((connection: Socket) => void connection.on('error', () => {}).on('close', agentEnd))
  const agentEnd = vi.fn()
  const server = createServer(agent).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  // Port 0 lets the system choose, and the number is known only from here on.
  await once(server, 'listening')
  const prompt = `hang ${(server.address() as AddressInfo).port}`
  const request: AgentRunRequest = { runId: 'e', providerId: 'codex', scope, prompt, history: [] }
  await bridge.request({ op: 'start', request })
  // The program has by then started a process that holds this connection open, and soon loops
  // without end, deaf to messages. Cancelling therefore can't count on its help.
  await vi.waitFor(() => expect(agent).toHaveBeenCalled(), 10_000)
  expect(await bridge.request({ op: 'cancel', runId: 'e' })).toEqual({ ok: true })
  expect(events.at(-1)).toMatchObject({ type: 'complete', runId: 'e', status: 'cancelled' })
  // The connection closes when the process that the program had started is gone, so cancelling
  // must end that one as well.
  await vi.waitFor(() => expect(agentEnd).toHaveBeenCalled(), 10_000)
  expect(await run('f', 'cut')).toMatchObject({ message: '/disk/film with film' })
  // The signal that `authorizeAgent` gave out reaches the program as `workspace-closed`, which it
  // answers with the run id "closed".
  closing.abort()
  await expect.poll(() => events.at(-1)).toMatchObject({ runId: 'closed' })
})
