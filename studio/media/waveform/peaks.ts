import type { CachedWaveform } from '../records'

/** Peaks of a sound; left and right in turn when it has more than one channel. */
export interface SoundPeaks {
  peaks: Float32Array<ArrayBuffer>
  /** Peaks a second and channel. */
  sampleRate: number
  /** Seconds of the medium. */
  duration: number
  /** Of the source. */
  channels: number
}

export type WaveformLevel = Pick<SoundPeaks, 'peaks' | 'sampleRate'>

/** Peaks a second of what is stored, finest first. Whole numbers, as files keep them. */
export const WAVEFORM_LEVEL_RATES = [200, 50, 10] as const
export const WAVEFORM_STORAGE_RATE = 200
export const WAVEFORM_OVERVIEW_RATE = 10

/** Values that one moment takes in a list of peaks. */
export function peakWidth(channels: number): 1 | 2 {
  return channels >= 2 ? 2 : 1
}

/**
 * Raises the peaks to the loudest sample of each. Peak i covers the samples from floor(i · samplesPerPeak) on, counted
 * from the start of the medium.
 */
export function foldPeaks(
  peaks: Float32Array,
  channels: readonly Float32Array[],
  firstSample: number,
  samplesPerPeak: number,
): void {
  const width = channels.length
  const lastSample = firstSample + (channels[0]?.length ?? 0)
  const firstPeak = Math.max(0, Math.floor(firstSample / samplesPerPeak))
  const endPeak = Math.min(peaks.length / width, Math.ceil(lastSample / samplesPerPeak) + 1)
  for (let peak = firstPeak; peak < endPeak; peak++) {
    const from = Math.max(firstSample, Math.floor(peak * samplesPerPeak)) - firstSample
    const to = Math.min(lastSample, Math.floor((peak + 1) * samplesPerPeak)) - firstSample
    for (let channel = 0; channel < width; channel++) {
      const samples = channels[channel]!
      let loudest = peaks[peak * width + channel]!
      for (let at = from; at < to; at++) {
        const level = Math.abs(samples[at]!)
        if (level > loudest) loudest = level
      }
      peaks[peak * width + channel] = loudest
    }
  }
}

function computeMaxPeak(peaks: Float32Array): number {
  let loudest = 0
  for (const peak of peaks) if (peak > loudest) loudest = peak
  return loudest
}

/** The loudest becomes 1; silence stays. */
export function normalizePeaks(peaks: Float32Array): void {
  const loudest = computeMaxPeak(peaks)
  if (loudest > 0) for (let at = 0; at < peaks.length; at++) peaks[at]! /= loudest
}

export function makeCachedWaveform(sound: SoundPeaks, isComplete: boolean): CachedWaveform {
  const { peaks, sampleRate, duration, channels } = sound
  const stereo = peakWidth(channels) === 2
  return { peaks, sampleRate, duration, channels, stereo, maxPeak: computeMaxPeak(peaks), isComplete }
}

/** The same sound at every stored rate; a source that is coarser stands for itself. */
export function generateMultiResolution(
  peaks: Float32Array<ArrayBuffer>,
  sourceRate: number,
  duration: number,
  channels = 1,
): WaveformLevel[] {
  return WAVEFORM_LEVEL_RATES.map((rate) =>
    rate >= sourceRate
      ? { sampleRate: sourceRate, peaks }
      : { sampleRate: rate, peaks: coarsen(peaks, sourceRate / rate, Math.ceil(duration * rate), channels) },
  )
}

function coarsen(
  source: Float32Array,
  ratio: number,
  frameCount: number,
  channels: number,
): Float32Array<ArrayBuffer> {
  const width = peakWidth(channels)
  const sourceFrames = source.length / width
  const peaks = new Float32Array(frameCount * width)
  for (let frame = 0; frame < frameCount; frame++) {
    const end = Math.min(Math.floor((frame + 1) * ratio), sourceFrames)
    for (let at = Math.floor(frame * ratio); at < end; at++) {
      for (let channel = 0; channel < width; channel++) {
        const index = frame * width + channel
        peaks[index] = Math.max(peaks[index]!, source[at * width + channel]!)
      }
    }
  }
  return peaks
}
