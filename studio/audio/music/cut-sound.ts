/*
 * Renders the segments of a request into new channels of one fixed length, then returns them as a
 * WAV together with the loudness measured on the same samples.
 */
import { encodeWav } from '@/base/wav'
import { playedLoudness } from '../loudness/loudness-meter'
import type { CutSound, CutSoundRequest } from '../records'
import { mixLoopSegment } from './loop-segment'

/** Lays stretches of a sound one after the other, each taking over from the one before. */
export function cutSound({ channels: source, sampleRate, seconds, segments }: CutSoundRequest): CutSound {
  // Whole samples, so the WAV's duration comes from this length and not from `seconds`.
  const length = Math.round(seconds * sampleRate)
  const channels = source.map(() => new Float32Array(length))
  for (const [index, segment] of segments.entries()) {
    // The first segment has none before it to take over from.
    mixLoopSegment(source, channels, sampleRate, segment, index > 0)
  }
  const wav = encodeWav({
    sampleRate,
    numberOfChannels: channels.length,
    length,
    duration: length / sampleRate,
    getChannelData: (channel) => channels[channel]!,
  })
  return { wav, loudness: playedLoudness(channels, sampleRate) }
}
