import { clamp } from '@/base/clamp'
import type { SourceRange } from '@/storage/records'
import type { LevelTrack } from './quiet-pauses'

/** Lengths are milliseconds, levels dBFS. */
export interface SilenceSettings {
  /** By the sound itself, or by the pauses between the words of the transcript. */
  mode: 'signal' | 'speech'
  windowMs: number
  smoothingMs: number
  /** Takes both thresholds from the sound instead. */
  autoThresholds: boolean
  /** At or below it a window is quiet. */
  silenceThresholdDb: number
  /** At or above it a window ends a silence. */
  audioThresholdDb: number
  minSilenceMs: number
  /** A shorter sound, such as a click, ends no silence. */
  minAudioMs: number
  /** Silence that stays after a sound, and before the next. */
  paddingStartMs: number
  paddingEndMs: number
}

/** The levels at these shares of the quietest to the loudest window stand for the room and for the voice. */
const ROOM_SHARE = 0.2
const VOICE_SHARE = 0.65

/** Source seconds, span by span. */
export function findSilences(
  level: LevelTrack,
  spans: readonly SourceRange[],
  settings: SilenceSettings,
): SourceRange[] {
  return spans.flatMap((span) => findSilencesInSpan(level, span, settings))
}

/** What lies between the two thresholds neither begins nor ends a silence, so that a breath does not flicker. */
function findSilencesInSpan(
  { hopSeconds, db }: LevelTrack,
  span: SourceRange,
  settings: SilenceSettings,
): SourceRange[] {
  const toHops = (seconds: number) => Math.round(seconds / hopSeconds)
  const first = toHops(span.start)
  const hops = db.subarray(first, toHops(span.end))
  if (hops.length === 0) return []
  const windowHops = Math.max(1, toHops(settings.windowMs / 1000))
  const levels = smoothLevels(measureWindows(hops, windowHops), settings)
  const { silence, audio } = thresholdsFor(levels, settings)
  const [minSilence, minAudio] = [toHops(settings.minSilenceMs / 1000), toHops(settings.minAudioMs / 1000)]

  const found: SourceRange[] = []
  const emit = (from: number, to: number) => {
    const start = (first + from) * hopSeconds + settings.paddingStartMs / 1000
    const end = (first + to) * hopSeconds - settings.paddingEndMs / 1000
    if (end > start) found.push({ start, end })
  }
  let quietFrom: number | null = null
  let isSilent = false
  let loudFrom: number | null = null
  levels.forEach((rms, at) => {
    const start = at * windowHops
    const end = Math.min(hops.length, start + windowHops)
    if (!isSilent) {
      quietFrom = rms <= silence ? (quietFrom ?? start) : null
      isSilent = quietFrom !== null && end - quietFrom >= minSilence
      return
    }
    loudFrom = rms >= audio ? (loudFrom ?? start) : null
    if (loudFrom === null || end - loudFrom < minAudio) return
    emit(quietFrom!, loudFrom)
    quietFrom = null
    loudFrom = null
    isSilent = false
  })
  if (isSilent) emit(quietFrom!, hops.length)
  return found
}

/** As amplitudes. */
function measureWindows(hops: Float32Array, windowHops: number): Float64Array {
  return Float64Array.from({ length: Math.ceil(hops.length / windowHops) }, (_, at) => {
    const part = hops.subarray(at * windowHops, (at + 1) * windowHops)
    return Math.sqrt(part.reduce((sum, db) => sum + 10 ** (db / 10), 0) / part.length)
  })
}

/** A centred moving average of the power. */
function smoothLevels(
  levels: Float64Array,
  { smoothingMs, windowMs }: Pick<SilenceSettings, 'smoothingMs' | 'windowMs'>,
): Float64Array {
  const width = Math.max(1, Math.round(smoothingMs / windowMs))
  if (width === 1 || levels.length < 2) return levels
  const sums = new Float64Array(levels.length + 1)
  levels.forEach((rms, at) => {
    sums[at + 1] = sums[at]! + rms * rms
  })
  const before = Math.floor((width - 1) / 2)
  return levels.map((_, at) => {
    const from = Math.max(0, at - before)
    const to = Math.min(levels.length, at - before + width)
    return Math.sqrt(Math.max(0, sums[to]! - sums[from]!) / (to - from))
  })
}

/** As amplitudes. */
function thresholdsFor(
  levels: Float64Array,
  { autoThresholds, silenceThresholdDb, audioThresholdDb }: SilenceSettings,
): { silence: number; audio: number } {
  let [silence, audio] = [silenceThresholdDb, audioThresholdDb]
  if (autoThresholds) {
    const sorted = levels.map((rms) => 20 * Math.log10(Math.max(rms, 1e-6))).sort()
    const levelAt = (share: number) => sorted[Math.floor(share * (sorted.length - 1))]!
    const room = clamp(levelAt(ROOM_SHARE) + 4, -80, -20)
    const voice = clamp(Math.max(room + 6, levelAt(VOICE_SHARE) - 6), room + 3, -6)
    // A voice without a pause has no room to compare it with, and would be silence from end to end.
    if (levelAt(1) >= voice) [silence, audio] = [room, voice]
  }
  return { silence: 10 ** (silence / 20), audio: 10 ** (Math.max(audio, silence + 1) / 20) }
}
