/** One question to a worker that answers `ok` with a result or an error. The worker ends with its answer. */
export function askWorker<Result>(worker: Worker, question: object): Promise<Result> {
  return new Promise<Result>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<{ ok: boolean; result: Result; error?: string }>) => {
      if (data.ok) resolve(data.result)
      else reject(new Error(data.error))
    }
    worker.onerror = ({ message }) => reject(new Error(message))
    worker.postMessage(question)
  }).finally(() => worker.terminate())
}
