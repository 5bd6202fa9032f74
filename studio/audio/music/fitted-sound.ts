import { askNewWorker } from '@/base/ask-worker'
import { resolveMediaSource } from '@/storage/library/media-urls'
import type { MeasuredWav } from '../records'
import type { FittedSoundAnswer, FittedSoundRequest } from './fitted-sound.worker'
import type { LoopSegment } from './joined-sound'

/** Lays stretches of a medium's sound end to end, beside the page; `seconds` is the length of the result. */
export async function fitSound(
  mediaId: string,
  segments: readonly LoopSegment[],
  seconds: number,
  signal?: AbortSignal,
): Promise<MeasuredWav> {
  const request: FittedSoundRequest = { source: await resolveMediaSource(mediaId), segments, seconds }
  const answer = await askNewWorker<FittedSoundAnswer>(
    () => new Worker(new URL('./fitted-sound.worker.ts', import.meta.url), { type: 'module' }),
    request,
    { signal, failure: 'The sound could not be cut.' },
  )
  if ('error' in answer) throw new Error(answer.error)
  return answer
}
