import type { CachedWaveform } from '@/media/records'

interface WaveformSource {
  mediaId: string
  /** Frames of the timeline, as the next. */
  from: number
  durationInFrames: number
  /** Frames of the source. */
  sourceStart: number
  sourceFps: number
  speed: number
}

/** Several sounds as one, added by their power. */
export function mixWaveformPeaks({
  sources,
  waveformsByMediaId,
  durationInFrames,
  fps,
}: {
  sources: readonly WaveformSource[]
  waveformsByMediaId: ReadonlyMap<string, Pick<CachedWaveform, 'peaks' | 'sampleRate' | 'stereo'>>
  durationInFrames: number
  fps: number
}): { peaks: Float32Array; sampleRate: number } {
  const sounding = sources.flatMap((source) => {
    const waveform = waveformsByMediaId.get(source.mediaId)
    return waveform && waveform.peaks.length > 0 && waveform.sampleRate > 0
      ? [{ ...source, ...waveform }]
      : []
  })
  const rate = Math.max(1, ...sounding.map(({ sampleRate }) => sampleRate))
  const mix = new Float32Array(Math.max(1, Math.ceil((durationInFrames / fps) * rate)))
  for (const source of sounding) {
    const {
      peaks,
      sampleRate,
      stereo,
      from,
      sourceStart,
      sourceFps,
      speed,
      durationInFrames: length,
    } = source
    const first = Math.max(0, Math.floor((from / fps) * rate))
    const end = Math.min(mix.length, first + Math.max(0, Math.ceil((length / fps) * rate)))
    for (let bin = first; bin < end; bin++) {
      const seconds = sourceStart / sourceFps + ((bin - first) / rate) * speed
      const at = Math.floor(seconds * sampleRate)
      const peak = stereo ? Math.max(peaks[at * 2]!, peaks[at * 2 + 1]!) : peaks[at]
      if (peak) mix[bin] = Math.min(1, Math.hypot(mix[bin]!, peak))
    }
  }
  return { peaks: mix, sampleRate: rate }
}
