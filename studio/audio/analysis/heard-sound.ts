import { LruCache } from '@/base/lru-cache'
import { resolveMediaSource } from '@/storage/library/media-urls'
import { RequestWorker } from '@/storage/workers/request-worker'
import type { SoundSummaryOptions } from '../records'
import type { SoundMeasure, SourceStretch } from './sound-hits'
import type { SoundSummary } from './sound-summary'

export interface HeardSoundRequest {
  source: Blob | string
  stretch: SourceStretch
  /** Absent where the hit is wanted. */
  summary?: SoundSummaryOptions
}

export type HeardSoundAnswer = SoundSummary | SoundMeasure | null

const MOST_KEPT = 200
const NEVER = new AbortController().signal

const worker = new RequestWorker<HeardSoundRequest, HeardSoundAnswer>(
  () => new Worker(new URL('./heard-sound.worker.ts', import.meta.url), { type: 'module' }),
)
/** Of each medium by its stretches: a film may have hundreds of effects from a few files. */
const hits = new LruCache<string, Map<string, SoundMeasure | null>>({ maxEntries: MOST_KEPT })

/** How loud a stretch of a medium is and where its pauses are; null where it has no sound. */
export async function summarizeMediaSound(
  mediaId: string,
  stretch: SourceStretch,
  options: SoundSummaryOptions,
  signal: AbortSignal,
): Promise<SoundSummary | null> {
  const source = await resolveMediaSource(mediaId)
  const summary = { ...options, offsetSeconds: stretch.startSeconds }
  return worker.request({ source, stretch, summary }, signal, (answer) => answer as SoundSummary | null)
}

/** When a stretch of a medium strikes, and how loud it plays; null where it has no sound. */
export async function measureMediaHit(
  mediaId: string,
  stretch: SourceStretch,
  signal = NEVER,
): Promise<SoundMeasure | null> {
  const key = `${stretch.startSeconds}-${stretch.endSeconds}`
  const known = hits.get(mediaId)?.get(key)
  if (known !== undefined) return known
  const source = await resolveMediaSource(mediaId)
  const hit = await worker.request({ source, stretch }, signal, (answer) => answer as SoundMeasure | null)
  hits.set(mediaId, new Map(hits.get(mediaId)).set(key, hit))
  return hit
}

export function releaseMediaHits(mediaId: string): void {
  hits.delete(mediaId)
}
