import { readdirSync, rmdirSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { type CommandFolders, existing } from '../sandbox'
import { KEYS } from './settings'

/** The editor writes these itself; a second writer would lose the person's work. */
export const PROTECTED = ['project.json', 'media-links.json', 'conversations', 'exports', 'fonts']

/** Where people and their programs keep what is nobody else's business. */
const PRIVATE = ['/home', '/run', '/media', '/mnt', '/Users', '/Volumes']

/** What the commands of Claude Code may touch, as its library takes it. It asks before they reach a host. */
export function claudeSandbox({ readable, writable, socket }: CommandFolders, cwd: string): object {
  // A refusal wins over what is allowed inside it, so the project's folder can't be refused as a whole.
  const others = [...readdirSync(cwd), ...PROTECTED].map((name) => join(cwd, name))
  return {
    enabled: true,
    failIfUnavailable: true,
    filesystem: {
      allowWrite: writable,
      denyWrite: [...new Set(others)].filter((path) => !writable.includes(path)),
      denyRead: existing([homedir(), tmpdir(), dirname(cwd), ...PRIVATE]),
      allowRead: [...readable, ...writable],
    },
    // Linux can't tell sockets apart. But of all that lie in private folders, the sandbox shows only ours.
    network: process.platform === 'linux' ? { allowAllUnixSockets: true } : { allowUnixSockets: [socket] },
    credentials: { envVars: KEYS.map((name) => ({ name, mode: 'deny' })) },
  }
}

/** The sandbox leaves empty folders in the project. */
export function removeSandboxTraces(cwd: string): void {
  try {
    rmdirSync(join(cwd, '.claude', '.cc-writes'))
    rmdirSync(join(cwd, '.claude'))
  } catch {
    // There are none, or the person keeps something there.
  }
}
