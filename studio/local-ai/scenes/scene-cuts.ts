import { createTurns } from '@/base/turns'
import { RequestWorker } from '@/media/workers/request-worker'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { resolveMediaSource } from '@/storage/library/media-urls'
import { saveScenes } from '@/storage/workspace/ai-outputs'
import type { SceneCut } from './adaptive-cuts'

/** Raise it when the same film would get other cuts. */
const DETECTOR_VERSION = 1
/** Clips end up to a frame before their film. */
const END_SLACK_SECONDS = 0.1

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

/** The worker looks at one film at a time. */
const inTurn = createTurns()

/** The shot changes of a film, from a look at every frame. */
export async function findSceneCuts(
  mediaId: string,
  range: SceneCutRange,
  { signal, onProgress }: { signal: AbortSignal; onProgress?(share: number): void },
): Promise<SceneCut[]> {
  const film = await resolveMediaSource(mediaId)
  const cuts = await inTurn(() =>
    worker.request({ ...range, film }, signal, (answer) => {
      if (answer.type === 'complete') return answer.cuts
      onProgress?.(answer.percent / 100)
      return undefined
    }),
  )
  const media = getMediaMetadataById(mediaId)
  const isWhole = media && range.start <= 0 && range.end >= media.duration - END_SLACK_SECONDS
  if (isWhole) await keepCuts(mediaId, cuts)
  return cuts
}

/** They end the descriptions of what was seen in the film. */
async function keepCuts(mediaId: string, found: readonly SceneCut[]): Promise<void> {
  const cuts = found.map(({ time, score }) => ({ timeSec: time, score }))
  const by = { service: 'local', model: 'adaptive' }
  await saveScenes(mediaId, { method: 'adaptive', detectorVersion: DETECTOR_VERSION, cuts }, by).catch(
    () => {},
  )
}
