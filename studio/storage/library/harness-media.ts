import type { MediaMetadata } from '../records'
import { MediaLibraryStore } from './media-library-store'
import { setServedMediaUrl } from './media-urls'

/** Puts media that the engine serves into the library. */
export function registerHarnessMedia(
  media: readonly { mediaId: string; url: string; metadata: MediaMetadata }[],
): void {
  for (const { mediaId, url, metadata } of media) {
    setServedMediaUrl(mediaId, url)
    MediaLibraryStore.getState().prependMediaItem({ ...metadata, id: mediaId })
  }
}
