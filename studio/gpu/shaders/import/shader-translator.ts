/*
 * Runs translations one at a time on a worker that is made on first need. Each call joins a
 * promise queue, and its turn posts a request and waits for the matching answer, an error or the
 * time limit. A crash or timeout discards the worker, while other results keep it until it has
 * idled long enough. The next turn makes a new one if needed.
 */
import type { ShaderImportRequest } from './records'
import {
  TRANSLATOR_STOPPED,
  type TranslationAnswer,
  type TranslationFailure,
  type TranslationRequest,
  type TranslationResult,
} from './translation'

const TIME_LIMIT_MS = 20_000
const IDLE_MS = 60_000

/** Has one worker translate one shader after another; a worker that fails is replaced. */
export class ShaderTranslatorClient {
  private worker: Worker | null = null
  private queue: Promise<unknown> = Promise.resolve()
  private nextId = 1
  /**
   * Ends the translation in progress; does nothing while none runs.
   */
  private stopRunning = () => {}
  private idleTimer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly createWorker: () => Worker,
    private readonly timeLimitMs = TIME_LIMIT_MS,
    private readonly idleMs = IDLE_MS,
  ) {}

  /** Rejects only when no worker can be made. */
  translate(pasted: ShaderImportRequest): Promise<TranslationResult> {
    const result = this.queue.then(() => this.run(pasted))
    // The queue forgets a rejection, which the caller still receives through `result`. Without
    // this, one failure to make a worker would reject every later translation.
    this.queue = result.catch(() => {})
    return result
  }

  dispose(): void {
    // Comes before the termination: a terminated worker sends no further event, so the waiting
    // promise would stay open until its time limit.
    this.stopRunning()
    clearTimeout(this.idleTimer)
    this.worker?.terminate()
    this.worker = null
  }

  private async run(pasted: ShaderImportRequest): Promise<TranslationResult> {
    // Stops the idle countdown of the previous turn, which could otherwise end the worker in the
    // middle of this one.
    clearTimeout(this.idleTimer)
    this.worker ??= this.createWorker()
    const result = await this.ask(this.worker, { id: this.nextId++, pasted })
    // Other errors are answers that the worker gave in good order, so it can go on.
    const isBroken = 'error' in result && (result.error.kind === 'crash' || result.error.kind === 'timeout')
    if (isBroken) this.dispose()
    else this.idleTimer = setTimeout(() => this.dispose(), this.idleMs)
    return result
  }

  private ask(worker: Worker, request: TranslationRequest): Promise<TranslationResult> {
    return new Promise((resolve) => {
      // The single way out: it clears the timer, the listeners and the stop function, so nothing
      // of this request touches the next one.
      const settle = (result: TranslationResult) => {
        clearTimeout(timer)
        this.stopRunning = () => {}
        worker.removeEventListener('message', onMessage)
        worker.removeEventListener('error', onError)
        resolve(result)
      }
      const fail = (kind: TranslationFailure['kind'], message: string) =>
        settle({ error: { kind, message, formatted: '' } })
      const onMessage = ({ data }: MessageEvent<TranslationAnswer>) => {
        // Ids rise by one for each request, so an answer to another request cannot settle this
        // one.
        if (data.id !== request.id) return
        const { id: _, ...answer } = data
        if (answer.ok) settle({ code: answer.code, ms: answer.ms })
        else settle({ error: { kind: answer.kind, message: answer.message, formatted: answer.formatted } })
      }
      const onError = () => fail('crash', TRANSLATOR_STOPPED)
      // Disposing the client reports the running translation as a crash.
      this.stopRunning = onError
      const seconds = this.timeLimitMs / 1000
      const timer = setTimeout(
        () =>
          fail('timeout', `The translator did not finish within ${seconds} s; the shader may be too large.`),
        this.timeLimitMs,
      )
      worker.addEventListener('message', onMessage)
      worker.addEventListener('error', onError)
      worker.postMessage(request)
    })
  }
}
