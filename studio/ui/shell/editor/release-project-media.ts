/*
 * Releases decoded audio, thumbnails and reversed-video URLs for the media now in the library
 * store.
 */
import { releaseMediaCaches } from '@/audio/decode/media-caches'
import { createLogger } from '@/base/logger'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { clearThumbnailCache } from '@/storage/library/thumbnail-urls'

const log = createLogger('ProjectMedia')

/** Gives back what the memory holds of the media of the project that the editor leaves. */
export async function releaseProjectMedia(): Promise<void> {
  // Collected before the first await, since the store may list another project's media afterwards.
  const mediaIds = MediaLibraryStore.getState().mediaItems.map(({ id }) => id)
  if (mediaIds.length === 0) return
  releaseMediaCaches(mediaIds)
  for (const mediaId of mediaIds) clearThumbnailCache(mediaId)
  try {
    const { reverseConformService } = await import('@/media/reverse/reverse-conform-service')
    reverseConformService.releaseUrls(mediaIds)
  } catch (error) {
    // The other caches are already released, so leaving goes on.
    log.warn('Could not release a left project’s media', error)
  }
}
