import { execFile } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, rename, rm, writeFile } from 'node:fs/promises'
import { delimiter, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { cacheFolder } from './chrome-binary'
import { programEnvironment } from './outside-programs'

/** The contents of `package.json` and `package-lock.json`: every package with its version and digest. */
export interface PackageList {
  list: object
  lock: object
}

const INSTALL_MS = 10 * 60 * 1000

/** The folder that holds exactly these packages; they are fetched when they are first wanted. */
export async function installPackages(name: string, { list, lock }: PackageList): Promise<string> {
  const lockText = JSON.stringify(lock)
  const versions = createHash('sha256').update(lockText).digest('hex').slice(0, 12)
  const folder = join(cacheFolder(), 'packages', `${name}-${versions}`)
  const packages = join(folder, 'node_modules')
  if (existsSync(packages)) return packages

  process.stderr.write(`  Fetching ${name} with npm; it is kept for the next time\n`)
  await mkdir(dirname(folder), { recursive: true })
  const partial = await mkdtemp(`${folder}.`)
  try {
    await writeFile(join(partial, 'package.json'), JSON.stringify(list))
    await writeFile(join(partial, 'package-lock.json'), lockText)
    const environment = programEnvironment()
    // npm is a script for the `node` that it finds.
    const PATH = [environment.PATH, dirname(process.execPath)].filter(Boolean).join(delimiter)
    const options = { cwd: partial, timeout: INSTALL_MS, env: { ...environment, PATH } }
    await promisify(execFile)('npm', ['ci', '--omit=optional', '--ignore-scripts', '--no-audit'], options)
    await rename(partial, folder).catch((error: unknown) => {
      if (!existsSync(packages)) throw error // else another process was faster
    })
    return packages
  } catch (error) {
    throw new Error(`${name} could not be fetched with npm: ${reasonOf(error as Error)}`, { cause: error })
  } finally {
    await rm(partial, { recursive: true, force: true })
  }
}

function reasonOf({ message, ...details }: Error & { stderr?: string; killed?: boolean }): string {
  if (details.killed) return 'it took longer than 10 minutes.'
  const line = details.stderr?.split('\n').find((text) => /^npm (error|ERR!)/.test(text))
  return line?.replace(/^npm (error|ERR!)\s*/, '') ?? message
}
