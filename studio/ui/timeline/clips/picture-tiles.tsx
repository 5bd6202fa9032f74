import { useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import type { ImageItem } from '@/document/records'
import { useMediaMetadataById } from '@/storage/library/media-lookup'
import { getThumbnailBlobUrl } from '@/storage/library/thumbnail-urls'

const log = createLogger('PictureTiles')

/** The picture again and again along the clip. */
export function PictureTiles({ item }: { item: ImageItem }) {
  const { mediaId, thumbnailUrl } = item
  const thumbnailId = useMediaMetadataById(mediaId)?.thumbnailId
  const [loaded, setLoaded] = useState<{ mediaId: string; url: string | null } | null>(null)
  useEffect(() => {
    if (!mediaId) return
    let isCurrent = true
    getThumbnailBlobUrl(mediaId, thumbnailId).then(
      (url) => isCurrent && setLoaded({ mediaId, url }),
      (error) => log.debug(`No thumbnail of ${mediaId}`, error),
    )
    return () => {
      isCurrent = false
    }
  }, [mediaId, thumbnailId])
  const url = (loaded?.mediaId === mediaId && loaded?.url) || thumbnailUrl
  return url ? <div className="quobrix-clip-tiles" style={{ backgroundImage: `url("${url}")` }} /> : null
}
