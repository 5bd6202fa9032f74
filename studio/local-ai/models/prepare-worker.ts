import type { Reason } from '@quobrix/desktop-bridge/reason'
import { TextError } from '@/base/text-error'
import type { ModelWorker } from './model-worker'

/** Asked ahead of the work, so that loading has a time limit of its own. */
export interface LoadRequest {
  type: 'load'
}

export interface LoadedAnswer {
  type: 'loaded'
}

/** What is told when the time is over. */
type TimeLimit = { afterMs: number } & Reason

/** Settles once the worker has its model; at once when it has. A worker that failed ends, as in `askModel`. */
export async function prepareWorker<Request, Answer extends { type: string }>(
  worker: ModelWorker<Request | LoadRequest, Answer | LoadedAnswer>,
  signal: AbortSignal,
  stall: TimeLimit,
  onProgress?: (share: number) => void,
): Promise<void> {
  const limit = startTimeLimit(signal, stall)
  try {
    const isLoaded = ({ type }: Answer | LoadedAnswer) => type === 'loaded' || undefined
    await worker.request({ type: 'load' }, limit.signal, isLoaded, (share) => {
      limit.restart()
      onProgress?.(share)
    })
  } catch (error) {
    if (!signal.aborted) worker.terminate()
    throw error
  } finally {
    limit.stop()
  }
}

/** The library of the models answers everything after a failure with that failure: the next request starts anew. */
export async function askModel<Request, Answer extends { type: string }, Result>(
  worker: ModelWorker<Request, Answer>,
  request: Request,
  signal: AbortSignal,
  read: (answer: Answer) => Result | undefined,
  onLoading?: (share: number) => void,
): Promise<Result> {
  try {
    return await worker.request(request, signal, read, onLoading)
  } catch (error) {
    if (!signal.aborted) worker.terminate()
    throw error
  }
}

/** Aborts with an error when the time is over. */
export function startTimeLimit(signal: AbortSignal, { afterMs, ...reason }: TimeLimit) {
  const over = new AbortController()
  let timer: ReturnType<typeof setTimeout>
  const restart = () => {
    clearTimeout(timer)
    timer = setTimeout(() => over.abort(new TextError(reason)), afterMs)
  }
  restart()
  return {
    signal: AbortSignal.any([signal, over.signal]),
    restart,
    stop: () => clearTimeout(timer),
  }
}
