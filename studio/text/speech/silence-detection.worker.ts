/*
 * Runs the silence search off the main thread: each message is answered once, under the id of its
 * request, with ranges or an error text.
 */
import { workerScope } from '@/base/worker-scope'
import type { SourceRange } from '@/storage/records'
import type { LevelTrack } from './quiet-pauses'
import { findSilences, type SilenceSettings } from './silence-detector'

export interface SilenceWorkerRequest {
  id: string
  level: LevelTrack
  spans: SourceRange[]
  settings: SilenceSettings
}

export type SilenceWorkerAnswer = { id: string } & ({ ranges: SourceRange[] } | { error: string })

workerScope.addEventListener('message', ({ data }: MessageEvent<SilenceWorkerRequest>) => {
  const { id, level, spans, settings } = data
  let answer: SilenceWorkerAnswer
  try {
    answer = { id, ranges: findSilences(level, spans, settings) }
  } catch (error) {
    // A thrown error becomes an answer, so the caller gets its message and does not wait in vain.
    answer = { id, error: (error as Error).message }
  }
  workerScope.postMessage(answer)
})
