import type { SourceRange } from '@/storage/records'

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

/** Decoded sound of a stretch of a source. */
export interface SoundSegment {
  channels: Float32Array<ArrayBuffer>[]
  /** Source time of the first sample. */
  offsetSeconds: number
  sampleRate: number
}

interface LevelWindow {
  startSample: number
  endSample: number
  rms: number
}

/** The levels at these shares of the quietest to the loudest window stand for the room and for the voice. */
const ROOM_SHARE = 0.2
const VOICE_SHARE = 0.65

/** Source seconds, segment by segment. */
export function findSilences(segments: readonly SoundSegment[], settings: SilenceSettings): SourceRange[] {
  return segments.flatMap((segment) =>
    findSilencesInSound(segment, settings).map(({ start, end }) => ({
      start: segment.offsetSeconds + start,
      end: segment.offsetSeconds + end,
    })),
  )
}

/**
 * Quiet stretches in seconds from the first sample. What lies between the two thresholds neither begins nor ends
 * one, so that a breath does not flicker.
 */
function findSilencesInSound(
  { channels, sampleRate }: SoundSegment,
  settings: SilenceSettings,
): SourceRange[] {
  const length = channels[0]?.length ?? 0
  if (length === 0 || !(sampleRate > 0)) return []
  const levels = smoothLevels(measureLevels(channels, sampleRate, settings), settings)
  const { silence, audio } = thresholdsFor(levels, settings)
  const toSamples = (milliseconds: number) => Math.round((milliseconds * sampleRate) / 1000)
  const [minSilence, minAudio] = [toSamples(settings.minSilenceMs), toSamples(settings.minAudioMs)]

  const found: SourceRange[] = []
  const emit = (from: number, to: number) => {
    const start = from + toSamples(settings.paddingStartMs)
    const end = to - toSamples(settings.paddingEndMs)
    if (end > start) found.push({ start: start / sampleRate, end: end / sampleRate })
  }
  let quietFrom: number | null = null
  let isSilent = false
  let loudFrom: number | null = null
  for (const { startSample, endSample, rms } of levels) {
    if (!isSilent) {
      quietFrom = rms <= silence ? (quietFrom ?? startSample) : null
      isSilent = quietFrom !== null && endSample - quietFrom >= minSilence
      continue
    }
    loudFrom = rms >= audio ? (loudFrom ?? startSample) : null
    if (loudFrom === null || endSample - loudFrom < minAudio) continue
    emit(quietFrom!, loudFrom)
    quietFrom = null
    loudFrom = null
    isSilent = false
  }
  if (isSilent) emit(quietFrom!, length)
  return found
}

function measureLevels(
  channels: readonly Float32Array[],
  sampleRate: number,
  { windowMs }: SilenceSettings,
): LevelWindow[] {
  const length = channels[0]!.length
  const size = Math.max(1, Math.round((windowMs / 1000) * sampleRate))
  const windows: LevelWindow[] = []
  for (let startSample = 0; startSample < length; startSample += size) {
    const endSample = Math.min(length, startSample + size)
    let power = 0
    for (const channel of channels) {
      for (let at = startSample; at < endSample; at++) power += channel[at]! ** 2
    }
    windows.push({
      startSample,
      endSample,
      rms: Math.sqrt(power / (channels.length * (endSample - startSample))),
    })
  }
  return windows
}

/** A centred moving average of the power. */
function smoothLevels(
  levels: LevelWindow[],
  { smoothingMs, windowMs }: Pick<SilenceSettings, 'smoothingMs' | 'windowMs'>,
): LevelWindow[] {
  const width = Math.max(1, Math.round(smoothingMs / windowMs))
  if (width === 1 || levels.length < 2) return levels
  const sums = new Float64Array(levels.length + 1)
  for (const [at, { rms }] of levels.entries()) sums[at + 1] = sums[at]! + rms * rms
  const before = Math.floor((width - 1) / 2)
  return levels.map((level, at) => {
    const from = Math.max(0, at - before)
    const to = Math.min(levels.length, at - before + width)
    return { ...level, rms: Math.sqrt(Math.max(0, sums[to]! - sums[from]!) / (to - from)) }
  })
}

/** As amplitudes. */
function thresholdsFor(
  levels: readonly LevelWindow[],
  { autoThresholds, silenceThresholdDb, audioThresholdDb }: SilenceSettings,
): { silence: number; audio: number } {
  let [silence, audio] = [silenceThresholdDb, audioThresholdDb]
  if (autoThresholds) {
    const sorted = levels.map(({ rms }) => 20 * Math.log10(Math.max(rms, 1e-6))).sort((a, b) => a - b)
    const levelAt = (share: number) => sorted[Math.floor(share * (sorted.length - 1))]!
    silence = clamp(levelAt(ROOM_SHARE) + 4, -80, -20)
    audio = clamp(Math.max(silence + 6, levelAt(VOICE_SHARE) - 6), silence + 3, -6)
  }
  return { silence: 10 ** (silence / 20), audio: 10 ** (Math.max(audio, silence + 1) / 20) }
}

function clamp(value: number, lowest: number, highest: number): number {
  return Math.min(highest, Math.max(lowest, value))
}
