/*
 * Sets up an `AgentHost` for tests, with a small Node script in place of the agent.
 * `startStandInHost` makes a temporary project, installs the script, opens the command socket and
 * registers the cleanup. The last line of a prompt picks what the script does in that turn, such
 * as `edit` or `hang`; it answers on its output, one JSON message per line. The host reports
 * through `emit`, which collects into `events` and has tool calls answered by `answer`; `run`,
 * `end` and `until` watch that same list.
 */
import { chmodSync, mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { AgentScope, ToolReceipt } from '@quobrix/agent-core/records'
import { getCapabilityManifest } from '@quobrix/agent-core/tools/catalogue'
import type { AgentHostEvent, AgentRunRequest } from '@quobrix/desktop-bridge/agent-host-protocol'
import { readyAgent } from '@quobrix/desktop-bridge/ready-agent-fixture'
import { onTestFinished, vi } from 'vitest'
import { AgentHost, type AgentHostOptions } from './agent-host'
import { CommandHosts } from './command-host'
import { serveCommandSocket } from './command-socket'

export const scope: AgentScope = {
  accountKey: 'account',
  workspaceId: 'workspace',
  projectId: 'film',
  compositionId: null,
  epoch: 'epoch-1',
}

type ToolCall = Extract<AgentHostEvent, { type: 'tool' | 'attach-call' }>['call']

/** Speaks the app-server protocol, and does what the request of its prompt says. */
const STAND_IN = String.raw`#!${process.execPath}
const { createInterface } = require('node:readline')
const { createConnection } = require('node:net')
const features = {
  code_mode: { enabled: false, direct_only_tool_namespaces: [], excluded_tool_namespaces: [] },
  code_mode_host: { enabled: true, disable_in_process_fallback: true },
  apps: false,
  plugins: false,
  network_proxy: true,
}
const send = (message) => process.stdout.write(JSON.stringify(message) + '\n')
let turnId = 0
const threadId = 'thread'
const tell = (method, params, turnId) => send({ method, params: { threadId, turnId, ...params } })
const say = (text, of = String(turnId)) =>
  tell('item/completed', { item: { id: 'm', type: 'agentMessage', text } }, of)
const end = (of = String(turnId), status = 'completed') =>
  send({ method: 'turn/completed', params: { threadId, turn: { id: of, status, error: null } } })
const answers = new Map()
let lastId = 0
const ask = (method, params) =>
  new Promise((answer) => {
    answers.set(++lastId, answer)
    send({ id: lastId, method, params })
  })
const quobrix = (argv) =>
  new Promise((answer) => {
    let text = ''
    const { QUOBRIX_SOCKET, QUOBRIX_TOKEN: token } = process.env
    const connection = createConnection(QUOBRIX_SOCKET)
    connection.on('data', (part) => (text += part)).on('close', () => answer(text))
    connection.write(JSON.stringify({ v: 1, token, cwd: process.cwd(), argv }) + '\n')
  })
const work = {
  async edit() {
    const item = { id: 'c', type: 'commandExecution', command: 'ls ' + process.cwd() + '/media' }
    tell('item/started', { item })
    const { decision } = await ask('item/commandExecution/requestApproval', { command: 'rm -rf media' })
    tell('item/completed', { item: { ...item, exitCode: 0, aggregatedOutput: decision } })
    const of = String(turnId)
    say(await quobrix(['project', 'save']), of)
  },
  async spy() {
    say(await quobrix(['execute', '@' + process.env.HOME + '/secret.json']))
  },
  async leave() {
    const connection = createConnection(process.env.QUOBRIX_SOCKET)
    const request = { v: 1, token: process.env.QUOBRIX_TOKEN, cwd: '/', argv: ['project', 'save'] }
    connection.write(JSON.stringify(request) + '\n')
    setTimeout(() => connection.destroy(), 300)
    await work.hang()
  },
  async question() {
    await ask('attestation/generate', {}) // which nobody can answer here
    const questions = [
      { id: 'key', question: 'Password?', isSecret: true },
      { id: 'look', header: 'Look', question: 'Which?', options: [{ label: 'Warm' }, { label: 'Cold' }] },
    ]
    say(JSON.stringify(await ask('item/tool/requestUserInput', { questions })))
  },
  async pid() {
    say(String(process.pid))
  },
  break: () => process.exit(1),
  hang: () => new Promise(() => {}),
}
const served = {
  initialize: () => ({}),
  'config/read': () => ({ config: { features } }),
  'account/read': () => ({ account: { type: 'apiKey' }, requiresOpenaiAuth: true }),
  'model/list': () => ({ data: [{ model: 'large', displayName: 'Large' }] }),
  'thread/start': ({ permissions }) => ({ thread: { id: threadId }, activePermissionProfile: permissions && { id: permissions } }),
  'turn/start': ({ input: [{ text }] }) => {
    const [wish] = text.split('\n').slice(-1)
    const id = String(++turnId)
    setTimeout(async () => {
      await work[wish]()
      end(id)
    })
    return { turn: { id } }
  },
  'turn/steer': ({ input: [{ text }], clientUserMessageId: clientId }) => {
    if (work[text]) end() // too late for this turn
    else {
      tell('item/started', { item: { id: 'u', type: 'userMessage', clientId } })
      say(text)
    }
    return {}
  },
  'turn/interrupt': ({ turnId }) => (end(turnId, 'interrupted'), {}),
  'thread/backgroundTerminals/clean': () => ({}),
}
createInterface({ input: process.stdin }).on('line', (line) => {
  const { id, method, params, result } = JSON.parse(line)
  if (method === undefined) answers.get(id)?.(result)
  else if (id !== undefined) {
    const serve = served[method]
    send(serve ? { id, result: serve(params) } : { id, error: { code: -32600, message: 'Unknown' } })
  }
})
`

/** Answers the program, which is found where the folder is on the path. */
export function installStandIn(folder: string): string {
  const executable = join(folder, 'codex')
  writeFileSync(executable, STAND_IN)
  // The script's first line names the Node that runs the tests, so with this mode the file starts
  // as a program of its own.
  chmodSync(executable, 0o700)
  return executable
}

/** A host with a stand-in agent, a project on disk and a studio that answers the calls. */
export async function startStandInHost(
  answer: (call: ToolCall) => Partial<ToolReceipt> | undefined = () => ({}),
  changes: Partial<AgentHostOptions> = {},
) {
  // The temporary folder may be reached through a link, as on macOS. The real path makes the paths
  // here equal to what the script gets from `process.cwd()`.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'quobrix-agent-')))
  const project = join(folder, 'film')
  for (const name of ['authoring', 'media']) mkdirSync(join(project, name), { recursive: true })
  const executable = installStandIn(folder)

  // Comes after `mkdtempSync`, since `tmpdir` reads this variable too and the fixture's own folder
  // belongs in the outer one.
  vi.stubEnv('TMPDIR', join(folder, 'tmp')) // an agent may do there what it likes
  const events: AgentHostEvent[] = []
  const capabilityManifest = await getCapabilityManifest()
  // Its signal is the workspace's `closed`, which `closeWorkspace` sets off in the middle of a
  // test.
  const closing = new AbortController()
  const socket = join(folder, 'app.sock')
  const host = new AgentHost({
    dataFolder: join(folder, 'data'),
    logFolder: join(folder, 'logs'),
    copilotProfile: join(folder, 'copilot'),
    commandLine: { socket, bin: join(folder, 'bin') },
    // Resolves without a check. A test that needs a refusal passes its own in `changes`, which is
    // spread last and replaces an option whole: a new `emit` would also end the collecting in
    // `events`.
    authorize: async () => {},
    openLink: () => {},
    openWorkspace: async () => ({
      roots: {
        cwd: project,
        writableRoots: [join(project, 'authoring')],
        readableRoots: [join(project, 'media')],
      },
      closed: closing.signal,
    }),
    discover: async (id) => ({ provider: readyAgent(id), executable, models: [] }),
    emit(event) {
      // Recorded before the answer is worked out, so `answer` can already find its call in
      // `events`. `emit` then returns without waiting for the receipt to be handled.
      events.push(event)
      if (event.type === 'tool' || event.type === 'attach-call') void reply(event.call)
    },
    ...changes,
  })
  const hosts = new CommandHosts(host, { pictureFolder: join(folder, 'pictures') })
  const served = await serveCommandSocket({ socket, supportFolder: folder, host, hosts })
  // Vitest takes this only while a test runs, so the function has to be called inside one. The
  // host is cancelled before the folder goes, or a process could still be writing there.
  onTestFinished(async () => {
    vi.unstubAllEnvs()
    served.close()
    await host.cancel()
    rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
  })

  async function reply(call: ToolCall): Promise<void> {
    // Undefined leaves the call open, for tests of what happens while nobody answers; `{}` gives
    // the plain success.
    const given = answer(call)
    if (given) await host.handle({ op: 'reply', receipt: receiptFor(call, given) })
  }

  function receiptFor({ version, runId, callId, tool }: ToolCall, given: Partial<ToolReceipt>): ToolReceipt {
    const data = tool === 'read_project' ? { data: { capabilityManifest, name: 'Film' } } : {}
    const done = { status: 'success', summary: 'Done.', revision: 3, changedItemIds: [] } as const
    // The order decides: what `given` holds replaces the defaults, so `{ revision: 4 }` changes
    // the 3 and keeps the rest.
    return { version, runId, callId, tool, ...done, ...data, ...given } as ToolReceipt
  }

  return {
    host,
    events,
    executable,
    folder,
    project,
    socket,
    receiptFor,
    closeWorkspace: () => closing.abort(),
    // The number is that of the events so far, `run-0` at first. Two requests made with no event
    // in between get the same id, so one of them needs a `runId` of its own in `changes`.
    request: (prompt: string, changes: Partial<AgentRunRequest> = {}): AgentRunRequest => ({
      runId: `run-${events.length}`,
      conversationId: 'talk',
      providerId: 'codex',
      scope,
      prompt,
      history: [],
      ...changes,
    }),
    /** The run's last event, with what it said. */
    async run(request: AgentRunRequest) {
      // A refused start throws here, since `end` could otherwise wait for a last event that never
      // comes.
      const answered = await host.handle({ op: 'start', request })
      if (!answered.ok) throw new Error(answered.message)
      // Goes through `this`, so `run` has to be called on the returned object and not taken out of
      // it.
      return this.end(request.runId)
    },
    async end(runId: string) {
      const last = () => events.find((event) => event.type === 'complete' && event.runId === runId)
      // Looks every 5 ms and sets no limit, so a run that never completes lasts until the test's
      // own time is up.
      while (!last()) await new Promise((later) => setTimeout(later, 5))
      const said = events.flatMap((event) =>
        event.type === 'text' && event.runId === runId ? [event.text] : [],
      )
      return { ...(last() as Extract<AgentHostEvent, { type: 'complete' }>), said: said.join('\n') }
    },
    async until(isThere: (event: AgentHostEvent) => boolean): Promise<AgentHostEvent> {
      for (;;) {
        // Starts from the first event, so one that came before the call is found at once; a
        // condition meant for a later event must tell it apart.
        const found = events.find(isThere)
        if (found) return found
        await new Promise((later) => setTimeout(later, 5))
      }
    },
  }
}
