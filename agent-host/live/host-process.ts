/*
 * Forks the built agent host and plays both the window and the editor towards it over the process
 * channel. Requests go out under a number and settle when a result with that number comes back.
 * Tool events are first passed to `hear` and then, if `answer` gives something, answered by
 * `reply`, which is itself a request. The message listener is in place before `start` is sent, so
 * no reaction to it is missed.
 */
import { fork } from 'node:child_process'
import { join, resolve } from 'node:path'
import type { ToolReceipt } from '@quobrix/agent-core/records'
import { getCapabilityManifest } from '@quobrix/agent-core/tools/catalogue'
import type {
  AgentHostEvent,
  AgentHostRequest,
  AgentHostResult,
  MessageFromAgentHost,
  MessageToAgentHost,
} from '@quobrix/desktop-bridge/agent-host-protocol'

type ToolCall = Extract<AgentHostEvent, { type: 'tool' }>['call']

export interface HostProcess {
  request(request: AgentHostRequest): Promise<AgentHostResult>
  /** For a call that stayed open. */
  answer(event: AgentHostEvent, given: Partial<ToolReceipt>): Promise<void>
  close(): Promise<void>
}

/**
 * The built agent host as the window starts it, with the project `film` in the folder. `answer` plays the editor, and
 * a call without an answer stays open.
 */
export async function startHostProcess(
  folder: string,
  env: Record<string, string>,
  hear: (event: AgentHostEvent) => void,
  answer: (call: ToolCall) => Partial<ToolReceipt> | undefined,
  execPath = process.execPath,
): Promise<HostProcess> {
  // `env` is the whole environment of the child, and nothing of the parent's is added. The host
  // has to be built into `dist` beforehand.
  const host = fork(resolve('dist', 'agent-host.js'), { env, execPath })
  const send = (message: MessageToAgentHost) => host.send(message)
  const waiting = new Map<number, (result: AgentHostResult) => void>()
  const capabilityManifest = await getCapabilityManifest()
  const project = join(folder, 'film')
  const roots = {
    cwd: project,
    writableRoots: [join(project, 'authoring')],
    readableRoots: [join(project, 'media')],
  }
  let lastId = 0
  const request = (request: AgentHostRequest): Promise<AgentHostResult> =>
    new Promise((answered) => {
      // Registered before sending, so the result finds its promise. The first request gets number
      // 1.
      waiting.set(++lastId, answered)
      send({ kind: 'request', id: lastId, request })
    })

  host.on('message', (message: MessageFromAgentHost) => {
    if (message.kind === 'result') waiting.get(message.id)?.(message.result)
    else if (message.kind === 'authorize') send({ kind: 'answer', id: message.id })
    else if (message.kind === 'open-workspace') send({ kind: 'answer', id: message.id, roots })
    else if (message.kind === 'event') {
      // Heard before it is answered, so a listener knows of the call before its receipt goes out.
      hear(message.event)
      // `undefined` leaves the call open, while `{}` is truthy and sends the default success.
      const given = message.event.type === 'tool' && answer(message.event.call)
      if (given) void reply(message.event, given)
    }
  })
  const places = { dataFolder: join(folder, 'data'), logFolder: join(folder, 'logs'), supportFolder: folder }
  send({ kind: 'start', places: { ...places, bin: join(folder, 'bin') } })

  async function reply(event: AgentHostEvent, given: Partial<ToolReceipt>): Promise<void> {
    if (event.type !== 'tool') return
    const { version, runId, callId, tool } = event.call
    const done = { status: 'success', summary: 'Done.', revision: 1, changedItemIds: [] } as const
    // Only `read_project` needs data of its own; for other tools this is `false`, which spreads to
    // nothing.
    const data = tool === 'read_project' && { data: { capabilityManifest, name: 'Film' } }
    await request({
      op: 'reply',
      receipt: { version, runId, callId, tool, ...done, ...data, ...given } as ToolReceipt,
    })
  }

  return {
    request,
    answer: reply,
    async close() {
      // Listens for the exit before disconnecting so as not to miss it. The host isn't killed but
      // has to end by itself once the channel closes, and it must still be running when this is
      // called.
      const ended = new Promise((exit) => host.once('exit', exit))
      host.disconnect()
      await ended
    },
  }
}
