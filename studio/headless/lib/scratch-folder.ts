import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isLeftBehind, markUnfinished, settleUnfinished } from './unfinished-files'

/** With the number of the process that made it. */
const SCRATCH_FOLDER = /^quobrix-[a-z]+-(\d+)-\w{6}$/

/** A folder for files that nobody needs after the task. */
export async function withScratchFolder<T>(
  purpose: string,
  task: (folder: string) => Promise<T>,
): Promise<T> {
  const folder = await makeScratchFolder(purpose)
  try {
    return await task(folder)
  } finally {
    await removeScratchFolder(folder)
  }
}

/** Those of killed processes go first: a film that was cut off may fill gigabytes. */
export async function makeScratchFolder(purpose: string): Promise<string> {
  const parent = tmpdir()
  for (const name of await readdir(parent).catch(() => [])) {
    const holder = Number(SCRATCH_FOLDER.exec(name)?.[1])
    const folder = join(parent, name)
    // That of another user stays.
    if (holder && isLeftBehind(folder, holder))
      await rm(folder, { recursive: true, force: true }).catch(() => {})
  }
  const folder = await mkdtemp(join(parent, `quobrix-${purpose}-${process.pid}-`))
  markUnfinished(folder)
  return folder
}

export async function removeScratchFolder(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true, maxRetries: 3 })
  settleUnfinished(folder)
}
