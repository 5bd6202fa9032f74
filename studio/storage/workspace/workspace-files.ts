/*
 * Reads, writes, lists and removes the files of a workspace, each named by its root handle and a
 * path of names. `isForFileWorker` decides per root and path whether a task goes to the file
 * worker; the rest is done here on directory handles. What is missing comes back as null or an
 * empty list, while other failures reach the caller. Writes done here run one at a time per path
 * through `withWorkspaceLock`, and the scope is checked before waiting, on getting the lock and
 * through a callback during the replacement.
 */
import type { EditGuard } from '@/base/abort-guard'
import type { WorkspaceFileScope } from '../records'
import { workspaceFileScope } from '../session'
import { askFileWorker, isForFileWorker } from './file-worker'
import { nullWhenMissing } from './missing-files'
import { type FileState, fileStateOf, NativeStorageDirectoryHandle } from './native-storage'
import { assertStorageSegment, MEDIA_FOLDER } from './paths'
import { type FileContent, type FileVersion, replaceFile } from './replace-file'

/**
 * The parser's own error stays reachable as `cause`. Callers tell a damaged file from other
 * failures by this class, as `mergeOwnLists` does.
 */
export class CorruptJsonError extends Error {
  override name = 'CorruptJsonError'
  readonly path: string
  constructor(path: readonly string[], cause: unknown) {
    super(`The file ${path.join('/')} is damaged.`, { cause })
    this.path = path.join('/')
  }
}

/**
 * For use without the Web Locks API: per lock name, a promise that settles when the last queued
 * task is over and never rejects.
 */
const lockTails = new Map<string, Promise<unknown>>()
/** Those that thousands of look-ups pass through, as `media`. A handle goes by its path, whatever becomes of the folder. */
const topFolders = new WeakMap<FileSystemDirectoryHandle, Map<string, FileSystemDirectoryHandle>>()

/** One task a name at a time, across tabs too. Asking for the same name inside the task never ends. */
export async function withWorkspaceLock<T>(
  name: string,
  task: () => Promise<T>,
  scope: WorkspaceFileScope = workspaceFileScope(),
): Promise<T> {
  scope.assertCurrent()
  // The scope's key keeps equal names in workspaces with different keys from waiting for each
  // other.
  const lockName = `${scope.lockKey}:${name}`
  const guardedTask = async () => {
    // Checked again because the wait for the lock may be long and the scope may have ended
    // meanwhile.
    scope.assertCurrent()
    return task()
  }
  const locks = globalThis.navigator?.locks
  if (locks) {
    // The signal ends only the waiting; a task that already holds the lock runs on and has to
    // check the scope itself.
    return (await locks.request(lockName, { mode: 'exclusive', signal: scope.signal }, guardedTask)) as T
  }
  // With A running, B waits for the tail of A and C for that of B. As a tail swallows errors, B
  // starts even when A fails; the caller of A still gets its error from `run`.
  const run = (lockTails.get(lockName) ?? Promise.resolve()).then(guardedTask)
  const tail = run.catch(() => {})
  lockTails.set(lockName, tail)
  try {
    return await run
  } finally {
    // Only the last in the queue clears the entry. If A deleted the tail that B has set, a third
    // caller would start alongside B.
    if (lockTails.get(lockName) === tail) lockTails.delete(lockName)
  }
}

/** Null when the file is missing or empty; `CorruptJsonError` names a damaged one. */
export async function readJson(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
  options: { signal?: AbortSignal; maxBytes?: number } = {},
): Promise<unknown> {
  const { signal, maxBytes } = options
  signal?.throwIfAborted()
  // A size limit needs the `File` first, so only a read without one can ask the native handle for
  // its text directly.
  const isSentWhole = root instanceof NativeStorageDirectoryHandle && maxBytes === undefined
  const text = await (isSentWhole
    ? nullWhenMissing(root.below(path.map(assertStorageSegment), 'file').text())
    : readWhole(root, path, (file) => {
        signal?.throwIfAborted()
        // The size is compared before the text is loaded; a file of exactly `maxBytes` still
        // passes.
        if (maxBytes !== undefined && file.size > maxBytes) {
          throw new RangeError('JSON file exceeds the permitted read size')
        }
        return file.text()
      }))
  signal?.throwIfAborted()
  // A file of blanks alone isn't empty in this sense: it reaches the parser and counts as damaged.
  if (!text) return null
  try {
    return JSON.parse(text)
  } catch (error) {
    throw new CorruptJsonError(path, error)
  }
}

