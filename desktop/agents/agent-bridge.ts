import { type ChildProcess, fork } from 'node:child_process'
import { messageOf } from '@quobrix/agent-core/message-of'
import type { AgentScope } from '@quobrix/agent-core/records'
import type {
  AgentHostEvent,
  AgentHostPlaces,
  AgentHostRequest,
  AgentHostResult,
  AgentWorkspaceRoots,
  MessageFromAgentHost,
  MessageToAgentHost,
} from '@quobrix/desktop-bridge/agent-host-protocol'

/** What the workspace broker says of the folders of an agent. */
export interface AgentWorkspaces {
  /** Fails unless the account is signed in and its workspace open; the signal ends with it. */
  authorizeAgent(accountKey: string, workspaceId: string): AbortSignal
  agentWorkspace(
    scope: Pick<AgentScope, 'accountKey' | 'workspaceId' | 'projectId'>,
  ): Promise<AgentWorkspaceRoots>
}

/** The window's way to the coding agents. */
export interface AgentBridge {
  request(request: AgentHostRequest): Promise<AgentHostResult>
  onEvent(listener: (event: AgentHostEvent) => void): () => void
  close(): Promise<void>
}

/** A host that has not stopped its agent by then is ended with it. */
const STOP_MS = 5000

const STEADY_MS = 3000

const BROKEN = {
  status: 'failed',
  message: 'The agent host stopped. Completed edits are kept. Try again.',
} as const
const STOPPED = {
  status: 'cancelled',
  message: 'Stopped. Completed edits are kept and can be undone.',
} as const

/** Runs the agent host beside the window. One that breaks is started again. */
export function startAgentHost(
  broker: AgentWorkspaces,
  {
    program,
    places,
    openLink,
  }: {
    /** The built `agent-host.js`. */
    program: string
    places: AgentHostPlaces
    openLink(url: string): void
  },
): AgentBridge {
  const listeners = new Set<(event: AgentHostEvent) => void>()
  const waiting = new Map<number, (result: AgentHostResult) => void>()
  const watched = new WeakSet<AbortSignal>()
  /** Ended by force. */
  const ended = new WeakSet<ChildProcess>()
  const browsing = new WeakSet<ChildProcess>()
  let child: ChildProcess | undefined
  let lastId = 0
  let runningId: string | undefined
  let attached: AgentHostRequest | undefined
  let isClosing = false
  start()

  return {
    request(request) {
      if (isClosing) return Promise.resolve({ ok: false, message: 'The agent session is closing.' })
      if (request.op === 'attach') attached = request
      const running = child ?? start()
      const answer = ask(running, request)
      // A sign-in may have started the person's browser, which must outlive us.
      if (request.op === 'sign-in') browsing.add(running)
      if (request.op !== 'cancel') return answer
      return endWithin(STOP_MS, running, answer).then((result) =>
        ended.has(running) ? { ok: true } : result,
      )
    },
    onEvent(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    async close() {
      isClosing = true
      const running = child
      if (!running) return
      const exit = new Promise((exited) => running.once('exit', exited))
      running.disconnect()
      await endWithin(STOP_MS, running, exit)
    },
  }

  function start(): ChildProcess {
    // In a group of its own, it can be ended together with its agents.
    const started = fork(program, [], { stdio: ['ignore', 'inherit', 'inherit', 'ipc'], detached: true })
    child = started
    const startedAt = performance.now()
    started.on('message', (message: MessageFromAgentHost) => void receive(started, message))
    const end = () => {
      if (!browsing.has(started)) killGroup(started)
      if (child !== started) return
      child = undefined
      const reason = ended.has(started) ? STOPPED : BROKEN
      for (const answer of waiting.values()) answer({ ok: false, message: reason.message })
      waiting.clear()
      if (runningId) tell({ type: 'complete', runId: runningId, ...reason })
      // For the terminals; one that breaks at its start waits for the next request.
      if (!isClosing && attached && performance.now() - startedAt > STEADY_MS) start()
    }
    started.once('exit', end).once('error', end)
    send(started, { kind: 'start', places })
    if (attached) void ask(started, attached)
    return started
  }

  async function endWithin<Result>(
    limitMs: number,
    running: ChildProcess,
    answer: Promise<Result>,
  ): Promise<Result> {
    const timer = setTimeout(() => {
      ended.add(running)
      running.kill('SIGKILL')
    }, limitMs)
    return answer.finally(() => clearTimeout(timer))
  }

  function ask(running: ChildProcess, request: AgentHostRequest): Promise<AgentHostResult> {
    const id = ++lastId
    return new Promise((answer) => {
      waiting.set(id, (result) => {
        if (request.op === 'start' && result.ok) runningId = request.request.runId
        answer(result)
      })
      send(running, { kind: 'request', id, request })
    })
  }

  async function receive(from: ChildProcess, message: MessageFromAgentHost): Promise<void> {
    switch (message.kind) {
      case 'event':
        return tell(message.event)
      case 'result':
        waiting.get(message.id)?.(message.result)
        waiting.delete(message.id)
        return
      case 'open-link':
        return openLink(message.url)
      default: {
        const { id, kind, scope } = message
        try {
          watch(scope)
          const roots = kind === 'open-workspace' ? await broker.agentWorkspace(scope) : undefined
          send(from, { kind: 'answer', id, roots })
        } catch (error) {
          const failure = messageOf(error)
          send(from, { kind: 'answer', id, failure })
        }
      }
    }
  }

  /** Throws when the agent may not work there. */
  function watch({ accountKey, workspaceId }: AgentScope): void {
    const signal = broker.authorizeAgent(accountKey, workspaceId)
    if (watched.has(signal)) return
    watched.add(signal)
    const close = () => child && send(child, { kind: 'workspace-closed', accountKey, workspaceId })
    signal.addEventListener('abort', close, { once: true })
  }

  function tell(event: AgentHostEvent): void {
    if (event.type === 'complete' && event.runId === runningId) runningId = undefined
    for (const listener of listeners) listener(event)
  }
}

function send(child: ChildProcess, message: MessageToAgentHost): void {
  if (child.connected) child.send(message, () => {})
}

/** What a host leaves behind when it ends: agents that don't go by themselves, and their commands. */
function killGroup({ pid }: ChildProcess): void {
  try {
    if (pid !== undefined && process.platform !== 'win32') process.kill(-pid, 'SIGKILL')
  } catch {
    // The group has ended already.
  }
}
