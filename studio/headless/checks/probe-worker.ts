import { askNewWorker } from '@/base/ask-worker'

type ProbeAnswer<Result> = { ok: true; result: Result } | { ok: false; error: string }

/** The result of a worker that was made for one question. */
export async function probeWorker<Result>(worker: Worker, question: object): Promise<Result> {
  const answer = await askNewWorker<ProbeAnswer<Result>>(() => worker, question)
  if (answer.ok) return answer.result
  throw new Error(answer.error)
}
