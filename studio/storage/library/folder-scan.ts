/*
 * Walks a picked folder level by level and sorts what it meets into media files and skipped
 * entries with a reason. Each folder is listed in full, its subfolders join a queue, and progress
 * is told after each one. One running result is shared by the walk and the counter that the
 * listing calls for each entry. Passing a limit throws, so a caller gets a whole scan or none.
 */
import { compareNames } from '@/base/names'
import { newReason, TextError } from '@/base/text-error'
import type { FolderIntakeRecord } from '../records'
import { fileTypeOf } from './import-file'

export interface FoundFile {
  /** Names from the picked folder down; the last is the file's. */
  path: string[]
  handle: FileSystemFileHandle
}

export interface FolderScan {
  files: FoundFile[]
  skipped: FolderIntakeRecord['skipped']
  visited: number
}

export const MAX_FOLDER_FILES = 256
const MAX_ENTRIES = 20_000
const MAX_DEPTH = 16

/** Looks for media in a folder and those below it. Refuses when there is too much. */
export async function scanImportFolder(
  folder: FileSystemDirectoryHandle,
  {
    signal,
    accepts = (name) => fileTypeOf({ name }).kind !== null,
    onProgress,
  }: {
    signal: AbortSignal
    accepts?(name: string): boolean
    onProgress?(visited: number, files: number): void
  },
): Promise<FolderScan> {
  const scan: FolderScan = { files: [], skipped: [], visited: 0 }
  const queue = [{ path: [] as string[], handle: folder }]
  // Called during the listing, so a huge folder or an abort ends it midway. Entry 20,000 still
  // passes, the next one throws.
  const countEntry = () => {
    signal.throwIfAborted()
    if (++scan.visited > MAX_ENTRIES) {
      throw new TextError(newReason('errors.folderEntries', { count: MAX_ENTRIES.toLocaleString() }))
    }
  }
  for (let next = queue.shift(); next; next = queue.shift()) {
    signal.throwIfAborted()
    const { path: parent, handle } = next
    const entries = await listFolder(handle, countEntry).catch((error) => {
      // Only a browser error from a subfolder may be skipped. The entry limit throws a
      // `TextError`, and an abort is by default a `DOMException` too, hence the check of the
      // signal.
      if (parent.length === 0 || !(error instanceof DOMException) || signal.aborted) throw error
      scan.skipped.push({ path: parent, reason: 'unreadable' })
      return []
    })
    for (const entry of entries) {
      const path = [...parent, entry.name]
      if (entry.name.startsWith('.')) scan.skipped.push({ path, reason: 'hidden' })
      else if (isFolder(entry)) {
        // A folder 16 names deep is still queued, one of 17 throws. Hidden folders were sorted out
        // above, so their depth does not matter.
        if (path.length > MAX_DEPTH) {
          throw new TextError(newReason('errors.folderDepth', { count: MAX_DEPTH }))
        }
        queue.push({ path, handle: entry })
      } else if (!accepts(entry.name)) scan.skipped.push({ path, reason: 'unsupported' })
      else if (scan.files.length === MAX_FOLDER_FILES) {
        // Reached by the 257th accepted file; exactly 256 pass, and unsupported ones beyond them
        // do no harm.
        throw new TextError(newReason('errors.folderFiles', { count: MAX_FOLDER_FILES }))
      } else scan.files.push({ path, handle: entry as FileSystemFileHandle })
    }
    onProgress?.(scan.visited, scan.files.length)
  }
  // The walk finds files of upper folders first, so paths need a sort of their own. `skipped`
  // stays in the order of the walk.
  scan.files.sort((one, other) => compareNames(one.path.join('/'), other.path.join('/')))
  return scan
}

async function listFolder(
  folder: FileSystemDirectoryHandle,
  countEntry: () => void,
): Promise<FileSystemHandle[]> {
  const entries: FileSystemHandle[] = []
  for await (const entry of folder.values()) {
    countEntry()
    entries.push(entry)
  }
  return entries.sort((one, other) => compareNames(one.name, other.name))
}

function isFolder(entry: FileSystemHandle): entry is FileSystemDirectoryHandle {
  return entry.kind === 'directory'
}
