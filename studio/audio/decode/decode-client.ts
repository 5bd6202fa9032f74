/*
 * Gives the page promises for work done in the decode worker. Each call builds a job, request
 * sends it under a fresh id, and the worker's answers find their way back through the waiting map.
 * One worker serves all calls, so its failure or the end of the session rejects everything still
 * waiting.
 */
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { currentWorkspace } from '@/storage/session'
import { createSessionScopedWorker } from '@/storage/workers/session-worker'
import { nativeEntryOf } from '@/storage/workspace/native-storage'
import {
  BIN_SECONDS,
  type DecodeAnswer,
  type DecodedWindow,
  type DecodeJob,
  type DecodeRequest,
  type PcmBin,
  type SentSource,
  STORAGE_RATE,
  type WindowMode,
} from './decode-messages'

interface Waiting {
  take(answer: DecodeAnswer): void
  fail(error: Error): void
}

/**
 * Keyed by request id; an entry stays until its promise settles, and answers that come later find
 * none and are dropped.
 */
const waiting = new Map<string, Waiting>()
let lastRequest = 0

const session = createSessionScopedWorker({
  createWorker: () => {
    return new Worker(new URL('./audio-decode.worker.ts', import.meta.url), {
      type: 'module',
      name: 'audio-decode-worker',
    })
  },
  setupWorker: (worker) => {
    worker.onmessage = ({ data }: MessageEvent<DecodeAnswer>) => waiting.get(data.requestId)?.take(data)
    worker.onerror = ({ error, message }) => {
      // An error event names no request, so all waiting ones fail together.
      failAll(error instanceof Error ? error : new Error(message || 'Audio decode worker error'))
      session.terminate()
    }
    return () => failAll(new DOMException('Session closed', 'AbortError'))
  },
})

/** Pages without workers decode by themselves. */
export function hasDecodeWorker(): boolean {
  return typeof Worker !== 'undefined'
}

/**
 * Decodes a whole sound; the bins come in order. `isStored` tells that the worker has put a bin into the workspace
 * already. Answers how many there are.
 */
export async function decodeBinsInWorker(
  mediaId: string,
  source: Blob | string,
  signal: AbortSignal,
  onBin: (bin: PcmBin, isStored: boolean) => void,
): Promise<number> {
  // Without a root the worker stores nothing and each bin arrives with isStored false, which
  // leaves the storing to the caller.
  const root = currentWorkspace()?.root ?? null
  const job: DecodeJob = {
    type: 'decode',
    mediaId,
    binDurationSec: BIN_SECONDS,
    storageSampleRate: STORAGE_RATE,
    // A folder of the desktop host cannot be sent to a worker.
    workspaceRoot: root && !nativeEntryOf(root) ? root : null,
    ...describeSource(source),
  }
  // Bins go to onBin and give undefined, so the request stays open; the total settles it. A total
  // of 0 settles it too, since only undefined means "not yet".
  const read = (answer: DecodeAnswer) => {
    if (answer.type === 'bin') onBin(answer, answer.isStored)
    return answer.type === 'complete' ? answer.totalBins : undefined
  }
  return request('audio-decode', job, read, signal)
}

export async function decodeWindowInWorker(
  mediaId: string,
  source: Blob | string,
  place: { startTime: number; durationSeconds: number; mode: WindowMode },
): Promise<DecodedWindow> {
  const job: DecodeJob = {
    type: 'decode-window',
    mediaId,
    storageSampleRate: STORAGE_RATE,
    ...place,
    ...describeSource(source),
  }
  return request('audio-window', job, (answer) => {
    if (answer.type !== 'window') return undefined
    // Wraps the transferred buffers without copying them.
    return { ...answer, left: new Float32Array(answer.left), right: new Float32Array(answer.right) }
  })
}

/** Joins the bins to float samples. */
export async function assembleBinsInWorker(
  totalFrames: number,
  bins: readonly PcmBin[],
): Promise<[left: Float32Array<ArrayBuffer>, right: Float32Array<ArrayBuffer>]> {
  // No transfer list is given when posting, so the buffers are copied to the worker and the
  // caller's bins stay usable.
  const sent = bins.map(({ frames, left, right }) => ({ frames, left, right }))
  return request('audio-assemble', { type: 'assemble-bins', totalFrames, bins: sent }, (answer) =>
    answer.type === 'assembled' ? [new Float32Array(answer.left), new Float32Array(answer.right)] : undefined,
  )
}

/** Settles with the first answer that `read` makes something of. */
function request<Result>(
  name: string,
  job: DecodeJob,
  read: (answer: DecodeAnswer) => Result | undefined,
  signal?: AbortSignal,
): Promise<Result> {
  // The counter is shared by all kinds of job, so ids stay unique; the name is only a readable
  // prefix.
  const requestId = `${name}-${++lastRequest}`
  return new Promise<Result>((resolve, reject) => {
    const worker = session.getWorker()
    waiting.set(requestId, {
      take(answer) {
        if (answer.type === 'error') {
          reject(answer.isAbort ? new DOMException(answer.error, 'AbortError') : new Error(answer.error))
          return
        }
        const result = read(answer)
        // Several answers may pass here before one gives a result.
        if (result !== undefined) resolve(result)
      },
      fail: reject,
    })
    const post = (message: DecodeRequest) => worker.postMessage(message)
    // Aborting only tells the worker. The promise settles when the worker answers, so bins already
    // on their way can still reach onBin.
    signal?.addEventListener('abort', () => post({ type: 'cancel', requestId }))
    post({ ...job, requestId })
  }).finally(() => waiting.delete(requestId))
}

function failAll(error: Error): void {
  for (const { fail } of [...waiting.values()]) fail(error)
}

/**
 * A Blob can be read by itself. For a URL, what the registry knows of it is sent along, because
 * the worker has its own module state and cannot look it up in the page's registry.
 */
function describeSource(source: Blob | string): SentSource {
  if (source instanceof Blob) return { src: source }
  return {
    src: source,
    sourceMetadata: ObjectUrlRegistry.factsOf(source) ?? undefined,
    fallbackBlob: ObjectUrlRegistry.blobOf(source) ?? undefined,
  }
}
