import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const KEPT_MS = 24 * 60 * 60 * 1000
/** As `mkdtemp` ends them; the runtime folder of a user ends with digits. */
const PICTURE_FOLDER = /^quobrix-(?!\d+$)\w{6}$/

/** For a picture that the caller reads after the command has ended; folders of earlier days go. */
export function makePictureFolder(): string {
  const parent = tmpdir()
  for (const entry of readdirSync(parent)) {
    if (!PICTURE_FOLDER.test(entry)) continue
    const folder = join(parent, entry)
    const madeAt = statSync(folder, { throwIfNoEntry: false })?.mtimeMs ?? Date.now()
    if (Date.now() - madeAt > KEPT_MS) removePictureFolder(folder)
  }
  return mkdtempSync(join(parent, 'quobrix-'))
}

export function removePictureFolder(folder: string): void {
  try {
    rmSync(folder, { recursive: true, force: true })
  } catch {
    // It belongs to another user.
  }
}
