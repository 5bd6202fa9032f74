import type { EditGuard } from '@/base/abort-guard'
import { deleteHandleRecord, getHandle, saveHandleRecord } from '../workspace/handle-registry'
import { readPickedFile } from './media-files'

/** Keeps access to a picked file under a name, also for the next time. */
export function keepIntakeSource(
  name: string,
  handle: FileSystemFileHandle,
  guard: EditGuard,
): Promise<void> {
  const picked = { kind: 'media', id: name, handle, name: handle.name, pickedAt: Date.now() } as const
  return saveHandleRecord(picked, guard)
}

/** Rejects with a sentence for the person. */
export async function readIntakeSource(name: string | undefined): Promise<File> {
  const handle = name && (await getHandle('media', name))?.handle
  if (!handle) {
    throw new Error('Source access is unavailable. Choose the folder again to reconnect it.')
  }
  return readPickedFile(handle as FileSystemFileHandle)
}

export async function releaseIntakeSources(names: readonly string[]): Promise<void> {
  for (const name of names) await deleteHandleRecord('media', name)
}
