import { answerRequests } from '@/media/workers/answer-requests'
import { inferenceBackend, loadInferenceRuntime } from '../models/inference-runtime'
import type { ModelLoadReport } from '../models/model-worker'
import { type DepthWork, fetchDepthModel, mapDepth } from './depth-map'
import type { VisionWorkAnswer } from './work-messages'

answerRequests<{ file: Blob; work: DepthWork }, VisionWorkAnswer | ModelLoadReport>(
  'DepthWorker',
  ({ file, work }, task) =>
    mapDepth(file, work, task, async () => {
      const fetching = fetchDepthModel((received, total, fromCache) =>
        task.answer({ type: 'model-download', received, total, fromCache }),
      )
      const [model] = await Promise.all([fetching, loadInferenceRuntime()])
      task.answer({ type: 'model-ready', backend: inferenceBackend() })
      return model
    }),
)
