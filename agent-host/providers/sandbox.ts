import { execFile } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, realpathSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { ROOT } from '@/headless/paths'
import type { CommandLineAttachment, RunContext } from './contract'
import { programFolders } from './environment'

/** Programs that everybody on the machine may start, beside those of the system. */
const PROGRAM_FOLDERS = ['/usr/local', '/opt', '/nix/store', '/snap']

/** What the commands of a coding agent may use unasked, in the sandbox that the agent brings. */
export interface CommandFolders {
  /** The project, its media and the programs, as they are named and where links lead. */
  readable: string[]
  writable: string[]
  /** Leads to the editor. */
  socket?: string
}

export function commandFolders(
  { cwd, workspace, skillPack }: Pick<RunContext, 'cwd' | 'workspace' | 'skillPack'>,
  temporary: string,
  attachment?: CommandLineAttachment,
): CommandFolders {
  const home = homedir()
  const socket = attachment && realpathSync(attachment.socket)
  const node = dirname(process.execPath)
  const readable = [
    ...[cwd, ...workspace.readableRoots, skillPack, ...PROGRAM_FOLDERS, ...programFolders(home)],
    ...[join(home, '.gitconfig'), node, join(dirname(node), 'lib', 'node_modules')],
    ...(attachment ? [attachment.bin, attachment.toolbelt?.bin, socket, ROOT] : []),
  ]
  return {
    readable: existing(readable),
    writable: existing([...workspace.writableRoots, temporary]),
    ...(socket && { socket }),
  }
}

/** Sandboxes follow no links in what they are given. */
export function existing(paths: readonly (string | undefined)[]): string[] {
  const there = paths.flatMap((path) => (path && existsSync(path) ? [path, realpathSync(path)] : []))
  return [...new Set(there)]
}

/** For an agent's temporary files: others' are none of its business. Sockets lie there, whose paths must be short. */
export function makeTemporaryFolder(): string {
  mkdirSync(tmpdir(), { recursive: true })
  return realpathSync(mkdtempSync(join(tmpdir(), 'quobrix-')))
}

/** What keeps commands in on Linux; macOS brings its own. */
export const SANDBOX_PROGRAMS = ['bwrap', 'socat'] as const

/** Fail where a program is missing, or may not do its work. */
const TRIALS = {
  bwrap: ['--unshare-user', '--unshare-net', '--dev-bind', '/', '/', 'true'],
  socat: ['-V'],
}

/** Whether Claude Code and Copilot can keep their commands in: a system may also forbid it. */
export async function hasSandbox(env: Record<string, string>): Promise<boolean> {
  if (process.platform !== 'linux') return process.platform === 'darwin'
  const works = await Promise.all(SANDBOX_PROGRAMS.map((program) => succeeds(program, TRIALS[program], env)))
  return works.every(Boolean)
}

export function succeeds(
  program: string,
  args: readonly string[],
  env: Record<string, string>,
): Promise<boolean> {
  return new Promise((answer) => {
    execFile(program, args, { env, timeout: 5000 }, (error) => answer(!error)).stdin?.end()
  })
}
