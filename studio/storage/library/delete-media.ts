import { lookUp } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { libraryPorts } from '../ports'
import type { MediaMetadata } from '../records'
import { currentWorkspaceRoot, isScopeError } from '../session'
import { findUnusedMedia, removeMediaLinks } from '../workspace/media-links'
import { deleteMediaRecord, getMedia, readAllMediaMetadata } from '../workspace/media-records'
import { PROJECTS_FOLDER } from '../workspace/paths'
import { currentWorkspaceScope, removeScopedFile } from '../workspace/storage-scope'
import { listWorkspaceEntries } from '../workspace/workspace-files'
import { proxyKeyOf } from './proxy-key'

const log = createLogger('MediaLibraryService')

/** Takes a medium out of every project and the workspace. */
export async function deleteMedia(mediaId: string): Promise<void> {
  const media = await readExisting(mediaId)
  const projects = await listWorkspaceEntries(currentWorkspaceRoot(), PROJECTS_FOLDER)
  for (const { name, kind } of projects) {
    if (kind !== 'directory') continue
    await removeMediaLinks(name, [mediaId]).catch((error) => {
      if (isScopeError(error)) throw error
      log.warn(`Failed to remove project association for ${name}:`, error)
    })
  }
  await deleteStoredMedia(media)
  await deleteSharedFiles([media])
}

export async function deleteMediaBatch(mediaIds: readonly string[]): Promise<void> {
  const failed = await collectFailures(mediaIds, deleteMedia)
  reportFailures(failed.length, mediaIds.length)
}

export function deleteMediaFromProject(projectId: string, mediaId: string): Promise<void> {
  return deleteMediaBatchFromProject(projectId, [mediaId])
}

/** The files go only when no other project uses them. */
export async function deleteMediaBatchFromProject(
  projectId: string,
  mediaIds: readonly string[],
): Promise<void> {
  const wanted = [...new Set(mediaIds)].filter((id) => id !== '')
  if (wanted.length === 0) return
  const mediaById = new Map<string, MediaMetadata>()
  const missing = await collectFailures(wanted, async (id) => {
    mediaById.set(id, await readExisting(id))
  })
  if (mediaById.size > 0) {
    const ids = [...mediaById.keys()]
    const unused = await findUnusedMedia(ids, projectId)
    // On a full disk only the files make room for the shorter list.
    missing.push(...(await collectFailures(unused, (id) => deleteStoredMedia(lookUp(mediaById, id)))))
    await removeMediaLinks(projectId, ids)
    await deleteSharedFiles(unused.map((id) => lookUp(mediaById, id)))
  }
  reportFailures(missing.length, wanted.length)
}

/** What was made of the medium goes first: without its record nobody finds it again. */
async function deleteStoredMedia(media: MediaMetadata): Promise<void> {
  await settleCleanUp(media.id, () => libraryPorts.deleteDerivedMedia(media))
  await deleteMediaRecord(media.id)
}

/** Proxies and private files, unless other media of equal content use them. */
async function deleteSharedFiles(deleted: readonly MediaMetadata[]): Promise<void> {
  if (deleted.length === 0) return
  const { proxyService } = libraryPorts
  const others = await readAllMediaMetadata(currentWorkspaceRoot(), 'deleteMedia')
  const usedKeys = new Set(others.map(proxyKeyOf))
  const usedPaths = new Set(others.map(({ opfsPath }) => opfsPath))
  for (const media of deleted) {
    const key = proxyKeyOf(media)
    if (usedKeys.has(key)) proxyService.clearProxyKey(media.id)
    else await settleCleanUp(media.id, () => proxyService.deleteProxy(media.id, key))
    const { storageType, opfsPath } = media
    if (storageType !== 'opfs' || !opfsPath || usedPaths.has(opfsPath)) continue
    await settleCleanUp(media.id, () => removeScopedFile(currentWorkspaceScope(), opfsPath))
  }
}

async function settleCleanUp(mediaId: string, step: () => Promise<void>): Promise<void> {
  try {
    await step()
  } catch (error) {
    if (isScopeError(error)) throw error
    log.warn(`Could not remove all that was made of ${mediaId}`, error)
  }
}

async function readExisting(mediaId: string): Promise<MediaMetadata> {
  const media = await getMedia(mediaId)
  if (!media) throw new Error(`Media not found: ${mediaId}`)
  return media
}

/** One after another; answers the ids that failed. */
async function collectFailures(
  mediaIds: readonly string[],
  step: (mediaId: string) => Promise<void>,
): Promise<string[]> {
  const failed: string[] = []
  for (const mediaId of mediaIds) {
    try {
      await step(mediaId)
    } catch (error) {
      if (isScopeError(error)) throw error
      log.error(`Failed to delete media ${mediaId}:`, error)
      failed.push(mediaId)
    }
  }
  return failed
}

function reportFailures(failed: number, total: number): void {
  if (failed === 0) return
  if (failed === total) {
    throw new TextError(newReason('errors.deleteFailed', { count: total }))
  }
  log.warn(`Partially deleted: ${total - failed}/${total} items deleted successfully.`)
}
