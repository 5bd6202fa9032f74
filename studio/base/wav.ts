/** Decoded sound; an `AudioBuffer` is one too. */
export interface DecodedBuffer {
  sampleRate: number
  numberOfChannels: number
  /** Frames. */
  length: number
  /** Seconds. */
  duration: number
  getChannelData(channel: number): Float32Array
}

const HEADER_BYTES = 44
const SAMPLE_BYTES = 2
const MOST_DATA_BYTES = 0xffffffff - HEADER_BYTES

/** 16 bits, one or two channels; further channels are left out. */
export function encodeWav(buffer: DecodedBuffer): Blob {
  const channelCount = Math.min(2, Math.max(1, buffer.numberOfChannels))
  const header = makeWavHeader(channelCount, buffer.length, buffer.sampleRate)
  const channels = Array.from({ length: channelCount }, (_, channel) => buffer.getChannelData(channel))
  return new Blob([header, wavSamples(channels)], { type: 'audio/wav' })
}

/** What comes behind the header. */
export function wavSamples(channels: readonly Float32Array[]): Int16Array<ArrayBuffer> {
  const count = channels.length
  const file = new Int16Array(count * (channels[0]?.length ?? 0))
  for (const [channel, samples] of channels.entries()) {
    for (let frame = 0; frame < samples.length; frame++) {
      const value = Math.round(samples[frame]! * 0x8000)
      file[frame * count + channel] = Math.min(0x7fff, Math.max(-0x8000, value))
    }
  }
  return file
}

/** A whole file of silence: the header and room for the samples. */
export function writeWavHeader(channelCount: number, frames: number, sampleRate: number): ArrayBuffer {
  const file = new Uint8Array(HEADER_BYTES + frames * channelCount * SAMPLE_BYTES)
  file.set(new Uint8Array(makeWavHeader(channelCount, frames, sampleRate)))
  return file.buffer
}

/** What comes before the samples. Beyond 4 GB players go by the length of the file. */
export function makeWavHeader(channelCount: number, frames: number, sampleRate: number): ArrayBuffer {
  const frameBytes = channelCount * SAMPLE_BYTES
  const dataBytes = Math.min(frames * frameBytes, MOST_DATA_BYTES)
  const header = new ArrayBuffer(HEADER_BYTES)
  const view = new DataView(header)
  writeText(view, 0, 'RIFF')
  view.setUint32(4, HEADER_BYTES - 8 + dataBytes, true)
  writeText(view, 8, 'WAVEfmt ')
  view.setUint32(16, 16, true)
  view.setUint16(20, 1, true) // PCM
  view.setUint16(22, channelCount, true)
  view.setUint32(24, sampleRate, true)
  view.setUint32(28, sampleRate * frameBytes, true)
  view.setUint16(32, frameBytes, true)
  view.setUint16(34, SAMPLE_BYTES * 8, true)
  writeText(view, 36, 'data')
  view.setUint32(40, dataBytes, true)
  return header
}

function writeText(view: DataView, offset: number, text: string): void {
  for (let index = 0; index < text.length; index++) view.setUint8(offset + index, text.charCodeAt(index))
}
