import type { MediaStorageType } from '../records'
import { nativeEntryOf } from '../workspace/native-storage'

/** Where the file behind an address lies, so that a worker reads ranges of it instead of a copy. */
export interface SourceFacts {
  fileHandle?: FileSystemFileHandle
  storageType?: MediaStorageType
  opfsPath?: string
  fileSize?: number
}

const entries = new Map<string, { blob: Blob; facts: SourceFacts }>()

/** What stands behind an object address. Each worker has its own, empty at first. */
export const ObjectUrlRegistry = {
  register(url: string, blob: Blob, facts: SourceFacts = {}): void {
    const { fileHandle, ...others } = facts
    // A handle of the desktop host cannot be sent to a worker.
    const isSendable = fileHandle && !nativeEntryOf(fileHandle)
    entries.set(url, { blob, facts: isSendable ? facts : others })
  },
  /** Revokes it too. */
  unregister(url: string): void {
    if (entries.delete(url)) URL.revokeObjectURL(url)
  },
  has: (url: string): boolean => entries.has(url),
  blobOf: (url: string): Blob | null => entries.get(url)?.blob ?? null,
  /** For a worker, which could only read them through requests. */
  filesOf: (urls: Iterable<string | undefined>): Map<string, Blob> =>
    new Map(
      [...new Set(urls)].flatMap((url) => {
        const blob = url && entries.get(url)?.blob
        return blob ? [[url, blob]] : []
      }),
    ),
  factsOf: (url: string): SourceFacts | null => entries.get(url)?.facts ?? null,
}
