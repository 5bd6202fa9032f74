import { createTurns } from '@/base/turns'
import { openSourceFrameEvidence } from '@/media/frames/source-stills'
import { resolveMediaSource } from '@/storage/library/media-urls'
import type { MediaMetadata, SourceRange } from '@/storage/records'
import { RequestWorker } from '@/storage/workers/request-worker'
import { saveScenes } from '@/storage/workspace/ai-outputs'
import { COMPARING_MODEL, isSameShot } from '../descriptions/before-after'
import { encodeFrame } from '../descriptions/frame-picture'
import type { SceneCut } from '../records'

/** `histogram` compares the colours in each part of the picture, `adaptive` each pixel; a model checks what that finds. */
export type SceneMethod = 'histogram' | 'adaptive'

export type SceneCutWork = SourceRange & { film: Blob | string; method: SceneMethod }

export type SceneCutAnswer = { type: 'progress'; percent: number } | { type: 'complete'; cuts: SceneCut[] }

type Film = Pick<MediaMetadata, 'id' | 'mimeType' | 'duration'>

interface SceneSearch {
  method: SceneMethod
  signal: AbortSignal
  /** Takes a share from 0 to 1. */
  onProgress?(share: number): void
}

/** Raise it when the same film would get other cuts. */
const DETECTOR_VERSION = 1
/** Clips end up to a frame before their film. */
const END_SLACK_SECONDS = 0.1
/** Of the pictures that the model compares. */
const LONG_EDGE = 640
/** From a cut to what is compared on each side: a flash is over by then. */
const ASIDE_SECONDS = 0.2

const worker = new RequestWorker<SceneCutWork, SceneCutAnswer>(
  () => new Worker(new URL('./scene-cuts.worker.ts', import.meta.url), { type: 'module' }),
)

/** The worker looks at one film at a time. */
const inTurn = createTurns()

/** The shot changes in a part of a film, from a look at every frame. */
export async function findSceneCuts(
  media: Film,
  range: SourceRange,
  { method, signal, onProgress = () => {} }: SceneSearch,
): Promise<SceneCut[]> {
  const film = await resolveMediaSource(media.id)
  const isChecked = method === 'adaptive'
  // The model is loaded and asked after the search.
  const tell = (step: 0 | 1 | 2, share: number) => onProgress((step + share) / (isChecked ? 3 : 1))
  const found = await inTurn(() =>
    worker.request({ ...range, film, method }, signal, (answer) => {
      if (answer.type === 'complete') return answer.cuts
      tell(0, answer.percent / 100)
      return undefined
    }),
  )
  const cuts = isChecked ? await checkCuts(media, found, signal, tell) : found
  const isWhole = range.start <= 0 && range.end >= media.duration - END_SLACK_SECONDS
  if (isWhole) await keepCuts(media.id, method, cuts)
  return cuts
}

/** Leaves out those across which a model sees one shot go on. */
async function checkCuts(
  { id, mimeType, duration }: Film,
  found: readonly SceneCut[],
  signal: AbortSignal,
  tell: (step: 1 | 2, share: number) => void,
): Promise<SceneCut[]> {
  const cuts: SceneCut[] = []
  if (found.length === 0) return cuts
  const stills = await openSourceFrameEvidence(id, mimeType, LONG_EDGE, signal)
  const pictureAt = async (seconds: number) => encodeFrame((await stills.frame(seconds)).canvas)
  try {
    for (const [index, cut] of found.entries()) {
      const before = await pictureAt(Math.max(0, cut.time - ASIDE_SECONDS))
      const after = await pictureAt(Math.min(duration, cut.time + ASIDE_SECONDS))
      const isOne = await isSameShot(before, after, signal, (share) => tell(1, share))
      if (!isOne) cuts.push(cut)
      tell(2, (index + 1) / found.length)
    }
  } finally {
    stills.dispose()
  }
  return cuts
}

/** They end the descriptions of what was seen in the film. */
async function keepCuts(mediaId: string, method: SceneMethod, found: readonly SceneCut[]): Promise<void> {
  const cuts = found.map(({ time, score }) => ({ timeSec: time, score }))
  const verificationModel = method === 'adaptive' ? COMPARING_MODEL.modelKey : null
  const scenes = { method, detectorVersion: DETECTOR_VERSION, verificationModel, cuts }
  await saveScenes(mediaId, scenes, { service: 'local', model: method }).catch(() => {})
}
