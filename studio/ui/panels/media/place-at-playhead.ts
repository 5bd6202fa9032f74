import { openTimelineKey } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import type { DroppedMedia } from '@/editing/clips/drop-planning'
import { targetForMedia } from '@/editing/clips/media-placement'
import { kindOfMimeType } from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'
import { afterMenu } from '@/ui/timeline/after-menu'
import { dropMedia } from '@/ui/timeline/drops/media-drop'

/** Media as the timeline takes them, under their file names or the label; environments light a scene and have no clip. */
export function toDroppedMedia(
  media: readonly MediaMetadata[],
  label?: string,
): DroppedMedia<MediaMetadata>[] {
  return media.flatMap((entry) => {
    const mediaType = kindOfMimeType(entry.mimeType) ?? 'video'
    if (mediaType === 'environment') return []
    return [{ media: entry, mediaId: entry.id, mediaType, label: label ?? entry.fileName }]
  })
}

/**
 * The playhead counts as it stands now, however long the media are on their way. False when none came, or another
 * timeline was opened meanwhile.
 */
export async function placeAtPlayhead(
  media: readonly DroppedMedia[] | Promise<readonly DroppedMedia[]>,
): Promise<boolean> {
  const timeline = openTimelineKey()
  const { currentFrame } = PlaybackStore.getState()
  // From here on the keys mean the timeline, not the card.
  afterMenu(() => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  })
  const dropped = await media
  if (dropped.length === 0 || timeline === null || openTimelineKey() !== timeline) return false
  await dropMedia(dropped, currentFrame, () => targetForMedia(dropped, currentFrame), 'media.card.assets')
  return true
}
