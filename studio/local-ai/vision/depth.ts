/*
 * Lets the program ask for a depth map, which a worker makes, and see how far the fetch of its
 * model has come. Requests go through one shared ModelWorker, while the progress is read from
 * LocalRuntimeStore; the two meet in DEPTH_RUNTIME, which has to be the same id for both.
 */
import { ModelWorker } from '../models/model-worker'
import { LocalRuntimeStore } from '../models/runtimes'
import type { DepthWork } from './depth-map'
import {
  takeVisionAnswer,
  type VisionResult,
  type VisionWorkAnswer,
  type VisionWorkOptions,
} from './work-messages'

const MODEL_KEY = 'depth-anything-v2-small-fp16-518'
export const DEPTH_RUNTIME = `depth:${MODEL_KEY}`

const worker = new ModelWorker<{ file: Blob; work: DepthWork }, VisionWorkAnswer>(
  {
    id: DEPTH_RUNTIME,
    feature: 'depth',
    featureLabel: 'Depth map',
    modelKey: MODEL_KEY,
    modelLabel: 'Depth Anything V2',
  },
  () => new Worker(new URL('./depth.worker.ts', import.meta.url), { type: 'module' }),
  'depth',
)

export function runDepthMap(file: Blob, work: DepthWork, options: VisionWorkOptions): Promise<VisionResult> {
  return worker.request({ file, work }, options.signal, (answer) => takeVisionAnswer(answer, options))
}

/** While the model is fetched. */
export function depthModelDownload(): { received: number; total: number; fromCache: boolean } | null {
  const runtime = LocalRuntimeStore.getState().runtimesById[DEPTH_RUNTIME]
  // Figures not yet there count as 0, so a caller must expect a total of 0 before working out a
  // share.
  if (runtime?.loadingPhase !== 'downloading') return null
  const { loadedBytes = 0, estimatedBytes = 0, loadingFromCache = false } = runtime
  return { received: loadedBytes, total: estimatedBytes, fromCache: loadingFromCache }
}
