/*
 * Finds the native Codex program behind a command. A path that resolves to `codex.js` counts as a
 * package launcher, and the program is then sought in the package for this platform, or else in
 * the launcher's own package; other paths are returned resolved.
 */
import { readFileSync, realpathSync } from 'node:fs'
import { createRequire } from 'node:module'
import { basename, dirname, join } from 'node:path'

const PACKAGE = '@openai/codex'

const TARGETS: Readonly<Record<string, string>> = {
  darwin: 'apple-darwin',
  linux: 'unknown-linux-musl',
  win32: 'pc-windows-msvc',
}
const PROCESSORS: Readonly<Record<string, string>> = { arm64: 'aarch64', x64: 'x86_64' }

/** The program itself behind an installed command, which may be the launcher of its package. */
export function codexExecutable(
  command: string,
  system: { platform: string; arch: string } = process,
): string {
  const launcher = realpathSync(command)
  if (basename(launcher) !== 'codex.js') return launcher
  // Two levels up: `/x/bin/codex.js` gives `/x`.
  const packageFolder = dirname(dirname(launcher))
  const { name } = JSON.parse(readFileSync(join(packageFolder, 'package.json'), 'utf8')) as { name?: unknown }
  const platform = system.platform === 'android' ? 'linux' : system.platform
  const target = TARGETS[platform]
  const processor = PROCESSORS[system.arch]
  if (name !== PACKAGE || !target || !processor) throw new Error('Unsupported Codex distribution')
  const vendor =
    vendorFolder(launcher, `${PACKAGE}-${platform}-${system.arch}`) ?? join(packageFolder, 'vendor')
  const program = platform === 'win32' ? 'codex.exe' : 'codex'
  // For linux on x64 this is `x86_64-unknown-linux-musl/bin/codex` in the vendor folder. It throws
  // if no such file exists.
  return realpathSync(join(vendor, `${processor}-${target}`, 'bin', program))
}

function vendorFolder(launcher: string, platformPackage: string): string | undefined {
  try {
    // Resolved from the launcher's place, so that the package is found whether it is nested or
    // installed beside it.
    return join(dirname(createRequire(launcher).resolve(`${platformPackage}/package.json`)), 'vendor')
  } catch {
    return undefined
  }
}
