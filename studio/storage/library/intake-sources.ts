/*
 * Remembers picked files by name in the handle registry, so that a later intake can open them
 * again without another pick. A source is kept, read as often as needed and finally released; the
 * name is the key throughout.
 */
import type { EditGuard } from '@/base/abort-guard'
import { newReason, TextError } from '@/base/text-error'
import { deleteHandleRecord, getHandle, saveHandleRecord } from '../workspace/handle-registry'
import { readPickedFile } from './media-files'

/** Keeps access to a picked file under a name, also for the next time. */
export function keepIntakeSource(
  name: string,
  handle: FileSystemFileHandle,
  guard: EditGuard,
): Promise<void> {
  // Keeping another handle under the same name uses the same key.
  const picked = { kind: 'media', id: name, handle, name: handle.name, pickedAt: Date.now() } as const
  return saveHandleRecord(picked, guard)
}

export async function readIntakeHandle(name: string): Promise<FileSystemFileHandle | null> {
  const record = await getHandle('media', name)
  return (record?.handle as FileSystemFileHandle | undefined) ?? null
}

/** Rejects with a `TextError`. */
export async function readIntakeSource(name: string | undefined): Promise<File> {
  // A missing or empty name skips the lookup and ends in the same request to reconnect as an
  // unknown one.
  const handle = name && (await readIntakeHandle(name))
  if (!handle) {
    throw new TextError(newReason('errors.reconnect'))
  }
  return readPickedFile(handle)
}

export async function releaseIntakeSources(names: readonly string[]): Promise<void> {
  // One at a time; a failure leaves the remaining names in place.
  for (const name of names) await deleteHandleRecord('media', name)
}
