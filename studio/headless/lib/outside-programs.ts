import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { clientSignal } from './progress'

/** The person's own choice of a program, by the name under which it is found otherwise. */
const SETTINGS = { ffmpeg: 'QUOBRIX_FFMPEG', ffprobe: 'QUOBRIX_FFPROBE' } as const

export type MediaProgram = keyof typeof SETTINGS

const MAX_OUTPUT_BYTES = 64 * 1024 ** 2
const MAX_LOG_BYTES = 256 * 1024 ** 2
/** For a program that was told to end. */
const PATIENCE_MS = 5000

/** The program that the settings name, else the one on the search path. */
export function mediaProgram(name: MediaProgram): string {
  return process.env[SETTINGS[name]] || name
}

/** Without the credentials of the person's session, which are not for other programs. */
export function programEnvironment(): NodeJS.ProcessEnv {
  const {
    QUOBRIX_SESSION_COOKIE: _cookie,
    QUOBRIX_TOKEN: _token,
    QUOBRIX_SERVICE_TOKEN: _serviceToken,
    ...environment
  } = process.env
  return environment
}

/** A file as ffmpeg takes it; a bare name could be read as an address or an option. */
export function mediaInput(file: string): string {
  return `file:${resolve(file)}`
}

/** What the program writes to its standard output; fails when it does. */
export async function runMediaProgram(
  name: MediaProgram,
  args: readonly string[],
  maxBuffer = MAX_OUTPUT_BYTES,
): Promise<Buffer> {
  return (await run(name, args, maxBuffer)).stdout
}

/** What ffmpeg logs while it measures, `onLog` in parts; nothing when it fails. */
export async function readMeasurementLog(
  args: readonly string[],
  onLog?: (part: string) => void,
): Promise<string | undefined> {
  const logged = await run('ffmpeg', args, MAX_LOG_BYTES, onLog).catch(() => undefined)
  return logged?.stderr.toString('utf8')
}

/** Any other program, where the search path has it outside of the skipped folder. */
export function programOnPath(name: string, skipped?: string): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter).filter((folder) => folder && folder !== skipped)
  return folders.map((folder) => join(folder, name)).find((file) => existsSync(file))
}

/** The program ran, and ended with a failure. */
export function isExit(error: unknown): error is { code: number; stderr: Buffer } {
  return typeof (error as { code?: unknown }).code === 'number'
}

export interface ProgramRun {
  /** What the program reads. */
  input?: string
  maxBuffer?: number
  /** Hears what it writes to its error stream while it runs. */
  onLog?(part: string): void
  timeoutMs?: number
  /** That of the client whose command this is, when left out. */
  signal?: AbortSignal
  env?: NodeJS.ProcessEnv
}

/** Any program, by its path; fails when it does, with what it wrote. */
export function runProgram(
  program: string,
  args: readonly string[],
  {
    input,
    maxBuffer = MAX_OUTPUT_BYTES,
    onLog,
    timeoutMs,
    signal = clientSignal(),
    env = programEnvironment(),
  }: ProgramRun = {},
) {
  // Told so, a program ends those that it has started itself.
  const ending = { timeout: timeoutMs, signal, killSignal: 'SIGINT' } as const
  const running = promisify(execFile)(program, args, { maxBuffer, env, encoding: 'buffer', ...ending })
  // One that was started in the background of a shell doesn't hear that.
  const force = (afterMs: number) => setTimeout(() => running.child.kill('SIGKILL'), afterMs).unref()
  const forceSoon = () => void force(PATIENCE_MS)
  const overdue = timeoutMs ? force(timeoutMs + PATIENCE_MS) : undefined
  signal?.addEventListener('abort', forceSoon)
  running.child.once('exit', () => {
    clearTimeout(overdue)
    signal?.removeEventListener('abort', forceSoon)
  })
  if (onLog) running.child.stderr?.on('data', (part) => onLog(String(part)))
  running.child.stdin?.on('error', () => {}) // a program that ends early tells why by itself
  running.child.stdin?.end(input) // without an end ffmpeg would wait for keys
  return running
}

function run(name: MediaProgram, args: readonly string[], maxBuffer: number, onLog?: ProgramRun['onLog']) {
  return runProgram(mediaProgram(name), args, { maxBuffer, onLog }).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') throw error
    throw new Error(`${name} was not found. Install ffmpeg, or set ${SETTINGS[name]} to the program.`)
  })
}
