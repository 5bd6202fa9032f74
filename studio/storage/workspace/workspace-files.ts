import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import type { WorkspaceFileScope } from '../records'
import { workspaceFileScope } from '../session'
import { assertStorageSegment, temporaryFileName } from './paths'

const log = createLogger('WorkspaceFiles')

/** A closed scope stops a long write after at most this much. */
const WRITE_SLICE_BYTES = 8 * 1024 * 1024
const RELEASE_TRIES = 50
const RELEASE_PAUSE_MS = 100

export class CorruptJsonError extends Error {
  override name = 'CorruptJsonError'
  readonly path: string
  constructor(path: readonly string[], cause: unknown) {
    super(`The file ${path.join('/')} is damaged.`, { cause })
    this.path = path.join('/')
  }
}

/** What a file takes: at once, or in pieces that come one by one, from the start each time. */
export type FileContent = Blob | BufferSource | (() => AsyncIterable<BufferSource>)

type MovableFile = FileSystemFileHandle & {
  move?(parent: FileSystemDirectoryHandle, name: string): Promise<void>
}

const lockTails = new Map<string, Promise<unknown>>()
const rootsWithoutMove = new WeakSet<FileSystemDirectoryHandle>()
/** Those that thousands of look-ups pass through, as `media`. A handle goes by its path, whatever becomes of the folder. */
const topFolders = new WeakMap<FileSystemDirectoryHandle, Map<string, FileSystemDirectoryHandle>>()

/** One task a name at a time, across tabs too. Asking for the same name inside the task never ends. */
export async function withWorkspaceLock<T>(
  name: string,
  task: () => Promise<T>,
  scope: WorkspaceFileScope = workspaceFileScope(),
): Promise<T> {
  scope.assertCurrent()
  const lockName = `${scope.lockKey}:${name}`
  const guardedTask = async () => {
    scope.assertCurrent()
    return task()
  }
  const locks = globalThis.navigator?.locks
  if (locks) {
    return (await locks.request(lockName, { mode: 'exclusive', signal: scope.signal }, guardedTask)) as T
  }
  const run = (lockTails.get(lockName) ?? Promise.resolve()).then(guardedTask)
  const tail = run.catch(() => {})
  lockTails.set(lockName, tail)
  try {
    return await run
  } finally {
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
  const text = await readWhole(root, path, (file) => {
    signal?.throwIfAborted()
    if (maxBytes !== undefined && file.size > maxBytes) {
      throw new RangeError('JSON file exceeds the permitted read size')
    }
    return file.text()
  })
  signal?.throwIfAborted()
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
  const text = JSON.stringify(value, null, indentation)
  await writeWorkspaceFile(root, path, new Blob([text]), scope)
  return text.length
}

export async function readWorkspaceFile(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
): Promise<File | null> {
  const handle = await findWorkspaceFile(root, path)
  return handle && nullWhenMissing(handle.getFile())
}

/** Null when the file is missing. A `File` can't be read any more once its file has been written anew. */
export async function readWhole<T>(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
  read: (file: File) => Promise<T>,
): Promise<T | null> {
  const readOnce = async () => {
    const file = await readWorkspaceFile(root, path)
    return file && nullWhenMissing(read(file))
  }
  return readOnce().catch((error) => {
    if ((error as Error).name !== 'NotReadableError') throw error
    return readOnce()
  })
}

export async function findWorkspaceFile(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
): Promise<FileSystemFileHandle | null> {
  const { folderPath, fileName } = splitPath(path)
  const folder = await findFolder(root, folderPath)
  return folder && nullWhenMissing(folder.getFileHandle(fileName))
}

/** Makes folders as needed. Whatever stops the write leaves the old file or the new one, never half. */
export async function writeWorkspaceFile(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
  data: FileContent,
  scope: WorkspaceFileScope = workspaceFileScope(root),
  /** Runs once all is written and only has to be moved into place; a throw leaves the old file. */
  beforeCommit?: () => Promise<void>,
): Promise<void> {
  const { folderPath, fileName } = splitPath(path)
  const write = async () => {
    const folder = await makeFolder(root, folderPath)
    await replaceFile(root, folder, fileName, data, () => scope.assertCurrent(), beforeCommit)
  }
  await withWorkspaceLock(`file:${path.join('/')}`, write, scope)
}

export async function listWorkspaceEntries(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
): Promise<{ name: string; kind: 'directory' | 'file' }[]> {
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
  filter: (entry: { name: string; kind: 'directory' | 'file' }) => boolean = () => true,
): Promise<{ name: string; blob: File }[]> {
  const folder = await findFolder(root, path)
  if (!folder) return []
  const reads: Promise<{ name: string; blob: File } | null>[] = []
  for await (const [name, handle] of folder.entries()) {
    if (handle.kind !== 'file' || !filter({ name, kind: 'file' })) continue
    reads.push(nullWhenMissing((handle as FileSystemFileHandle).getFile().then((blob) => ({ name, blob }))))
  }
  return (await Promise.all(reads)).filter((file) => file !== null)
}

export async function removeEntry(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
  options: { recursive?: boolean } = {},
): Promise<void> {
  const { folderPath, fileName } = splitPath(path)
  const folder = await findFolder(root, folderPath)
  if (folder) await nullWhenMissing(folder.removeEntry(fileName, options))
}

/** Of one whose writing was given up: the browser lets go of it a moment after the writer has ended. */
export async function removeUnfinishedFile(
  folder: FileSystemDirectoryHandle,
  fileName: string,
): Promise<void> {
  await nullWhenMissing(onceReleased(() => folder.removeEntry(fileName)))
}

/** Tries again while somebody else has the file open for writing. */
async function onceReleased<Result>(work: () => Promise<Result>): Promise<Result> {
  for (let triesLeft = RELEASE_TRIES; ; triesLeft--) {
    try {
      return await work()
    } catch (error) {
      if (triesLeft === 0 || (error as DOMException).name !== 'NoModificationAllowedError') throw error
      await new Promise((later) => setTimeout(later, RELEASE_PAUSE_MS))
    }
  }
}

/** Null when a folder on the way is missing. */
export async function findFolder(
  root: FileSystemDirectoryHandle,
  path: readonly string[],
): Promise<FileSystemDirectoryHandle | null> {
  const [top, ...inner] = path
  if (top === undefined) return root
  const known = topFolders.get(root) ?? new Map<string, FileSystemDirectoryHandle>()
  topFolders.set(root, known)
  // Whether the top folder itself is there must be asked each time.
  let folder = (inner.length > 0 && known.get(top)) || (await findIn(root, top))
  if (folder) known.set(top, folder)
  for (const name of inner) folder = folder && (await findIn(folder, name))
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
    folder = await folder.getDirectoryHandle(assertStorageSegment(name), { create: true })
  }
  return folder
}

