import { LruCache } from '@/base/lru-cache'

const MAX_IMAGES = 64

const images = new LruCache<string, Promise<HTMLImageElement | null>>({ maxEntries: MAX_IMAGES })

/** One load for all tiles that show the picture; null when it cannot be read. */
export function loadTileImage(url: string): Promise<HTMLImageElement | null> {
  const known = images.get(url)
  if (known) return known
  const image = new Image()
  image.crossOrigin = 'anonymous'
  image.src = url
  const loading = image.decode().then(
    () => image,
    () => null,
  )
  images.set(url, loading)
  return loading
}
