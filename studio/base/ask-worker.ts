interface WorkerQuestion {
  transfer?: Transferable[]
  signal?: AbortSignal
  /** What is said when the worker breaks without a word. */
  failure?: string
}

/** The worker's first answer to a message; it leaves the worker running. */
export async function askWorker<Answer>(
  worker: Worker,
  message: unknown,
  { transfer = [], signal, failure }: WorkerQuestion = {},
): Promise<Answer> {
  signal?.throwIfAborted()
  const settled = new AbortController()
  const options = { signal: settled.signal }
  try {
    return await new Promise<Answer>((resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason), options)
      worker.addEventListener('message', ({ data }) => resolve(data), options)
      const fail = (event: ErrorEvent) => {
        event.preventDefault()
        reject(new Error(event.message || failure))
      }
      worker.addEventListener('error', fail, options)
      worker.postMessage(message, transfer)
    })
  } finally {
    settled.abort()
  }
}

/** The same of a worker that is made for this message and ends with its answer. */
export async function askNewWorker<Answer>(
  createWorker: () => Worker,
  message: unknown,
  question?: WorkerQuestion,
): Promise<Answer> {
  const worker = createWorker()
  try {
    return await askWorker<Answer>(worker, message, question)
  } finally {
    worker.terminate()
  }
}
