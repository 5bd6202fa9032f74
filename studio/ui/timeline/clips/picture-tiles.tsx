/*
 * Loads the thumbnail of a medium and repeats it as a background, showing the given picture until
 * then and nothing if there is neither.
 */
import { useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import { useMediaMetadataById } from '@/storage/library/media-lookup'
import { getThumbnailBlobUrl } from '@/storage/library/thumbnail-urls'

const log = createLogger('PictureTiles')

interface PictureTilesProps {
  mediaId?: string
  /** Stands in until the library's own is there. */
  thumbnailUrl?: string
}

/** The picture again and again along the clip. */
export function PictureTiles({ mediaId, thumbnailUrl }: PictureTilesProps) {
  const thumbnailId = useMediaMetadataById(mediaId)?.thumbnailId
  const [loaded, setLoaded] = useState<{ mediaId: string; url: string | null } | null>(null)
  useEffect(() => {
    if (!mediaId) return
    // Cleared when the medium changes or the clip goes, so that a slow answer for an earlier
    // medium cannot replace a later one.
    let isCurrent = true
    getThumbnailBlobUrl(mediaId, thumbnailId).then(
      (url) => isCurrent && setLoaded({ mediaId, url }),
      (error) => log.debug(`No thumbnail of ${mediaId}`, error),
    )
    return () => {
      isCurrent = false
    }
  }, [mediaId, thumbnailId])
  // State outlives a change of medium; comparing the id keeps the former picture from showing on
  // the new one. A null url falls back as well.
  const url = (loaded?.mediaId === mediaId && loaded?.url) || thumbnailUrl
  return url ? <div className="quobrix-clip-tiles" style={{ backgroundImage: `url("${url}")` }} /> : null
}
