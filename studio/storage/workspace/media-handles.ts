/*
 * Keeps the file handles of linked media in a registry, apart from their records, and later tells
 * whether such a file still fits. Storing splits the handle off and notes the size and time the
 * record had. Validation takes that entry, asks the file for its state and compares sizes; after
 * each wait it checks that the workspace is still the current one.
 */
import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import type { MediaMetadata } from '../records'
import { assertWorkspaceCurrent, currentWorkspace, isScopeError, WorkspaceScopeClosedError } from '../session'
import {
  deleteHandleRecord,
  getHandle,
  saveHandleRecords,
  type WorkspaceHandleRecord,
} from './handle-registry'
import { fileStateOf } from './native-storage'

export type MediaHandleState =
  | { kind: 'no-handle' | 'ok' | 'permission' | 'missing' }
  | { kind: 'changed'; currentSize: number; currentMtime: number }

const log = createLogger('MediaHandles')

/** Keeps the record's handle in the registry; the answer is the record as it is written. */
export async function storeMediaHandle(media: MediaMetadata, guard?: EditGuard): Promise<MediaMetadata> {
  guard?.assertCurrent()
  const { fileHandle, ...record } = media
  if (fileHandle) {
    await storeMediaHandles([media], guard)
    return record
  }
  // Without a handle, an older entry must not stay behind. Failing to delete it is only logged,
  // unless the error is one of the scope.
  try {
    await deleteHandleRecord('media', media.id)
  } catch (error) {
    if (isScopeError(error)) throw error
    log.warn(`Failed to clean media handle for ${media.id}`, error)
  }
  return record
}

export async function storeMediaHandles(linked: readonly MediaMetadata[], guard?: EditGuard): Promise<void> {
  const pickedAt = Date.now()
  const records = linked.flatMap(({ id, fileHandle: handle, fileSize, fileLastModified }) => {
    const seen = { lastSeenSize: fileSize, lastSeenMtime: fileLastModified }
    return handle ? { kind: 'media' as const, id, handle, name: handle.name, pickedAt, ...seen } : []
  })
  await saveHandleRecords(records, guard)
}

/** Whether a linked file is still the one that was imported; only its size is compared. */
export async function validateMediaHandle(
  { id, fileSize }: Pick<MediaMetadata, 'id' | 'fileSize'>,
  known?: WorkspaceHandleRecord | null,
): Promise<MediaHandleState> {
  const workspace = currentWorkspace()
  if (!workspace) throw new WorkspaceScopeClosedError()
  // `undefined` asks for a lookup; `null` says the caller already found no entry.
  const record = known === undefined ? await getHandle('media', id) : known
  assertWorkspaceCurrent(workspace)
  if (!record) return { kind: 'no-handle' }
  try {
    const file = await fileStateOf(record.handle as FileSystemFileHandle)
    assertWorkspaceCurrent(workspace)
    // The registry's size goes first, even when it is 0: an empty file is then `ok` though
    // `fileSize` says 4.
    if ((record.lastSeenSize ?? fileSize) === file.size) return { kind: 'ok' }
    return { kind: 'changed', currentSize: file.size, currentMtime: file.lastModified }
  } catch (error) {
    // A workspace that closed during the wait must not pass for a missing file.
    assertWorkspaceCurrent(workspace)
    const name = error instanceof DOMException ? error.name : ''
    if (name === 'NotAllowedError') return { kind: 'permission' }
    if (name !== 'NotFoundError') log.warn(`validateMediaHandle(${id}) unexpected error`, error)
    return { kind: 'missing' }
  }
}
