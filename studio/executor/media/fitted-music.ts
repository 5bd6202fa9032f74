/*
 * Makes music last as long as a video needs, by one of two ways chosen from the attribution of the
 * asset. Music whose generator settings can be read is composed again for the new length; other
 * music is analysed and put together from segments of itself. Both return beats and loudness that
 * belong to the fitted sound, and no file where the asset can be used as it is. A caller that gets
 * a discard function has to call it once the file is no longer needed.
 */
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import { readAudioAnalysis } from '@/audio/analysis/track-analysis'
import { gridTimes } from '@/audio/music/bar-grid'
import { fitExistingMusic, fittedTimes } from '@/audio/music/fit-existing'
import { fitSound } from '@/audio/music/fitted-sound'
import type { LoudnessSummary, TrackAnalysisSummary } from '@/audio/records'
import type { MediaMetadata } from '@/storage/records'
import { refuseInvalid } from '../core/errors'
import { composeMusic, readGeneratedMusicId } from './generated-music'

type MusicLoudness = Pick<LoudnessSummary, 'integratedLufs' | 'maxMomentaryLufs'>

/** Music of the length that a video needs; seconds. */
export interface FittedMusic {
  /** Null where the asset itself fits. */
  file: File | null
  attribution: Attribution
  duration: number
  loudness: MusicLoudness
  beats: number[]
  downbeats: number[]
  how: string
  /** Lets go of the file. */
  discard?(): Promise<void>
}

/** Seconds; frames seldom add up to the exact length. */
const SAME_LENGTH = 0.02
/**
 * Twice the power, about 3.01 dB.
 */
const BOTH_SIDES_DB = 10 * Math.log10(2)

/** Music of the generator is composed anew, any other is cut or looped on its bar lines. */
export async function fitMusicLength(
  media: MediaMetadata,
  targetSeconds: number,
  signal: AbortSignal,
): Promise<FittedMusic> {
  const settings = readGeneratedMusicId(media.attribution)
  if (!settings) return fitRecordedMusic(media, targetSeconds, signal)
  const { style, energy, ending, seed, durationSeconds } = settings
  // Settings of 30 s serve a target of 30.01 s as they are, while 30.05 s is composed anew.
  if (Math.abs(durationSeconds - targetSeconds) < SAME_LENGTH) {
    const analysis = await analyseMusic(media, signal)
    return {
      file: null,
      attribution: media.attribution!,
      duration: analysis.duration,
      loudness: loudnessInMix(analysis),
      ...withFinalHit(gridTimes(settings)),
      how: 'It has the length already',
    }
  }
  const request = { style, energy, ending, seed, durationSeconds: targetSeconds }
  // The grid is taken out of the result, as it is returned as beats and downbeats instead.
  const { grid, ...made } = await composeMusic(request, signal)
  return { ...made, ...withFinalHit(grid), how: `Composed again for ${targetSeconds.toFixed(2)} s` }
}

/** The last bar has only its first beat. */
function withFinalHit({ beats, downbeats, finalHit }: ReturnType<typeof gridTimes>) {
  return { beats: [...beats, finalHit], downbeats: [...downbeats, finalHit] }
}

async function fitRecordedMusic(
  media: MediaMetadata,
  targetSeconds: number,
  signal: AbortSignal,
): Promise<FittedMusic> {
  const { id, fileName, attribution = {} } = media
  const analysis = await analyseMusic(media, signal)
  const segments = fitExistingMusic(analysis, targetSeconds)
  // Beats move with the segments they lie in, so they are mapped from the source to the fitted
  // times.
  const fitted = {
    attribution,
    duration: targetSeconds,
    beats: fittedTimes(analysis.beats, segments, targetSeconds),
    downbeats: fittedTimes(analysis.downbeats, segments, targetSeconds),
  }
  const [first, ...joined] = segments
  // One segment from the very start means that nothing is cut off in front or joined, so no new
  // file is made.
  if (first?.sourceStart === 0 && joined.length === 0) {
    const how = 'It has about the length already'
    return { ...fitted, file: null, loudness: loudnessInMix(analysis), how }
  }
  const { wav, loudness, discard } = await fitSound(id, segments, targetSeconds, signal)
  // Drops the last extension alone: "song.live.mp3" fitted to 29.6 s becomes "song.live-30s.wav".
  const stem = fileName.replace(/\.[^.]+$/, '')
  return {
    ...fitted,
    file: new File([wav], `${stem}-${Math.round(targetSeconds)}s.wav`, { type: wav.type }),
    loudness,
    discard,
    how: describeCuts(segments.length, analysis.downbeats.length > 2),
  }
}

async function analyseMusic(
  { id, fileName }: MediaMetadata,
  signal: AbortSignal,
): Promise<TrackAnalysisSummary> {
  return readAudioAnalysis(id, signal).catch((error: unknown) => {
    // A cancelled call must stay a cancellation and not be told as a file that needs relinking.
    if (signal.aborted) throw error
    return refuseInvalid(`${outsideText(fileName)} could not be opened. Relink it and retry.`)
  })
}

/** A lone channel plays on both sides. */
function loudnessInMix({ loudness, channels }: TrackAnalysisSummary): MusicLoudness {
  const gain = channels === 1 ? BOTH_SIDES_DB : 0
  // Null means no level and has to stay so, since null plus the gain would count as 0. A mono
  // track at -17 becomes about -14.
  const raised = (level: number | null) => (level === null ? null : level + gain)
  const { integratedLufs, maxMomentaryLufs } = loudness
  return { integratedLufs: raised(integratedLufs), maxMomentaryLufs: raised(maxMomentaryLufs) }
}

function describeCuts(segmentCount: number, hasBars: boolean): string {
  // A single segment that began at 0 has returned before, so this one starts later in the source.
  if (segmentCount === 1) return 'Begun later, with its own ending'
  const where = hasBars ? 'on its bar lines' : 'where it sounds alike, as no steady beat was heard'
  // Two segments meet at one joint; from three on it is called a loop.
  return segmentCount > 2 ? `Looped ${where}, with its own ending` : `Joined ${where}, with its own ending`
}
