import type { EditGuard } from '@/base/abort-guard'
import { deleteHandleRecord, getHandle, saveHandleRecord } from '../workspace/handle-registry'
import { canLinkHandle, readPickedFile } from './media-files'

/** The desktop host remembers no picked file: there an import goes on only until the page is left. */
const pickedThisTime = new Map<string, FileSystemFileHandle>()

/** Keeps access to a picked file under a name, also for the next time. */
export async function keepIntakeSource(
  name: string,
  handle: FileSystemFileHandle,
  guard: EditGuard,
): Promise<void> {
  if (canLinkHandle(handle)) {
    await saveHandleRecord(
      { kind: 'media', id: name, handle, name: handle.name, pickedAt: Date.now() },
      guard,
    )
  }
  pickedThisTime.set(name, handle)
}

/** Rejects with a sentence for the person. */
export async function readIntakeSource(name: string | undefined): Promise<File> {
  const handle = name && (pickedThisTime.get(name) ?? (await getHandle('media', name))?.handle)
  if (!handle) {
    throw new Error('Source access is unavailable. Choose the folder again to reconnect it.')
  }
  return readPickedFile(handle as FileSystemFileHandle)
}

export async function releaseIntakeSources(names: readonly string[]): Promise<void> {
  for (const name of names) {
    pickedThisTime.delete(name)
    await deleteHandleRecord('media', name)
  }
}
