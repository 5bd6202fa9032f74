/*
 * Connects React views with `filmstripService`. One hook reads the cached strip of a medium and
 * requests frames while the view is shown; the other chooses the address they are extracted from.
 * The strip lives in the service's cache: requests return nothing to the view, which renders again
 * when the service calls its listeners. Until there is an address, no request is made.
 */
import { useCallback, useEffect, useSyncExternalStore } from 'react'
import { isAbortError } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { useStore } from '@/base/use-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { useMediaMetadataById } from '@/storage/library/media-lookup'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { useMediaBlobUrl } from '@/storage/library/use-media-blob-url'
import { framePorts } from '../frames/ports'
import type { FilmstripFrame } from '../records'
import { filmstripService } from './filmstrip-service'

/**
 * One shared array, so that views without a strip get the same reference at every render.
 */
const NO_FRAMES: FilmstripFrame[] = []

const log = createLogger('FilmstripView')

/** The frames of a medium as they are extracted; nothing is asked for while the view is hidden. */
function useFilmstripFrames({
  mediaId,
  blobUrl,
  duration,
  isVisible,
  enabled,
  priorityWindow,
  targetFrameIndices,
  sourceIsHdr,
}: {
  mediaId: string
  blobUrl: string | null
  duration: number
  isVisible: boolean
  enabled: boolean
  /** Seconds of the source. */
  priorityWindow: { startTime: number; endTime: number }
  targetFrameIndices?: readonly number[]
  sourceIsHdr?: boolean
}): { frames: FilmstripFrame[] } {
  const isShown = enabled && isVisible
  // React subscribes again whenever this function changes, so it only changes with the medium or
  // the visibility.
  const follow = useCallback(
    (listener: () => void) => (isShown ? filmstripService.subscribe(mediaId, listener) : () => {}),
    [mediaId, isShown],
  )
  // A hidden view still reads what is cached; it just isn't told of changes. React compares the
  // snapshots by identity.
  const readStrip = () => (enabled ? filmstripService.getFromCacheSync(mediaId) : null)
  const strip = useSyncExternalStore(follow, readStrip, readStrip)

  // Whole seconds keep small scroll steps from starting the effect again: 3.4 to 7.2 becomes 3 to
  // 8, and an empty window at 5 becomes 5 to 6.
  const startIndex = Math.max(0, Math.floor(priorityWindow.startTime))
  const endIndex = Math.max(startIndex + 1, Math.ceil(priorityWindow.endTime))
  // As text, a new array with the same numbers doesn't count as a change. An empty list ends up as
  // undefined below, like no list at all.
  const indices = targetFrameIndices?.join(' ')
  useEffect(() => {
    if (!isShown || !blobUrl || duration <= 0) return
    const wanted = indices ? indices.split(' ').map(Number) : undefined
    const ask = () => {
      const priority = { startIndex, endIndex }
      const options = { targetFrameIndices: wanted, sourceIsHdr }
      filmstripService
        .getFilmstrip(mediaId, blobUrl, duration, undefined, priority, options)
        .catch((error) => {
          if (!isAbortError(error)) log.warn(`Could not load the filmstrip of ${mediaId}`, error)
        })
    }
    ask()
    return filmstripService.subscribe(mediaId, () => {
      // Cleared, they are asked for anew.
      if (!filmstripService.getFromCacheSync(mediaId)) ask()
    })
  }, [mediaId, blobUrl, duration, isShown, startIndex, endIndex, indices, sourceIsHdr])

  return { frames: strip?.frames ?? NO_FRAMES }
}

/** The address that the frames are extracted from: the proxy when it is ready. */
function useFilmstripSource(
  mediaId: string,
  enabled: boolean,
): { filmstripSourceUrl: string | null; sourceIsHdr: boolean } {
  const media = useMediaMetadataById(mediaId)
  const hasProxy = useStore(MediaLibraryStore, ({ proxyStatus }) => proxyStatus[mediaId] === 'ready')
  const { blobUrl, setBlobUrl, hasStartedLoadingRef, blobUrlVersion } = useMediaBlobUrl(mediaId)
  const proxyUrl = hasProxy ? framePorts.resolveProxyUrl(mediaId) : null

  // biome-ignore lint/correctness/useExhaustiveDependencies: an address that has gone is asked for anew
  useEffect(() => {
    if (!enabled || proxyUrl || hasStartedLoadingRef.current) return
    // Set before the load begins, so that another run of the effect doesn't start a second one.
    hasStartedLoadingRef.current = true
    resolveMediaUrl(mediaId).then(setBlobUrl, (error) => log.error('Failed to load media blob URL:', error))
  }, [mediaId, enabled, proxyUrl, blobUrlVersion, setBlobUrl, hasStartedLoadingRef])

  // The blob address serves until the proxy is ready. The address then changes, and with it the
  // frames are requested again.
  return { filmstripSourceUrl: proxyUrl ?? blobUrl, sourceIsHdr: Boolean(media?.sourceColor) }
}

/**
 * The names lose their `use`, but both stay hooks: callers must follow the rules of hooks.
 */
export { useFilmstripFrames as filmstripFrames, useFilmstripSource as resolveFilmstripSource }
