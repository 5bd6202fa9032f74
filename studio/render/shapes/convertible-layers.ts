import type { ImageItem, TextItem, TimelineItem } from '@/document/records'
import { getMediaMetadataById } from '@/storage/library/media-lookup'

const SVG = 'image/svg+xml'
const GIF = 'image/gif'

/** A text, or a still picture. */
export function canConvertToShapes(item: TimelineItem): item is TextItem | ImageItem {
  if (item.type === 'text') return true
  const mimeType = item.type === 'image' ? getMediaMetadataById(item.mediaId)?.mimeType : undefined
  return mimeType !== undefined && mimeType !== GIF
}

/** Made of pixels that stand still. */
export function isTraceablePicture(mediaId: string | undefined): boolean {
  const mimeType = getMediaMetadataById(mediaId)?.mimeType
  return mimeType?.startsWith('image/') === true && mimeType !== GIF && mimeType !== SVG
}

export function isSvgPicture(mediaId: string | undefined): boolean {
  return getMediaMetadataById(mediaId)?.mimeType === SVG
}
