/*
 * Answers read and write requests on the browser's private file system from inside a worker, where
 * synchronous file access is available. A request arrives with a message port, is bound to a
 * storage scope, and ends in one answer on that port, with progress reports before it during a
 * write. Both kinds of write go through a temporary file that is filled, flushed and closed before
 * it is moved to its final name, so a target name does not show half a file. The scope is checked
 * again between the waiting steps, because it can go out of date while a request runs.
 */
import { createSHA256 } from 'hash-wasm'
import { createLogger } from '@/base/logger'
import { workerScope } from '@/base/worker-scope'
import type { StorageScope } from '../records'
import { assertStorageSegment, temporaryFileName } from './paths'
import type { PrivateFileAnswer, PrivateFileRequest } from './private-files'
import { bindWorkerStorage, boundWorkerScope } from './worker-storage'
import { isMissing, nullWhenMissing } from './workspace-files'

interface SyncAccessHandle {
  getSize(): number
  read(buffer: Uint8Array, options: { at: number }): number
  write(buffer: Uint8Array, options: { at: number }): number
  flush(): void
  close(): void
}

type PrivateFile = FileSystemFileHandle & {
  createSyncAccessHandle(): Promise<SyncAccessHandle>
  move(parent: FileSystemDirectoryHandle, name: string): Promise<void>
}

type Report = (bytesWritten: number, percent: number) => void

const log = createLogger('OpfsWorker')

workerScope.addEventListener('message', (event) => {
  if (event.data?.type === 'initialize-storage') bindWorkerStorage(event)
  else void answerRequest(event)
})

async function answerRequest(event: MessageEvent<PrivateFileRequest>): Promise<void> {
  const port = event.ports[0]
  if (!port) {
    log.error('No message port provided')
    return
  }
  const { scopeId, requestId } = event.data
  let answer: PrivateFileAnswer
  try {
    const scope = boundWorkerScope(scopeId)
    if (!requestId) throw new Error('OPFS request identity is required')
    await scope.getRoot()
    answer = await runRequest(event.data, scope, (bytesWritten, percent) => {
      port.postMessage({ type: 'progress', scopeId, requestId, bytesWritten, percent })
    })
    // A throw here replaces a finished result with a failure, so the requester gets no data from
    // an outdated scope. A write that is already in place is not undone.
    scope.assertCurrent()
  } catch (error) {
    answer = { success: false, error: (error as Error).message }
  }
  // The buffer of a read is handed over instead of copied, and cannot be used here after the post.
  // Writes and failures carry no `data` and transfer nothing.
  const transfer = 'data' in answer && answer.data ? [answer.data] : []
  port.postMessage({ ...answer, scopeId, requestId }, transfer)
  for (const each of event.ports) each.close()
}

async function runRequest(
  request: PrivateFileRequest,
  scope: StorageScope,
  report: Report,
): Promise<PrivateFileAnswer> {
  if (request.type === 'read') return { success: true, data: await readFile(scope, request.payload.path) }
  if (request.type === 'write') {
    const { path, data } = request.payload
    const { folder, fileName } = await openParent(scope, path, true)
    const bytesWritten = await writeBeside(scope, folder, fileName, data, report, (file) =>
      file.move(folder, fileName),
    )
    return { success: true, bytesWritten, opfsPath: path }
  }
  return writeByContent(scope, request.payload.data, report)
}

async function readFile(scope: StorageScope, path: string): Promise<ArrayBuffer> {
  try {
    // With `create` false a read makes no folders; a missing folder ends in the same "File not
    // found" as a missing file.
    const { folder, fileName } = await openParent(scope, path, false)
    const file = (await folder.getFileHandle(fileName)) as PrivateFile
    const access = await file.createSyncAccessHandle()
    try {
      scope.assertCurrent()
      const bytes = new Uint8Array(access.getSize())
      access.read(bytes, { at: 0 })
      return bytes.buffer
    } finally {
      // An open access handle locks the file, so it has to close on failure too, or later requests
      // for this file would be refused.
      access.close()
    }
  } catch (error) {
    if (isMissing(error)) throw new Error(`File not found: ${path}`)
    throw error
  }
}

