import type { CachedWaveform } from '@/media/records'

interface WaveformSource {
  /** Frames of the timeline, as the next. */
  from: number
  durationInFrames: number
  /** Frames of the source. */
  sourceStart: number
  sourceFps: number
  speed: number
}

/** Adds a sound to those of a timeline, by its power. */
export function addToWaveform(
  { peaks: mix, sampleRate: rate }: Pick<CachedWaveform, 'peaks' | 'sampleRate'>,
  { from, durationInFrames, sourceStart, sourceFps, speed }: WaveformSource,
  { peaks, sampleRate, stereo }: Pick<CachedWaveform, 'peaks' | 'sampleRate' | 'stereo'>,
  fps: number,
): void {
  const first = Math.max(0, Math.floor((from / fps) * rate))
  const end = Math.min(mix.length, first + Math.max(0, Math.ceil((durationInFrames / fps) * rate)))
  for (let bin = first; bin < end; bin++) {
    const seconds = sourceStart / sourceFps + ((bin - first) / rate) * speed
    const at = Math.floor(seconds * sampleRate)
    const peak = stereo ? Math.max(peaks[at * 2]!, peaks[at * 2 + 1]!) : peaks[at]
    if (peak) mix[bin] = Math.min(1, Math.sqrt(mix[bin]! ** 2 + peak ** 2))
  }
}