/** Writes beside the target and moves the whole file into place; `root` remembers where moves are refused. */
export async function replaceFile(
  root: FileSystemDirectoryHandle,
  folder: FileSystemDirectoryHandle,
  fileName: string,
  data: FileContent,
  assertCurrent: () => void,
  beforeCommit?: () => Promise<void>,
): Promise<void> {
  assertCurrent()
  const temporary: MovableFile = await folder.getFileHandle(temporaryFileName(fileName), { create: true })
  const temporaryName = temporary.name
  try {
    await writeWhole(temporary, data, assertCurrent)
    const isMoved = await onceReleased(async () => {
      await beforeCommit?.() // each time: whoever held the file may have changed it
      return moveIntoPlace(root, folder, temporary, fileName, assertCurrent)
    })
    if (isMoved) return
    assertCurrent()
    await overwriteFile(folder, fileName, data, assertCurrent)
    assertCurrent()
    await nullWhenMissing(folder.removeEntry(temporaryName))
  } catch (error) {
    await removeUnfinishedFile(folder, temporaryName).catch(() => {})
    throw error
  }
}

/** A missing file or folder, or a file where a folder is expected. */
export function isMissing(error: unknown): boolean {
  return (
    error instanceof DOMException && (error.name === 'NotFoundError' || error.name === 'TypeMismatchError')
  )
}

export async function nullWhenMissing<T>(read: Promise<T>): Promise<T | null> {
  try {
    return await read
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
}

async function moveIntoPlace(
  root: FileSystemDirectoryHandle,
  folder: FileSystemDirectoryHandle,
  temporary: MovableFile,
  fileName: string,
  assertCurrent: () => void,
): Promise<boolean> {
  if (rootsWithoutMove.has(root) || !temporary.move) return false
  assertCurrent()
  try {
    await temporary.move(folder, fileName)
    return true
  } catch (error) {
    if (!isMoveUnsupported(error)) throw error
    rootsWithoutMove.add(root)
    log.warn(
      'writeJsonAtomic: FileSystemFileHandle.move() rejected as unsupported — falling back to a non-atomic copy+delete for this workspace',
      globalThis.navigator?.userAgent,
      error,
    )
    return false
  }
}

/** The file takes the new content when its stream closes, not before. */
async function writeWhole(
  file: FileSystemFileHandle,
  data: FileContent,
  assertCurrent: () => void,
): Promise<void> {
  const stream = await file.createWritable()
  try {
    for await (const piece of typeof data === 'function' ? data() : slicesOf(data)) {
      assertCurrent()
      await stream.write(piece as FileSystemWriteChunkType)
    }
    assertCurrent()
    await stream.close()
  } catch (error) {
    await stream.abort().catch(() => {})
    throw error
  }
}

function* slicesOf(data: Blob | BufferSource): Generator<Blob> {
  const content = data instanceof Blob ? data : new Blob([data as BlobPart])
  for (let start = 0; start < content.size; start += WRITE_SLICE_BYTES) {
    yield content.slice(start, start + WRITE_SLICE_BYTES)
  }
}

async function overwriteFile(
  folder: FileSystemDirectoryHandle,
  fileName: string,
  data: FileContent,
  assertCurrent: () => void,
): Promise<void> {
  const isNew = (await nullWhenMissing(folder.getFileHandle(fileName))) === null
  try {
    await writeWhole(await folder.getFileHandle(fileName, { create: true }), data, assertCurrent)
  } catch (error) {
    if (isNew) await removeUnfinishedFile(folder, fileName).catch(() => {})
    throw error
  }
}

function isMoveUnsupported(error: unknown): boolean {
  return (
    error instanceof DOMException &&
    (error.name === 'NotSupportedError' || error.name === 'InvalidModificationError')
  )
}

function splitPath(path: readonly string[]): { folderPath: readonly string[]; fileName: string } {
  return { folderPath: path.slice(0, -1), fileName: assertStorageSegment(path.at(-1) ?? '') }
}
