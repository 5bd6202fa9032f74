/*
 * Runs a child process and matches the JSON-RPC answers it writes to the requests that wait for
 * them. Its stdout goes through the line reader to `#receive`, which settles a promise held in
 * `#waiting` or hands the message to the listener. When the process exits or can't be started,
 * everything still waiting is rejected with one `CodexClosedError`, and later requests fail with
 * it at once.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { JsonLineReader, type LineProblem } from './json-line-reader'

export type RequestId = string | number

export interface CodexListener {
  /** A request that waits for `reply` or `reject`. */
  onRequest(id: RequestId, method: string, params: unknown): void
  onNotice?(method: string, params: unknown): void
  onProblem?(problem: LineProblem): void
  onClose?(error: CodexClosedError): void
}

export class CodexClosedError extends Error {
  override name = 'CodexClosedError'

  /** `said` is the last that the process wrote beside the protocol. */
  constructor(readonly said: string) {
    super('Codex closed its connection.')
  }
}

interface Message {
  id?: RequestId
  method?: string
  params?: unknown
  result?: unknown
  error?: unknown
}

const METHOD_NOT_FOUND = -32_601
const END_MS = 2000
/** Characters. */
const MAX_COMPLAINT = 1000

/** One app-server process, spoken to in JSON-RPC, a message a line. */
export class CodexConnection {
  readonly #process: ChildProcess
  readonly #waiting = new Map<RequestId, { resolve(result: unknown): void; reject(error: unknown): void }>()
  readonly #closed: Promise<void>
  #lastId = 0
  #closedBy: CodexClosedError | undefined

  constructor(
    {
      executable,
      args,
      cwd,
      env,
    }: { executable: string; args: string[]; cwd: string; env: NodeJS.ProcessEnv },
    private readonly listener: CodexListener,
  ) {
    this.#process = spawn(executable, args, { cwd, env, stdio: ['pipe', 'pipe', 'pipe'] })
    const reader = new JsonLineReader(
      (message) => this.#receive(message),
      (problem) => listener.onProblem?.(problem),
    )
    this.#process.stdin?.on('error', () => {}) // the process has gone, which `close` tells
    this.#process.stdout?.on('data', (chunk: Buffer) => reader.push(chunk)).on('end', () => reader.end())
    let said = ''
    this.#process.stderr?.on('data', (chunk: Buffer) => {
      // Only the tail stays: with 1000 characters held, 200 new ones push out the oldest 200.
      said = (said + chunk).slice(-MAX_COMPLAINT)
    })
    this.#closed = new Promise((closed) => {
      const end = () => {
        const error = new CodexClosedError(said.trim())
        // Set before `onClose` runs, so that a request made from there is rejected at once instead
        // of waiting for an answer that can't come.
        this.#closedBy = error
        for (const { reject } of this.#waiting.values()) reject(error)
        this.#waiting.clear()
        listener.onClose?.(error)
        closed()
      }
      // Its last words may still be on their way.
      this.#process.once('exit', () => setImmediate(end)).once('error', end)
    })
  }

  request(method: string, params: object): Promise<unknown> {
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      if (this.#closedBy) return reject(this.#closedBy)
      this.#waiting.set(id, { resolve, reject })
      this.#send({ id, method, params })
    })
  }

  notify(method: string): void {
    this.#send({ method })
  }

  reply(id: RequestId, result: object): void {
    this.#send({ id, result })
  }

  reject(id: RequestId): void {
    this.#send({ id, error: { code: METHOD_NOT_FOUND, message: 'This client does not answer that.' } })
  }

  /**
   * Asks the process to end, kills it if it is still there after `END_MS`, and returns only once
   * `end` has run, so pending requests are settled and `onClose` has been called by then.
   */
  async close(): Promise<void> {
    this.#process.stdin?.end()
    this.#process.kill()
    const force = setTimeout(() => this.#process.kill('SIGKILL'), END_MS)
    await this.#closed
    clearTimeout(force)
  }

  #send(message: Message): void {
    // Once stdin is closed, messages are dropped silently. A request sent then stays in `#waiting`
    // until the end of the process rejects it.
    if (this.#process.stdin?.writable) {
      this.#process.stdin.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`)
    }
  }

  #receive(message: unknown): void {
    if (typeof message !== 'object' || message === null) return
    const { id, method, params, result, error } = message as Message
    // The method is looked at before the id, as both sides number their own requests: a request 1
    // from the process must not settle our request 1.
    if (method !== undefined) {
      if (id === undefined) this.listener.onNotice?.(method, params)
      else this.listener.onRequest(id, method, params)
      return
    }
    const waiting = id === undefined ? undefined : this.#waiting.get(id)
    // An answer to an unknown id is ignored, such as a second answer to the same request.
    if (id === undefined || !waiting) return
    this.#waiting.delete(id)
    if (error === undefined) waiting.resolve(result)
    else waiting.reject(error)
  }
}
