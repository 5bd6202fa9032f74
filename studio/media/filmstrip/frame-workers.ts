/*
 * Spreads the extraction of filmstrip frames over at most two workers and hands each frame to a
 * callback while the promise is still pending. countWorkers picks a number from the size of the
 * job and the state of the machine, and extractFramesInWorkers cuts the list of indices into that
 * many shares. The worker objects live at module level and are shared by every extraction, so
 * ending them ends them for all.
 */
import { firstOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { RequestWorker } from '@/storage/workers/request-worker'
import type { ExtractedFrame, FramesAnswer, FramesRequest } from './frame-messages'

const MAX_WORKERS = 2
/** A second worker reads the file once more, which has to pay off. */
const FRAMES_A_WORKER = 120
const THREADS_FOR_TWO = 8

const log = createLogger('FilmstripWorkers')

const workers = Array.from(
  { length: MAX_WORKERS },
  () =>
    new RequestWorker<FramesRequest, FramesAnswer>(
      () =>
        new Worker(new URL('./filmstrip-extraction.worker.ts', import.meta.url), {
          type: 'module',
          name: 'filmstrip-extraction',
        }),
    ),
)

export function countWorkers(
  frameCount: number,
  machine: { threads: number; isMemoryShort: boolean; isOtherWaiting: boolean },
): number {
  const { threads, isMemoryShort, isOtherWaiting } = machine
  if (isMemoryShort || isOtherWaiting || threads < THREADS_FOR_TWO) return 1
  // Rounded down: 239 frames give 1 worker, 240 give 2, and fewer than 120 still give 1.
  return Math.min(MAX_WORKERS, Math.max(1, Math.floor(frameCount / FRAMES_A_WORKER)))
}

/** Hands out the frames as they come, the urgent ones first; what is missing in the end can't be had. */
export async function extractFramesInWorkers(
  src: string,
  frames: { indices: readonly number[]; urgent: ReadonlySet<number> },
  workerCount: number,
  signal: AbortSignal,
  take: (frame: ExtractedFrame) => void,
): Promise<void> {
  const ending = new AbortController()
  const either = AbortSignal.any([signal, ending.signal])
  // Rounded up so that no index is left over: 5 indices for 2 workers make shares of 3 and 2.
  const share = Math.ceil(frames.indices.length / workerCount)
  const blob = ObjectUrlRegistry.blobOf(src)
  const extract = (worker: (typeof workers)[number], at: number) => {
    const indices = frames.indices.slice(at * share, (at + 1) * share)
    // Filtering keeps the order of the indices, so both batches ascend if the given list does.
    const urgent = indices.filter((index) => frames.urgent.has(index))
    const others = indices.filter((index) => !frames.urgent.has(index))
    return worker.request({ src, blob, batches: [urgent, others] }, either, (answer) => {
      if ('isComplete' in answer) return true
      take(answer.frame)
      return undefined
    })
  }
  try {
    await Promise.all(workers.slice(0, workerCount).map(extract))
  } finally {
    // Promise.all rejects at the first failure without stopping the rest; this abort is what tells
    // the other shares to end.
    ending.abort()
  }
}

/** Has a worker ready before the first frames are wanted. */
export function warmFrameWorker(): void {
  try {
    firstOf(workers).start()
  } catch (error) {
    log.debug('The filmstrip worker cannot start now', error)
  }
}

export function endFrameWorkers(): void {
  for (const worker of workers) worker.terminate()
}
