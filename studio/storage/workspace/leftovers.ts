import { nullWhenMissing } from './missing-files'
import { fileStateOf } from './native-storage'
import { isTemporaryFileName, MEDIA_FOLDER, mediaPath, SCRATCH_FOLDER, UNFINISHED_MARK } from './paths'
import { findFolder, readWorkspaceFile, removeEntry } from './workspace-files'

export interface LeftoverFolders {
  root: FileSystemDirectoryHandle
  privateRoot: FileSystemDirectoryHandle
}

/** Another tab may still be writing the younger ones. */
const ABANDONED_AFTER_MS = 24 * 60 * 60 * 1000

/** Of writes, imports and deletions that were cut off. */
export async function removeLeftovers(
  { root, privateRoot }: LeftoverFolders,
  signal: AbortSignal,
): Promise<void> {
  await removeAbandonedWrites(root, signal)
  await removeAbandonedWrites(privateRoot, signal)
  const scratch = await findFolder(privateRoot, [SCRATCH_FOLDER])
  if (scratch) await removeAbandonedWrites(scratch, signal, () => true)
  await removeUnfinishedMedia(root, isAbandoned)
}

/** Removes the temporary files of writes that were cut off. Answers how many. */
export async function removeAbandonedWrites(
  folder: FileSystemDirectoryHandle,
  signal: AbortSignal,
  isTemporary = isTemporaryFileName,
): Promise<number> {
  let removed = 0
  for await (const [name, handle] of folder.entries()) {
    signal.throwIfAborted()
    if (handle.kind === 'directory') {
      removed += await removeAbandonedWrites(handle as FileSystemDirectoryHandle, signal, isTemporary)
    } else if (isTemporary(name)) {
      const file = await nullWhenMissing(fileStateOf(handle as FileSystemFileHandle))
      if (!file || !isAbandoned(file)) continue
      await nullWhenMissing(folder.removeEntry(name))
      removed++
    }
  }
  return removed
}

/** What imports and deletions that were cut off left behind. `isAbandoned` tells it from what another tab does now. */
export async function removeUnfinishedMedia(
  root: FileSystemDirectoryHandle,
  isAbandoned: (mark: File) => boolean,
): Promise<void> {
  const media = await findFolder(root, MEDIA_FOLDER)
  if (!media) return
  for await (const [mediaId, folder] of media.entries()) {
    if (folder.kind !== 'directory') continue
    const mark = await readWorkspaceFile(folder as FileSystemDirectoryHandle, [UNFINISHED_MARK])
    if (!mark || !isAbandoned(mark)) continue
    const isWhole = (await readWorkspaceFile(root, mediaPath(mediaId, 'metadata.json'))) !== null
    const leftover = isWhole ? mediaPath(mediaId, UNFINISHED_MARK) : mediaPath(mediaId)
    await removeEntry(root, leftover, { recursive: true })
  }
}

function isAbandoned({ lastModified }: Pick<File, 'lastModified'>): boolean {
  return Date.now() - lastModified > ABANDONED_AFTER_MS
}
