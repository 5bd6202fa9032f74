/*
 * Turns the message traffic of one worker into promises: `request` files a pair of callbacks under
 * a new id, posts the request, and `takeMessage` finds the pair again by the id in each answer.
 * The worker itself comes from a session-scoped holder, so a request after the worker has ended
 * gets a new one, unless the session is closing.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newId } from '@/base/ids'
import { TextError } from '@/base/text-error'
import { createSessionScopedWorker } from './session-worker'

export type RequestMessage<Request> = { requestId: string } & (
  | { type: 'request'; request: Request }
  | { type: 'abort' }
)

export type AnswerMessage<Answer> = { requestId: string } & (
  | { type: 'answer'; answer: Answer }
  /** The browser's own errors keep their name. */
  | { type: 'error'; error: Reason | DOMException }
)

interface Waiting<Answer> {
  take(answer: Answer): void
  fail(error: unknown): void
}

/** A worker that answers each request in one or more pieces, through `answerRequests`. It ends with the session. */
export class RequestWorker<Request, Answer> {
  private readonly waiting = new Map<string, Waiting<Answer>>()
  private readonly session

  constructor(createWorker: () => Worker) {
    this.session = createSessionScopedWorker({
      createWorker,
      setupWorker: (worker) => {
        worker.onmessage = ({ data }: MessageEvent<AnswerMessage<Answer>>) => this.takeMessage(data)
        worker.onerror = ({ message }) => {
          // Fails the requests before ending the worker: `terminate` runs the clean-up below,
          // which rejects with an `AbortError`, and only the first rejection of a promise counts.
          this.failAll(new Error(message || 'The worker stopped'))
          this.session.terminate()
        }
        return () => this.failAll(new DOMException('Session closed', 'AbortError'))
      },
    })
  }

  /** Settles with the first answer that `read` makes something of; an abort rejects at once with its reason. */
  async request<Result>(
    request: Request,
    signal: AbortSignal,
    read: (answer: Answer) => Result | undefined,
  ): Promise<Result> {
    // A signal that has already aborted fires no further event, so the listener below would miss
    // it.
    signal.throwIfAborted()
    const requestId = newId()
    const worker = this.session.getWorker()
    const post = (message: RequestMessage<Request>) => worker.postMessage(message)
    const watching = new AbortController()
    try {
      return await new Promise<Result>((resolve, reject) => {
        const abort = () => {
          post({ type: 'abort', requestId })
          reject(signal.reason)
        }
        // Tied to `watching`, so a signal that outlives many requests doesn't gather their
        // listeners.
        signal.addEventListener('abort', abort, { signal: watching.signal })
        const take = (answer: Answer) => {
          // With `undefined` the request keeps waiting: if `read` gives undefined, undefined, 7
          // for three pieces, the promise resolves with 7.
          const result = read(answer)
          if (result !== undefined) resolve(result)
        }
        this.waiting.set(requestId, { take, fail: reject })
        post({ type: 'request', requestId, request })
      })
    } finally {
      watching.abort()
      this.waiting.delete(requestId)
    }
  }

  /** Ahead of its first request. */
  start(): void {
    this.session.getWorker()
  }

  terminate(): void {
    this.session.terminate()
  }

  private takeMessage(message: AnswerMessage<Answer>): void {
    // Answers that come after the request has settled find no entry and are dropped.
    const waiting = this.waiting.get(message.requestId)
    if (message.type === 'answer') waiting?.take(message.answer)
    else waiting?.fail(message.error instanceof DOMException ? message.error : new TextError(message.error))
  }

  private failAll(error: unknown): void {
    for (const { fail } of [...this.waiting.values()]) fail(error)
  }
}
