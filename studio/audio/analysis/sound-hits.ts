import type { DecodedBuffer } from '@/base/wav'
import { playedLoudness } from '../loudness/loudness-meter'
import { mixDown, powerToLevel } from './sound-frames'

/** When a sound strikes and when it is loudest, and how loud it is. */
export interface SoundMeasure {
  /** Seconds of the whole source; null in silence. */
  onsetSeconds: number | null
  peakSeconds: number | null
  momentaryLufs: number | null
  integratedLufs: number | null
}

const HOP_SECONDS = 0.005
const SMOOTHED_HOPS = 5
const SILENT_PEAK_DB = -65
/** The first moment within this of the loudest one is the hit. */
const HIT_RANGE_DB = 6
const REACH_HOPS = 6
/** The sound before an onset lies so far below it, or dips in between. */
const ONSET_DROP_DB = 15
const DIP_DROP_DB = 9
const DIP_RISE_DB = 3
const MOMENTARY_SECONDS = 0.4
/** A sound is over when it stays so far below its peak. */
const DECAY_DB = 45
const LOWEST_HEARD_DB = -70
const PAUSE_SECONDS = 0.25
const DECAY_ROOM_SECONDS = 0.05

export function measureHitInRange(
  sound: DecodedBuffer,
  { startSeconds, endSeconds }: { startSeconds: number; endSeconds: number },
): SoundMeasure {
  const { sampleRate, numberOfChannels, length } = sound
  const from = Math.max(0, Math.floor(startSeconds * sampleRate))
  const to = Math.min(length, Math.ceil(endSeconds * sampleRate))
  const channels = Array.from({ length: numberOfChannels }, (_, channel) => {
    return sound.getChannelData(channel).subarray(from, to)
  })
  const hit = findHit(channels, sampleRate)
  const { maxMomentaryLufs, integratedLufs } = playedLoudness(channels, sampleRate)
  return {
    onsetSeconds: hit && startSeconds + hit.onsetSeconds,
    peakSeconds: hit && startSeconds + hit.peakSeconds,
    momentaryLufs: maxMomentaryLufs ?? shortLoudness(channels, sampleRate),
    integratedLufs,
  }
}

/** The stretch around a hit in which it is heard, from its rise to the end of its decay. */
export function soundAroundHit(
  sound: DecodedBuffer,
  { onsetSeconds, peakSeconds }: Pick<SoundMeasure, 'onsetSeconds' | 'peakSeconds'>,
): { startSeconds: number; endSeconds: number } {
  const { sampleRate, numberOfChannels, duration } = sound
  const channels = Array.from({ length: numberOfChannels }, (_, channel) => sound.getChannelData(channel))
  const hop = Math.max(1, Math.round(HOP_SECONDS * sampleRate))
  const levels = levelEnvelope(channels, hop)
  const toIndex = (seconds: number | null) =>
    Math.min(levels.length - 1, Math.round(((seconds ?? 0) * sampleRate) / hop))
  const peak = toIndex(peakSeconds)
  const threshold = Math.max(LOWEST_HEARD_DB, levels[peak]! - DECAY_DB)
  const pause = Math.round(PAUSE_SECONDS / HOP_SECONDS)
  const edgeFrom = (start: number, step: 1 | -1) => {
    let edge = start
    for (let at = start; at >= 0 && at < levels.length && Math.abs(at - edge) <= pause; at += step) {
      if (levels[at]! >= threshold) edge = at
    }
    return edge
  }
  return {
    startSeconds: Math.max(0, (edgeFrom(toIndex(onsetSeconds), -1) * hop) / sampleRate),
    endSeconds: Math.min(duration, ((edgeFrom(peak, 1) + 2) * hop) / sampleRate + DECAY_ROOM_SECONDS),
  }
}

/** Seconds from the first sample; null in silence. */
export function findHit(
  channels: readonly Float32Array[],
  sampleRate: number,
): { onsetSeconds: number; peakSeconds: number } | null {
  const hop = Math.max(1, Math.round(HOP_SECONDS * sampleRate))
  const levels = levelEnvelope(channels, hop)
  const smoothed = levels.map((_, index) => {
    const reach = (SMOOTHED_HOPS - 1) / 2
    const near = levels.slice(Math.max(0, index - reach), index + reach + 1)
    return near.reduce((sum, level) => sum + level, 0) / near.length
  })
  const peakLevel = smoothed.reduce((most, level) => Math.max(most, level), Number.NEGATIVE_INFINITY)
  if (peakLevel <= SILENT_PEAK_DB) return null
  const peak = smoothed.indexOf(peakLevel)
  let hit = smoothed.findIndex((level) => level >= peakLevel - HIT_RANGE_DB)
  while (hit < peak && smoothed[hit + 1]! >= smoothed[hit]!) hit++

  let strongest = hit
  for (let at = Math.max(0, hit - REACH_HOPS); at <= Math.min(levels.length - 1, hit + REACH_HOPS); at++) {
    if (levels[at]! > levels[strongest]!) strongest = at
  }
  const top = levels[strongest]!
  let onset = strongest
  while (onset > 0) {
    const before = levels[onset - 1]!
    const isDip = before < top - DIP_DROP_DB && (levels[onset - 2] ?? before) > before + DIP_RISE_DB
    if (before < top - ONSET_DROP_DB || isDip) break
    onset--
  }
  const toSeconds = (index: number) => Math.round(((index * hop) / sampleRate) * 10_000) / 10_000
  return { onsetSeconds: toSeconds(onset), peakSeconds: toSeconds(peak) }
}

/** Each value covers two hops. */
function levelEnvelope(channels: readonly Float32Array[], hop: number): number[] {
  const mono = mixDown(channels)
  return Array.from({ length: Math.ceil(mono.length / hop) }, (_, index) => {
    const part = mono.subarray(index * hop, (index + 2) * hop)
    return powerToLevel(part.reduce((sum, sample) => sum + sample * sample, 0) / part.length)
  })
}

/** Of a sound that is over before the meter has its first value. */
function shortLoudness(channels: readonly Float32Array[], sampleRate: number): number | null {
  const length = Math.ceil(MOMENTARY_SECONDS * sampleRate)
  const padded = channels.map((samples) => {
    const longer = new Float32Array(length)
    longer.set(samples.subarray(0, length))
    return longer
  })
  return playedLoudness(padded, sampleRate).maxMomentaryLufs
}
