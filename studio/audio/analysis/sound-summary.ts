/*
 * Sums up a sound in one record of levels, strike, edges and pauses, either in one call or piece
 * by piece. Every piece goes to three meters at once: energy windows for the RMS level, the edges
 * and the pauses, a level trace for the hit, and a loudness meter for the rest. Nothing is judged
 * until the end, when the windows are sorted into loud and quiet ones. Times are counted from the
 * first pushed sample and moved by the offset last.
 */
import { LoudnessMeter } from '../loudness/loudness-meter'
import type { SoundSummaryOptions } from '../records'
import { EnergyWindows } from './energy-windows'
import { LevelTrace } from './sound-hits'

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
  options: SoundSummaryOptions,
): SoundSummary {
  const meter = new SoundSummaryMeter(sampleRate, channels.length, options)
  meter.push(channels)
  return meter.finish()
}

/** The same of a sound that comes piece by piece. */
export class SoundSummaryMeter {
  private readonly windowLength: number
  private readonly windows: EnergyWindows
  private readonly levels: LevelTrace
  private readonly loudness: LoudnessMeter
  private frames = 0

  constructor(
    private readonly sampleRate: number,
    private readonly channelCount: number,
    private readonly options: SoundSummaryOptions,
  ) {
    // Rounded to whole samples, so a window can differ a little from 10 ms: 11025 Hz gives 110
    // samples. Times are therefore worked out from this length and not from the constant.
    this.windowLength = Math.max(1, Math.round(WINDOW_SECONDS * sampleRate))
    this.windows = new EnergyWindows(this.windowLength)
    this.levels = new LevelTrace(sampleRate)
    this.loudness = new LoudnessMeter(sampleRate, channelCount)
  }

  push(channels: readonly Float32Array[]): void {
    this.windows.push(channels)
    this.levels.push(channels)
    this.loudness.push(channels)
    this.frames += channels[0]?.length ?? 0
  }

  finish(): SoundSummary {
    const { sampleRate, channelCount, windows, frames } = this
    const { offsetSeconds = 0, silenceDb, minSilenceSeconds } = this.options
    const duration = frames / sampleRate
    // The cut to the duration comes before the offset, because the last window may reach past the
    // end of the sound.
    const toSource = (seconds: number) => roundTo(offsetSeconds + Math.min(seconds, duration), 3)
    const { integratedLufs, maxMomentaryLufs, truePeakDbtp, loudnessRangeLu, samplePeakDbfs } =
      this.loudness.summary()
    // Decibels become mean power, so the energies need no logarithm: −40 dB is 0.0001.
    const threshold = 10 ** (silenceDb / 10)
    const isLoud = windows.energies.map(
      (energy, window) => energy / (windows.framesOf(window) * channelCount) >= threshold,
    )
    const timeOf = (window: number) => (window * this.windowLength) / sampleRate
    // Pauses at either end count too. The tiny allowance keeps a pause of exactly the shortest
    // length, which the subtraction may leave a hair too short.
    const silences = quietRuns(isLoud)
      .map(([from, to]) => [timeOf(from), Math.min(duration, timeOf(to))] as const)
      .filter(([start, end]) => end - start >= minSilenceSeconds - 1e-9)
    // Without a loud window both are −1, so testing the first is enough for both edges.
    const [first, last] = [isLoud.indexOf(true), isLoud.lastIndexOf(true)]
    const energy = windows.energies.reduce((sum, part) => sum + part, 0)
    const hit = this.levels.findHit()
    return {
      durationSeconds: roundTo(duration, 3),
      peakDb: samplePeakDbfs === null ? null : roundTo(samplePeakDbfs, 1),
      rmsDb: energy > 0 ? roundTo(10 * Math.log10(energy / (frames * channelCount)), 1) : null,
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
}

/** Windows from and to, the second excluded. */
function quietRuns(isLoud: readonly boolean[]): [from: number, to: number][] {
  const runs: [number, number][] = []
  for (const [window, loud] of isLoud.entries()) {
    if (loud) continue
    const last = runs.at(-1)
    // A run grows while its excluded end is the window at hand: quiet, quiet, loud, quiet gives
    // [0, 2] and [3, 4].
    if (last?.[1] === window) last[1]++
    else runs.push([window, window + 1])
  }
  return runs
}

function roundTo(value: number, decimals: number): number {
  return Math.round(value * 10 ** decimals) / 10 ** decimals
}