/** Hashes while it writes, so that the content never stands in memory; an equal file is left alone. */
async function writeByContent(scope: StorageScope, data: Blob, report: Report): Promise<PrivateFileAnswer> {
  const hasher = await createSHA256()
  // Only the last name counts as the file: the temporary file lies in `content` as
  // `incoming.<uuid>.tmp`, and no folder called `incoming` is made.
  const incoming = await openParent(scope, 'content/incoming', true)
  let hash = ''
  let opfsPath = ''
  // Runs after the last chunk, since only then is the hash complete and the final path known. A
  // hash that begins with `ab` goes to `content/ab/ab…`. If a file of the same size is there
  // already, the move is skipped and the temporary file is left for `writeBeside` to remove.
  const settle = async (file: PrivateFile) => {
    hash = hasher.digest('hex')
    opfsPath = `content/${hash.slice(0, 2)}/${hash}`
    const { folder, fileName } = await openParent(scope, opfsPath, true)
    const known = await nullWhenMissing(folder.getFileHandle(fileName).then((handle) => handle.getFile()))
    if (known?.size !== data.size) await file.move(folder, fileName)
  }
  const update = (chunk: Uint8Array) => hasher.update(chunk)
  const bytesWritten = await writeBeside(
    scope,
    incoming.folder,
    incoming.fileName,
    data,
    report,
    settle,
    update,
  )
  return { success: true, hash, bytesWritten, opfsPath }
}

/** Writes a temporary file and hands it over; whatever is left of it afterwards goes. */
async function writeBeside(
  scope: StorageScope,
  folder: FileSystemDirectoryHandle,
  fileName: string,
  data: Blob,
  report: Report,
  settle: (file: PrivateFile) => Promise<void>,
  onChunk: (chunk: Uint8Array) => void = () => {},
): Promise<number> {
  scope.assertCurrent()
  const name = temporaryFileName(fileName)
  const file = (await folder.getFileHandle(name, { create: true })) as PrivateFile
  const reader = data.stream().getReader()
  try {
    const access = await file.createSyncAccessHandle()
    let position = 0
    try {
      for (let part = await reader.read(); !part.done; part = await reader.read()) {
        scope.assertCurrent()
        onChunk(part.value)
        writeFully(access, part.value, position)
        position += part.value.byteLength
        // Five bytes of twenty report 25 percent; the special case keeps an empty blob from
        // dividing by zero.
        report(position, data.size === 0 ? 100 : (position / data.size) * 100)
      }
      access.flush()
    } finally {
      // Has to come before `settle`, because the file cannot be moved while its access handle
      // holds the lock.
      access.close()
    }
    scope.assertCurrent()
    await settle(file)
    return position
  } finally {
    reader.releaseLock()
    // After a move the temporary name is gone, which counts as success here. After a failure or a
    // skipped move it still exists and is deleted.
    await nullWhenMissing(folder.removeEntry(name))
  }
}

function writeFully(access: SyncAccessHandle, chunk: Uint8Array, position: number): void {
  // A short write raises no error by itself: 4096 bytes offered and 1000 taken would leave a gap
  // before the next chunk, so it ends the whole write.
  const written = access.write(chunk, { at: position })
  if (written < chunk.byteLength) throw new Error('The private storage of the browser is full.')
}

/** Empty names between two slashes are skipped; nothing leads out of the scope's folder. */
async function openParent(
  scope: StorageScope,
  path: string,
  create: boolean,
): Promise<{ folder: FileSystemDirectoryHandle; fileName: string }> {
  const { folders, fileName } = splitPrivatePath(path)
  let folder = await scope.getRoot()
  for (const name of folders) {
    scope.assertCurrent()
    folder = await folder.getDirectoryHandle(name, { create })
  }
  scope.assertCurrent()
  return { folder, fileName }
}

/**
 * `a//b.bin` gives the folder `a` and the file `b.bin`, while `a/` is refused for want of a file
 * name. Names such as `..` fail in `assertStorageSegment`.
 */
function splitPrivatePath(path: string): { folders: string[]; fileName: string } {
  if (typeof path !== 'string' || path === '') throw new Error('Invalid path')
  const names = path.split('/')
  const fileName = names.pop()
  if (!fileName) throw new Error('Invalid path: missing filename')
  const folders = names.filter((name) => name !== '').map(assertStorageSegment)
  return { folders, fileName: assertStorageSegment(fileName) }
}
