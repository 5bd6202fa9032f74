/*
 * Measures loudness in a worker and keeps the latest answers by URL and spans. The worker gets the
 * blob behind an object URL when the registry knows it, and the URL itself otherwise.
 */
import { LruCache } from '@/base/lru-cache'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import type { SourceRange } from '@/storage/records'
import { RequestWorker } from '@/storage/workers/request-worker'
import type { LevelTrack } from '@/text/speech/quiet-pauses'

export interface SoundLevelsRequest {
  source: Blob | string
  spans: readonly SourceRange[]
}

/** An hour is 1.4 MB. */
const MOST_KEPT = 16
/**
 * Its controller is dropped at once, so this signal cannot abort.
 */
const NEVER = new AbortController().signal

const measured = new LruCache<string, LevelTrack | null>({ maxEntries: MOST_KEPT })
const worker = new RequestWorker<SoundLevelsRequest, LevelTrack | null>(
  () => new Worker(new URL('./sound-levels.worker.ts', import.meta.url), { type: 'module' }),
)

/** How loud stretches of a medium are; kept for who asks again. Null without sound. */
export async function measureSoundLevels(
  url: string,
  spans: readonly SourceRange[],
  signal = NEVER,
): Promise<LevelTrack | null> {
  const key = JSON.stringify([url, spans])
  const known = measured.get(key)
  // Null is a kept answer too, for a medium without sound; undefined alone means not measured yet.
  if (known !== undefined) return known
  const source = ObjectUrlRegistry.blobOf(url) ?? url
  const level = await worker.request({ source, spans }, signal, (answer) => answer)
  measured.set(key, level)
  return level
}
