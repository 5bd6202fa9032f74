import { OUTDATED_FILE } from '@quobrix/desktop-bridge/native-storage'
import { createLogger } from '@/base/logger'
import { withFolderLock } from './folder-lock'
import { nullWhenMissing } from './missing-files'
import { fileStateOf, NativeStorageFileHandle } from './native-storage'
import { temporaryFileName } from './paths'

const log = createLogger('WorkspaceFiles')

/** A closed scope stops a long write after at most this much. */
const WRITE_SLICE_BYTES = 8 * 1024 * 1024
const RELEASE_TRIES = 50
const RELEASE_PAUSE_MS = 100

/** What a file takes: at once, or in pieces that come one by one, from the start each time. */
export type FileContent = Blob | BufferSource | (() => AsyncIterable<BufferSource>)

/** Each write of a file makes another one; null while there is no file. */
export type FileVersion = string | null

type MovableFile = FileSystemFileHandle & {
  move?(parent: FileSystemDirectoryHandle, name: string): Promise<void>
}

/** Where a file lies, and what has to hold when it is written. */
interface Target {
  root: FileSystemDirectoryHandle
  folder: FileSystemDirectoryHandle
  fileName: string
  assertCurrent(): void
  /** The file is replaced only while it is still this version; without one, whatever it is. */
  basis?: FileVersion
}

const rootsWithoutMove = new WeakSet<FileSystemDirectoryHandle>()

/**
 * Writes beside the target and moves the whole file into place; `root` remembers where moves are refused. Answers the
 * version that it wrote; another one than `basis` stays, and the error says so.
 */
export async function replaceFile(target: Target, data: FileContent): Promise<FileVersion> {
  const { folder, fileName, assertCurrent, basis } = target
  assertCurrent()
  const temporary: MovableFile = await folder.getFileHandle(temporaryFileName(fileName), { create: true })
  const temporaryName = temporary.name
  const commit = async () => {
    const { version } = await fileStateOf(temporary)
    if (await onceReleased(() => moveIntoPlace(temporary, target))) return version
    assertCurrent()
    const written = await overwriteFile(target, data)
    assertCurrent()
    await nullWhenMissing(folder.removeEntry(temporaryName))
    return written
  }
  try {
    await writeWhole(temporary, data, assertCurrent)
    return await (basis === undefined ? commit() : withFolderLock(folder, fileName, commit))
  } catch (error) {
    await removeUnfinishedFile(folder, temporaryName).catch(() => {})
    throw error
  }
}

/** A file or a folder; nothing happens when there is none. */
export async function renameEntry(
  folder: FileSystemDirectoryHandle,
  from: string,
  to: string,
): Promise<void> {
  const file: MovableFile | null = await nullWhenMissing(folder.getFileHandle(from))
  const entry = file ?? ((await nullWhenMissing(folder.getDirectoryHandle(from))) as MovableFile | null)
  try {
    await entry?.move?.(folder, to)
    if (!file || file.move) return
  } catch (error) {
    if (!file || !isMoveUnsupported(error)) throw error
  }
  await writeWhole(await folder.getFileHandle(to, { create: true }), await file.getFile(), () => {})
  await folder.removeEntry(from)
}

/** Somebody else has written the file since it was read. */
export function isOutdated(error: unknown): boolean {
  return (error as Error).name === OUTDATED_FILE
}

async function findVersion(folder: FileSystemDirectoryHandle, fileName: string): Promise<FileVersion> {
  const facts = await nullWhenMissing(folder.getFileHandle(fileName).then(fileStateOf))
  return facts?.version ?? null
}

/** Of one whose writing was given up: the browser lets go of it a moment after the writer has ended. */
export async function removeUnfinishedFile(
  folder: FileSystemDirectoryHandle,
  fileName: string,
): Promise<void> {
  await nullWhenMissing(onceReleased(() => folder.removeEntry(fileName)))
}

async function moveIntoPlace(temporary: MovableFile, target: Target): Promise<boolean> {
  const { root, folder, fileName, assertCurrent, basis } = target
  if (rootsWithoutMove.has(root) || !temporary.move) return false
  assertCurrent()
  try {
    if (temporary instanceof NativeStorageFileHandle) await temporary.move(folder, fileName, basis)
    else {
      await assertBasis(target)
      await temporary.move(folder, fileName)
    }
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
  beforeClose?: () => Promise<void>,
): Promise<void> {
  const stream = await file.createWritable()
  try {
    for await (const piece of typeof data === 'function' ? data() : slicesOf(data)) {
      assertCurrent()
      await stream.write(piece as FileSystemWriteChunkType)
    }
    await beforeClose?.()
    assertCurrent()
    await stream.close()
  } catch (error) {
    await stream.abort().catch(() => {})
    throw error
  }
}

async function overwriteFile(target: Target, data: FileContent): Promise<FileVersion> {
  const { folder, fileName, assertCurrent } = target
  await assertBasis(target)
  const isNew = (await nullWhenMissing(folder.getFileHandle(fileName))) === null
  try {
    const file = await folder.getFileHandle(fileName, { create: true })
    await writeWhole(file, data, assertCurrent, isNew ? undefined : () => assertBasis(target))
    return await findVersion(folder, fileName)
  } catch (error) {
    if (isNew) await removeUnfinishedFile(folder, fileName).catch(() => {})
    throw error
  }
}

function* slicesOf(data: Blob | BufferSource): Generator<Blob> {
  const content = data instanceof Blob ? data : new Blob([data as BlobPart])
  for (let start = 0; start < content.size; start += WRITE_SLICE_BYTES) {
    // The page waits for the browser at each slice.
    yield content.size <= WRITE_SLICE_BYTES ? content : content.slice(start, start + WRITE_SLICE_BYTES)
  }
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

async function assertBasis({ folder, fileName, basis }: Target): Promise<void> {
  if (basis === undefined || (await findVersion(folder, fileName)) === basis) return
  throw new DOMException('Another program has changed this file.', OUTDATED_FILE)
}

function isMoveUnsupported(error: unknown): boolean {
  return (
    error instanceof DOMException &&
    (error.name === 'NotSupportedError' || error.name === 'InvalidModificationError')
  )
}
