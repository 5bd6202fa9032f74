import { proxyKeyOf } from '../library/proxy-key'
import type { Workspace } from '../records'
import { readDeletedMedia } from './deleted-media'
import { readAllMediaMetadata } from './media-records'
import { MEDIA_FOLDER, PRIVATE_CACHES } from './paths'
import { autoPurgeExpiredTrash } from './project-trash'
import { currentWorkspaceScope } from './storage-scope'
import { walkFolders } from './walk-folders'
import { listWorkspaceEntries, removeEntry } from './workspace-files'

/** Behind the media id in the name of a waveform. */
const WAVEFORM_ENDING = /(\.range\.[\d-]+)?\.bin$/

/** What crashes left behind, projects whose time in the trash is over, and caches of media that are gone. */
export async function cleanUpWorkspace({ root }: Workspace): Promise<void> {
  const privateRoot = await currentWorkspaceScope().getRoot()
  await walkFolders('removeLeftovers', { root, privateRoot })
  await autoPurgeExpiredTrash()
  const deleted = await readDeletedMedia()
  if (deleted.length > 0) {
    const { deleteUnusedFiles } = await import('../library/delete-media')
    await deleteUnusedFiles(deleted)
  }
  await removeOrphanedCaches(root, privateRoot)
}

/** A medium may go while nobody looks after its caches: with its project, or by the engine. */
export async function removeOrphanedCaches(
  root: FileSystemDirectoryHandle,
  privateRoot: FileSystemDirectoryHandle,
): Promise<void> {
  const mediaIds = (await listWorkspaceEntries(root, MEDIA_FOLDER)).map(({ name }) => name)
  await removeCachesOfOthers(root, privateRoot, new Set(mediaIds))
}

/** What was made of media can be made again, but for these it stays. */
export async function removeCachesOfOthers(
  root: FileSystemDirectoryHandle,
  privateRoot: FileSystemDirectoryHandle,
  mediaIds: ReadonlySet<string>,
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
  for (const cache of Object.values(byMedium)) {
    await removeOthers(privateRoot, cache, (name) => mediaIds.has(name.replace(WAVEFORM_ENDING, '')))
  }
  // Only proxies need the records, thousands in a long film: the browser holds the page while it lets go of their files.
  const kept = await Promise.all([root, privateRoot].map((from) => listWorkspaceEntries(from, [proxies])))
  if (kept.flat().length === 0) return
  const media = await readAllMediaMetadata(root, 'cleanUpWorkspace')
  const keys = new Set(media.filter(({ id }) => mediaIds.has(id)).map(proxyKeyOf))
  for (const from of [root, privateRoot]) await removeOthers(from, proxies, (name) => keys.has(name))
}
