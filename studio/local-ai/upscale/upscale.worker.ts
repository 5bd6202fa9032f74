/*
 * Answers upscale requests inside the worker, writing the copy to the file that came with the
 * request. Stills are enlarged in one go, while films report their progress as they are written.
 */
import type { ProgressEstimate } from '@/media/interpolation/progress-estimate'
import { answerRequests } from '@/storage/workers/answer-requests'
import { upscaleStill } from './enlarge-picture'
import { upscaleFilm } from './upscale-film'
import type { UpscaleWeights } from './upscale-network'

export interface UpscaleRequest {
  source: Blob
  /** Null for a still picture. */
  sourceFps: number | null
  weights: UpscaleWeights
  /** Takes the copy. */
  file: FileSystemFileHandle
}

export type UpscaleAnswer = { progress: number; etaSeconds: number | null } | 'complete'

answerRequests<UpscaleRequest, UpscaleAnswer>('UpscaleWorker', async (request, task) => {
  const { source, sourceFps, weights } = request
  // Handed down into the work, which calls it to find out whether it should go on; the AbortError
  // ends it from inside.
  const assertWanted = () => {
    if (!task.isWanted()) throw new DOMException('Render cancelled', 'AbortError')
  }
  const file = await request.file.createWritable()
  if (sourceFps === null) {
    await file.write(await upscaleStill(source, weights, assertWanted))
    await file.close()
  } else {
    const onProgress = ({ fraction, etaSeconds }: ProgressEstimate) =>
      task.answer({ progress: fraction, etaSeconds })
    await upscaleFilm({ source, sourceFps, weights, file, onProgress, assertWanted })
  }
  // Comes last, because the page reads the file as soon as it gets this answer.
  task.answer('complete')
})
