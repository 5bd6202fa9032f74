import { workerScope } from '@/base/worker-scope'
import type { SourceRange } from '@/storage/records'
import { findSilences, type SilenceSettings, type SoundSegment } from './silence-detector'

export interface SilenceWorkerRequest {
  id: string
  segments: SoundSegment[]
  settings: SilenceSettings
}

export type SilenceWorkerAnswer = { id: string } & ({ ranges: SourceRange[] } | { error: string })

workerScope.addEventListener('message', ({ data }: MessageEvent<SilenceWorkerRequest>) => {
  const { id, segments, settings } = data
  let answer: SilenceWorkerAnswer
  try {
    answer = { id, ranges: findSilences(segments, settings) }
  } catch (error) {
    answer = { id, error: (error as Error).message }
  }
  workerScope.postMessage(answer)
})
