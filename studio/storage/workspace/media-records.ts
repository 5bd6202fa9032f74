import type { EditGuard } from '@/base/abort-guard'
import { isDiskFull } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { projectMediaIds } from '@/document/load/storage-form'
import type { MediaMetadata } from '../records'
import { currentWorkspaceRoot, isScopeError, workspaceFileScope } from '../session'
import { readPicture } from './binary-records'
import { deleteHandleRecord, getHandle } from './handle-registry'
import { mapWithConcurrency } from './map-with-concurrency'
import { storeMediaHandle } from './media-handles'
import { addMediaLinks, readMediaLinks, removeMediaLinks } from './media-links'
import { isMissing } from './missing-files'
import { isMediaSourceName, MEDIA_FOLDER, mediaPath, UNFINISHED_MARK } from './paths'
import { readProjectRecord } from './project-records'
import { findMediaSource } from './stored-media'
import { captionIdentityOf, releaseCaptions } from './visual-captions'
import { walkFolders } from './walk-folders'
import {
  CorruptJsonError,
  findFolder,
  listWorkspaceEntries,
  makeFolder,
  readJson,
  readWorkspaceFile,
  removeEntry,
  withWorkspaceLock,
  writeJsonAtomic,
  writeWorkspaceFile,
} from './workspace-files'

const READS_AT_ONCE = 8

const log = createLogger('MediaRecords')

/** The record from disk, with its handle when the file lies outside the workspace. */
export async function getMedia(mediaId: string): Promise<MediaMetadata | null> {
  const record = await readRecord(mediaId)
  if (record?.storageType !== 'handle') return record
  const picked = await getHandle('media', mediaId)
  return picked ? { ...record, fileHandle: picked.handle as FileSystemFileHandle } : record
}

/** Before the source of a new medium is written: should the page end meanwhile, a later start removes it. */
export async function beginMediaFolder(mediaId: string, guard?: EditGuard): Promise<void> {
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  scope.assertCurrent()
  const folder = await makeFolder(root, mediaPath(mediaId))
  await folder.getFileHandle(UNFINISHED_MARK, { create: true })
}

/** Write the source first: the record is what makes a folder a medium. */
export async function createMediaRecord(media: MediaMetadata, guard?: EditGuard): Promise<MediaMetadata> {
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  await withWorkspaceLock(
    `media:${media.id}`,
    async () => {
      if (media.fileHandle) await beginMediaFolder(media.id, guard)
      await writeJsonAtomic(root, recordPath(media.id), await storeMediaHandle(media, guard), scope)
      await endMediaFolder(media.id, root)
    },
    scope,
  )
  return media
}

/** The record is there: the folder has become a medium. */
export async function endMediaFolder(
  mediaId: string,
  root: FileSystemDirectoryHandle = currentWorkspaceRoot(),
): Promise<void> {
  await removeEntry(root, mediaPath(mediaId, UNFINISHED_MARK))
}

/** Merges and writes; a field set to `undefined` goes. */
export async function updateMedia(
  mediaId: string,
  fields: Partial<MediaMetadata>,
  guard?: EditGuard,
): Promise<MediaMetadata> {
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  const update = async () => {
    const isLinkedAnew = fields.fileHandle !== undefined
    const stored = await (isLinkedAnew ? readRecord(mediaId) : getMedia(mediaId))
    scope.assertCurrent()
    if (!stored) throw new Error(`Media not found: ${mediaId}`)
    const merged: MediaMetadata = { ...stored, ...fields, id: mediaId }
    const record = 'fileHandle' in fields ? await storeMediaHandle(merged, guard) : withoutHandle(merged)
    // Thousands of files that lie in another place now have no news but their handles.
    if (JSON.stringify(record) === JSON.stringify(withoutHandle(stored))) return merged
    const updatedAt = fields.updatedAt ?? Date.now()
    await writeJsonAtomic(root, recordPath(mediaId), { ...record, updatedAt }, scope)
    return { ...merged, updatedAt }
  }
  return withWorkspaceLock(`media:${mediaId}`, update, scope)
}

/** The medium with its source and everything that was learnt about it. Works without room for another byte. */
export async function deleteMediaRecord(mediaId: string): Promise<void> {
  const root = currentWorkspaceRoot()
  const captions = await captionIdentityOf(mediaId)
  await withWorkspaceLock(`media:${mediaId}`, async () => {
    if (await findFolder(root, mediaPath(mediaId))) await beginMediaFolder(mediaId).catch(ignoreFullDisk)
    await removeEntry(root, recordPath(mediaId))
    await removeEntry(root, mediaPath(mediaId), { recursive: true })
  })
  await releaseCaptions(mediaId, captions)
  await deleteHandleRecord('media', mediaId)
}

/** Every medium of the workspace but `known`; a damaged record is skipped with a warning that begins with `label`. */
export async function readAllMediaMetadata(
  root: FileSystemDirectoryHandle,
  label: string,
  known: ReadonlySet<string> = new Set(),
): Promise<MediaMetadata[]> {
  const entries = await listWorkspaceEntries(root, MEDIA_FOLDER)
  const folders = entries
    .filter(({ kind, name }) => kind === 'directory' && !known.has(name))
    .map(({ name }) => name)
  return readRecords(root, folders, label)
}

/** For `getMediaForProject`, which asks for the rest: the way to the disk is long. */
export async function readMediaAhead(projectId: string): Promise<MediaMetadata[]> {
  try {
    const root = currentWorkspaceRoot()
    const ids = (await readMediaLinks(projectId, root)).map(({ id }) => id)
    return await readRecords(root, ids, 'readMediaAhead')
  } catch {
    return []
  }
}

/**
 * Mends the project's media list on the way: used media join it, media that are gone leave it. Records that were read
 * just now aren't read again.
 */
