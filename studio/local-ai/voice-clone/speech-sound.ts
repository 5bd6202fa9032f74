import { makeWavHeader } from '@/base/wav'
import type { SerializedAudioChunk } from './tts-messages'

const FLOAT_BYTES = 4

/** The chunks one after the other; a channel that a later chunk lacks is silent there. */
export function mergeSpeechChunks(chunks: readonly SerializedAudioChunk[]): {
  channels: Float32Array<ArrayBuffer>[]
  sampleRate: number
} {
  const sounding = chunks.filter(({ buffers }) => buffers.length > 0)
  const [first] = sounding
  const channelCount = first?.channels || first?.buffers.length || 0
  const lengths = sounding.map(({ buffers }) => buffers[0]!.byteLength / FLOAT_BYTES)
  const channels = Array.from({ length: channelCount }, (_, channel) => {
    const merged = new Float32Array(lengths.reduce((sum, length) => sum + length, 0))
    let at = 0
    for (const [index, { buffers }] of sounding.entries()) {
      if (buffers[channel]) merged.set(new Float32Array(buffers[channel]), at)
      at += lengths[index]!
    }
    return merged
  })
  return { channels, sampleRate: sounding.find(({ sampleRate }) => sampleRate > 0)?.sampleRate ?? 0 }
}

/** A voice needs one channel. */
export function mixToMono(channels: readonly Float32Array<ArrayBuffer>[]): Float32Array<ArrayBuffer> {
  const [first = new Float32Array()] = channels
  if (channels.length < 2) return first
  return first.map((_, at) => channels.reduce((sum, samples) => sum + samples[at]!, 0) / channels.length)
}

/** One channel of floats: the parts one after the other, as they are. */
export function encodeWavFloat32(parts: readonly Float32Array<ArrayBuffer>[], sampleRate: number): Blob {
  const length = parts.reduce((sum, part) => sum + part.length, 0)
  // A float takes the room of a 16-bit sample in each of two channels.
  const header = new DataView(makeWavHeader(2, length, sampleRate))
  header.setUint16(20, 3, true) // floats
  header.setUint16(22, 1, true)
  header.setUint16(34, 8 * FLOAT_BYTES, true)
  return new Blob([header, ...parts], { type: 'audio/wav' })
}
