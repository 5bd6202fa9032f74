/*
 * Samples frames across a medium, describes them and stores the captions with thumbnails, palettes
 * and search vectors. `describeMedia` first looks for captions that still fit, and only then
 * prepares the models, reads the transcript and takes the frames in order. Where the describing
 * model isn't ready, colour names stand in, and such captions are reused only while that stays so.
 * Content hash and sampling interval travel together as the identity of a run, and the guard goes
 * along to the writes and is checked after several of the waits.
 */
import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import { TextError } from '@/base/text-error'
import { openSourceFrameEvidence } from '@/media/frames/source-stills'
import { PICTURE_DESCRIBER, updateMediaCaptions } from '@/storage/library/media-captions'
import { showMediaFields } from '@/storage/library/media-lookup'
import type {
  AiOutput,
  CaptionIdentity,
  MediaCaption,
  MediaMetadata,
  TranscriptSegment,
  VisualCaptions,
} from '@/storage/records'
import { hasInteractiveDocument } from '@/storage/session'
import { readAiOutput } from '@/storage/workspace/ai-outputs'
import { updateMedia } from '@/storage/workspace/media-records'
import { getTranscript } from '@/storage/workspace/transcripts'
import {
  ANALYSIS_REVISION,
  adoptCaptionsFromCache,
  areCaptionsCurrent,
  saveCaptionThumbnail,
} from '@/storage/workspace/visual-captions'
import { ensureLocalModelsReady, isLocalModelReady, localModelsProblem } from '../models/setup'
import { embedCaptions, forgetCaptionVectors } from '../search/caption-vectors'
import { describeFrame, startDescriptions } from './describe-frame'
import { extractPalette } from './frame-palette'
import { encodeFrame, encodeSceneThumbnail } from './frame-picture'

export type AnalysisProgress = {
  stage: 'loading-model' | 'analyzing'
  /** Of the model. */
  percent: number
  /**
   * Counts the frames before the current one, so it runs from 0 to `totalFrames` - 1 during the
   * analysis.
   */
  framesAnalyzed: number
  totalFrames: number
}

const SECONDS_APART = 4
const MOST_FRAMES = 240
/** Where the model that describes can't be had, the colours of a frame stand for its description. */
const COLOR_NAMER = { service: 'frame-palette', model: 'color-names' }
/** Intervals this close are the same. */
const SAME_INTERVAL = 0.01
const ANALYSIS_SIDE = 512
const LONGEST_SPEECH = 300

const log = createLogger('DescribeMedia')

/** Describes sampled frames and keeps them with the medium. False when the models are missing and may not be set up. */
export async function describeMedia(
  media: MediaMetadata,
  contentHash: string | null,
  guard: EditGuard,
  { allowSetup, onProgress }: { allowSetup: boolean; onProgress(progress: AnalysisProgress): void },
): Promise<boolean> {
  const times = sampleTimes(media)
  const identity = {
    ...(contentHash && { contentHash }),
    ...(media.duration > 0 && { sampleIntervalSec: sampleInterval(media.duration) }),
  }
  // Comes before the look at model problems, so that media with fitting captions succeed even on a
  // device that can't run the models.
  if (await reuseCaptions(media, identity, guard)) return true
  const problem = localModelsProblem()
  if (problem) throw new TextError(problem)
  // The harness page has nobody to ask.
  const mayAsk = allowSetup && hasInteractiveDocument()
  if (!(await ensureLocalModelsReady(guard.signal, mayAsk))) return false
  const isDescribed = isLocalModelReady('lfm')
  // The first attempt turned down captions made of colour names. Without the describing model a
  // new run could make nothing better, so now they are enough.
  if (!isDescribed && (await reuseCaptions(media, identity, guard, true))) return true
  const totalFrames = times.length
  const loading = { stage: 'loading-model', framesAnalyzed: 0, totalFrames: 0 } as const
  if (isDescribed) {
    onProgress({ ...loading, percent: 0 })
    await startDescriptions(guard.signal, (share) =>
      onProgress({ ...loading, percent: Math.round(100 * share) }),
    )
  }
  const spoken = await readSpeech(media.id, guard)
  const captions: MediaCaption[] = []
  const texts: string[] = []
  const pictures: Blob[] = []
  let failed = 0
  const stills = await openSourceFrameEvidence(media.id, media.mimeType, ANALYSIS_SIDE, guard.signal)
  try {
    for (const [index, time] of times.entries()) {
      onProgress({ stage: 'analyzing', percent: 100, framesAnalyzed: index, totalFrames })
      const { canvas } = await stills.frame(time)
      const picture = await encodeFrame(canvas)
      const { phrase, palette } = extractPalette(canvas)
      const describing = isDescribed
        ? describeFrame(picture, guard.signal)
        : Promise.resolve({ text: phrase })
      const description = await describing.catch((error) => {
        // An outdated run has to stop here, or its abort would be counted as a frame that failed.
        guard.assertCurrent()
        // A frame may be left out; where most of them fail, the file has.
        if (++failed > captions.length) throw error
        // Reached while the failures don't outnumber the captions so far: a failure at the very
        // first frame throws (1 > 0), whereas after three captions three failures pass and the
        // fourth throws.
        log.warn(`A frame of ${media.id} was not described`, error)
        return null
      })
      if (!description) continue
      const thumbnail = await encodeSceneThumbnail(canvas)
      const options = { ...identity, guard }
      // The number of captions so far is the index that this one will get, so thumbnails stay in
      // step with captions when a frame is left out.
      const thumbRelPath = await saveCaptionThumbnail(media.id, captions.length, thumbnail, options)
      const speech = speechAround(spoken, time, identity.sampleIntervalSec ?? 0)
      // The three lists grow together, after the steps that can fail, so that one index means the
      // same frame in each.
      texts.push(composeSceneText(description, speech, phrase))
      pictures.push(picture)
      captions.push({ timeSec: time, ...description, palette, thumbRelPath })
    }
  } finally {
    stills.dispose()
  }
  guard.assertCurrent()
  // Embedding comes before the captions are stored, because their record also takes what it
  // returns.
  const models = await embedCaptions(media.id, { texts, pictures }, identity, guard)
  const { aiCaptions } = await updateMediaCaptions(media.id, captions, {
    ...identity,
    ...models,
    ...(isDescribed ? PICTURE_DESCRIBER : COLOR_NAMER),
    guard,
    analysisRevision: ANALYSIS_REVISION,
  })
  forgetCaptionVectors(media.id)
  showMediaFields(media.id, { aiCaptions })
  return true
}

