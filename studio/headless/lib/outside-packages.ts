import { exec } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, rename, rm, writeFile } from 'node:fs/promises'
import { delimiter, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { cacheFolder } from './chrome-binary'
import { programEnvironment } from './outside-programs'

/** Packages that are no part of the studio: they are fetched when they are first wanted. */
export interface PackageList {
  name: string
  /** The contents of `package.json` and `package-lock.json`: every package with its version and digest. */
  list: object
  lock: object
}

const INSTALL_MS = 10 * 60 * 1000
const INSTALL = 'npm ci --omit=optional --ignore-scripts --legacy-peer-deps --no-audit --no-fund'

/** Where exactly these packages lie once they are installed. Other versions get another folder. */
export function packagesFolder({ name, lock }: PackageList): string {
  const versions = createHash('sha256').update(JSON.stringify(lock)).digest('hex').slice(0, 12)
  return join(cacheFolder(), 'packages', `${name}-${versions}`, 'node_modules')
}

/** Installs the packages unless they are there, and gives their folder. */
export async function installPackages(packages: PackageList): Promise<string> {
  const installed = packagesFolder(packages)
  if (existsSync(installed)) return installed

  const { name, list, lock } = packages
  process.stderr.write(`  Fetching ${name} with npm; it is kept for the next time\n`)
  const folder = dirname(installed)
  await mkdir(dirname(folder), { recursive: true })
  const partial = await mkdtemp(`${folder}.`)
  try {
    await writeFile(join(partial, 'package.json'), JSON.stringify(list))
    await writeFile(join(partial, 'package-lock.json'), JSON.stringify(lock))
    const environment = programEnvironment()
    // npm is a script for the `node` that it finds.
    const PATH = [environment.PATH, dirname(process.execPath)].filter(Boolean).join(delimiter)
    await promisify(exec)(INSTALL, { cwd: partial, timeout: INSTALL_MS, env: { ...environment, PATH } })
    await rename(partial, folder).catch((error: unknown) => {
      if (!existsSync(installed)) throw error // else another process was faster
    })
    return installed
  } catch (error) {
    throw new Error(`${name} could not be fetched with npm: ${reasonOf(error as Error)}`, { cause: error })
  } finally {
    await rm(partial, { recursive: true, force: true })
  }
}

function reasonOf({ message, ...details }: Error & { stderr?: string; killed?: boolean }): string {
  if (details.killed) return 'it took longer than 10 minutes.'
  const lines = details.stderr?.trim().split('\n') ?? []
  const line = lines.find((text) => /^npm (error|ERR!)/.test(text)) ?? lines[0]
  return line?.replace(/^npm (error|ERR!)\s*/, '') || message
}
