import { loudnessOfChannels } from '../loudness/loudness-meter'
import type { SoundSummaryOptions } from '../records'
import { findHit } from './sound-hits'

/** Levels are null in silence, times are seconds of the source. */
export interface SoundSummary {
  durationSeconds: number
  peakDb: number | null
  rmsDb: number | null
  loudnessLufs: number | null
  maxMomentaryLufs: number | null
  truePeakDbtp: number | null
  loudnessRangeLu: number | null
  hit: { onsetSeconds: number; peakSeconds: number } | null
  soundStartSeconds: number | null
  soundEndSeconds: number | null
  silences: { startSeconds: number; endSeconds: number }[]
  silencesTruncated: boolean
}

const WINDOW_SECONDS = 0.01
const MOST_SILENCES = 200

/** How loud a sound is, where it begins and ends, and its pauses. */
export function summarizeAudio(
  channels: readonly Float32Array[],
  sampleRate: number,
  { offsetSeconds = 0, silenceDb, minSilenceSeconds }: SoundSummaryOptions,
): SoundSummary {
  const length = channels[0]?.length ?? 0
  const duration = length / sampleRate
  const toSource = (seconds: number) => roundTo(offsetSeconds + Math.min(seconds, duration), 3)
  const windowLength = Math.max(1, Math.round(WINDOW_SECONDS * sampleRate))
  const { peak, windows } = measureWindows(channels, windowLength)
  const { integratedLufs, maxMomentaryLufs, truePeakDbtp, loudnessRangeLu } = loudnessOfChannels(
    channels,
    sampleRate,
  )
  const threshold = 10 ** (silenceDb / 10)
  const isLoud = windows.map(({ energy, samples }) => energy / samples >= threshold)
  const timeOf = (window: number) => (window * windowLength) / sampleRate
  const silences = quietRuns(isLoud)
    .map(([from, to]) => [timeOf(from), Math.min(duration, timeOf(to))] as const)
    .filter(([start, end]) => end - start >= minSilenceSeconds - 1e-9)
  const [first, last] = [isLoud.indexOf(true), isLoud.lastIndexOf(true)]
  const energy = windows.reduce((sum, window) => sum + window.energy, 0)
  const hit = findHit(channels, sampleRate)
  return {
    durationSeconds: roundTo(duration, 3),
    peakDb: toDecibels(peak ** 2),
    rmsDb: length > 0 ? toDecibels(energy / (length * channels.length)) : null,
    loudnessLufs: integratedLufs,
    maxMomentaryLufs,
    truePeakDbtp,
    loudnessRangeLu,
    hit: hit && { onsetSeconds: toSource(hit.onsetSeconds), peakSeconds: toSource(hit.peakSeconds) },
    soundStartSeconds: first < 0 ? null : toSource(timeOf(first)),
    soundEndSeconds: first < 0 ? null : toSource(timeOf(last + 1)),
    silences: silences.slice(0, MOST_SILENCES).map(([start, end]) => ({
      startSeconds: toSource(start),
      endSeconds: toSource(end),
    })),
    silencesTruncated: silences.length > MOST_SILENCES,
  }
}

/** The energy of all channels together, window by window. */
function measureWindows(channels: readonly Float32Array[], size: number) {
  const length = channels[0]?.length ?? 0
  let peak = 0
  const windows = Array.from({ length: Math.ceil(length / size) }, (_, window) => {
    const end = Math.min(length, (window + 1) * size)
    let energy = 0
    for (const channel of channels) {
      for (let at = window * size; at < end; at++) {
        const sample = channel[at]!
        energy += sample * sample
        if (Math.abs(sample) > peak) peak = Math.abs(sample)
      }
    }
    return { energy, samples: (end - window * size) * channels.length }
  })
  return { peak, windows }
}

/** Windows from and to, the second excluded. */
function quietRuns(isLoud: readonly boolean[]): [from: number, to: number][] {
  const runs: [number, number][] = []
  for (const [window, loud] of isLoud.entries()) {
    if (loud) continue
    const last = runs.at(-1)
    if (last?.[1] === window) last[1]++
    else runs.push([window, window + 1])
  }
  return runs
}

function toDecibels(power: number): number | null {
  return power > 0 ? roundTo(10 * Math.log10(power), 1) : null
}

function roundTo(value: number, decimals: number): number {
  return Math.round(value * 10 ** decimals) / 10 ** decimals
}
