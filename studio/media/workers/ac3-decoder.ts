/*
 * Tells which codecs need a custom decoder and registers the AC-3 one on demand, loading its
 * package at the first call.
 */
import { needsCustomAudioDecoder } from '@/storage/library/audio-codecs'

let registration: Promise<void> | null = null

export function isAc3Codec(codec: string): boolean {
  return needsCustomAudioDecoder(codec)
}

/** The container reader decodes AC-3 only after this. */
export function registerAc3DecoderOnce(): Promise<void> {
  registration ??= register().catch((error: unknown) => {
    // Forgets a failed try, so that the next call starts another; a successful one is shared for
    // good.
    registration = null
    throw error
  })
  return registration
}

async function register(): Promise<void> {
  const { registerAc3Decoder } = await import('@mediabunny/ac3')
  try {
    registerAc3Decoder()
  } catch (error) {
    // A decoder that is registered already serves as well, so this counts as success.
    if (!/already registered/i.test((error as Error).message)) throw error
  }
}
