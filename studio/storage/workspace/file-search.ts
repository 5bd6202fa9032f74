import { nameKey } from '@/base/names'
import { MIME_TYPE_BY_EXTENSION } from '../library/media-types'
import { mapWithConcurrency } from './map-with-concurrency'
import { fileStateOf } from './native-storage'
import { splitFileName } from './paths'

export interface FileOnDisk {
  handle: FileSystemFileHandle
  size: number
  lastModified: number
}

export interface FileSearch {
  /** The workspace, whose own copies are no finds. */
  root: FileSystemDirectoryHandle
  /** Files, and folders with all that lies below them. */
  places: readonly FileSystemHandle[]
  /** A file is wanted for its size or for its name. */
  sizes: ReadonlySet<number>
  names: ReadonlySet<string>
}

const READS_AT_ONCE = 64
/** A link on the disk may lead back to a folder above it. */
const MAX_DEPTH = 16

export async function searchFiles(
  { root, places, sizes, names }: FileSearch,
  signal: AbortSignal,
): Promise<FileOnDisk[]> {
  const files: FileSystemFileHandle[] = []
  const visit = async (entry: FileSystemHandle, depth: number): Promise<void> => {
    signal.throwIfAborted()
    if (entry.kind === 'file') {
      const extension = splitFileName(entry.name).extension.slice(1).toLowerCase()
      if (MIME_TYPE_BY_EXTENSION.has(extension)) files.push(entry as FileSystemFileHandle)
    } else if (depth < MAX_DEPTH && !(entry.name === root.name && (await root.isSameEntry(entry)))) {
      for (const child of await listVisible(entry as FileSystemDirectoryHandle)) await visit(child, depth + 1)
    }
  }
  for (const place of places) await visit(place, 0)

  const found = await mapWithConcurrency(files, READS_AT_ONCE, async (handle) => {
    const { size, lastModified } = await fileStateOf(handle)
    const isWanted = sizes.has(size) || names.has(nameKey(handle.name))
    return isWanted ? { handle, size, lastModified } : null
  })
  signal.throwIfAborted()
  return found.filter((file) => file !== null)
}

/** In bytes, with all that lies below them. */
export async function measureFolders({
  folders,
}: {
  root: FileSystemDirectoryHandle
  folders: readonly FileSystemDirectoryHandle[]
}): Promise<number> {
  let size = 0
  for (const folder of folders) {
    const entries = await listVisible(folder)
    const inner = entries.filter((entry) => entry.kind === 'directory') as FileSystemDirectoryHandle[]
    const files = entries.filter((entry) => entry.kind === 'file') as FileSystemFileHandle[]
    const facts = await mapWithConcurrency(files, READS_AT_ONCE, fileStateOf)
    size += facts.reduce((sum, file) => sum + (file?.size ?? 0), 0)
    if (inner.length > 0) size += await measureFolders({ root: folder, folders: inner })
  }
  return size
}

/** Nothing for a folder that may not be read, as those of the system on a drive. */
async function listVisible(folder: FileSystemDirectoryHandle): Promise<FileSystemHandle[]> {
  const entries: FileSystemHandle[] = []
  try {
    for await (const [name, entry] of folder.entries()) if (!name.startsWith('.')) entries.push(entry)
  } catch (error) {
    if (!(error instanceof DOMException)) throw error
  }
  return entries
}
