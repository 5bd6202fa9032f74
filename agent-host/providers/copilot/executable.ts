import { realpathSync } from 'node:fs'
import { createRequire } from 'node:module'
import { basename } from 'node:path'

/** The program itself behind an installed command: its launcher could be ended, and leave it running. */
export function copilotExecutable(command: string): string {
  const launcher = realpathSync(command)
  if (basename(launcher) !== 'npm-loader.js') return launcher
  const systems = process.platform === 'linux' ? ['linux', 'linuxmusl'] : [process.platform]
  for (const system of systems) {
    try {
      return createRequire(launcher).resolve(`@github/copilot-${system}-${process.arch}`)
    } catch {
      // Only the one for this system is installed.
    }
  }
  return launcher
}
