import { StudioSettingsStore } from '@/base/settings'
import { filmstripService } from '@/media/filmstrip/filmstrip-service'
import { readStoredPicture } from '@/media/filmstrip/stored-strips'
import {
  getCachedPredecodedBitmap,
  hasDecodedFrame,
  hasExactDecodedFrame,
  storeFallbackFrame,
} from '@/media/frames/predecoded-frames'
import type { ShownSource } from './shown-videos'

/** A picture further away shows another scene as often as not. */
const LARGEST_DISTANCE_SECONDS = 1.5

/** The newest request for each source, by its key. */
const latestBySource = new Map<string, string>()
const running = new Map<string, Promise<void>>()

/**
 * Lets another picture stand in for each frame that is being decoded: the nearest of the filmstrip, else whichever of the
 * source was decoded near it.
 */
export async function requestFilmstripFallback(source: ShownSource): Promise<void> {
  const { src } = source
  const times = source.times.filter((seconds) => !hasDecodedFrame(src, seconds))
  if (times.length === 0) return
  const key = [src, ...times.map((seconds) => seconds.toFixed(6))].join(':')
  latestBySource.set(src, key)
  const isLatest = () => latestBySource.get(src) === key
  const fallback =
    running.get(key) ??
    Promise.all(times.map((seconds) => findFallback(source, seconds, isLatest))).then(() => {
      running.delete(key)
      if (isLatest()) latestBySource.delete(src)
    })
  running.set(key, fallback)
  await fallback
}

async function findFallback(
  { src, mediaId }: ShownSource,
  seconds: number,
  isLatest: () => boolean,
): Promise<void> {
  const picture =
    (await filmstripPictureNear(mediaId, seconds).catch(() => null)) ??
    (await decodedPictureNear(src, seconds).catch(() => null))
  if (!picture) return
  if (isLatest() && !hasExactDecodedFrame(src, seconds)) storeFallbackFrame(src, seconds, picture)
  else picture.close()
}

async function filmstripPictureNear(
  mediaId: string | undefined,
  seconds: number,
): Promise<ImageBitmap | null> {
  if (!mediaId || !StudioSettingsStore.getState().enableFilmstripExtraction) return null
  const strip = filmstripService.getFromCacheSync(mediaId)
  const distanceTo = (index: number) => Math.abs(index - seconds)
  const nearest = strip?.frames.toSorted((a, b) => distanceTo(a.index) - distanceTo(b.index))[0]
  if (nearest && distanceTo(nearest.index) <= LARGEST_DISTANCE_SECONDS) {
    return filmstripService.createFrameBitmap(nearest)
  }
  if (strip) return null
  // One picture is read sooner than the strip of a long film.
  const nearby = [-1, 0, 1, 2]
    .map((step) => Math.floor(seconds) + step)
    .filter((index) => index >= 0 && distanceTo(index) <= LARGEST_DISTANCE_SECONDS)
    .sort((a, b) => distanceTo(a) - distanceTo(b))
  for (const index of nearby) {
    const picture = await readStoredPicture(mediaId, index)
    if (picture) return createImageBitmap(picture)
  }
  return null
}

async function decodedPictureNear(src: string, seconds: number): Promise<ImageBitmap | null> {
  const known = getCachedPredecodedBitmap(src, seconds, Number.POSITIVE_INFINITY)
  return known && createImageBitmap(known)
}
