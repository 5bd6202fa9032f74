import { nullWhenMissing } from './missing-files'
import { NativeStorageDirectoryHandle } from './native-storage'

const RETRY_MS = 25
/** A command holds its lock for one short write. */
const LEFT_BEHIND_MS = 5000

/**
 * Commands take the same lock file for what page and terminal both write. The host of the desktop takes it itself, and
 * no command reaches the browser's own storage.
 */
export async function withFolderLock<T>(
  folder: FileSystemDirectoryHandle,
  fileName: string,
  task: () => Promise<T>,
): Promise<T> {
  if (folder instanceof NativeStorageDirectoryHandle || (await isInBrowser(folder))) return task()
  const lock = `${fileName}.lock`
  const leftBehindAt = performance.now() + LEFT_BEHIND_MS
  while (!(await takeLock(folder, lock))) {
    if (performance.now() > leftBehindAt) await nullWhenMissing(folder.removeEntry(lock))
    else await new Promise((later) => setTimeout(later, RETRY_MS))
  }
  try {
    return await task()
  } finally {
    // A command waits a second for a lock without a number, and then takes it over.
    if (await isNameless(folder, lock)) await nullWhenMissing(folder.removeEntry(lock))
  }
}

async function takeLock(folder: FileSystemDirectoryHandle, lock: string): Promise<boolean> {
  if (await nullWhenMissing(folder.getFileHandle(lock))) return false
  await folder.getFileHandle(lock, { create: true })
  return isNameless(folder, lock) // a command that made it at the same instant has written its number
}

async function isNameless(folder: FileSystemDirectoryHandle, lock: string): Promise<boolean> {
  const file = await nullWhenMissing(folder.getFileHandle(lock).then((handle) => handle.getFile()))
  return file?.size === 0
}

async function isInBrowser(folder: FileSystemDirectoryHandle): Promise<boolean> {
  return (await (await navigator.storage.getDirectory()).resolve(folder)) !== null
}
