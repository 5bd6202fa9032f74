import { BlobSource, CustomSource, type Source, UrlSource } from 'mediabunny'
import { ObjectUrlRegistry, type SourceFacts } from '@/storage/library/object-urls'
import { currentWorkspaceScope, resolveStorageFile } from '@/storage/workspace/storage-scope'

/**
 * A render opens many files at once; left alone, each would keep 64 MiB. The reader runs up to 8 MiB ahead: with no more
 * room than that, what it is to read next is dropped, and fetched again.
 */
const MAX_KEPT_BYTES = 16 * 1024 * 1024

/** What the container reader opens for a media address on the page. */
export function mediaSourceOfUrl(url: string): Source {
  const blob = ObjectUrlRegistry.blobOf(url)
  return blob ? new BlobSource(blob) : sourceOfAddress(url)
}

/** The same in a worker: the blob, else the stored file with ranged reads, else the fallback. */
export function mediaSourceOfWorker(
  src: Blob | string,
  options: { metadata?: SourceFacts; fallbackBlob?: Blob } = {},
): Source {
  if (src instanceof Blob) return new BlobSource(src)
  const facts = options.metadata ?? ObjectUrlRegistry.factsOf(src)
  const blob = options.fallbackBlob ?? ObjectUrlRegistry.blobOf(src)
  if (facts?.fileHandle || facts?.opfsPath) return storedFileSource(facts, blob)
  if (blob) return new BlobSource(blob)
  if (src.startsWith('blob:')) throw new Error('Blob URL source is not registered in this worker')
  return sourceOfAddress(src)
}

function sourceOfAddress(url: string): Source {
  return new UrlSource(url, { maxCacheSize: MAX_KEPT_BYTES })
}

/** Opens the file on the first read and keeps it. */
function storedFileSource(facts: SourceFacts, fallback: Blob | null): Source {
  let opened: Promise<Blob> | null = null
  const file = () => {
    opened ??= openStoredFile(facts).catch((error: unknown) => {
      if (fallback) return fallback
      opened = null
      throw error
    })
    return opened
  }
  return new CustomSource({
    getSize: async () => facts.fileSize ?? (await file()).size,
    read: async (start, end) => (await file()).slice(start, end).stream(),
    prefetchProfile: 'fileSystem',
  })
}

async function openStoredFile({ fileHandle, opfsPath }: SourceFacts): Promise<File> {
  if (fileHandle) return fileHandle.getFile()
  const handle = await resolveStorageFile(currentWorkspaceScope(), opfsPath!)
  return handle.getFile()
}
