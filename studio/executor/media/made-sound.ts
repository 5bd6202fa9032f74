import { encodeWav } from '@/base/wav'

/** The WAV file of samples that a tool made. */
export function soundFile(name: string, channels: readonly Float32Array[], sampleRate: number): File {
  const { length } = channels[0]!
  const wav = encodeWav({
    ...{ sampleRate, numberOfChannels: channels.length, length, duration: length / sampleRate },
    getChannelData: (channel) => channels[channel]!,
  })
  return new File([wav], `${name}.wav`, { type: 'audio/wav' })
}
