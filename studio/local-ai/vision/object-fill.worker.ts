/*
 * Hands the requests that reach this worker to `fillObject`.
 */
import { answerRequests } from '@/storage/workers/answer-requests'
import { type FillRequest, fillObject } from './fill-object'
import type { VisionWorkAnswer } from './work-messages'

answerRequests<FillRequest, VisionWorkAnswer>('ObjectFillWorker', fillObject)
