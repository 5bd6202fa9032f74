import { existsSync, realpathSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { CommandLineAttachment, RunContext } from '../contract'

export const SANDBOX_NAME = 'quobrix'

/** Programs that everybody on the machine may start, beside those of the system. */
const PROGRAM_FOLDERS = ['/usr/local', '/opt', '/nix/store', '/snap']

export interface Surroundings {
  run: RunContext
  attachment?: CommandLineAttachment
  temporaryFolder: string
}

/**
 * What the commands of Codex may touch unasked, as one of its permission profiles: they read the project and its media,
 * write where the run may write, and reach the editor. For all else Codex asks.
 */
export function codexSandbox({ run, attachment, temporaryFolder }: Surroundings): object {
  const { executable, cwd, workspace, skillPack } = run
  const program = dirname(executable)
  const socket = attachment && realpathSync(attachment.socket)
  const readable = [
    ...[cwd, ...workspace.readableRoots, skillPack, ...PROGRAM_FOLDERS],
    // On Linux the sandbox starts Codex itself once more.
    ...[program, join(dirname(program), 'codex-resources')],
    ...(attachment ? [socket, attachment.toolbelt?.bin, ...commandFolders(attachment.bin)] : []),
  ]
  return {
    filesystem: {
      ':minimal': 'read',
      ...access(readable, 'read'),
      ...access([...workspace.writableRoots, temporaryFolder], 'write'),
    },
    network: {
      enabled: true,
      unix_sockets: socket ? { [socket]: 'allow' } : {},
      // Linux can't tell sockets apart. But of all that lie in folders, the sandbox shows only ours.
      dangerously_allow_all_unix_sockets: process.platform === 'linux',
    },
  }
}

/** Codex follows no links in what it is given. */
function access(paths: readonly (string | undefined)[], kind: 'read' | 'write'): Record<string, string> {
  const there = paths.flatMap((path) => (path && existsSync(path) ? [path, realpathSync(path)] : []))
  return Object.fromEntries(there.map((path) => [path, kind]))
}

/** The `quobrix` command, with the Node.js that runs it and the program itself, which lies beside this one. */
function commandFolders(bin: string): string[] {
  return [bin, dirname(process.execPath), dirname(dirname(realpathSync(process.argv[1] ?? bin)))]
}
