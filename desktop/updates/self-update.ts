/*
 * Starts the updater for the running build and carries out the steps that must wait until the
 * window has closed. Preferences come from a JSON file, and every change is written back to it.
 * Installing a release and moving the app both store a last step and request the close; `finish`
 * then runs that step, so the caller has to call it once the old files are free.
 */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { BuildInfo } from '@quobrix/desktop-bridge/bridge'
import { createLogger } from '@/base/logger'
import { ROOT } from '@/headless/paths'
import { version } from '../../package.json'
import type { DesktopShell } from '../shell/desktop-shell'
import { startStudio } from '../shell/open-outside'
import { readJsonFile, writeJsonFileAtomic } from '../workspace/json-file'
import { moveToApplications, offerMoveToApplications } from './move-to-applications'
import { openReleases } from './releases'
import { startUpdater, type UpdatePreferences, type Updater } from './updater'

interface Preferences {
  updates?: UpdatePreferences
  staysWhereItIs?: boolean
}

export interface SelfUpdate {
  updater: Updater
  /** For the window that has just opened. */
  offerMove(): Promise<boolean>
  /** What could not happen while the studio ran from the old files. */
  finish(): Promise<void>
}

const log = createLogger('Updates')

/** Keeps this copy of the app at its newest release, as far as the build and its place allow. */
export async function startSelfUpdate(
  { updateOrigin, updateKey }: BuildInfo,
  folder: string,
  shell: DesktopShell,
  requestClose: () => void,
): Promise<SelfUpdate> {
  const file = join(folder, 'preferences.json')
  // A file that is absent or can't be read counts as empty, so the defaults apply.
  const preferences = ((await readJsonFile(file).catch(() => {})) ?? {}) as Preferences
  // Changes go into the same object that was read, so saving `updates` keeps a stored
  // `staysWhereItIs`, and the other way round.
  const keep = (changes: Preferences) => writeJsonFileAtomic(file, Object.assign(preferences, changes))
  const { application } = shell
  let lastStep: (() => Promise<void>) | undefined
  const closeAndRun = (step: () => Promise<void>) => {
    // Only kept here, not run. A later step replaces an earlier one.
    lastStep = step
    requestClose()
  }
  const takeOver = (app: string) =>
    closeAndRun(async () => {
      await rm(application!.path, { recursive: true, force: true }).catch(() => {}) // a disk image keeps it
      startStudio(app)
    })

  const releases = openReleases({
    origin: updateOrigin,
    publicKey: updateKey,
    version,
    folder: application?.path ?? ROOT,
    downloads: join(folder, 'updates'),
    ...(application?.isInApplications === false && { move: () => moveToApplications(shell, takeOver) }),
    closeAndRun: (step) =>
      closeAndRun(async () => {
        // The files must be in place before the new start. If the step throws, nothing is started
        // and `finish` logs the error.
        await step()
        startStudio(application?.path)
      }),
  })
  return {
    updater: startUpdater(releases, preferences.updates, (updates) => void keep({ updates })),
    offerMove: () =>
      offerMoveToApplications(shell, takeOver, preferences.staysWhereItIs === true, () =>
        keep({ staysWhereItIs: true }),
      ),
    finish: async () => lastStep?.().catch((error) => log.error('desktop.update.failed', error)),
  }
}
