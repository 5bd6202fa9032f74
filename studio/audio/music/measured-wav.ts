/*
 * Encodes samples held in memory as a WAV blob and measures their loudness; it needs at least one
 * channel, and the first one's length goes into the header.
 */
import { makeWavHeader, wavSamples } from '@/base/wav'
import { PlayedLoudness } from '../loudness/loudness-meter'
import type { MeasuredWav } from '../records'

export function encodeMeasuredWav(channels: readonly Float32Array[], sampleRate: number): MeasuredWav {
  const meter = new PlayedLoudness(sampleRate, channels.length)
  meter.push(channels)
  const header = makeWavHeader(channels.length, channels[0]!.length, sampleRate)
  return { wav: new Blob([header, wavSamples(channels)], { type: 'audio/wav' }), loudness: meter.summary() }
}
