import type { EditGuard } from '@/base/abort-guard'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import type { MediaMetadata } from '../records'
import { currentWorkspaceRoot, isScopeError } from '../session'
import { addMediaLinks } from '../workspace/media-links'
import {
  beginMediaFolder,
  createMediaRecord,
  saveThumbnail,
  workspaceMediaFile,
  writeMediaSource,
} from '../workspace/media-records'
import { cleanFileName, isMediaSourceName, mediaPath } from '../workspace/paths'
import { removeEntry } from '../workspace/workspace-files'
import type { MediaThumbnail } from './media-description'

const log = createLogger('MediaLibraryService')

/** Copies a file into the workspace with its record and thumbnail. A failure leaves nothing behind. */
export async function persistGeneratedMediaAsset(request: {
  file: File
  projectId: string
  mediaMetadata: MediaMetadata
  thumbnail?: MediaThumbnail
  guard?: EditGuard
}): Promise<MediaMetadata> {
  const { file, projectId, thumbnail, guard } = request
  const media = { ...request.mediaMetadata, fileName: sourceNameOf(file.name) }
  const event = log.startEvent('persistGeneratedMediaAsset')
  event.merge({ projectId, mediaId: media.id })
  const root = currentWorkspaceRoot()
  try {
    await beginMediaFolder(media.id, guard)
    await writeMediaSource(media.id, media.fileName, file, guard)
    const stored = await storeMediaRecord(media, thumbnail, projectId, guard)
    event.success()
    return stored
  } catch (error) {
    await removeRemains(root, media.id)
    event.failure(error)
    throw error
  }
}

/** The record comes after its thumbnail, the project's list last. */
export async function storeMediaRecord(
  media: MediaMetadata,
  thumbnail: MediaThumbnail | undefined,
  projectId: string,
  guard?: EditGuard,
): Promise<MediaMetadata> {
  guard?.assertCurrent()
  const thumbnailId = thumbnail && (await storeThumbnail(media.id, thumbnail, 0))
  guard?.assertCurrent()
  const stored = await createMediaRecord(thumbnailId ? { ...media, thumbnailId } : media, guard)
  await addMediaLinks(projectId, [media.id], guard)
  return stored
}

/** Answers the id for the record; nothing when the picture could not be saved, which stops no import. */
export async function storeThumbnail(
  mediaId: string,
  thumbnail: MediaThumbnail,
  timestamp: number,
): Promise<string | undefined> {
  const id = newId()
  try {
    await saveThumbnail({ id, mediaId, timestamp, ...thumbnail })
    return id
  } catch (error) {
    if (isScopeError(error)) throw error
    log.warn('Failed to save thumbnail:', error)
    return undefined
  }
}

/** The copy in the workspace takes the file's content. Answers what the record then says of it. */
export async function replaceSource(
  media: MediaMetadata,
  file: File,
  guard?: EditGuard,
): Promise<Partial<MediaMetadata>> {
  const fileName = sourceNameOf(file.name)
  const old = await workspaceMediaFile(media.id)
  await writeMediaSource(media.id, fileName, file, guard)
  if (old && old.name !== fileName) {
    await removeEntry(currentWorkspaceRoot(), mediaPath(media.id, old.name))
  }
  const { size: fileSize, lastModified: fileLastModified } = file
  return { storageType: 'workspace', fileName, fileHandle: undefined, fileSize, fileLastModified }
}

/** Works by the folder and not by the scope: the workspace may have closed meanwhile. */
async function removeRemains(root: FileSystemDirectoryHandle, mediaId: string): Promise<void> {
  try {
    await removeEntry(root, mediaPath(mediaId, 'metadata.json'))
    await removeEntry(root, mediaPath(mediaId), { recursive: true })
  } catch (error) {
    log.warn(`Could not remove what an import left behind: ${mediaId}`, error)
  }
}

/** The name under which the source lies beside its records. */
export function sourceNameOf(fileName: string): string {
  const name = cleanFileName(fileName, 'media')
  return isMediaSourceName(name) ? name : `media-${name}`
}