/** Whether descriptions were made as they would be now. */
export function isCacheCompatible(
  { params, data }: Pick<AiOutput<VisualCaptions>, 'params' | 'data'>,
  sampleIntervalSec: number,
): boolean {
  // The interval in the parameters goes before the one in the data, and a record with neither fits
  // any interval. Against 4 seconds, 4.005 still fits and 4.02 doesn't.
  const interval = params.sampleIntervalSec ?? data.sampleIntervalSec
  return (
    data.analysisRevision === ANALYSIS_REVISION &&
    (interval === undefined || Math.abs(Number(interval) - sampleIntervalSec) <= SAME_INTERVAL)
  )
}

function composeSceneText(
  { text, sceneData }: Pick<MediaCaption, 'text' | 'sceneData'>,
  speech: string,
  colors: string,
): string {
  const lines = {
    SCENE: text,
    SHOT: sceneData?.shotType,
    TIME: sceneData?.timeOfDay,
    WEATHER: sceneData?.weather,
    SPEECH: speech,
    COLORS: colors,
  }
  // Missing and blank values lose their whole line: a frame without speech or scene data keeps
  // just SCENE and COLORS.
  return Object.entries(lines)
    .flatMap(([name, value]) => (value?.trim() ? [`${name}: ${value.trim()}`] : []))
    .join('\n')
}

/** In the middle of equal parts, where no cut or fade is likely. */
function sampleTimes({ duration }: MediaMetadata): number[] {
  // Without a duration the start is the one moment to sample.
  if (duration <= 0) return [0]
  const interval = sampleInterval(duration)
  // Ten seconds at an interval of 4 make 2.5, rounded to 3 frames, which lie at 1.667, 5 and 8.333
  // seconds.
  const count = Math.max(1, Math.round(duration / interval))
  return Array.from(
    { length: count },
    (_, index) => Math.round(((index + 0.5) * duration * 1000) / count) / 1000,
  )
}

function sampleInterval(duration: number): number {
  // Up to 960 seconds the frames are 4 seconds apart. Beyond that the interval grows to hold the
  // count at 240: 1200 seconds give one frame every 5.
  return Math.max(SECONDS_APART, duration / MOST_FRAMES)
}

/** Its own descriptions or those of a file with the same content. */
async function reuseCaptions(
  media: MediaMetadata,
  { contentHash, sampleIntervalSec }: CaptionIdentity,
  guard: EditGuard,
  areColorsEnough = false,
): Promise<boolean> {
  // A record with no captions never fits, so it can't pass for a finished analysis.
  const fits = (record: AiOutput<VisualCaptions> | null) =>
    record !== null &&
    record.data.captions.length > 0 &&
    (areColorsEnough || record.model !== COLOR_NAMER.model) &&
    isCacheCompatible(record, sampleIntervalSec ?? 0) &&
    areCaptionsCurrent(record.data, { contentHash })
  const own = await readAiOutput<VisualCaptions>(media.id, 'captions').catch(() => null)
  guard.assertCurrent()
  // Without a content hash there is nothing to search the cache by, so an own record that doesn't
  // fit stays here and is turned down below. An adopted one has to pass the same test.
  const found =
    fits(own) || !contentHash
      ? own
      : await adoptCaptionsFromCache(media.id, contentHash, sampleIntervalSec, guard)
  if (!found || !fits(found)) return false
  const { captions } = found.data
  if (media.aiCaptions?.length !== captions.length) {
    await updateMedia(media.id, { aiCaptions: captions }, guard)
    forgetCaptionVectors(media.id)
    showMediaFields(media.id, { aiCaptions: captions })
  }
  return true
}

async function readSpeech(mediaId: string, guard: EditGuard): Promise<TranscriptSegment[]> {
  // A transcript that can't be read only leaves the speech out. As the catch also swallows an
  // abort, the guard is asked right after it.
  const transcript = await getTranscript(mediaId, { signal: guard.signal, readOnly: true }).catch(() => null)
  guard.assertCurrent()
  return transcript?.segments ?? []
}

function speechAround(segments: readonly TranscriptSegment[], time: number, interval: number): string {
  // Reaches half an interval to each side, and a partial overlap is enough: for a frame at 10
  // seconds and an interval of 4, speech from 11.5 to 15 counts and speech from 12.5 doesn't. A
  // segment across the border goes to both frames.
  return segments
    .filter(({ start, end }) => end >= time - interval / 2 && start <= time + interval / 2)
    .map(({ text }) => text.trim())
    .join(' ')
    .slice(0, LONGEST_SPEECH)
}
