import { randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import { mkdir, open, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { CallOutcome, CommandLineHost } from '@quobrix/agent-core/commands/host'
import type { ToolReceipt } from '@quobrix/agent-core/records'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { readGuide } from '../cli/guides'
import { type AgentHost, UnattachedError } from './agent-host'
import { hostCallId } from './host-run'
import { isInside } from './shell/folders'

/** Shells of coding agents give a command about ten seconds; what takes longer is collected with `wait`. */
const TERMINAL_WAIT_MS = 8000
const MAX_FILE_BYTES = 8 * 1024 ** 2
const MAX_KEPT_CALLS = 100

type AgentRun = NonNullable<ReturnType<AgentHost['runOf']>>

export interface CommandClient {
  /** Of a coding agent: its run, which is another one at each request of the conversation. */
  agentRun?(): AgentRun
  cwd: string
  isTerminal: boolean
  /** Aborts when the client goes before it has its answer. */
  signal: AbortSignal
}

interface Call {
  tool: ToolName
  /** Under which the editor tells what the call waits for. */
  noteId: string
  receipt: Promise<ToolReceipt>
  isSettled: boolean
}

/** Runs command lines on the open project. */
export class CommandHosts {
  readonly #calls = new Map<string, Call>()

  constructor(
    private readonly host: AgentHost,
    private readonly places: { pictureFolder: string; skillPack?: string },
  ) {}

  /** For one command line, or for one agent that speaks MCP, whose calls stay open until they answer. */
  create({ agentRun, cwd, isTerminal, signal }: CommandClient): CommandLineHost {
    const { skillPack, pictureFolder } = this.places
    const answer = (id: string, call: Call) => (isTerminal ? this.#answerSoon(id, call) : whenDone(call))
    return {
      call: async (tool, args, sequence) => {
        if (tool === 'request_agent_access') throw new Error('Only Quobrix itself asks for this approval.')
        const id = randomUUID()
        const agent = agentRun?.()
        const call = this.#begin(id, tool, args, sequence, agent)
        const leave = () => {
          if (!call.isSettled) agent?.run.abandon(tool)
        }
        signal.addEventListener('abort', leave, { once: true })
        try {
          return await answer(id, call)
        } finally {
          signal.removeEventListener('abort', leave)
        }
      },
      wait: async (id) => {
        const call = this.#calls.get(id)
        if (!call) throw new Error(`No call ${id.slice(0, 40)} is running.`)
        return answer(id, call)
      },
      readFile: (path) => readText(resolve(cwd, path), agentRun?.().readable),
      saveImages(receipt) {
        const own = agentRun?.().writable
        return savePictures(own ? join(own, 'pictures') : pictureFolder, receipt)
      },
      ...(skillPack !== undefined && { docs: (topic?: string) => readGuide(skillPack, topic) }),
    }
  }

  /** An agent's calls belong to its run, so they keep its rules and end with it. */
  #begin(
    id: string,
    tool: ToolName,
    args: Record<string, unknown>,
    sequence: string | undefined,
    agent: AgentRun | undefined,
  ): Call {
    const receipt = agent
      ? agent.run.invoke(tool, args, id, undefined, sequence)
      : this.host.call(tool, args, id, sequence)
    const noteId = agent ? hostCallId(agent.run.request.runId, id) : id
    const call: Call = { tool, noteId, receipt, isSettled: false }
    const settle = () => {
      call.isSettled = true
    }
    receipt.then(settle, settle)
    this.#calls.set(id, call)
    const [oldest] = this.#calls.keys()
    if (this.#calls.size > MAX_KEPT_CALLS && oldest) this.#calls.delete(oldest)
    return call
  }

  async #answerSoon(id: string, call: Call): Promise<CallOutcome> {
    let timer: NodeJS.Timeout | undefined
    const isLate = new Promise<null>((late) => {
      timer = setTimeout(late, TERMINAL_WAIT_MS, null)
    })
    const outcome = await Promise.race([whenDone(call), isLate]).finally(() => clearTimeout(timer))
    if (!outcome) return { waiting: id, progress: this.host.noteOf(call.noteId) }
    this.#calls.delete(id)
    return outcome
  }
}

async function whenDone({ receipt }: Call): Promise<CallOutcome> {
  try {
    return { receipt: await receipt }
  } catch (error) {
    if (error instanceof UnattachedError) return { result: { exit: error.exit, text: error.message } }
    throw error
  }
}

/** An agent in its sandbox must not read through the app what it can't read itself. */
async function readText(path: string, readable: readonly string[] | undefined): Promise<string> {
  if (readable && !isInside(readable, path)) throw new Error(`${path} lies outside the project’s folders.`)
  const file = await open(path, constants.O_RDONLY | (readable ? constants.O_NOFOLLOW : 0))
  try {
    const info = await file.stat()
    if (!info.isFile()) throw new Error(`${path} is no file.`)
    if (info.size > MAX_FILE_BYTES) throw new Error(`${path} is too large to be read here.`)
    return await file.readFile('utf8')
  } finally {
    await file.close()
  }
}

async function savePictures(folder: string, { images }: ToolReceipt): Promise<object[]> {
  await mkdir(folder, { recursive: true, mode: 0o700 })
  return Promise.all(
    (images ?? []).map(async ({ id, mimeType, data, width, height, alt }) => {
      const path = join(folder, `${id.slice(0, 16)}.${mimeType === 'image/png' ? 'png' : 'jpg'}`)
      await writeFile(path, data, { encoding: 'base64', mode: 0o600 })
      return { path, width, height, alt }
    }),
  )
}
