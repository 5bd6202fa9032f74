import { ALL_FORMATS, AudioBufferSink, Input } from 'mediabunny'
import type { CachedWaveform } from '../records'
import { mediaSourceOfUrl } from '../workers/media-source'

const RATE = 200

const waveforms = new Map<string, Promise<CachedWaveform>>()
const listeners = new Map<string, Set<(waveform: CachedWaveform) => void>>()

/** Peaks of a media's sound. */
export const waveformService = {
  getWaveform(mediaId: string, src: string): Promise<CachedWaveform> {
    const known = waveforms.get(mediaId)
    if (known) return known
    const made = makeWaveform(src)
    waveforms.set(mediaId, made)
    made.then(
      (waveform) => {
        for (const listener of listeners.get(mediaId) ?? []) listener(waveform)
      },
      () => waveforms.delete(mediaId),
    )
    return made
  },

  prefetch(mediaId: string, src: string): void {
    this.getWaveform(mediaId, src).catch(() => {})
  },

  subscribe(mediaId: string, listener: (waveform: CachedWaveform) => void): () => void {
    const known = listeners.get(mediaId) ?? new Set()
    listeners.set(mediaId, known.add(listener))
    return () => known.delete(listener)
  },

  async clearMedia(mediaId: string): Promise<void> {
    waveforms.delete(mediaId)
  },
}

async function makeWaveform(src: string): Promise<CachedWaveform> {
  const input = new Input({ source: mediaSourceOfUrl(src), formats: ALL_FORMATS })
  try {
    const duration = await input.computeDuration()
    const track = await input.getPrimaryAudioTrack()
    const peaks = new Float32Array(Math.ceil(duration * RATE))
    let channels = 1
    for await (const { buffer, timestamp } of track ? new AudioBufferSink(track).buffers() : []) {
      channels = buffer.numberOfChannels
      const samples = buffer.getChannelData(0)
      samples.forEach((sample, index) => {
        const at = Math.floor((timestamp + index / buffer.sampleRate) * RATE)
        if (at >= 0 && at < peaks.length) peaks[at] = Math.max(peaks[at]!, Math.abs(sample))
      })
    }
    const maxPeak = peaks.reduce((loudest, peak) => Math.max(loudest, peak), 0)
    return { peaks, sampleRate: RATE, duration, channels, stereo: false, maxPeak, isComplete: true }
  } finally {
    input.dispose()
  }
}
