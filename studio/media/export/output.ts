/*
 * Gives an export somewhere to write: a private file, or memory when that fails. File writes pass
 * straight through, and a noted patch is applied when the stream closes; in memory it is worked in
 * when the blob is built. A finished file travels with a record by which it can be removed later.
 * A web lock separates the files of living pages from leftovers: cleaning needs it exclusively,
 * and each page then keeps a shared hold.
 */
import type { BufferTarget, StreamTarget, StreamTargetChunk } from 'mediabunny'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import type { StorageScope } from '@/storage/records'
import { storageClosedError } from '@/storage/session'
import { cleanFileName } from '@/storage/workspace/paths'
import { removeUnfinishedFile } from '@/storage/workspace/replace-file'
import {
  currentWorkspaceScope,
  jobScope,
  openScopedFolder,
  scopedWritableStream,
} from '@/storage/workspace/storage-scope'
import type { RenderResult, TemporaryOutput } from '../records'

const OUTPUT_FOLDER = 'export-output'
const OUTPUT_LOCK = 'quobrix-studio-export-output'
const CHUNK_BYTES = 4 * 1024 * 1024

const log = createLogger('ExportOutput')

export interface ExportOutput {
  target: StreamTarget | BufferTarget
  kind: 'file' | 'buffer'
  /** Writes other bytes over a part of the finished file; the last call counts. */
  replace(position: number, length: number, bytes: Uint8Array<ArrayBuffer>): void
  complete(): Promise<{ blob: Blob; temporaryOutput?: TemporaryOutput }>
  discard(): Promise<void>
}

interface Patch {
  position: number
  length: number
  bytes: Uint8Array<ArrayBuffer>
}

/** The container library's ways to write. */
type OutputLibrary = Pick<typeof import('mediabunny'), 'StreamTarget' | 'BufferTarget'>

/** A private file, or memory when none can be made. */
export async function createExportOutput(
  library: OutputLibrary,
  name: string,
  mimeType: string,
  scope: StorageScope = currentWorkspaceScope(),
): Promise<ExportOutput> {
  scope.assertCurrent()
  try {
    return await createFileOutput(library, name, mimeType, scope)
  } catch (error) {
    // Checked before falling back, so that an export whose scope ended meanwhile is not carried on
    // in memory.
    scope.assertCurrent()
    log.warn('No file could be made for the export; it stays in memory', error)
    return createBufferOutput(library, mimeType, scope)
  }
}

async function createFileOutput(
  library: OutputLibrary,
  name: string,
  mimeType: string,
  scope: StorageScope,
): Promise<ExportOutput> {
  // Lets discard end this one job without touching the caller's scope.
  const ending = new AbortController()
  const job = jobScope(scope, ending.signal)
  // Must come before the file is created, or the cleaning of leftovers could take the new file
  // with it.
  await holdExportOutputLock(scope)
  const directory = await openScopedFolder(job, OUTPUT_FOLDER)
  const temporaryOutput = {
    scopeId: scope.id,
    directory,
    fileName: `${newId()}-${cleanFileName(name, 'export')}`,
  }
  let file: FileSystemWritableFileStream | null = null
  // Works at any stage, since the writable may still be null. The writable is aborted before its
  // file is removed, and a failure to abort doesn't prevent the removal.
  const discard = async () => {
    scope.signal.removeEventListener('abort', discard)
    ending.abort()
    await file?.abort().catch(() => {})
    await removeOutput(temporaryOutput)
  }
  scope.signal.addEventListener('abort', discard)
  try {
    const handle = await directory.getFileHandle(temporaryOutput.fileName, { create: true })
    job.assertCurrent()
    file = await handle.createWritable()
    job.assertCurrent()
    const { stream, replace } = createPatchableStream(scopedWritableStream(file, job))
    return {
      target: new library.StreamTarget(stream, { chunked: true, chunkSize: CHUNK_BYTES }),
      kind: 'file',
      replace,
      async complete() {
        job.assertCurrent()
        const written = await handle.getFile()
        job.assertCurrent()
        // From here on the end of the scope no longer deletes the file; whoever holds the result
        // must discard it.
        scope.signal.removeEventListener('abort', discard)
        // The slice covers the whole file and serves to set the MIME type.
        return { blob: written.slice(0, written.size, mimeType), temporaryOutput }
      },
      discard,
    }
  } catch (error) {
    // Leaves no half-made file behind before the caller turns to memory.
    await discard()
    throw error
  }
}

