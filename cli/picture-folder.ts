import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ToolReceipt } from '@quobrix/agent-core/records'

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
    if (Date.now() - madeAt > KEPT_MS) removeFolder(folder)
  }
  return mkdtempSync(join(parent, 'quobrix-'))
}

function removeFolder(folder: string): void {
  try {
    rmSync(folder, { recursive: true, force: true })
  } catch {
    // It belongs to another user.
  }
}

/** Answers where they lie now. */
export async function savePictures(folder: string, { images }: ToolReceipt): Promise<object[]> {
  await mkdir(folder, { recursive: true, mode: 0o700 })
  return Promise.all(
    (images ?? []).map(async ({ id, mimeType, data, width, height, alt }) => {
      const path = join(folder, `${id.slice(0, 16)}.${mimeType === 'image/png' ? 'png' : 'jpg'}`)
      // Never through a link; another call may be saving the same picture.
      await rm(path, { force: true })
      await writeFile(path, data, { encoding: 'base64', mode: 0o600, flag: 'wx' }).catch((error) => {
        if (error.code !== 'EEXIST') throw error
      })
      return { path, width, height, alt }
    }),
  )
}
