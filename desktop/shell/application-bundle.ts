import { existsSync } from 'node:fs'
import { cp, rename, rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { runningProcesses } from '@/headless/lib/running-processes'
import { QUOBRIX_PROGRAM } from '@/headless/paths'
import type { ApplicationBundle } from './desktop-shell'

interface BundlePlaces {
  program?: string
  platform?: NodeJS.Platform
  /** The first one takes the app that is moved. */
  applications?: readonly [string, ...string[]]
}

/** The macOS app that the program was packaged in; none when it runs from an ordinary folder. */
export function findApplicationBundle({
  program = QUOBRIX_PROGRAM,
  platform = process.platform,
  applications = ['/Applications', join(homedir(), 'Applications')],
}: BundlePlaces = {}): ApplicationBundle | undefined {
  const path = platform === 'darwin' ? /^.+?\.app(?=\/Contents\/)/.exec(program)?.[0] : undefined
  if (path === undefined) return undefined
  return {
    path,
    isInApplications: applications.includes(dirname(path)),
    async moveToApplications(mayReplace) {
      const target = join(applications[0], basename(path))
      if (existsSync(target) && !(await mayReplace(isRunning(target)))) return undefined
      // The old copy stays until the new one is there as a whole.
      const copy = `${target}.new`
      try {
        await rm(copy, { recursive: true, force: true })
        await cp(path, copy, { recursive: true, verbatimSymlinks: true })
        await rm(target, { recursive: true, force: true })
        await rename(copy, target)
      } finally {
        await rm(copy, { recursive: true, force: true })
      }
      return target
    },
  }
}

function isRunning(bundle: string): boolean {
  return runningProcesses().some(({ command }) => command.includes(`${bundle}/Contents/`))
}
