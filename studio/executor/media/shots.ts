import { measureClipping } from '@/audio/analysis/clipping'
import { toThousandths } from '@/base/rounding'
import { openSourceFrameEvidence } from '@/media/frames/source-stills'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import type { ShotRecord } from '../records'
import { findCuts } from './shot-cuts'
import { readShotLog } from './shot-log'
import {
  cutSound,
  type DecodedSound,
  describeCameraMotion,
  estimateCameraStep,
  frameSharpness,
  measureShotLoudness,
} from './shot-measures'
import { type PictureSample, readSamples, SAMPLE_EDGE } from './shot-samples'

const SECONDS_APART = 0.5
const USUAL_FPS = 30
/** A picture whose sharpest parts have less detail is out of focus. */
const SOFT = 1.5

/** The shots of a film, with what the camera does in each and how it is exposed. */
export async function understandVideoShots(
  media: Pick<MediaMetadata, 'id' | 'mimeType' | 'duration' | 'fps' | 'audioCodec'>,
  decodeSound: () => Promise<DecodedSound | null>,
  signal: AbortSignal,
): Promise<ShotRecord[]> {
  const { samples, cuts } = await lookThrough(media, 0, media.duration, signal)
  const sound = media.audioCodec ? await decodeSound() : null
  signal.throwIfAborted()
  const starts = [0, ...cuts]
  return starts.map((start, index) => {
    const end = toThousandths(starts[index + 1] ?? media.duration)
    const inside = samples.filter(({ time }) => time >= start && time < end)
    const shown = inside.length > 0 ? inside : [samples.findLast(({ time }) => time < start) ?? samples[0]!]
    return { n: index + 1, start, end, ...measureShot(shown, sound, start, end) }
  })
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
  return (await lookThrough(media, fromSeconds, toSeconds, signal)).cuts.filter(isInside)
}

async function lookThrough(
  { id, mimeType, fps }: Pick<MediaMetadata, 'id' | 'mimeType' | 'fps'>,
  from: number,
  to: number,
  signal: AbortSignal,
): Promise<{ samples: PictureSample[]; cuts: number[] }> {
  const stills = await openSourceFrameEvidence(id, mimeType, SAMPLE_EDGE, signal)
  try {
    const count = Math.max(1, Math.ceil((to - from) / SECONDS_APART))
    const times = Array.from({ length: count }, (_, index) => from + index * SECONDS_APART)
    // What comes after the last whole step can hold a cut too.
    if (to - times.at(-1)! > 1 / USUAL_FPS) times.push(to - 1 / (2 * (fps || USUAL_FPS)))
    const samples: PictureSample[] = []
    for await (const sample of readSamples(stills, times)) samples.push(sample)
    return { samples, cuts: await findCuts(stills, samples, fps || USUAL_FPS) }
  } finally {
    stills.dispose()
  }
}

function measureShot(
  samples: readonly PictureSample[],
  sound: DecodedSound | null,
  start: number,
  end: number,
): Omit<ShotRecord, 'n' | 'start' | 'end'> {
  const steps = samples.slice(1).map(({ luma }, index) => estimateCameraStep(samples[index]!.luma, luma))
  const details = samples.map(({ luma }) => frameSharpness(luma)).sort((a, b) => a - b)
  const sharpness = details[Math.floor(details.length / 2)]!
  const [samplesHeard] = sound ? cutSound(sound, start, end) : []
  const most = (read: (sample: PictureSample) => number) =>
    Math.round(Math.max(...samples.map(read)) * 10_000) / 10_000
  return {
    motion: describeCameraMotion(steps, SECONDS_APART),
    sharpness: Math.round(sharpness * 10) / 10,
    soft: sharpness < SOFT,
    brightness: samples.reduce((sum, { brightness }) => sum + brightness, 0) / samples.length,
    loudness: measureShotLoudness(sound, start, end),
    clipped: {
      highlights: most(({ highlights }) => highlights),
      shadows: most(({ shadows }) => shadows),
      audio: samplesHeard?.length
        ? Math.round(measureClipping(samplesHeard, 0, samplesHeard.length).share * 1e6) / 1e6
        : null,
    },
  }
}
