import { isAbortError } from '@/base/failures'
import { firstOf, lastOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { toThousandths } from '@/base/rounding'
import { openSourceFrameEvidence, type SourceStills } from '@/media/frames/source-stills'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import type { ShotRecord } from '../records'
import { readShotLog } from './shot-log'
import { describeCameraMotion } from './shot-measures'
import {
  histogramDistance,
  type PictureSample,
  readSamples,
  SAMPLE_EDGE,
  type SeenMoment,
} from './shot-samples'
import type { ShotSound } from './shot-sound'
import { listenToShots, measurePicture, type PictureMeasures } from './shot-worker'

type MeasuredMoment = SeenMoment & PictureMeasures

/** Share of the colours that change across a cut. */
const CUT_DISTANCE = 0.3

/** Into the frame, so that rounding does not read the one before. */
const FRAME_INSET = 0.2

const SECONDS_APART = 0.5
const USUAL_FPS = 30
/** A picture whose sharpest parts have less detail is out of focus. */
const SOFT = 1.5

const logger = createLogger('Shots')

/** The shots of a film, with what the camera does in each and how it is exposed. */
export async function understandVideoShots(
  media: Pick<MediaMetadata, 'id' | 'mimeType' | 'duration' | 'fps' | 'audioCodec'>,
  signal: AbortSignal,
): Promise<ShotRecord[]> {
  let previous: PictureSample['luma'] | null = null
  const measure = async ({ luma, ...moment }: PictureSample): Promise<MeasuredMoment> => {
    const measures = await measurePicture(luma, previous, signal)
    previous = luma
    return { ...moment, ...measures }
  }
  const { moments, cuts } = await lookThrough(media, 0, media.duration, signal, measure)
  const starts = [0, ...cuts]
  const shots = starts.map((start, index) => {
    return { start, end: toThousandths(starts[index + 1] ?? media.duration) }
  })
  const sounds = media.audioCodec ? await listenToShots(media.id, shots, signal).catch(unheard) : null
  return shots.map(({ start, end }, index) => {
    const inside = moments.filter(({ time }) => time >= start && time < end)
    const shown =
      inside.length > 0 ? inside : [moments.findLast(({ time }) => time < start) ?? firstOf(moments)]
    return { n: index + 1, start, end, ...describeShot(shown, sounds?.[index]) }
  })
}

/** A film whose sound can't be read still has pictures. */
function unheard(error: unknown): null {
  if (isAbortError(error)) throw error
  logger.warn('The sound of a film could not be measured', error)
  return null
}

/** The shot changes between two moments, in seconds of the source. */
export async function cutsWithin(
  projectId: string,
  mediaId: string,
  fromSeconds: number,
  toSeconds: number,
  signal: AbortSignal,
): Promise<number[]> {
  const isInside = (time: number) => time > fromSeconds && time < toSeconds
  const logged = (await readShotLog(projectId)).assets[mediaId]?.shots
  if (logged)
    return logged
      .slice(1)
      .map(({ start }) => start)
      .filter(isInside)
  const media = MediaLibraryStore.getState().mediaById[mediaId]
  if (!media) throw new Error('The clip’s media file is not in the project.')
  const forgetPicture = async ({ luma: _, ...moment }: PictureSample) => moment
  return (await lookThrough(media, fromSeconds, toSeconds, signal, forgetPicture)).cuts.filter(isInside)
}

/** Only what `take` makes of each picture is kept: an hour of them would fill the memory. */
async function lookThrough<Moment extends SeenMoment>(
  { id, mimeType, fps }: Pick<MediaMetadata, 'id' | 'mimeType' | 'fps'>,
  from: number,
  to: number,
  signal: AbortSignal,
  take: (sample: PictureSample) => Promise<Moment>,
): Promise<{ moments: Moment[]; cuts: number[] }> {
  const stills = await openSourceFrameEvidence(id, mimeType, SAMPLE_EDGE, signal)
  try {
    const count = Math.max(1, Math.ceil((to - from) / SECONDS_APART))
    const times = Array.from({ length: count }, (_, index) => from + index * SECONDS_APART)
    // What comes after the last whole step can hold a cut too.
    if (to - lastOf(times) > 1 / USUAL_FPS) times.push(to - 1 / (2 * (fps || USUAL_FPS)))
    const moments: Moment[] = []
    for await (const sample of readSamples(stills, times)) moments.push(await take(sample))
    return { moments, cuts: await findCuts(stills, moments, fps || USUAL_FPS) }
  } finally {
    stills.dispose()
  }
}

function describeShot(
  moments: readonly MeasuredMoment[],
  { loudness, clipped }: ShotSound = { loudness: null, clipped: null },
): Omit<ShotRecord, 'n' | 'start' | 'end'> {
  // The first one's step leads here from the shot before.
  const steps = moments.slice(1).flatMap(({ step }) => step ?? [])
  const details = moments.map(({ sharpness }) => sharpness).sort((a, b) => a - b)
  const sharpness = details[Math.floor(details.length / 2)]!
  const most = (read: (moment: SeenMoment) => number) =>
    Math.round(Math.max(...moments.map(read)) * 10_000) / 10_000
  return {
    motion: describeCameraMotion(steps, SECONDS_APART),
    sharpness: Math.round(sharpness * 10) / 10,
    soft: sharpness < SOFT,
    brightness: moments.reduce((sum, { brightness }) => sum + brightness, 0) / moments.length,
    loudness,
    clipped: {
      highlights: most(({ highlights }) => highlights),
      shadows: most(({ shadows }) => shadows),
      audio: clipped === null ? null : Math.round(clipped * 1e6) / 1e6,
    },
  }
}

/** The moments, in seconds, at which a film shows another shot, each on the frame that begins it. */
async function findCuts(
  stills: Pick<SourceStills, 'series'>,
  samples: readonly SeenMoment[],
  fps: number,
): Promise<number[]> {
  const cuts: number[] = []
  for (const [index, later] of samples.entries()) {
    const earlier = samples[index - 1]
    if (!earlier || histogramDistance(earlier.histogram, later.histogram) < CUT_DISTANCE) continue
    cuts.push(await refineCut(stills, earlier, later, fps))
  }
  return cuts
}

/** Looks at every frame between two samples for the one that changes most. */
async function refineCut(
  stills: Pick<SourceStills, 'series'>,
  earlier: SeenMoment,
  later: SeenMoment,
  fps: number,
): Promise<number> {
  const between: number[] = []
  for (let frame = Math.floor(earlier.time * fps) + 1; frame / fps < later.time; frame++) {
    between.push((frame + FRAME_INSET) / fps)
  }
  let cut = later.time
  let largest = -1
  let before = earlier.histogram
  const compare = ({ time, histogram }: Pick<SeenMoment, 'time' | 'histogram'>) => {
    const distance = histogramDistance(before, histogram)
    if (distance > largest) {
      largest = distance
      cut = time
    }
    before = histogram
  }
  for await (const sample of readSamples(stills, between)) compare(sample)
  compare(later)
  return toThousandths(Math.floor(cut * fps + 0.01) / fps)
}
