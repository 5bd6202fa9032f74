import { useEffect } from 'react'
import { createLogger } from '@/base/logger'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { useMediaBlobUrl } from '@/storage/library/use-media-blob-url'

const log = createLogger('SourceMonitor')

/** Null until the file is open, and for one that cannot be opened. */
export function useMediaUrl(mediaId: string): string | null {
  const { blobUrl, setBlobUrl, blobUrlVersion } = useMediaBlobUrl(mediaId)
  // biome-ignore lint/correctness/useExhaustiveDependencies: an address that has gone is asked for anew
  useEffect(() => {
    let isShown = true
    resolveMediaUrl(mediaId).then(
      (url) => isShown && setBlobUrl(url),
      (error) => log.warn(`Could not open ${mediaId}`, error),
    )
    return () => {
      isShown = false
    }
  }, [mediaId, blobUrlVersion, setBlobUrl])
  return blobUrl
}
