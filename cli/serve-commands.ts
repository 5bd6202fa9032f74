import { randomBytes } from 'node:crypto'
import { chmodSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Socket } from 'node:net'
import { dirname, resolve } from 'node:path'
import type { CommandLineResult } from '@quobrix/agent-core/commands/host'
import { sameToken } from '@/headless/lib/same-token'
import { filmTaken } from '@/headless/output-claim'
import { ENGINE_WORD, splitEngineOptions } from './engine-options'
import { failedCommand } from './failed-command'
import { type CommandServiceRecord, privateDir, serviceFiles } from './service-files'
import { answerCommand, requestLine, tellClient, turnAway } from './socket'

export interface ServedCommand {
  cwd: string
  argv: string[]
  /** Who may read the files that the command makes, as its caller has set it. */
  umask: number
  /** The client can run it by itself, while long work goes on here. */
  mayLeave: boolean
  /** When the client asked; it may have waited for others since. */
  askedAt: number
  /** Aborts when the client goes before it has its answer. */
  signal: AbortSignal
  /** Shows the client a line while it waits. */
  tell(line: string): void
}

export interface CommandService {
  socket: string
  /** Runs the task once all earlier work is done. */
  enqueue<T>(task: () => Promise<T>): Promise<T>
  close(): Promise<void>
}

interface CommandLine {
  cwd: string
  argv: readonly string[]
}

const UNREADABLE = { exit: 2, text: 'The quobrix client sent a request this service does not read.' }
/** Clients that can leave wait no longer for a command that runs. */
const PATIENCE_MS = 1500
const WAITS = 'Another command is running; this one begins when it has ended.'
const UNRECOGNISED = { exit: 3, text: 'The render service did not recognise this command line.' }

/** Runs the command lines of this user's clients, one after another, until it has been idle for a while. */
export async function serveCommands({
  folder,
  version,
  handle,
  idleMs,
  onClose,
}: {
  folder: string
  version: string
  handle(command: ServedCommand): Promise<CommandLineResult>
  idleMs: number
  onClose(): Promise<void>
}): Promise<CommandService> {
  privateDir(folder)
  const files = serviceFiles(folder, version)
  privateDir(dirname(files.socket))
  const token = randomBytes(24).toString('base64url')
  const awaitedFilms = new Map<AbortSignal, string>()
  let lastWork: Promise<unknown> = Promise.resolve()
  let pending = 0
  /** When the running command began. */
  let begunAt = 0
  let idleTimer: NodeJS.Timeout | undefined
  let closing: Promise<void> | undefined

  const server = createServer((connection) => void take(connection))
  rmSync(files.socket, { force: true })
  // Before anybody can connect: who finds the record of a service that was killed would bring its token.
  writeRecord(files.record, { pid: process.pid, socket: files.socket, token, version })
  await new Promise<void>((listening, failed) => {
    server.once('error', failed).listen(files.socket, listening)
  })
  chmodSync(files.socket, 0o600)
  waitForWork()

  return { socket: files.socket, enqueue, close }

  async function take(connection: Socket): Promise<void> {
    connection.on('error', () => {}) // the client has gone
    const request = await readRequest(connection)
    if (request === undefined) return
    if ('exit' in request) return answerCommand(connection, request)
    const film = filmOf(request)
    if (film !== undefined && [...awaitedFilms.values()].includes(film)) {
      return answerCommand(connection, failedCommand(request.argv, filmTaken(film)))
    }
    const tell = (line: string) => tellClient(connection, line)
    const client = new AbortController()
    if (film !== undefined) awaitedFilms.set(client.signal, film)
    const leave = () => {
      awaitedFilms.delete(client.signal)
      client.abort()
    }
    // Without reading on, nobody would learn that the client has gone.
    connection.resume().on('close', leave)
    let leaveTimer: NodeJS.Timeout | undefined
    const sendAway = () => {
      const left = begunAt + PATIENCE_MS - Date.now()
      if (left > 0) leaveTimer = setTimeout(sendAway, left)
      else turnAway(connection)
    }
    // Two renders at once would take longer than one after the other.
    if (pending > 0 && request.mayLeave && !mayRender(request)) sendAway()
    else if (pending > 0) tell(WAITS)
    await enqueue(async () => {
      clearTimeout(leaveTimer)
      if (client.signal.aborted || connection.writableEnded) return // it went while it waited
      const result = await run({ ...request, signal: client.signal, tell })
      connection.off('close', leave)
      awaitedFilms.delete(client.signal)
      answerCommand(connection, result)
    })
  }

  async function enqueue<T>(task: () => Promise<T>): Promise<T> {
    pending++
    clearTimeout(idleTimer)
    const work = lastWork.then(() => {
      begunAt = Date.now()
      return task()
    })
    lastWork = work.catch(() => {})
    try {
      return await work
    } finally {
      pending--
      if (pending === 0) waitForWork()
    }
  }

  async function readRequest(
    connection: Socket,
  ): Promise<Omit<ServedCommand, 'signal' | 'tell'> | CommandLineResult | undefined> {
    let request: Partial<Record<'token' | 'cwd' | 'argv' | 'umask' | 'mayLeave', unknown>> | null
    try {
      const line = await requestLine(connection)
      if (line === undefined) return undefined
      request = JSON.parse(line)
    } catch {
      return UNREADABLE
    }
    const { cwd, argv, umask, mayLeave } = request ?? {}
    if (!sameToken(request?.token, token) || !Array.isArray(argv)) return UNRECOGNISED
    const folder = typeof cwd === 'string' ? cwd : process.cwd()
    const mask = typeof umask === 'number' ? umask & 0o777 : process.umask()
    const words = argv.map(String)
    return { cwd: folder, argv: words, umask: mask, mayLeave: mayLeave === true, askedAt: Date.now() }
  }

  async function run(command: ServedCommand): Promise<CommandLineResult> {
    try {
      return await handle(command)
    } catch (error) {
      return failedCommand(command.argv, error)
    }
  }

  function waitForWork(): void {
    if (!closing) idleTimer = setTimeout(close, idleMs)
  }

  function close(): Promise<void> {
    closing ??= end()
    return closing
  }

  async function end(): Promise<void> {
    clearTimeout(idleTimer)
    server.close()
    if (isOwnRecord(files.record)) {
      for (const file of [files.record, files.socket]) rmSync(file, { force: true })
    }
    await onClose()
  }
}

