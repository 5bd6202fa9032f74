import type { AudioCodec } from '@quobrix/agent-core/export-formats'
import { canEncodeAudio, Quality } from 'mediabunny'
import { createLogger } from '@/base/logger'
import { registerAacEncoder } from './aac-encoder'

const log = createLogger('ExportEncoding')

/** Whether this browser writes the codec, with the encoder that comes along where it has none of its own. */
export async function canEncodeExportAudio(
  codec: AudioCodec,
  options: { bitrate: number; numberOfChannels?: number; sampleRate?: number },
): Promise<boolean> {
  if (codec === 'pcm-s16') return true
  const { bitrate, numberOfChannels = 2, sampleRate = 48_000 } = options
  const ask = () => canEncodeAudio(codec, { quality: new Quality({ bitrate }), numberOfChannels, sampleRate })
  try {
    if (await ask()) return true
    if (codec !== 'aac') return false
    registerAacEncoder()
    return await ask()
  } catch (error) {
    log.warn('Could not ask for an audio encoder', { codec, error })
    return false
  }
}

/** Browsers have no MP3 encoder of their own. */
export async function ensureMp3Encoder(container: string): Promise<void> {
  if (container !== 'mp3') return
  try {
    const { registerMp3Encoder } = await import('@mediabunny/mp3-encoder')
    registerMp3Encoder()
    log.info('MP3 encoder registered')
  } catch (error) {
    log.warn('Failed to load MP3 encoder extension', error)
  }
}
