import { askNewWorker } from '@/base/ask-worker'
import { workspaceFileScope } from '../session'
import { type FolderWalks, folderWalks, type WalkAnswer, type WalkQuestion } from './folder-walks'
import { NativeStorageHandle } from './native-storage'

/** Fewer folders are done before a worker has started. */
const FEW_FOLDERS = 50

/**
 * Goes through the folders in a worker where they are many: the page would stand still while the browser lets go of
 * thousands of handles.
 */
export async function walkFolders<Walk extends keyof FolderWalks>(
  walk: Walk,
  request: Parameters<FolderWalks[Walk]>[0],
  folderCount = Number.POSITIVE_INFINITY,
): Promise<Awaited<ReturnType<FolderWalks[Walk]>>> {
  type Result = Awaited<ReturnType<FolderWalks[Walk]>>
  const { signal } = workspaceFileScope(request.root)
  // Only the page reaches the files of the desktop's host.
  const isNative = Object.values(request).some((value) => value instanceof NativeStorageHandle)
  if (isNative || folderCount < FEW_FOLDERS) {
    const run = folderWalks[walk] as (request: unknown, signal: AbortSignal) => Promise<Result>
    return run(request, signal)
  }
  const createWorker = () =>
    new Worker(new URL('./folder-walks.worker.ts', import.meta.url), { type: 'module' })
  const question: WalkQuestion = { walk, request }
  const failure = 'The folders of the workspace could not be read.'
  const answer = await askNewWorker<WalkAnswer>(createWorker, question, { signal, failure })
  if ('error' in answer) throw answer.error
  return answer.result as Result
}
