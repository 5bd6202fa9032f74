/*
 * Runs the agent host as a child process that talks with the desktop host over Node's message
 * channel. `start` must come first: it creates the host and its command socket, and later requests
 * wait for that promise. The host can also ask back; `ask` keeps such a question in `waiting`
 * until an answer with the same id settles it. When the channel closes or an end signal arrives,
 * the socket closes, runs are cancelled and the process exits.
 */
import { readdirSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { AgentScope } from '@quobrix/agent-core/records'
import type {
  AgentHostPlaces,
  AgentWorkspaceRoots,
  MessageFromAgentHost,
  MessageToAgentHost,
} from '@quobrix/desktop-bridge/agent-host-protocol'
import { reasonOf } from '@/base/text-error'
import { isRunning } from '@/headless/lib/running'
import { END_SIGNALS } from '@/headless/lib/unfinished-files'
import { privateDir, runtimeDir, socketPath } from '../cli/service-files'
import { AgentHost } from './agent-host'
import { CommandHosts } from './command-host'
import { serveCommandSocket } from './command-socket'
import { pruneRunLogs } from './run-log'

type Question = 'authorize' | 'open-workspace'

interface Waiting {
  resolve(roots: AgentWorkspaceRoots | undefined): void
  reject(error: Error): void
}

/**
 * An entry lives from `ask` until its answer arrives.
 */
const waiting = new Map<number, Waiting>()
/** Abort when the desktop host closes the workspace. */
const workspaces = new Map<string, AbortController>()
let lastId = 0
/**
 * A promise, so that requests sent during the start wait for it instead of failing.
 */
let host: Promise<AgentHost> | undefined
/**
 * Does nothing until the socket is served, so `end` may call it at any time.
 */
let endSocket = () => {}

// Messages are not handled one after another: a request may wait for an answer that comes in as a
// later message.
process.on('message', (message: MessageToAgentHost) => void receive(message))
// The window's process has gone, and nobody could answer any more.
process.on('disconnect', end)
for (const signal of END_SIGNALS) process.once(signal, end)

async function receive(message: MessageToAgentHost): Promise<void> {
  switch (message.kind) {
    case 'start':
      host = start(message.places)
      break
    case 'request': {
      // The second handler speaks for a host that failed to start: each request then gets `ok:
      // false` with the reason.
      const result = await host?.then(
        (started) => started.handle(message.request),
        (error: Error) => ({ ok: false, ...reasonOf(error) }) as const,
      )
      if (result) send({ kind: 'result', id: message.id, result })
      break
    }
    case 'answer': {
      // An answer with an unknown id is ignored, and one that comes twice counts once.
      const question = waiting.get(message.id)
      waiting.delete(message.id)
      if (message.failure === undefined) question?.resolve(message.roots)
      else question?.reject(new Error(message.failure))
      break
    }
    case 'workspace-closed': {
      const key = workspaceKey(message)
      // The aborted controller must also leave the map, or a workspace opened again would be
      // closed from the beginning.
      workspaces.get(key)?.abort()
      workspaces.delete(key)
    }
  }
}

async function start(places: AgentHostPlaces): Promise<AgentHost> {
  const { dataFolder, logFolder, supportFolder, bin, toolbelt, skillPack } = places
  privateDir(dataFolder)
  void pruneRunLogs(logFolder, new Date())
  const pictureFolder = join(dataFolder, 'pictures')
  rmSync(pictureFolder, { recursive: true, force: true })

  const socket = socketPath(runtimeDir(), `app-${process.pid}.sock`)
  privateDir(dirname(socket))
  // Runs before this process has its own socket; the names carry process ids, which tell whose
  // host is gone.
  removeDeadSockets(dirname(socket))
  const agentHost = new AgentHost({
    ...places,
    copilotProfile: join(dataFolder, 'copilot'),
    commandLine: { socket, bin, toolbelt },
    emit: (event) => send({ kind: 'event', event }),
    openLink: (url) => send({ kind: 'open-link', url }),
    authorize: async (scope) => {
      await ask('authorize', scope)
    },
    async openWorkspace(scope) {
      // Runs in the same workspace share one controller. It is in the map before the question goes
      // out, so a workspace that closes meanwhile still aborts the signal returned below.
      const closing = workspaces.get(workspaceKey(scope)) ?? new AbortController()
      workspaces.set(workspaceKey(scope), closing)
      const roots = await ask('open-workspace', scope)
      if (!roots) throw new Error('The project could not be opened for the agent.')
      return { roots, closed: closing.signal }
    },
  })
  const hosts = new CommandHosts(agentHost, { pictureFolder, skillPack })
  const served = await serveCommandSocket({ socket, supportFolder, host: agentHost, hosts })
  endSocket = served.close
  return agentHost
}

/** Hosts that were killed leave theirs behind. */
function removeDeadSockets(folder: string): void {
  for (const name of readdirSync(folder)) {
    const pid = /^app-(\d+)\.sock$/.exec(name)?.[1]
    // With process 412 gone, `app-412.sock` is removed; names of another form stay.
    if (pid && !isRunning(Number(pid))) rmSync(join(folder, name), { force: true })
  }
}

function ask(kind: Question, scope: AgentScope): Promise<AgentWorkspaceRoots | undefined> {
  const id = ++lastId
  return new Promise((resolve, reject) => {
    // Stored before sending, so that the answer finds it. There is no time limit: the promise
    // waits until an answer comes.
    waiting.set(id, { resolve, reject })
    send({ kind, id, scope })
  })
}

function send(message: MessageFromAgentHost): void {
  // Without a callback, Node would raise a failed send as an `error` event on the process.
  if (process.connected) process.send?.(message, () => {})
}

function workspaceKey({ accountKey, workspaceId }: Pick<AgentScope, 'accountKey' | 'workspaceId'>): string {
  return `${accountKey} ${workspaceId}`
}

async function end(): Promise<void> {
  endSocket()
  // Waits for the cancelling, since `process.exit` would cut it short. A host that failed to start
  // must not keep the process from ending.
  await host?.then((started) => started.cancel()).catch(() => {})
  process.exit(0)
}
