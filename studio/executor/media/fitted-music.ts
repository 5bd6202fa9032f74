import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import { readAudioAnalysis } from '@/audio/analysis/track-analysis'
import { decodedMediaAudio } from '@/audio/decode/decoded-media'
import { fitExistingMusic, fittedTimes } from '@/audio/music/fit-existing'
import { mixLoopSegment } from '@/audio/music/loop-segment'
import type { MediaMetadata } from '@/storage/records'
import { refuseInvalid } from '../core/errors'
import { composeMusic, readGeneratedMusicId } from './generated-music'
import { soundFile } from './made-sound'

/** Music of the length that a video needs; seconds. */
export interface FittedMusic {
  /** Null where the asset itself fits. */
  file: File | null
  attribution: Attribution
  channels: readonly Float32Array[]
  sampleRate: number
  beats: number[]
  downbeats: number[]
  how: string
}

/** Music of the generator is composed anew, any other is cut or looped on its bar lines. */
export async function fitMusicLength(
  media: MediaMetadata,
  targetSeconds: number,
  signal: AbortSignal,
): Promise<FittedMusic> {
  const settings = readGeneratedMusicId(media.attribution)
  if (!settings) return fitRecordedMusic(media, targetSeconds, signal)
  const { style, energy, ending, seed, bpm, bars, durationSeconds } = settings
  const isSame = Math.abs(durationSeconds - targetSeconds) < 0.001
  const request = {
    style,
    energy,
    ending,
    seed,
    durationSeconds: targetSeconds,
    ...(isSame && { bpm, bars }),
  }
  const { file, attribution, channels, sampleRate, grid } = await composeMusic(request, signal)
  return {
    ...{ file: isSame ? null : file, attribution, channels, sampleRate },
    beats: [...grid.beats, grid.finalHit],
    downbeats: [...grid.downbeats, grid.finalHit],
    how: isSame ? 'It has the length already' : `Composed again for ${targetSeconds.toFixed(2)} s`,
  }
}

async function fitRecordedMusic(
  media: MediaMetadata,
  targetSeconds: number,
  signal: AbortSignal,
): Promise<FittedMusic> {
  const { id, fileName, attribution = {} } = media
  const open = async () => {
    const analysis = await readAudioAnalysis(id, signal)
    return { analysis, sound: await decodedMediaAudio(id, signal) }
  }
  const { analysis, sound } = await open().catch((error: unknown) => {
    if (signal.aborted) throw error
    return refuseInvalid(`${fileName} could not be opened. Relink it and retry.`)
  })
  if (!sound) return refuseInvalid(`${fileName} has no sound.`)
  const { sampleRate, numberOfChannels } = sound
  const segments = fitExistingMusic(analysis, targetSeconds)
  const source = Array.from({ length: numberOfChannels }, (_, channel) => sound.getChannelData(channel))
  const length = Math.round(targetSeconds * sampleRate)
  const channels = source.map(() => new Float32Array(length))
  for (const [index, segment] of segments.entries()) {
    mixLoopSegment(source, channels, sampleRate, segment, index > 0)
  }
  const isWhole = segments.length === 1
  const stem = fileName.replace(/\.[^.]+$/, '')
  return {
    file: isWhole ? null : soundFile(`${stem}-${Math.round(targetSeconds)}s`, channels, sampleRate),
    ...{ attribution, channels, sampleRate },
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
