/*
 * Runs the given work for each request message and posts its answers under the same requestId. A
 * set of wanted ids links the two kinds of message: a request adds its id and an abort takes it
 * out. Nothing stops work that is running, so it has to ask isWanted between its own steps.
 */
import { createLogger } from '@/base/logger'
import { workerScope } from '@/base/worker-scope'
import type { AnswerMessage, RequestMessage } from './request-worker'

interface WorkerTask<Answer> {
  /** False once the page has given the request up. */
  isWanted(): boolean
  answer(answer: Answer, transfer?: Transferable[]): void
}

/** The worker's side of a `RequestWorker`. */
export function answerRequests<Request, Answer>(
  name: string,
  work: (request: Request, task: WorkerTask<Answer>) => Promise<void>,
): void {
  const log = createLogger(name)
  const wanted = new Set<string>()
  const post = (message: AnswerMessage<Answer>, transfer: Transferable[] = []) =>
    workerScope.postMessage(message, transfer)

  workerScope.addEventListener('message', async ({ data }: MessageEvent<RequestMessage<Request>>) => {
    const { requestId } = data
    if (data.type === 'abort') {
      wanted.delete(requestId)
      return
    }
    wanted.add(requestId)
    try {
      await work(data.request, {
        isWanted: () => wanted.has(requestId),
        answer: (answer, transfer) => post({ type: 'answer', requestId, answer }, transfer),
      })
    } catch (error) {
      log.warn('A request failed', error)
      // Only text crosses to the page; a thrown value that is no Error is turned into a string.
      post({ type: 'error', requestId, error: error instanceof Error ? error.message : String(error) })
    } finally {
      // Without this the ids of finished requests would pile up.
      wanted.delete(requestId)
    }
  })
}
