/*
 * Reads the thumbnail URL of a medium in an effect and keeps it in state together with the media
 * id it belongs to.
 */
import { useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import { getThumbnailBlobUrl } from '@/storage/library/thumbnail-urls'
import type { MediaMetadata } from '@/storage/records'

const log = createLogger('MediaThumbnails')

/** Null while it is read, and for media without one. */
export function useThumbnail({ id, thumbnailId }: MediaMetadata): string | null {
  // The id lets a render with other media return null at once, instead of the former picture until
  // the effect has run.
  const [thumbnail, setThumbnail] = useState<{ id: string; url: string | null }>({ id, url: null })
  useEffect(() => {
    // Cleared on cleanup, so an answer that comes late cannot overwrite a newer one.
    let isShown = true
    const read = async () => {
      const url = await getThumbnailBlobUrl(id, thumbnailId)
      if (isShown) setThumbnail({ id, url })
    }
    read().catch((error) => log.warn('A thumbnail could not be read', error))
    return () => {
      isShown = false
    }
  }, [id, thumbnailId])
  return thumbnail.id === id ? thumbnail.url : null
}
