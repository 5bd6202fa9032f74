import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import { readAudioAnalysis } from '@/audio/analysis/track-analysis'
import { copySamples, decodedMediaAudio } from '@/audio/decode/decoded-media'
import { gridTimes } from '@/audio/music/bar-grid'
import { fitExistingMusic, fittedTimes } from '@/audio/music/fit-existing'
import type { LoopSegment } from '@/audio/music/loop-segment'
import { runMusicWorkerRequest } from '@/audio/music/music'
import type { CutSound, LoudnessSummary } from '@/audio/records'
import type { DecodedBuffer } from '@/base/wav'
import type { MediaMetadata } from '@/storage/records'
import { refuseInvalid } from '../core/errors'
import { composeMusic, readGeneratedMusicId } from './generated-music'

/** Music of the length that a video needs; seconds. */
interface FittedMusic {
  /** Null where the asset itself fits. */
  file: File | null
  attribution: Attribution
  duration: number
  loudness: LoudnessSummary
  beats: number[]
  downbeats: number[]
  how: string
}

/** Seconds; frames seldom add up to the exact length. */
const SAME_LENGTH = 0.02

/** Music of the generator is composed anew, any other is cut or looped on its bar lines. */
export async function fitMusicLength(
  media: MediaMetadata,
  targetSeconds: number,
  signal: AbortSignal,
): Promise<FittedMusic> {
  const settings = readGeneratedMusicId(media.attribution)
  if (!settings) return fitRecordedMusic(media, targetSeconds, signal)
  const { style, energy, ending, seed, durationSeconds } = settings
  if (Math.abs(durationSeconds - targetSeconds) < SAME_LENGTH) {
    const sound = await openSound(media, signal)
    const whole = { sourceStart: 0, sourceEnd: sound.duration, outputStart: 0 }
    const { loudness } = await cutSound(sound, durationSeconds, [whole], signal)
    return {
      file: null,
      attribution: media.attribution!,
      duration: sound.duration,
      loudness,
      ...withFinalHit(gridTimes(settings)),
      how: 'It has the length already',
    }
  }
  const request = { style, energy, ending, seed, durationSeconds: targetSeconds }
  const { grid, ...made } = await composeMusic(request, signal)
  return { ...made, ...withFinalHit(grid), how: `Composed again for ${targetSeconds.toFixed(2)} s` }
}

/** The last bar has only its first beat. */
function withFinalHit({ beats, downbeats, finalHit }: ReturnType<typeof gridTimes>) {
  return { beats: [...beats, finalHit], downbeats: [...downbeats, finalHit] }
}

async function openSound({ id, fileName }: MediaMetadata, signal: AbortSignal): Promise<DecodedBuffer> {
  const sound = await decodedMediaAudio(id, signal).catch((error: unknown) => {
    if (signal.aborted) throw error
    return null
  })
  return sound ?? refuseInvalid(`${outsideText(fileName)} could not be opened. Relink it and retry.`)
}

async function cutSound(
  sound: DecodedBuffer,
  seconds: number,
  segments: readonly LoopSegment[],
  signal: AbortSignal,
): Promise<CutSound> {
  const channels = await copySamples(sound)
  return runMusicWorkerRequest(
    { type: 'cut', channels, sampleRate: sound.sampleRate, seconds, segments },
    signal,
  )
}

async function fitRecordedMusic(
  media: MediaMetadata,
  targetSeconds: number,
  signal: AbortSignal,
): Promise<FittedMusic> {
  const { id, fileName, attribution = {} } = media
  const sound = await openSound(media, signal)
  const analysis = await readAudioAnalysis(id, signal)
  const segments = fitExistingMusic(analysis, targetSeconds)
  const { wav, loudness } = await cutSound(sound, targetSeconds, segments, signal)
  const isWhole = segments.length === 1
  const stem = fileName.replace(/\.[^.]+$/, '')
  return {
    file: isWhole ? null : new File([wav], `${stem}-${Math.round(targetSeconds)}s.wav`, { type: wav.type }),
    attribution,
    duration: targetSeconds,
    loudness,
    beats: fittedTimes(analysis.beats, segments, targetSeconds),
    downbeats: fittedTimes(analysis.downbeats, segments, targetSeconds),
    how: isWhole
      ? 'It has about the length already'
      : describeCuts(segments.length, analysis.downbeats.length > 2),
  }
}

function describeCuts(segmentCount: number, hasBars: boolean): string {
  const where = hasBars ? 'on its bar lines' : 'where it sounds alike, as no steady beat was heard'
  return segmentCount > 2 ? `Looped ${where}, with its own ending` : `Joined ${where}, with its own ending`
}
