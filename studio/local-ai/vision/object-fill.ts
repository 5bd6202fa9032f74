/*
 * Runs a fill in a worker of its own, passing each answer to `takeVisionAnswer` with the caller's
 * options.
 */
import { RequestWorker } from '@/storage/workers/request-worker'
import type { FillRequest } from './fill-object'
import {
  takeVisionAnswer,
  type VisionResult,
  type VisionWorkAnswer,
  type VisionWorkOptions,
} from './work-messages'

/** One worker for each fill, as it holds all frames of the clip. */
export async function runObjectFill(request: FillRequest, options: VisionWorkOptions): Promise<VisionResult> {
  const worker = new RequestWorker<FillRequest, VisionWorkAnswer>(
    () => new Worker(new URL('./object-fill.worker.ts', import.meta.url), { type: 'module' }),
  )
  try {
    // Awaited here, since returning the bare promise would end the worker before it has answered.
    return await worker.request(request, options.signal, (answer) => takeVisionAnswer(answer, options))
  } finally {
    worker.terminate()
  }
}
