import { newId } from '@/base/ids'
import { isSessionClosing } from '../session-switch'
import type { RequestWorker } from '../workers/request-worker'
import { NativeStorageDirectoryHandle } from './native-storage'
import { MEDIA_FOLDER, PRIVATE_CACHES } from './paths'

export type FileTask = { path: readonly string[] } & (
  | { kind: 'read' | 'readFolder' | 'list' }
  | { kind: 'remove'; isRecursive: boolean }
  | { kind: 'write'; data: Blob | BufferSource; lockKey: string }
)

export interface FileRequest {
  task: FileTask
  rootId: string
  /** With the first task there. */
  root?: FileSystemDirectoryHandle
}

export interface FileAnswer {
  result: unknown
}

/** The handles of so few files go unnoticed. */
const FEW_FILES = 100
const FOLDERS_OF_MANY: readonly string[] = [...MEDIA_FOLDER, ...Object.values(PRIVATE_CACHES)]

let filesReached = 0
/** Those that the running worker has. */
let rootIds = new WeakMap<FileSystemDirectoryHandle, string>()

let worker: Promise<RequestWorker<FileRequest, FileAnswer>> | undefined

const never = new AbortController().signal

/**
 * Whether a worker had better do what concerns this path. Each of thousands of media has folders and files of its own,
 * and the page stands still while the browser lets go of their handles.
 */
export function isForFileWorker(root: FileSystemDirectoryHandle, [folder = '']: readonly string[]): boolean {
  if (typeof document === 'undefined' || root instanceof NativeStorageDirectoryHandle) return false
  return FOLDERS_OF_MANY.includes(folder) && ++filesReached > FEW_FILES && !isSessionClosing()
}

export async function askFileWorker<Result>(
  root: FileSystemDirectoryHandle,
  task: FileTask,
  signal = never,
): Promise<Result> {
  worker ??= makeWorker().catch((error) => {
    worker = undefined
    throw error
  })
  const files = await worker
  files.start()
  const known = rootIds.get(root)
  const rootId = known ?? newId()
  rootIds.set(root, rootId)
  const request = { task, rootId, ...(!known && { root }) }
  return (await files.request(request, signal, (answer) => answer)).result as Result
}

/** The start page does without. */
async function makeWorker(): Promise<RequestWorker<FileRequest, FileAnswer>> {
  const { RequestWorker } = await import('../workers/request-worker')
  return new RequestWorker(() => {
    rootIds = new WeakMap()
    return new Worker(new URL('./files.worker.ts', import.meta.url), { type: 'module', name: 'files' })
  })
}
