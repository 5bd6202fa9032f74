import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { AttachRecord } from '@quobrix/desktop-bridge/command-line'

const ENGINE_OPTIONS = ['project', 'workspace', 'dist', 'service', 'harness-url', 'build', 'head'] as const
const ENGINE_FLAGS: readonly string[] = ['build', 'head']

type EngineOption = (typeof ENGINE_OPTIONS)[number]

/** Options of the engine, by name; true for a flag. */
export type EngineOptions = Partial<Record<EngineOption, string | true>>

/** The first word of a line for the engine itself. */
export const ENGINE_WORD = 'engine'

export const UNATTACHED =
  'Quobrix is not open, or no project is open in it. Open the project in Quobrix, or pass --project <file> to work on it headlessly.'

const SUPPORT_FOLDERS = ['Quobrix Studio', 'Quobrix Studio development']

/** Takes the engine's options out of a command line. */
export function splitEngineOptions(argv: readonly string[]): { command: string[]; engine: EngineOptions } {
  const command: string[] = []
  const engine: EngineOptions = {}
  const unread = [...argv].reverse()
  for (let word = unread.pop(); word !== undefined; word = unread.pop()) {
    const [, name, value] = /^--([^=]*)(?:=(.*))?$/s.exec(word) ?? []
    if (!isEngineOption(name)) command.push(word)
    else if (ENGINE_FLAGS.includes(name)) engine[name] = true
    else engine[name] = value ?? unread.pop()
  }
  return { command, engine }
}

function isEngineOption(name: string | undefined): name is EngineOption {
  return ENGINE_OPTIONS.some((option) => option === name)
}

/** The options as words again. */
export function optionArgv(engine: EngineOptions, skipped: readonly EngineOption[] = []): string[] {
  return Object.entries(engine).flatMap(([name, value]) => {
    if (value === undefined || skipped.some((option) => option === name)) return []
    return value === true ? [`--${name}`] : [`--${name}`, value]
  })
}

/** Whether the words need neither an app nor a project. */
export function catalogOnly([first, ...rest]: readonly string[]): boolean {
  return (
    first === undefined ||
    ['help', '--help', '-h', 'search', 'docs'].includes(first) ||
    rest.includes('--help')
  )
}

/** Where the running app listens, if one does. */
export function attachment(env: NodeJS.ProcessEnv, home = homedir()): AttachRecord | undefined {
  const { QUOBRIX_SOCKET: socket, QUOBRIX_TOKEN: token } = env
  if (socket && token) return { socket, token }
  for (const name of SUPPORT_FOLDERS) {
    const record = readAttachRecord(join(supportFolder(name, env, home), 'cli', 'attach.json'))
    if (record) return record
  }
  return undefined
}

/** Where the desktop app of that name keeps its own files. */
export function supportFolder(name: string, env: NodeJS.ProcessEnv = process.env, home = homedir()): string {
  const parent =
    process.platform === 'darwin'
      ? join(home, 'Library', 'Application Support')
      : env.XDG_CONFIG_HOME || join(home, '.config')
  return join(parent, name)
}

function readAttachRecord(file: string): AttachRecord | undefined {
  try {
    const { socket, token } = JSON.parse(readFileSync(file, 'utf8')) as Partial<AttachRecord>
    return typeof socket === 'string' && typeof token === 'string' ? { socket, token } : undefined
  } catch {
    return undefined
  }
}
