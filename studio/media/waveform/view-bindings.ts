/*
 * A React hook that finds the blob URL of a medium for a view and tells whether its audio codec is
 * supported. Once enabled, an effect reads the media record and stops at an unsupported codec;
 * otherwise it resolves the address and, for codecs that need a custom decoder, starts a
 * background conform.
 */
import { useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import { hasUnsupportedAudioCodec, needsCustomAudioDecoder } from '@/storage/library/audio-codecs'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { audioCodecOf } from '@/storage/library/post-import'
import { useMediaBlobUrl } from '@/storage/library/use-media-blob-url'
import { libraryPorts } from '@/storage/ports'
import { getMedia } from '@/storage/workspace/media-records'

const log = createLogger('AudioSource')

/** The address of a medium's sound, for a view that shows it. */
function useAudioSource(
  mediaId: string,
  enabled: boolean,
): { blobUrl: string | null; audioCodecSupported: boolean } {
  const { blobUrl, setBlobUrl, hasStartedLoadingRef, blobUrlVersion } = useMediaBlobUrl(mediaId)
  const [unsupportedId, setUnsupportedId] = useState<string | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: an address that has gone is asked for anew
  useEffect(() => {
    if (!enabled || hasStartedLoadingRef.current) return
    // Set before the first await, so that another run of the effect does not start a second load.
    hasStartedLoadingRef.current = true
    const load = async () => {
      const media = await getMedia(mediaId)
      if (media && hasUnsupportedAudioCodec(media).unsupported) {
        setUnsupportedId(mediaId)
        return
      }
      const url = await resolveMediaUrl(mediaId)
      setBlobUrl(url)
      if (url && media && needsCustomAudioDecoder(audioCodecOf(media))) {
        await libraryPorts.startBackgroundAudioConform(mediaId, url)
      }
    }
    load().catch((error) => log.error('Failed to load media blob URL:', error))
  }, [mediaId, enabled, blobUrlVersion, setBlobUrl, hasStartedLoadingRef])

  // Comparing ids instead of keeping a flag clears the verdict as soon as the view turns to
  // another medium.
  return { blobUrl, audioCodecSupported: unsupportedId !== mediaId }
}

export { useAudioSource as resolveAudioSource }
