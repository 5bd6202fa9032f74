import { ItemsStore } from '@/document/core/items-store'
import { openTimelineKey } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { DroppedMedia } from '@/editing/clips/drop-planning'
import { chooseTrackForPlacement } from '@/editing/clips/placement'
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

/** On a track that is free there, else on a new one. */
export async function placeAtPlayhead(media: readonly MediaMetadata[]): Promise<void> {
  const dropped = toDroppedMedia(media)
  const [first] = dropped.map(toDropEntry)
  if (!first || openTimelineKey() === null) return
  const { currentFrame } = PlaybackStore.getState()
  await dropMedia(dropped, currentFrame, () => findTrack(first, currentFrame), 'media.card.assets')
  // From here on the keys mean the timeline, not the card.
  afterMenu(() => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  })
}

function findTrack({ mediaType, durationInFrames }: DropEntry<unknown>, frame: number): DropTarget {
  const { tracks, items } = ItemsStore.getState()
  const place = chooseTrackForPlacement({
    tracks,
    items,
    activeTrackId: SelectionStore.getState().activeTrackId ?? undefined,
    proposedFrame: frame,
    durationInFrames,
    itemType: mediaType,
  })
  if (place?.preservedTime) return { trackId: place.trackId }
  const zone = mediaType === 'audio' ? 'audio' : 'video'
  const anchor = zone === 'audio' ? tracks.at(-1) : tracks[0]
  return { zone, anchorTrackId: anchor?.id ?? '' }
}
