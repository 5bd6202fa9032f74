/*
 * Runs the scene description model in a worker and asks it about one picture per call.
 * `describeFrame` goes through `startDescriptions` before each question, so that the time limit
 * for an answer starts only once the model is loaded. Both use the module's one worker, so ending
 * it after an aborted answer means that the next call has to load the model again.
 */
import { newReason, reasonOf, TextError } from '@/base/text-error'
import type { SceneData } from '@/storage/records'
import { ModelWorker } from '../models/model-worker'
import {
  askModel,
  type LoadedAnswer,
  type LoadRequest,
  prepareWorker,
  startTimeLimit,
} from '../models/prepare-worker'

export interface SceneRequest {
  type: 'describe'
  picture: Blob
}

export interface SceneAnswer {
  type: 'caption'
  caption: string
  sceneData?: SceneData
}

const LOAD_STALL = {
  afterMs: 180_000,
  ...reasonOf('LFM worker init timed out', 'errors.modelStalled'),
}
const ANSWER_LIMIT = { afterMs: 120_000, ...newReason('errors.analysisSlow') }

const worker = new ModelWorker<SceneRequest | LoadRequest, SceneAnswer | LoadedAnswer>(
  {
    id: 'scene-description:lfm',
    feature: 'scene-description',
    featureLabel: 'Video understanding',
    modelKey: 'lfm',
    modelLabel: 'LFM2.5-VL',
  },
  () => new Worker(new URL('./scenes.worker.ts', import.meta.url), { type: 'module' }),
)

export function startDescriptions(signal: AbortSignal, onProgress?: (share: number) => void): Promise<void> {
  return prepareWorker(worker, signal, LOAD_STALL, onProgress)
}

/** What a picture shows, in a sentence and in parts. */
export async function describeFrame(
  picture: Blob,
  signal: AbortSignal,
): Promise<{ text: string; sceneData?: SceneData }> {
  // After a failure the model loads again, which may take longer than an answer.
  await startDescriptions(signal)
  const limit = startTimeLimit(signal, ANSWER_LIMIT)
  // Only a caption is an answer here; a message about loading gives undefined.
  const read = (answer: SceneAnswer | LoadedAnswer) => (answer.type === 'caption' ? answer : undefined)
  try {
    const { caption, sceneData } = await askModel(worker, { type: 'describe', picture }, limit.signal, read)
    const text = caption.trim()
    // A caption of nothing but white space counts as a failure, so callers never get an empty
    // text.
    if (!text) throw new TextError(newReason('errors.analysisSilent'))
    return { text, ...(sceneData && { sceneData }) }
  } catch (error) {
    // What the model is working on cannot be interrupted.
    if (limit.signal.aborted) worker.terminate()
    throw error
  } finally {
    // Stopped after success too, or the limit could still run out once the answer is there.
    limit.stop()
  }
}