export async function getMediaForProject(
  projectId: string,
  ahead: readonly MediaMetadata[] = [],
): Promise<MediaMetadata[]> {
  const root = currentWorkspaceRoot()
  try {
    await recoverMediaLinks(root, projectId)
    const ids = (await readMediaLinks(projectId, root)).map(({ id }) => id)
    const known = new Map(ahead.map((media) => [media.id, media]))
    const unread = ids.filter((id) => !known.has(id))
    const records = [
      ...ids.flatMap((id) => known.get(id) ?? []),
      ...(await readRecords(root, unread, 'getMediaForProject')),
    ]
    const found = new Set(records.map(({ id }) => id))
    await dropOrphanedLinks(
      root,
      projectId,
      ids.filter((id) => !found.has(id)),
    )
    return records
  } catch (error) {
    if (isScopeError(error)) throw error
    log.error(`getMediaForProject(${projectId}) failed`, error)
    throw new Error(`Failed to load project media: ${projectId}`, { cause: error })
  }
}

/** The source in the workspace folder, null when it is not there. Who has read the record hands it over. */
export async function workspaceMediaFile(
  mediaId: string,
  known?: MediaMetadata,
): Promise<FileSystemFileHandle | null> {
  const root = currentWorkspaceRoot()
  const record =
    known ?? ((await readJson(root, recordPath(mediaId)).catch(ignoreCorrupt)) as MediaMetadata | null)
  return findMediaSource(root, mediaId, record?.fileName)
}

/** `fileName` is a cleaned name; the record then bears the same one. */
export async function writeMediaSource(
  mediaId: string,
  fileName: string,
  data: Blob,
  guard?: EditGuard,
): Promise<void> {
  if (!isMediaSourceName(fileName)) throw new Error(`A media file cannot be called "${fileName}".`)
  const root = currentWorkspaceRoot()
  await writeWorkspaceFile(root, mediaPath(mediaId, fileName), data, workspaceFileScope(root, guard))
}

/** The caller then sets the record's `thumbnailId`. */
export async function saveThumbnail(thumbnail: {
  id: string
  mediaId: string
  blob: Blob
  timestamp: number
  width: number
  height: number
}): Promise<void> {
  const { blob, ...facts } = thumbnail
  const root = currentWorkspaceRoot()
  await writeWorkspaceFile(root, mediaPath(thumbnail.mediaId, 'thumbnail.jpg'), blob)
  await writeJsonAtomic(root, mediaPath(thumbnail.mediaId, 'thumbnail.meta.json'), facts)
}

/** For the ids that have one. */
export async function getThumbnailsByMediaIds(mediaIds: readonly string[]): Promise<Map<string, Blob>> {
  const thumbnails = new Map<string, Blob>()
  if (mediaIds.length === 0) return thumbnails
  const root = currentWorkspaceRoot()
  await mapWithConcurrency(mediaIds, READS_AT_ONCE, async (mediaId) => {
    try {
      const picture = await readPicture(root, mediaPath(mediaId, 'thumbnail.jpg'))
      if (picture) thumbnails.set(mediaId, picture)
    } catch (error) {
      log.warn(`getThumbnailsByMediaIds(${mediaId}) failed`, error)
    }
  })
  return thumbnails
}

/** Of many at once; those without a record are left out. */
export function getMediaRecords(mediaIds: readonly string[], label: string): Promise<MediaMetadata[]> {
  return readRecords(currentWorkspaceRoot(), mediaIds, label)
}

/** A damaged record stays in the lists that name it: its folder still holds the person's file. */
async function readRecords(
  root: FileSystemDirectoryHandle,
  mediaIds: readonly string[],
  label: string,
): Promise<MediaMetadata[]> {
  const records = await walkFolders('readMediaRecords', { root, mediaIds, label }, mediaIds.length)
  return records.filter((record) => record !== null)
}

async function recoverMediaLinks(root: FileSystemDirectoryHandle, projectId: string): Promise<void> {
  const project = await readProjectRecord(root, projectId)
  if (!project) return
  const linked = new Set((await readMediaLinks(projectId, root)).map(({ id }) => id))
  const unlinked = projectMediaIds(project).filter((id) => !linked.has(id))
  const recovered: string[] = []
  for (const mediaId of unlinked) {
    if (await readWorkspaceFile(root, recordPath(mediaId))) recovered.push(mediaId)
  }
  if (recovered.length === 0) return
  await addMediaLinks(projectId, recovered)
  log.info(`Recovered ${recovered.length} missing media association(s) for project ${projectId}`)
}

async function dropOrphanedLinks(
  root: FileSystemDirectoryHandle,
  projectId: string,
  unreadIds: readonly string[],
): Promise<void> {
  const orphaned: string[] = []
  for (const mediaId of unreadIds) {
    if (!(await readWorkspaceFile(root, recordPath(mediaId)))) orphaned.push(mediaId)
  }
  if (orphaned.length === 0) return
  log.info(`Cleaning up ${orphaned.length} orphaned associations for project ${projectId}`)
  await removeMediaLinks(projectId, orphaned)
}

async function readRecord(mediaId: string): Promise<MediaMetadata | null> {
  return (await readJson(currentWorkspaceRoot(), recordPath(mediaId))) as MediaMetadata | null
}

function recordPath(mediaId: string): string[] {
  return mediaPath(mediaId, 'metadata.json')
}

function withoutHandle({ fileHandle: _handle, ...record }: MediaMetadata): MediaMetadata {
  return record
}

function ignoreCorrupt(error: unknown): null {
  if (error instanceof CorruptJsonError || isMissing(error)) return null
  throw error
}

function ignoreFullDisk(error: unknown): void {
  if (!isDiskFull(error)) throw error
}
