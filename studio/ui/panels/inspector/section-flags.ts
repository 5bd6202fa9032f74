/*
 * Reduces a selection to yes-or-no answers from which the inspector can choose its sections. The
 * flags that begin with "has" need one fitting item, those that begin with "isOnly" need all items
 * to fit. Most go by the item type; animated pictures and transcript captions need a closer look
 * at the item.
 */
import { transcriptClipIdOf } from '@/document/core/item-rules'
import type { ItemType, TimelineItem } from '@/document/records'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { MOVING_PICTURES } from '@/storage/library/media-types'

/** Which groups of sections a selection calls for. */
export interface InspectorSectionFlags {
  hasVisualItems: boolean
  /**
   * Graphics count as well as videos.
   */
  hasVideoItems: boolean
  hasCompositionItems: boolean
  hasLottieItems: boolean
  hasGifItems: boolean
  /**
   * A video counts by its type alone, whether or not it has sound.
   */
  hasAudioItems: boolean
  hasTextItems: boolean
  hasShapeItems: boolean
  hasAdjustmentItems: boolean
  hasSubtitleItems: boolean
  hasTranscriptCaptions: boolean
  /**
   * Text and a shape together set this flag, but neither of the two narrower ones below.
   */
  isOnlyTextOrShape: boolean
  isOnlyText: boolean
  isOnlyShape: boolean
  isOnlyController: boolean
  isOnlyAudio: boolean
}

/** Models, cameras and lights show their own sections. */
const VISUAL_TYPES: readonly ItemType[] = [
  'video',
  'image',
  'text',
  'shape',
  'adjustment',
  'composition',
  'subtitle',
  'lottie',
  'graphic',
  'controller',
]

export function inspectorSectionFlags(items: readonly TimelineItem[]): InspectorSectionFlags {
  const has = (...types: ItemType[]) => items.some(({ type }) => types.includes(type))
  // The length is checked because every() is true of an empty list, and no selection would
  // otherwise be only text and only audio at once.
  const isOnly = (...types: ItemType[]) => items.length > 0 && items.every(({ type }) => types.includes(type))
  return {
    hasVisualItems: has(...VISUAL_TYPES),
    hasVideoItems: has('video', 'graphic'),
    hasCompositionItems: has('composition'),
    hasLottieItems: has('lottie'),
    hasGifItems: items.some(isAnimatedPicture),
    hasAudioItems: has('video', 'audio'),
    hasTextItems: has('text'),
    hasShapeItems: has('shape'),
    hasAdjustmentItems: has('adjustment'),
    hasSubtitleItems: has('subtitle'),
    hasTranscriptCaptions: items.some((item) => transcriptClipIdOf(item) !== undefined),
    isOnlyTextOrShape: isOnly('text', 'shape'),
    isOnlyText: isOnly('text'),
    isOnlyShape: isOnly('shape'),
    isOnlyController: isOnly('controller'),
    isOnlyAudio: isOnly('audio'),
  }
}

/**
 * Only an image has its media looked up. Other types give false, which becomes an empty string
 * like an absent MIME type, so that the set is asked with a string.
 */
function isAnimatedPicture({ type, mediaId }: TimelineItem): boolean {
  const mimeType = type === 'image' && getMediaMetadataById(mediaId)?.mimeType
  return MOVING_PICTURES.has(mimeType || '')
}
