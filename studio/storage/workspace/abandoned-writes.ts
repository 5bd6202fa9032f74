import { isTemporaryFileName, MEDIA_FOLDER, PROJECTS_FOLDER } from './paths'
import { findFolder, nullWhenMissing } from './workspace-files'

/** Another tab may still be writing the younger ones. */
const ABANDONED_AFTER_MS = 24 * 60 * 60 * 1000

/** Removes what writes left behind that were cut off, as when the page crashed. Answers how many. */
export async function removeAbandonedWrites(
  root: FileSystemDirectoryHandle,
  signal: AbortSignal,
): Promise<number> {
  let removed = 0
  const clean = async (folder: FileSystemDirectoryHandle) => {
    for await (const [name, handle] of folder.entries()) {
      signal.throwIfAborted()
      if (handle.kind === 'directory') await clean(handle as FileSystemDirectoryHandle)
      else if (isTemporaryFileName(name) && (await isAbandoned(handle as FileSystemFileHandle))) {
        await nullWhenMissing(folder.removeEntry(name))
        removed++
      }
    }
  }
  for (const path of [['app'], PROJECTS_FOLDER, MEDIA_FOLDER, ['content']]) {
    const folder = await findFolder(root, path)
    if (folder) await clean(folder)
  }
  return removed
}

async function isAbandoned(handle: FileSystemFileHandle): Promise<boolean> {
  const file = await nullWhenMissing(handle.getFile())
  return file !== null && Date.now() - file.lastModified > ABANDONED_AFTER_MS
}
