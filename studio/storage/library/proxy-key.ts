import type { MediaMetadata } from '../records'

/** The name of a medium's proxy; media of equal content share one. */
export function proxyKeyOf(media: Pick<MediaMetadata, 'id' | 'contentHash'>): string {
  return media.contentHash ? `content-${media.contentHash}` : `media-${media.id}`
}
