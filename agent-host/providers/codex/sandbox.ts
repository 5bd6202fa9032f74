import { dirname, join } from 'node:path'
import type { CommandLineAttachment, RunContext } from '../contract'
import { providerEnvironment } from '../environment'
import { commandFolders, existing, succeeds } from '../sandbox'

export const SANDBOX_NAME = 'quobrix'

export interface Surroundings {
  run: RunContext
  attachment?: CommandLineAttachment
  temporaryFolder: string
}

/** What the commands of Codex may touch unasked, as one of its permission profiles. For all else Codex asks. */
export function codexSandbox({ run, attachment, temporaryFolder }: Surroundings): object {
  const { readable, writable, socket } = commandFolders(run, temporaryFolder, attachment)
  const program = dirname(run.executable)
  // On Linux the sandbox starts Codex itself once more.
  const own = existing([program, join(dirname(program), 'codex-resources')])
  const access = (paths: readonly string[], kind: 'read' | 'write') => paths.map((path) => [path, kind])
  return {
    filesystem: {
      ':minimal': 'read',
      ...Object.fromEntries([...access([...readable, ...own], 'read'), ...access(writable, 'write')]),
    },
    network: {
      enabled: true,
      unix_sockets: socket ? { [socket]: 'allow' } : {},
      // Linux can't tell sockets apart. But of all that lie in folders, the sandbox shows only ours.
      dangerously_allow_all_unix_sockets: process.platform === 'linux',
    },
  }
}

/** Not every Linux lets a person's programs have namespaces of their own. */
export async function canContainCodex(executable: string): Promise<boolean> {
  return (
    process.platform !== 'linux' || succeeds(executable, ['sandbox', 'true'], providerEnvironment(executable))
  )
}
