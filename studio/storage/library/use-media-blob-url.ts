import { useCallback, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { mediaBlobUrls } from './media-urls'

/** The address as a clip's view needs it; the view loads the media itself when there is none. */
export function useMediaBlobUrl(mediaId: string | undefined): {
  blobUrl: string | null
  setBlobUrl(url: string | null): void
  hasStartedLoadingRef: { current: boolean }
  blobUrlVersion: number
} {
  const blobUrlVersion = useSyncExternalStore(mediaBlobUrls.subscribe, () => mediaBlobUrls.version)
  const [loaded, setLoaded] = useState<{ key: string; url: string | null } | null>(null)
  const hasStartedLoadingRef = useRef(false)
  const key = `${mediaId}@${blobUrlVersion}`
  const cached = mediaId ? mediaBlobUrls.get(mediaId) : null
  const setBlobUrl = useCallback((url: string | null) => setLoaded({ key, url }), [key])

  // biome-ignore lint/correctness/useExhaustiveDependencies: another medium or version has to be loaded anew
  useEffect(() => {
    hasStartedLoadingRef.current = false
  }, [key])
  return {
    blobUrl: loaded?.key === key ? loaded.url : cached,
    setBlobUrl,
    hasStartedLoadingRef,
    blobUrlVersion,
  }
}
