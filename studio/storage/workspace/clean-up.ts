import { proxyKeyOf } from '../library/proxy-key'
import type { Workspace } from '../records'
import { readAllMediaMetadata, removeUnfinishedMedia } from './media-records'
import { fileFactsOf } from './native-storage'
import { isTemporaryFileName, MEDIA_FOLDER, PRIVATE_CACHES, SCRATCH_FOLDER } from './paths'
import { autoPurgeExpiredTrash } from './project-trash'
import { currentWorkspaceScope } from './storage-scope'
import { findFolder, listWorkspaceEntries, nullWhenMissing, removeEntry } from './workspace-files'

/** Another tab may still be writing the younger ones. */
const ABANDONED_AFTER_MS = 24 * 60 * 60 * 1000
/** Behind the media id in the name of a waveform. */
const WAVEFORM_ENDING = /(\.range\.[\d-]+)?\.bin$/

/** What crashes left behind, projects whose time in the trash is over, and caches of media that are gone. */
export async function cleanUpWorkspace({ root, signal }: Workspace): Promise<void> {
  const privateRoot = await currentWorkspaceScope().getRoot()
  await removeAbandonedWrites(root, signal)
  await removeAbandonedWrites(privateRoot, signal)
  const scratch = await findFolder(privateRoot, [SCRATCH_FOLDER])
  if (scratch) await removeAbandonedWrites(scratch, signal, () => true)
  await removeUnfinishedMedia(root, isAbandoned)
  await autoPurgeExpiredTrash()
  await removeOrphanedCaches(root, privateRoot)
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
      const file = await nullWhenMissing(fileFactsOf(handle as FileSystemFileHandle))
      if (!file || !isAbandoned(file)) continue
      await nullWhenMissing(folder.removeEntry(name))
      removed++
    }
  }
  return removed
}

/** A medium may go while nobody looks after its caches: with its project, or by the engine. */
export async function removeOrphanedCaches(
  root: FileSystemDirectoryHandle,
  privateRoot: FileSystemDirectoryHandle,
): Promise<void> {
  const { proxies, ...byMedium } = PRIVATE_CACHES
  const removeOthers = async (
    from: FileSystemDirectoryHandle,
    cache: string,
    isKept: (name: string) => boolean,
  ) => {
    for (const { name } of await listWorkspaceEntries(from, [cache])) {
      if (!isKept(name)) await removeEntry(from, [cache, name], { recursive: true })
    }
  }
  const mediaIds = new Set((await listWorkspaceEntries(root, MEDIA_FOLDER)).map(({ name }) => name))
  for (const cache of Object.values(byMedium)) {
    await removeOthers(privateRoot, cache, (name) => mediaIds.has(name.replace(WAVEFORM_ENDING, '')))
  }
  const keys = new Set((await readAllMediaMetadata(root, 'cleanUpWorkspace')).map(proxyKeyOf))
  for (const from of [root, privateRoot]) await removeOthers(from, proxies, (name) => keys.has(name))
}

function isAbandoned({ lastModified }: Pick<File, 'lastModified'>): boolean {
  return Date.now() - lastModified > ABANDONED_AFTER_MS
}
