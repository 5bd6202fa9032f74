import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'
import { build } from 'vite'

/** Holds the real agents, outside of the repository, from one run to the next. */
export const programs = process.env.LIVE_AGENTS ?? join(tmpdir(), 'quobrix-live-agents')

export const searchPath = [
  ...[join(programs, 'node_modules', '.bin'), dirname(process.execPath), '/usr/bin', '/bin'],
].join(delimiter)

/** Starts Node.js as on a system that lets nobody have namespaces, and so no sandbox. */
export function withoutNamespaces(folder: string): string {
  const launcher = join(folder, 'node-without-namespaces')
  const script = `#!/bin/sh
exec unshare --user --map-root-user sh -c 'echo 0 > /proc/sys/user/max_user_namespaces; exec "$0" "$@"' '${process.execPath}' "$@"
`
  writeFileSync(launcher, script, { mode: 0o700 })
  return launcher
}

/** Installs the agents that are missing, and builds ours: they call `quobrix`. */
export async function preparePrograms(...packages: readonly string[]): Promise<void> {
  const missing = packages.filter((name) => !existsSync(join(programs, 'node_modules', name)))
  if (missing.length > 0) {
    mkdirSync(programs, { recursive: true })
    execFileSync('npm', ['install', '--no-audit', '--no-fund', '--prefix', programs, ...missing])
  }
  await build({ configFile: 'vite.node.config.ts', logLevel: 'error' })
}
