import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { filmstripService } from '@/media/filmstrip/filmstrip-service'
import type { FilmstripFrame } from '@/media/records'

const MAX_BYTES = 48 * 1024 * 1024

const log = createLogger('FramePictures')

/** Of frames that came from storage. */
const pictures = new LruCache<Blob, ImageBitmap>({
  maxBytes: MAX_BYTES,
  sizeOf: ({ width, height }) => width * height * 4,
  onEvict: (bitmap) => bitmap.close(),
})
const loading = new Map<Blob, Promise<void>>()

/** The picture to draw now. Null while it is being loaded: `onLoaded` tells when it is there. */
export function framePicture(frame: FilmstripFrame, onLoaded: () => void): ImageBitmap | null {
  // A closed one has no width.
  if (frame.bitmap?.width) return frame.bitmap
  const known = pictures.get(frame.picture)
  if (known) return known
  const load =
    loading.get(frame.picture) ??
    filmstripService
      .createFrameBitmap(frame)
      .then((bitmap) => pictures.set(frame.picture, bitmap))
      .finally(() => loading.delete(frame.picture))
  loading.set(frame.picture, load)
  load.then(onLoaded, (error) => log.debug('A filmstrip picture has gone', error))
  return null
}
