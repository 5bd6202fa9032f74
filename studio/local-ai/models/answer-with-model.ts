import { answerRequests } from '@/storage/workers/answer-requests'
import { loadOnce } from './load-once'
import type { ModelLoadReport } from './model-worker'
import type { LoadedAnswer, LoadRequest } from './prepare-worker'

/** The worker's side of one model. It loads with the first request; a load that failed is tried again. */
export function answerWithModel<Model, Request extends { type: string }, Answer>(
  name: string,
  load: (post: (report: ModelLoadReport) => void) => Promise<Model>,
  work: (model: Model, request: Request) => Promise<Answer>,
): void {
  const loadModel = loadOnce(load)
  answerRequests<Request | LoadRequest, Answer | LoadedAnswer | ModelLoadReport>(
    name,
    async (request, task) => {
      const model = await loadModel(task.answer)
      if (request.type === 'load') task.answer({ type: 'loaded' })
      else if (task.isWanted()) task.answer(await work(model, request as Request))
    },
  )
}
