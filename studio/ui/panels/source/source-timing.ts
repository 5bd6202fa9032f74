import { clipSourceRange, type MediaClipType } from '@/document/core/new-clips'
import { kindOfMimeType } from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'

/** Sounds have no frames of their own. */
export const FALLBACK_SOURCE_FPS = 30

export interface SourceTiming {
  fps: number
  frames: number
}

/** The frames in which a medium is marked; null for what has no length of its own. */
export function sourceTimingOf(media: MediaMetadata, projectFps: number): SourceTiming | null {
  const mediaType = kindOfMimeType(media.mimeType)
  if (!mediaType || !isMarkable(mediaType)) return null
  const { sourceFps, sourceDuration } = clipSourceRange({
    media,
    mediaType,
    projectFps,
    fallbackSourceFps: FALLBACK_SOURCE_FPS,
  })
  return { fps: sourceFps, frames: sourceDuration }
}

function isMarkable(kind: string): kind is Exclude<MediaClipType, 'model'> {
  return kind !== 'model' && kind !== 'environment'
}
