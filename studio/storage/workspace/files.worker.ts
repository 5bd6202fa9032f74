/*
 * Runs file tasks for the page inside a worker, with the same functions of `workspace-files` that
 * the page has. Each request names its root by id, and the answer goes back wrapped as `result`.
 */
import { lookUp } from '@/base/known-entries'
import { storageClosedError } from '../session'
import { answerRequests } from '../workers/answer-requests'
import type { FileAnswer, FileRequest, FileTask } from './file-worker'
import {
  listWorkspaceEntries,
  readDirectoryFiles,
  readWorkspaceFile,
  removeEntry,
  writeWorkspaceFile,
} from './workspace-files'

/**
 * The page sends a root's handle only with the first task for it, so the handle has to stay here
 * for later tasks that bring the id alone.
 */
const roots = new Map<string, FileSystemDirectoryHandle>()

answerRequests<FileRequest, FileAnswer>(
  'FileWorker',
  async ({ task, rootId, root }, { isWanted, answer }) => {
    if (root) roots.set(rootId, root)
    answer({ result: await run(task, lookUp(roots, rootId), isWanted) })
  },
)

function run(task: FileTask, root: FileSystemDirectoryHandle, isWanted: () => boolean): Promise<unknown> {
  const { path } = task
  switch (task.kind) {
    case 'read':
      return readWorkspaceFile(root, path)
    case 'readFolder':
      return readDirectoryFiles(root, path)
    case 'list':
      return listWorkspaceEntries(root, path)
    case 'remove':
      return removeEntry(root, path, { recursive: task.isRecursive })
    case 'write': {
      // A write nobody waits for any more stops at its next check.
      const assertCurrent = () => {
        if (!isWanted()) throw storageClosedError()
      }
      // The page ends the worker with the workspace.
      const { signal } = new AbortController()
      return writeWorkspaceFile(root, path, task.data, { lockKey: task.lockKey, signal, assertCurrent })
    }
  }
}
