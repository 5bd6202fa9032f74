import { firstOf } from '@/base/known-entries'
import { ItemsStore } from '@/document/core/items-store'
import { openTimelineKey } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import type { DroppedMedia } from '@/editing/clips/drop-planning'
import { findTrackForMedia } from '@/editing/clips/placement'
import type { DropEntry } from '@/editing/records'
import { kindOfMimeType } from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'
import { afterMenu } from '@/ui/timeline/after-menu'
import { type DropTarget, dropMedia, toDropEntry } from '@/ui/timeline/drops/media-drop'

/** Media as the timeline takes them; environments light a scene and have no clip. */
export function toDroppedMedia(media: readonly MediaMetadata[]): DroppedMedia<MediaMetadata>[] {
  return media.flatMap((entry) => {
    const mediaType = kindOfMimeType(entry.mimeType) ?? 'video'
    if (mediaType === 'environment') return []
    return [{ media: entry, mediaId: entry.id, mediaType, label: entry.fileName }]
  })
}

/** Footage on the main track, pictures above what is there; where no track is free, on a new one. */
export async function placeAtPlayhead(media: readonly MediaMetadata[]): Promise<void> {
  const dropped = toDroppedMedia(media)
  const entries = dropped.map(toDropEntry)
  if (entries.length === 0 || openTimelineKey() === null) return
  const { currentFrame } = PlaybackStore.getState()
  await dropMedia(dropped, currentFrame, () => findTarget(entries, currentFrame), 'media.card.assets')
  // From here on the keys mean the timeline, not the card.
  afterMenu(() => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  })
}

function findTarget(entries: readonly DropEntry[], frame: number): DropTarget {
  const { mediaType } = firstOf(entries)
  const length = entries.reduce((sum, { durationInFrames }) => sum + durationInFrames, 0)
  const track = findTrackForMedia(mediaType, frame, length)
  if (track) return { trackId: track.id }
  const { tracks } = ItemsStore.getState()
  return mediaType === 'audio'
    ? { zone: 'audio', anchorTrackId: tracks.at(-1)?.id ?? '' }
    : { zone: 'video', anchorTrackId: tracks[0]?.id ?? '' }
}
