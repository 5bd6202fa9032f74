/*
 * Decides by the mime type in the media library which layers and pictures can become shapes; a
 * medium without a known type never qualifies.
 */
import type { ImageItem, TextItem, TimelineItem } from '@/document/records'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { MOVING_PICTURES } from '@/storage/library/media-types'

const SVG = 'image/svg+xml'

/** A text, or a still picture. */
export function canConvertToShapes(item: TimelineItem): item is TextItem | ImageItem {
  if (item.type === 'text') return true
  const mimeType = item.type === 'image' ? getMediaMetadataById(item.mediaId)?.mimeType : undefined
  return mimeType !== undefined && !MOVING_PICTURES.has(mimeType)
}

/** Made of pixels that stand still. */
export function isTraceablePicture(mediaId: string | undefined): boolean {
  const mimeType = getMediaMetadataById(mediaId)?.mimeType
  // An SVG's type starts with image/ as well, so it has to be excluded by name.
  return mimeType?.startsWith('image/') === true && !MOVING_PICTURES.has(mimeType) && mimeType !== SVG
}

export function isSvgPicture(mediaId: string | undefined): boolean {
  return getMediaMetadataById(mediaId)?.mimeType === SVG
}
