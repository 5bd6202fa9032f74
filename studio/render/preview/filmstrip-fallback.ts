import { StudioSettingsStore } from '@/base/settings'
import { filmstripService } from '@/media/filmstrip/filmstrip-service'
import { hasDecodedFrame, hasExactDecodedFrame, storeFallbackFrame } from '@/media/frames/predecoded-frames'
import { getMediaMetadataById } from '@/storage/library/media-lookup'

/** A picture further away shows another scene as often as not. */
const LARGEST_DISTANCE_SECONDS = 1.5

/** The newest request for each source, by its key. */
const latestBySource = new Map<string, string>()
const running = new Map<string, Promise<boolean>>()

/** Lets a picture of the filmstrip stand in for a frame that is being decoded; true when it does. */
export function requestFilmstripFallback(
  { src, mediaId }: { src: string; mediaId?: string },
  seconds: number,
): Promise<boolean> {
  const duration = getMediaMetadataById(mediaId)?.duration ?? 0
  const isWanted = StudioSettingsStore.getState().enableFilmstripExtraction && !hasDecodedFrame(src, seconds)
  if (!mediaId || !isWanted || !(duration > 0)) return Promise.resolve(false)
  const key = `${src}:${seconds.toFixed(6)}`
  latestBySource.set(src, key)
  let fallback = running.get(key)
  if (!fallback) {
    fallback = findFallback(src, mediaId, seconds, duration, () => latestBySource.get(src) === key)
      .catch(() => false)
      .finally(() => {
        running.delete(key)
        if (latestBySource.get(src) === key) latestBySource.delete(src)
      })
    running.set(key, fallback)
  }
  return fallback
}

async function findFallback(
  src: string,
  mediaId: string,
  seconds: number,
  duration: number,
  isLatest: () => boolean,
): Promise<boolean> {
  const strip =
    filmstripService.getFromCacheSync(mediaId) ?? (await filmstripService.loadFromDisk(mediaId, duration))
  const [nearest] = (strip?.frames ?? []).toSorted(
    (a, b) => Math.abs(a.index - seconds) - Math.abs(b.index - seconds),
  )
  if (!nearest || Math.abs(nearest.index - seconds) > LARGEST_DISTANCE_SECONDS) return false
  const bitmap = await filmstripService.createFrameBitmap(nearest)
  if (!isLatest() || hasExactDecodedFrame(src, seconds)) {
    bitmap.close()
    return false
  }
  storeFallbackFrame(src, seconds, nearest.index, bitmap)
  return true
}
