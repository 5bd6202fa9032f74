/*
 * Hands reads and writes of private files to one shared worker and waits for the answer to each on
 * a message port of its own. Every such job takes the same path through `request`: fix the current
 * scope, get the worker, bind it to the scope, post the job, then wait under the guard of that
 * scope. Removal needs no worker and goes straight to the scoped storage.
 */
import { newId } from '@/base/ids'
import { currentWorkspaceScope, guardScopeWait, removeScopedFile } from './storage-scope'
import { initializeWorkerStorage } from './worker-storage'

type PrivateFileJob =
  | { type: 'read'; payload: { path: string } }
  | { type: 'write'; payload: { path: string; data: Blob } }
  | { type: 'write-content'; payload: { data: Blob } }

export type PrivateFileRequest = PrivateFileJob & { scopeId: string; requestId: string }

export type PrivateFileAnswer =
  | { success: true; data: ArrayBuffer }
  | { success: true; bytesWritten: number; opfsPath: string; hash?: string }
  | { success: false; error: string }

export interface PrivateFileProgress {
  bytesWritten: number
  percent: number
}

type OnProgress = (progress: PrivateFileProgress) => void

let worker: Worker | null = null

/** Large private files, written by a worker of their own. */
export const privateFiles = {
  async read(path: string): Promise<ArrayBuffer> {
    const answer = await request({ type: 'read', payload: { path } })
    // The type does not tie an answer to its job, hence the cast; a failed answer has already
    // thrown in `request`.
    return (answer as { data: ArrayBuffer }).data
  },
  async write(path: string, data: Blob, onProgress?: OnProgress): Promise<void> {
    await request({ type: 'write', payload: { path, data } }, onProgress)
  },
  /** Equal content is stored once. */
  async writeByContent(
    data: Blob,
    onProgress?: OnProgress,
  ): Promise<{ hash: string; bytesWritten: number; opfsPath: string }> {
    const answer = await request({ type: 'write-content', payload: { data } }, onProgress)
    const { hash, bytesWritten, opfsPath } = answer as {
      hash: string
      bytesWritten: number
      opfsPath: string
    }
    return { hash, bytesWritten, opfsPath }
  },
  async remove(path: string): Promise<void> {
    await removeScopedFile(currentWorkspaceScope(), path)
  },
}

async function request(job: PrivateFileJob, onProgress?: OnProgress): Promise<PrivateFileAnswer> {
  const scope = currentWorkspaceScope()
  const bound = startWorker()
  // Has to finish before the job is posted. The callback drops the shared worker so that the next
  // request starts a new one; the comparison keeps a late call from dropping a successor.
  await initializeWorkerStorage(bound, scope, () => {
    bound.terminate()
    if (worker === bound) worker = null
  })
  // With a port for each job, answers of jobs that run side by side cannot be mixed up.
  const channel = new MessageChannel()
  const answered = new Promise<PrivateFileAnswer>((resolve, reject) => {
    channel.port1.onmessage = (event: MessageEvent) => {
      // Progress leaves the promise open; only an answer settles it.
      if (event.data.type === 'progress') onProgress?.(event.data)
      else if (event.data.success) resolve(event.data)
      else reject(new Error(event.data.error))
    }
    channel.port1.onmessageerror = () => reject(new Error('OPFS worker failed'))
    // A crash of the worker is reported on the worker, not on the port, so without this the job
    // would wait on. After an answer the rejection has no effect.
    bound.addEventListener('error', () => reject(new Error('OPFS worker failed')), { once: true })
  })
  const message: PrivateFileRequest = { ...job, scopeId: scope.id, requestId: newId() }
  bound.postMessage(message, [channel.port2])
  try {
    return await guardScopeWait(scope, answered)
  } finally {
    // Also reached when the wait is given up or fails, so no port outlives its job.
    channel.port1.close()
  }
}

function startWorker(): Worker {
  worker ??= new Worker(new URL('./opfs-worker.ts', import.meta.url), { type: 'module' })
  return worker
}