function writeRecord(file: string, record: CommandServiceRecord): void {
  const temporary = `${file}.${process.pid}`
  writeFileSync(temporary, `${JSON.stringify(record)}\n`, { mode: 0o600 })
  renameSync(temporary, file)
}

/** A second service of the same build may have taken the place of this one. */
function isOwnRecord(file: string): boolean {
  try {
    return (JSON.parse(readFileSync(file, 'utf8')) as CommandServiceRecord).pid === process.pid
  } catch {
    return false
  }
}

/** A step of `execute` may be one; files can be named anything. */
function mayRender({ argv }: CommandLine): boolean {
  if (argv[0] === ENGINE_WORD) return argv[1] === 'render'
  const [name, ...words] = splitEngineOptions(argv).command
  return name === 'render' || (name === 'execute' && words.some((word) => word.includes('render')))
}

/** The file that the words name for a render; one named otherwise is kept apart once its turn has come. */
function filmOf({ cwd, argv }: CommandLine): string | undefined {
  if (argv[0] === ENGINE_WORD) {
    const out = argv[1] === 'render' ? optionValue(argv, 'out') : undefined
    return out === undefined ? undefined : resolve(cwd, out)
  }
  const { command, engine } = splitEngineOptions(argv)
  const name = command[0] === 'render' ? optionValue(command, 'file-name') : undefined
  if (name === undefined || typeof engine.project !== 'string') return undefined
  return resolve(cwd, dirname(engine.project), 'exports', name.trim())
}

function optionValue(words: readonly string[], name: string): string | undefined {
  const at = words.findLastIndex((word) => word === `--${name}` || word.startsWith(`--${name}=`))
  const word = words[at]
  return word?.includes('=') ? word.slice(word.indexOf('=') + 1) : word && words[at + 1]
}
