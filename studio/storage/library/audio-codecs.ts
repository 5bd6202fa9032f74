const DOLBY_DIGITAL = /^(ac-?3|eac3|ec-3)$/i

/** Browsers play no Dolby Digital, so the studio decodes it: play and transcribe the conformed sound instead. */
export function needsCustomAudioDecoder(codec: string | undefined): boolean {
  return codec !== undefined && DOLBY_DIGITAL.test(codec)
}

/** Nothing here can decode the sound. */
export function hasUnsupportedAudioCodec(metadata: { audioCodecSupported?: boolean }): {
  unsupported: boolean
} {
  return { unsupported: metadata.audioCodecSupported === false }
}
