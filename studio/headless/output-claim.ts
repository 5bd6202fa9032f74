import { mkdirSync, rmdirSync, statSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { assertNamesFile } from './files'
import { CliError } from './lib/cli-error'
import { towards } from './lib/file-failures'
import { releaseLockFile, takeLockFile } from './lib/file-lock'
import { isContained } from './lib/http-security'

/** How long the running command stood behind others, whose films nobody had seen when it was given. */
let wait = { from: 0, until: 0 }

export function noteWait(from: number): void {
  wait = { from, until: Date.now() }
}

/** Keeps two commands from rendering the same film, at once or unseen one after the other. */
export async function withOutputClaimed<T>(film: string, render: () => Promise<T>): Promise<T> {
  assertNamesFile(film)
  if (wasWrittenInWait(film)) {
    const message = `Another command rendered ${film} while this one waited. Run it again to replace that film.`
    throw new CliError('invalid_input', message)
  }
  const folder = dirname(film)
  const claim = join(folder, `.${basename(film)}.rendering`)
  const madeFolder = towards(film, () => mkdirSync(folder, { recursive: true }))
  if (!towards(film, () => takeLockFile(claim))) throw filmTaken(film)
  try {
    return await render()
  } finally {
    releaseLockFile(claim)
    if (madeFolder !== undefined) removeEmptyFolders(folder, madeFolder)
  }
}

export function filmTaken(file: string): CliError {
  const message = `Another command is rendering ${file}. Wait for it, or choose another name.`
  return new CliError('invalid_input', message)
}

function wasWrittenInWait(film: string): boolean {
  const writtenAt = statSync(film, { throwIfNoEntry: false })?.mtimeMs ?? 0
  return writtenAt > wait.from && writtenAt <= wait.until
}

/** From the folder up to the topmost one that was made for it. */
function removeEmptyFolders(folder: string, topmost: string): void {
  try {
    for (let empty = folder; isContained(topmost, empty); empty = dirname(empty)) rmdirSync(empty)
  } catch {
    // A folder that holds something stays.
  }
}