/** Passes writes on. One part may be written anew at the end, with another length only at the tail of the file. */
export function createPatchableStream(file: WritableStream): {
  stream: WritableStream<StreamTargetChunk>
  replace: ExportOutput['replace']
} {
  const writer = file.getWriter()
  let end = 0
  let patch: Patch | null = null

  async function applyPatch({ position, length, bytes }: Patch): Promise<void> {
    // With 12 bytes written, a patch of 4 at position 8 ends at 12 and is the tail, so it may grow
    // or shrink. One of 4 at position 4 may not.
    const isTail = position + length === end
    if (bytes.length !== length && !isTail) {
      throw new Error('Export output patch must keep its length or replace the tail')
    }
    await writer.write({ type: 'write', position, data: bytes })
    // Shorter bytes leave the rest of the old tail standing, so it is cut off after the write.
    if (bytes.length < length) await writer.write({ type: 'truncate', size: position + bytes.length })
  }

  const stream = new WritableStream<StreamTargetChunk>({
    async write(chunk) {
      // Chunks may go back to earlier positions, so the end is the furthest byte reached, not the
      // last one written.
      end = Math.max(end, chunk.position + chunk.data.length)
      await writer.write(chunk)
    },
    async close() {
      // The patch has to go in before the writer closes. If it is refused, closing the stream
      // rejects and the file is not closed.
      if (patch) await applyPatch(patch)
      await writer.close()
    },
    abort: (reason) => writer.abort(reason),
  })
  return {
    stream,
    // Only notes the patch. Its length is checked on closing, and a call after that has no effect.
    replace(position, length, bytes) {
      patch = { position, length, bytes }
    },
  }
}

/**
 * Shared by all exports of the page, so cleaning and locking happen once, with the scope of the
 * first caller.
 */
let pageLock: Promise<void> | null = null

/**
 * Keeps the outputs of living pages from being taken for leftovers. The first page alone removes what others left
 * behind when they crashed; workers wait for that.
 */
export function holdExportOutputLock(scope: StorageScope): Promise<void> {
  if (!navigator.locks) return Promise.resolve()
  if (typeof document === 'undefined') {
    // Waits while a page cleans exclusively, then lets go at once.
    return navigator.locks.request(OUTPUT_LOCK, { mode: 'shared' }, () => {}).catch(() => {})
  }
  pageLock ??= holdPageLock(scope)
  return pageLock
}

/** Removes the private file behind a result. */
export async function discardExportOutput(result: RenderResult): Promise<void> {
  if (result.temporaryOutput) await removeOutput(result.temporaryOutput)
}

/** A result may leave the worker only for the scope that asked for it. */
export async function finalizeExportOutput(
  scope: StorageScope,
  scopeId: string,
  result: RenderResult,
): Promise<RenderResult> {
  scope.assertCurrent()
  if (result.temporaryOutput && result.temporaryOutput.scopeId !== scopeId) {
    throw new Error('The export belongs to another storage scope')
  }
  return result
}

function createBufferOutput(library: OutputLibrary, mimeType: string, scope: StorageScope): ExportOutput {
  const target = new library.BufferTarget()
  let patch: Patch | null = null
  let isDiscarded = false
  return {
    target,
    kind: 'buffer',
    replace(position, length, bytes) {
      patch = { position, length, bytes }
    },
    async complete() {
      scope.assertCurrent()
      if (isDiscarded) throw storageClosedError()
      if (!target.buffer) throw new Error('No output buffer generated')
      const file = new Uint8Array(target.buffer)
      // The parts are simply joined, so here a patch of another length fits anywhere: for position
      // 8 and length 4, the bytes before 8, the patch, and the bytes from 12 on.
      const parts = patch
        ? [file.subarray(0, patch.position), patch.bytes, file.subarray(patch.position + patch.length)]
        : [file]
      return { blob: new Blob(parts, { type: mimeType }) }
    },
    async discard() {
      // Nothing needs deleting; the mark makes a later complete throw.
      isDiscarded = true
    },
  }
}

async function holdPageLock(scope: StorageScope): Promise<void> {
  try {
    // The lock is null when any other page holds it, even shared, and then nothing is removed.
    await navigator.locks.request(OUTPUT_LOCK, { ifAvailable: true }, async (lock) => {
      if (lock) await removeLeftovers(scope)
    })
  } catch (error) {
    log.warn('Could not remove the leftovers of earlier exports', error)
  }
  await new Promise<void>((resolve) => {
    const holdForever = () => {
      resolve()
      // A promise that never settles keeps the shared lock until the page is gone, when the
      // browser releases it, also after a crash.
      return new Promise(() => {})
    }
    // A failed request resolves too, so that exports go on without the lock.
    navigator.locks.request(OUTPUT_LOCK, { mode: 'shared' }, holdForever).catch(() => resolve())
  })
}

/**
 * Empties the whole folder without looking at names, so it may run only under the exclusive lock.
 */
async function removeLeftovers(scope: StorageScope): Promise<void> {
  const directory = await openScopedFolder(scope, OUTPUT_FOLDER)
  for await (const fileName of directory.keys()) {
    scope.assertCurrent()
    await removeOutput({ directory, fileName })
  }
}

async function removeOutput({
  directory,
  fileName,
}: Pick<TemporaryOutput, 'directory' | 'fileName'>): Promise<void> {
  // Failures are only logged, so one stuck file doesn't stop the cleaning, nor does it hide the
  // error that led to a discard.
  await removeUnfinishedFile(directory, fileName).catch((error) => {
    log.warn('Could not remove a temporary export', error)
  })
}
