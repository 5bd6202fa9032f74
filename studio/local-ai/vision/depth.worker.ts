/*
 * Runs inside the worker and hands each request to mapDepth, whose loading reports leave by the
 * same channel as its results.
 */
import { answerRequests } from '@/storage/workers/answer-requests'
import type { ModelLoadReport } from '../models/model-worker'
import { type DepthWork, mapDepth } from './depth-map'
import type { VisionWorkAnswer } from './work-messages'

answerRequests<{ file: Blob; work: DepthWork }, VisionWorkAnswer | ModelLoadReport>(
  'DepthWorker',
  ({ file, work }, task) => mapDepth(file, work, task, task.answer),
)
