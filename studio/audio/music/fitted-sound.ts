import { askNewWorker } from '@/base/ask-worker'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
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
  const url = await resolveMediaUrl(mediaId)
  if (!url) throw new Error(`The file of media ${mediaId} cannot be read`)
  const request: FittedSoundRequest = { source: ObjectUrlRegistry.blobOf(url) ?? url, segments, seconds }
  const answer = await askNewWorker<FittedSoundAnswer>(
    () => new Worker(new URL('./fitted-sound.worker.ts', import.meta.url), { type: 'module' }),
    request,
    { signal, failure: 'The sound could not be cut.' },
  )
  if ('error' in answer) throw new Error(answer.error)
  return answer
}
