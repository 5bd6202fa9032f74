import { RequestWorker } from '@/media/workers/request-worker'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import type { SceneCut } from './adaptive-cuts'

/** Seconds of the source. */
interface SceneCutRange {
  start: number
  end: number
}

export type SceneCutWork = SceneCutRange & { film: Blob | string }

export type SceneCutAnswer = { type: 'progress'; percent: number } | { type: 'complete'; cuts: SceneCut[] }

const worker = new RequestWorker<SceneCutWork, SceneCutAnswer>(
  () => new Worker(new URL('./scene-cuts.worker.ts', import.meta.url), { type: 'module' }),
)

/** The shot changes of a film, from a look at every frame. */
export async function findSceneCuts(
  mediaId: string,
  range: SceneCutRange,
  { signal, onProgress }: { signal: AbortSignal; onProgress?(share: number): void },
): Promise<SceneCut[]> {
  const url = await resolveMediaUrl(mediaId)
  if (!url) throw new Error('The clip’s media file cannot be opened.')
  const film = ObjectUrlRegistry.blobOf(url) ?? url
  return worker.request({ ...range, film }, signal, (answer) => {
    if (answer.type === 'complete') return answer.cuts
    onProgress?.(answer.percent / 100)
    return undefined
  })
}
