import { releaseMediaCaches } from '@/audio/decode/media-caches'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { clearThumbnailCache } from '@/storage/library/thumbnail-urls'

/** Gives back what the memory holds of the media of the project that the editor leaves. */
export function releaseProjectMedia(): void {
  const mediaIds = MediaLibraryStore.getState().mediaItems.map(({ id }) => id)
  if (mediaIds.length === 0) return
  releaseMediaCaches(mediaIds)
  for (const mediaId of mediaIds) clearThumbnailCache(mediaId)
}
