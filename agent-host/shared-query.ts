/** Work that several callers wait for. It is given up when the last of them leaves. */
export class SharedQuery<Value> {
  readonly controller = new AbortController()
  readonly done: Promise<Value>
  #waiters = 0

  constructor(work: (signal: AbortSignal) => Promise<Value>) {
    this.done = work(this.controller.signal)
    this.done.catch(() => {})
  }

  /** Everyone gets a copy of their own. */
  async join(signal?: AbortSignal): Promise<Value> {
    this.#waiters++
    try {
      return structuredClone(await (signal ? Promise.race([this.done, rejection(signal)]) : this.done))
    } finally {
      this.#waiters--
      if (this.#waiters === 0 && signal?.aborted) {
        this.controller.abort(signal.reason)
        await this.done.catch(() => {})
      }
    }
  }
}

/** Fails with the signal's reason once it is aborted. */
export function rejection(signal: AbortSignal): Promise<never> {
  const failed = new Promise<never>((_, reject) => {
    if (signal.aborted) reject(signal.reason)
    else signal.addEventListener('abort', () => reject(signal.reason), { once: true })
  })
  failed.catch(() => {})
  return failed
}
