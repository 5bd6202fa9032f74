/*
 * Runs `work` once for each request message and posts its answers, or its failure, back under the
 * same `requestId`. Requests may overlap, because the listener doesn't wait for an earlier one. An
 * abort message only fires the signal of its own request; the work has to watch that signal or
 * `isWanted` to stop early.
 */
import { createLogger } from '@/base/logger'
import { reasonOf } from '@/base/text-error'
import { type WorkerScope, workerScope } from '@/base/worker-scope'
import type { AnswerMessage, RequestMessage } from './request-worker'

export interface WorkerTask<Answer> {
  /** False once the page has given the request up. */
  isWanted(): boolean
  /** Ends with that. */
  signal: AbortSignal
  answer(answer: Answer, transfer?: Transferable[]): void
}

/** The worker's side of a `RequestWorker`; `scope` is where its messages come and go. */
export function answerRequests<Request, Answer>(
  name: string,
  work: (request: Request, task: WorkerTask<Answer>) => Promise<void>,
  scope: Pick<WorkerScope, 'postMessage' | 'addEventListener'> = workerScope,
): void {
  const log = createLogger(name)
  const running = new Map<string, AbortController>()
  const post = (message: AnswerMessage<Answer>, transfer: Transferable[] = []) =>
    scope.postMessage(message, transfer)

  scope.addEventListener('message', async ({ data }: MessageEvent<RequestMessage<Request>>) => {
    const { requestId } = data
    if (data.type === 'abort') {
      running.get(requestId)?.abort()
      return
    }
    const ending = new AbortController()
    const { signal } = ending
    // Entered before `work` starts, so that an abort arriving while it awaits finds its
    // controller. Once the entry is gone, a late abort does nothing.
    running.set(requestId, ending)
    try {
      await work(data.request, {
        signal,
        isWanted: () => !signal.aborted,
        answer: (answer, transfer) => post({ type: 'answer', requestId, answer }, transfer),
      })
    } catch (error) {
      log.warn('A request failed', error)
      // A `DOMException` goes as it is, which keeps a name such as `AbortError`.
      post({ type: 'error', requestId, error: error instanceof DOMException ? error : reasonOf(error) })
    } finally {
      running.delete(requestId)
    }
  })
}
