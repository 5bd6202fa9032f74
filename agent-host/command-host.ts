import { randomUUID } from 'node:crypto'
import { constants, type Stats } from 'node:fs'
import { lstat, open, realpath } from 'node:fs/promises'
import { resolve } from 'node:path'
import type { CallOutcome, CommandLineHost } from '@quobrix/agent-core/commands/host'
import type { ToolReceipt } from '@quobrix/agent-core/records'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { resolveContained } from '@/headless/lib/http-security'
import { readGuide } from '../cli/guides'
import { savePictures } from '../cli/picture-folder'
import { type AgentHost, UnattachedError } from './agent-host'
import { hostCallId } from './host-run'
import { bringFiles, tellWholePath } from './project-files'
import { isInside } from './shell/folders'

/** Shells of coding agents give a command about ten seconds; what takes longer is collected with `wait`. */
const TERMINAL_WAIT_MS = 8000
const MAX_FILE_BYTES = 8 * 1024 ** 2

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
  /** Those that run, and those whose answer a terminal has yet to collect. */
  readonly #calls = new Map<string, Call>()

  constructor(
    private readonly host: AgentHost,
    private readonly places: { pictureFolder: string; skillPack?: string },
  ) {}

  /** For one command line, or for one agent that speaks MCP, whose calls stay open until they answer. */
  create({ agentRun, cwd, isTerminal, signal }: CommandClient): CommandLineHost {
    const { skillPack, pictureFolder } = this.places
    const answer = (id: string, call: Call) =>
      isTerminal ? this.#answerSoon(id, call) : whenDone(call).finally(() => this.#calls.delete(id))
    return {
      call: async (tool, args, sequence) => {
        if (tool === 'request_agent_access') throw new Error('Only Quobrix itself asks for this approval.')
        const id = randomUUID()
        const agent = agentRun?.()
        const brought = agent ? undefined : await bringFiles(args, cwd, () => this.host.projectFolder())
        const call = this.#begin(id, tool, brought?.args ?? args, sequence, agent)
        if (brought) call.receipt.finally(brought.remove).catch(() => {})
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
      // An agent in its sandbox must not import through the app what it can't read itself.
      takesOutsideFiles: !agentRun,
      saveImages(receipt) {
        const own = agentRun?.().writable
        // The agent may have put a link there.
        return savePictures(own ? resolveContained(own, 'pictures') : pictureFolder, receipt)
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
    const answer = agent
      ? agent.run.invoke(tool, args, id, undefined, sequence)
      : this.host.call(tool, args, id, sequence)
    const receipt = answer.then((told) => tellWholePath(told, () => this.host.projectFolder()))
    const noteId = agent ? hostCallId(agent.run.request.runId, id) : id
    const call: Call = { tool, noteId, receipt, isSettled: false }
    const settle = () => {
      call.isSettled = true
    }
    receipt.then(settle, settle)
    this.#calls.set(id, call)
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
  const refuse = () => {
    throw new Error(`${path} lies outside the project’s folders.`)
  }
  if (readable && !isInside(readable, path)) refuse()
  // Opening a pipe would wait for somebody to write into it.
  const file = await open(path, constants.O_RDONLY | constants.O_NONBLOCK)
  try {
    const info = await file.stat()
    if (readable && !(await isOpenedInside(readable, path, info))) refuse()
    if (!info.isFile()) throw new Error(`${path} is no file.`)
    if (info.size > MAX_FILE_BYTES) throw new Error(`${path} is too large to be read here.`)
    return await file.readFile('utf8')
  } finally {
    await file.close()
  }
}

/** A link on the way may have changed since the path was checked. */
async function isOpenedInside(folders: readonly string[], path: string, opened: Stats): Promise<boolean> {
  const real = await realpath(path)
  const { ino, dev } = await lstat(real)
  return ino === opened.ino && dev === opened.dev && isInside(folders, real)
}
