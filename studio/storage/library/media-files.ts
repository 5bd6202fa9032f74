import { createLogger, newOperationId } from '@/base/logger'
import { newReason, reasonOf } from '@/base/text-error'
import type { MediaMetadata } from '../records'
import { requestPermission } from '../workspace/handle-permission'
import { getMedia, workspaceMediaFile } from '../workspace/media-records'
import { hasNativeStorage, nativeEntryOf } from '../workspace/native-storage'
import { currentWorkspaceScope, readScopedFile } from '../workspace/storage-scope'
import { MediaFileAccessError } from './import-errors'

const log = createLogger('MediaFiles')

/** The bytes from wherever they lie; a copy in the workspace stands in for a linked file that is gone. */
export async function getMediaFile(media: string | MediaMetadata): Promise<File | Blob | null> {
  const record = await completeRecord(media)
  if (!record) return null
  if (record.storageType === 'handle' && record.fileHandle) return getLinkedFile(record, record.fileHandle)
  const isPrivate = record.storageType !== 'workspace' && record.opfsPath
  const file = isPrivate ? await getPrivateFile(record, isPrivate) : null
  const found = file ?? (await getWorkspaceCopy(record))
  if (!found) log.warn('Media has no valid storage path:', record.id)
  return found
}

/** The records of a project's list lack the handle of a linked file. */
async function completeRecord(media: string | MediaMetadata): Promise<MediaMetadata | null> {
  if (typeof media === 'string') return getMedia(media)
  return media.storageType === 'handle' && !media.fileHandle ? getMedia(media.id) : media
}

/** Asks the person when the browser has forgotten the permission. */
async function checkFileReadPermission(handle: FileSystemFileHandle): Promise<boolean> {
  const event = log.startEvent('file.permission.check', newOperationId())
  try {
    const permission = await requestPermission(handle, 'read')
    event.success({ permission })
    return permission === 'granted'
  } catch (error) {
    event.failure(error)
    const message = `Unexpected error checking file permission: ${(error as Error).message}`
    throw new MediaFileAccessError('unknown', reasonOf(message, 'errors.unreadable'), { cause: error })
  }
}

/** A picked file, or the sentence that tells why it cannot be read. */
export async function readPickedFile(handle: FileSystemFileHandle): Promise<File> {
  if (!(await checkFileReadPermission(handle))) {
    throw new MediaFileAccessError('permission_denied', newReason('errors.denied'))
  }
  try {
    return await handle.getFile()
  } catch (error) {
    throw missingFileError(handle.name, error)
  }
}

/** The desktop host remembers no handle of the browser's own. */
export function canLinkHandle(handle: FileSystemFileHandle): boolean {
  return !hasNativeStorage() || nativeEntryOf(handle) !== undefined
}

async function getLinkedFile(media: MediaMetadata, handle: FileSystemFileHandle): Promise<File | Blob> {
  const { fileName } = media
  try {
    if (await checkFileReadPermission(handle)) return await handle.getFile()
    throw new MediaFileAccessError('permission_denied', newReason('errors.deniedAgain', { name: fileName }))
  } catch (error) {
    const copy = await getWorkspaceCopy(media)
    if (copy) return copy
    throw error instanceof MediaFileAccessError ? error : missingFileError(fileName, error)
  }
}

/** Players go by the blob's type, which private storage does not keep. */
async function getPrivateFile({ mimeType }: MediaMetadata, path: string): Promise<Blob | null> {
  try {
    const file = await readScopedFile(currentWorkspaceScope(), path)
    return file && mimeType && file.type !== mimeType ? file.slice(0, file.size, mimeType) : file
  } catch (error) {
    log.warn('OPFS read failed; trying workspace fallback:', error)
    return null
  }
}

async function getWorkspaceCopy(media: MediaMetadata): Promise<File | null> {
  const handle = await workspaceMediaFile(media.id, media)
  return handle ? handle.getFile() : null
}

function missingFileError(name: string, cause: unknown): MediaFileAccessError {
  return new MediaFileAccessError('file_missing', newReason('errors.missing', { name }), { cause })
}
