import { encodeWav } from '@/base/wav'
import type { HandlerContext } from '../records'

/** Brings a made sound into the library, which may hold the same one already. */
export async function importMadeSound(
  importAsset: HandlerContext['importAsset'],
  ...sound: Parameters<HandlerContext['importAsset']>
): Promise<{ asset: { assetId: string }; isNew: boolean }> {
  const { data } = await importAsset(...sound)
  const { asset, duplicate = false } = data as { asset: { assetId: string }; duplicate?: boolean }
  return { asset, isNew: !duplicate }
}

/** The WAV file of samples that a tool made. */
export function soundFile(name: string, channels: readonly Float32Array[], sampleRate: number): File {
  const { length } = channels[0]!
  const wav = encodeWav({
    sampleRate,
    numberOfChannels: channels.length,
    length,
    duration: length / sampleRate,
    getChannelData: (channel) => channels[channel]!,
  })
  return new File([wav], `${name}.wav`, { type: 'audio/wav' })
}