/** Answers the length of the text in characters. */
export async function writeJsonAtomic(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
  value: unknown,
  guard?: Partial<EditGuard>,
  indentation = 2,
): Promise<number> {
  const scope = workspaceFileScope(root, guard)
  // Turned into text before the first wait, so later changes to `value` don't get into the file.
  const text = JSON.stringify(value, null, indentation)
  await writeWorkspaceFile(root, path, new Blob([text]), scope)
  // Not the size on disk: "é" counts as one here but takes two bytes in the blob.
  return text.length
}

export async function readWorkspaceFile(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
): Promise<File | null> {
  if (isForFileWorker(root, path)) return askFileWorker(root, { kind: 'read', path })
  const handle = await reachFile(root, path)
  // The file may vanish after its handle was found, and a native handle may not have shown yet
  // that it is missing.
  return handle && nullWhenMissing(handle.getFile())
}

/** Null when the file is missing. A `File` can't be read any more once its file has been written anew. */
export async function readWhole<T>(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
  read: (file: File) => Promise<T>,
): Promise<T | null> {
  // Each attempt fetches a new `File`, as the old one would go on failing. `read` may therefore
  // run twice and must bear that.
  const readOnce = async () => {
    const file = await readWorkspaceFile(root, path)
    return file && nullWhenMissing(read(file))
  }
  return readOnce().catch((error) => {
    // Tried again just once; a second failure goes to the caller.
    if ((error as Error).name !== 'NotReadableError') throw error
    return readOnce()
  })
}

export async function findWorkspaceFile(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
): Promise<FileSystemFileHandle | null> {
  const { folderPath, fileName } = splitPath(path)
  const folder = await reachFolder(root, folderPath)
  return folder && nullWhenMissing(folder.getFileHandle(fileName))
}

/** For whoever reads it next. */
async function reachFile(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
): Promise<FileSystemFileHandle | null> {
  // Whoever uses the handle must wrap that use in `nullWhenMissing`, as both callers do.
  if (!(root instanceof NativeStorageDirectoryHandle)) return findWorkspaceFile(root, path)
  return root.below(path.map(assertStorageSegment), 'file')
}

/** Null when the file is missing. */
export async function findFacts(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
): Promise<FileState | null> {
  const handle = await reachFile(root, path)
  return handle && nullWhenMissing(fileStateOf(handle))
}

/**
 * Makes folders as needed. Whatever stops the write leaves the old file or the new one, never half. With a `basis` it
 * fails when somebody else has written the file since that version (`isOutdated`). Answers the new version.
 */
export async function writeWorkspaceFile(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
  data: FileContent,
  scope: WorkspaceFileScope = workspaceFileScope(root),
  basis?: FileVersion,
): Promise<FileVersion> {
  const isMadeAgain = path[0] !== MEDIA_FOLDER[0] || path[2] === 'cache'
  // The message to the worker has no place for a `basis`, so a write that has one stays here. So
  // do writes in the media folder, unless the third name of the path is `cache`.
  if (isMadeAgain && basis === undefined && typeof data !== 'function' && isForFileWorker(root, path)) {
    scope.assertCurrent()
    const { lockKey, signal } = scope
    // A view would take the whole buffer behind it along.
    const isPart = ArrayBuffer.isView(data) && data.byteLength < data.buffer.byteLength
    // A view of 100 bytes on a buffer of 1 MB becomes a blob of 100 bytes; a view of its whole
    // buffer goes as it is.
    const sent = isPart ? new Blob([data]) : data
    return askFileWorker(root, { kind: 'write', path, data: sent, lockKey }, signal)
  }
  const { folderPath, fileName } = splitPath(path)
  const write = async () => {
    const folder = await makeFolder(root, folderPath)
    return replaceFile({ root, folder, fileName, assertCurrent: () => scope.assertCurrent(), basis }, data)
  }
  // The prefix `file:` sets this lock apart from those that callers hold under the bare path.
  // `mergeOwnLists` writes inside such a lock and would otherwise wait for itself.
  return withWorkspaceLock(`file:${path.join('/')}`, write, scope)
}

