import { isDiskFull } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { libraryPorts } from '../ports'
import type { MediaMetadata } from '../records'
import { currentWorkspaceRoot, isScopeError } from '../session'
import { forgetDeletedMedia, noteDeletedMedia } from '../workspace/deleted-media'
import { findUnusedMedia, removeMediaLinks } from '../workspace/media-links'
import {
  deleteMediaRecord,
  getMedia,
  getMediaRecords,
  readAllMediaMetadata,
} from '../workspace/media-records'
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
  await deleteStoredMedia(mediaId, media)
  await deleteSharedFiles([media])
}

export async function deleteMediaBatch(mediaIds: readonly string[]): Promise<void> {
  const failed = await collectFailures(mediaIds, deleteMedia)
  reportFailures(failed.length, mediaIds.length)
}

export function deleteMediaFromProject(projectId: string, mediaId: string): Promise<void> {
  return deleteMediaBatchFromProject(projectId, [mediaId])
}

/**
 * The files go only when no other project uses them. With `leaveFiles` they wait for `deleteUnusedFiles`, which thousands
 * of them keep busy for a while; should the page end before, the next start deletes them.
 */
export async function deleteMediaBatchFromProject(
  projectId: string,
  mediaIds: readonly string[],
  { leaveFiles = false } = {},
): Promise<void> {
  const wanted = [...new Set(mediaIds)].filter((id) => id !== '')
  if (wanted.length === 0) return
  const ids = (await getMediaRecords(wanted, 'deleteMedia')).map(({ id }) => id)
  const known = new Set(ids)
  let failed = wanted.filter((id) => !known.has(id))
  for (const id of failed) log.error(`Failed to load media ${id} for project delete: Media not found: ${id}`)
  if (ids.length > 0) {
    await noteDeletedMedia(ids)
    const isFull = await removeMediaLinks(projectId, ids).then(() => false, isFullDisk)
    if (isFull || !leaveFiles) failed = [...failed, ...(await deleteUnusedFiles(ids, projectId))]
    // Only the files made room for the shorter list.
    if (isFull) await removeMediaLinks(projectId, ids)
  }
  reportFailures(failed.length, wanted.length)
}

/**
 * Deletes the files of media that no project uses, by its list or as it is stored; `formerUserId` has still to be saved
 * without them. Answers the ids that failed.
 */
export async function deleteUnusedFiles(
  mediaIds: readonly string[],
  formerUserId?: string,
): Promise<string[]> {
  const unused = await findUnusedMedia(mediaIds, formerUserId)
  // A deletion that was cut off may have left a folder without a record.
  const mediaById = new Map((await getMediaRecords(unused, 'deleteMedia')).map((media) => [media.id, media]))
  const failed = await collectFailures(unused, (id) => deleteStoredMedia(id, mediaById.get(id)))
  await deleteSharedFiles([...mediaById.values()])
  const kept = new Set(failed)
  await forgetDeletedMedia(mediaIds.filter((id) => !kept.has(id)))
  return failed
}

/** What was made of the medium goes first: without its record nobody finds it again. */
async function deleteStoredMedia(mediaId: string, media: MediaMetadata | undefined): Promise<void> {
  if (media) await settleCleanUp(mediaId, () => libraryPorts.deleteDerivedMedia(media))
  await deleteMediaRecord(mediaId)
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

function isFullDisk(error: unknown): boolean {
  if (!isDiskFull(error)) throw error
  return true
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
