import { answerRequests } from '@/media/workers/answer-requests'
import { upscaleFilm } from './upscale-film'
import type { UpscaleWeights } from './upscale-network'

export interface UpscaleRequest {
  source: Blob
  sourceFps: number
  weights: UpscaleWeights
  file: FileSystemFileHandle
}

export type UpscaleAnswer = { progress: number; etaSeconds: number | null } | 'complete'

answerRequests<UpscaleRequest, UpscaleAnswer>('UpscaleWorker', async ({ file, ...job }, task) => {
  await upscaleFilm({
    ...job,
    file: await file.createWritable(),
    onProgress: ({ fraction, etaSeconds }) => task.answer({ progress: fraction, etaSeconds }),
    assertWanted() {
      if (!task.isWanted()) throw new DOMException('Render cancelled', 'AbortError')
    },
  })
  task.answer('complete')
})