export async function listWorkspaceEntries(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
): Promise<{ name: string; kind: 'directory' | 'file' }[]> {
  if (isForFileWorker(root, path)) return askFileWorker(root, { kind: 'list', path })
  const folder = await findFolder(root, path)
  if (!folder) return []
  const entries: { name: string; kind: 'directory' | 'file' }[] = []
  for await (const [name, handle] of folder.entries()) entries.push({ name, kind: handle.kind })
  return entries
}

/** Files only; one that vanishes meanwhile is left out. */
export async function readDirectoryFiles(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
  filter?: (entry: { name: string; kind: 'directory' | 'file' }) => boolean,
): Promise<{ name: string; blob: File }[]> {
  // A filter is a function and has no place in the message, so a filtered read stays here.
  if (!filter && isForFileWorker(root, path)) return askFileWorker(root, { kind: 'readFolder', path })
  const folder = await findFolder(root, path)
  if (!folder) return []
  const reads: Promise<{ name: string; blob: File } | null>[] = []
  for await (const [name, handle] of folder.entries()) {
    // Only an explicit false leaves an entry out; without a filter the comparison is with
    // undefined and the file stays.
    if (handle.kind !== 'file' || filter?.({ name, kind: 'file' }) === false) continue
    // Reads start while the listing goes on. Each turns its own missing file into null, so one
    // that vanishes doesn't fail the others.
    reads.push(nullWhenMissing((handle as FileSystemFileHandle).getFile().then((blob) => ({ name, blob }))))
  }
  return (await Promise.all(reads)).filter((file) => file !== null)
}

export async function removeEntry(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
  options: { recursive?: boolean } = {},
): Promise<void> {
  if (isForFileWorker(root, path)) {
    return askFileWorker(root, { kind: 'remove', path, isRecursive: options.recursive === true })
  }
  const { folderPath, fileName } = splitPath(path)
  const folder = await reachFolder(root, folderPath)
  // What is already gone counts as removed. A folder that still has entries is refused unless
  // `recursive` is set.
  if (folder) await nullWhenMissing(folder.removeEntry(fileName, options))
}

/** Null when a folder on the way is missing. */
export async function findFolder(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
): Promise<FileSystemDirectoryHandle | null> {
  const name = path.at(-1)
  if (name === undefined) return root
  // Takes turns with `reachFolder`, one name fewer each time: for a/b/c it looks up c in b, b in
  // a, and a comes from `topFolders` if known. The last name is looked up afresh.
  const folder = await reachFolder(root, path.slice(0, -1))
  return folder && findIn(folder, name)
}

/** For whoever asks next for something in it, as it may only then show that it is missing. */
export async function reachFolder(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
): Promise<FileSystemDirectoryHandle | null> {
  if (root instanceof NativeStorageDirectoryHandle) {
    return root.below(path.map(assertStorageSegment), 'directory')
  }
  const [top, ...inner] = path
  if (top === undefined || inner.length > 0) return findFolder(root, path)
  const known = topFolders.get(root) ?? new Map<string, FileSystemDirectoryHandle>()
  topFolders.set(root, known)
  const folder = known.get(top) ?? (await findIn(root, top))
  // Only a folder that was found is kept, so one that is made later is still discovered.
  if (folder) known.set(top, folder)
  return folder
}

function findIn(folder: FileSystemDirectoryHandle, name: string): Promise<FileSystemDirectoryHandle | null> {
  return nullWhenMissing(folder.getDirectoryHandle(assertStorageSegment(name)))
}

export async function makeFolder(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
): Promise<FileSystemDirectoryHandle> {
  let folder = root
  for (const name of path) {
    // One after another, as each folder is made inside the one before; those that exist are
    // reused. An empty path gives the root.
    folder = await folder.getDirectoryHandle(assertStorageSegment(name), { create: true })
  }
  return folder
}

/**
 * Checks the last name only; folder names are checked where they are looked up or made.
 */
function splitPath(path: readonly string[]): { folderPath: readonly string[]; fileName: string } {
  return { folderPath: path.slice(0, -1), fileName: assertStorageSegment(path.at(-1) ?? '') }
}
