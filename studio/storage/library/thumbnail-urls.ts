/*
 * Keeps one object URL per medium for its thumbnail blob, so that views share an address instead
 * of each reading the blob again. Single lookups and bulk reads fill the same module-level map,
 * and a replacement goes through the clearing function, which revokes the old URL.
 */
import { lookUp } from '@/base/known-entries'
import type { MediaMetadata } from '../records'
import { getThumbnailsByMediaIds } from '../workspace/media-records'

interface CachedThumbnail {
  url: string
  /** The record's `thumbnailId` when it was read. */
  marker: string | undefined
}

const thumbnailUrlCache = new Map<string, CachedThumbnail>()

/** The address of a medium's thumbnail; null when it has none. */
export async function getThumbnailBlobUrl(mediaId: string, thumbnailId?: string): Promise<string | null> {
  const known = cachedUrl(mediaId, thumbnailId)
  if (known) return known
  const thumbnail = (await getThumbnailsByMediaIds([mediaId])).get(mediaId)
  // Another view may have read it meanwhile; its address must stay.
  return (
    cachedUrl(mediaId, thumbnailId) ?? (thumbnail ? cacheThumbnailUrl(mediaId, thumbnail, thumbnailId) : null)
  )
}

/** Reads the thumbnails of a whole list at once. */
export async function prefetchThumbnails(records: readonly MediaMetadata[]): Promise<void> {
  const wanted = new Map(records.filter(isStale).map((media) => [media.id, media]))
  const thumbnails = await getThumbnailsByMediaIds([...wanted.keys()])
  for (const [mediaId, thumbnail] of thumbnails) {
    const media = lookUp(wanted, mediaId)
    // Checked a second time because another call may have cached the same marker during the await;
    // caching again would revoke an address already handed out.
    if (isStale(media)) cacheThumbnailUrl(mediaId, thumbnail, media.thumbnailId)
  }
}

export function clearThumbnailCache(mediaId: string): void {
  const cached = thumbnailUrlCache.get(mediaId)
  thumbnailUrlCache.delete(mediaId)
  if (cached) URL.revokeObjectURL(cached.url)
}

function cachedUrl(mediaId: string, thumbnailId: string | undefined): string | undefined {
  const cached = thumbnailUrlCache.get(mediaId)
  // Without an id any cached address will do; with one the marker must match: a URL cached under
  // `t1` answers a call without an id, but not one for `t2`.
  return thumbnailId === undefined || cached?.marker === thumbnailId ? cached?.url : undefined
}

function isStale({ id, thumbnailId }: MediaMetadata): boolean {
  const cached = thumbnailUrlCache.get(id)
  return !cached || cached.marker !== thumbnailId
}

function cacheThumbnailUrl(mediaId: string, thumbnail: Blob, marker: string | undefined): string {
  clearThumbnailCache(mediaId)
  const url = URL.createObjectURL(thumbnail)
  thumbnailUrlCache.set(mediaId, { url, marker })
  return url
}
