import { createLogger } from '@/base/logger'
import { ItemsStore } from '@/document/core/items-store'
import { clipSourceRange, createMediaClipItems } from '@/document/core/new-clips'
import { CurrentProjectStore } from '@/document/core/project-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { DEFAULT_TRACK_HEIGHT } from '@/document/core/tracks'
import type { TimelineItem, Track, TrackKind } from '@/document/records'
import { type DroppedMedia, planTrackDrop, planZoneDrop } from '@/editing/clips/drop-planning'
import type { DropEntry, PlannedDrop } from '@/editing/records'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { mapWithConcurrency } from '@/storage/workspace/map-with-concurrency'

/** A lane, or the area beside the lanes where new tracks are made. */
export type DropTarget = { trackId: string } | { zone: TrackKind; anchorTrackId: string }

export interface DropResult {
  items: TimelineItem[]
  tracks: Track[]
}

const log = createLogger('TimelineDrop')
const ITEMS_AT_ONCE = 4
const DEFAULT_CANVAS = { width: 1920, height: 1080 }

export function toDropEntry(dropped: DroppedMedia): DropEntry<DroppedMedia> {
  const { media, mediaType, label, range } = dropped
  const projectFps = useTimelineStore.getState().fps
  return {
    payload: dropped,
    label,
    mediaType,
    durationInFrames: clipSourceRange({ media, mediaType, projectFps, ...range }).durationInFrames,
    hasLinkedAudio: mediaType === 'video' && Boolean(media.audioCodec),
  }
}

export function planMediaDropOnTrack(
  entries: readonly DroppedMedia[],
  dropFrame: number,
  trackId: string,
): Promise<DropResult> {
  return planMediaDrop(entries, dropFrame, { trackId })
}

export function planMediaDropOnZone(
  entries: readonly DroppedMedia[],
  dropFrame: number,
  zone: TrackKind,
  anchorTrackId: string,
): Promise<DropResult> {
  return planMediaDrop(entries, dropFrame, { zone, anchorTrackId })
}

/** Where the entries would lie; the tracks may hold new ones. */
export function planDrop<Payload>(
  entries: readonly DropEntry<Payload>[],
  dropFrame: number,
  target: DropTarget,
): { plannedItems: PlannedDrop<Payload>[]; tracks: Track[] } {
  const { items, itemsByTrackId, tracks } = ItemsStore.getState()
  const scene = {
    entries,
    dropFrame,
    tracks,
    existingItems: items,
    existingTrackItemsById: itemsByTrackId,
  }
  if ('trackId' in target) return planTrackDrop({ ...scene, dropTargetTrackId: target.trackId })
  const anchor = tracks.find((track) => track.id === target.anchorTrackId)
  return planZoneDrop({ ...scene, ...target, preferredTrackHeight: anchor?.height ?? DEFAULT_TRACK_HEIGHT })
}

/** Planned once the media can be reached, on the tracks as they are then. New ones come along only with clips. */
async function planMediaDrop(
  dropped: readonly DroppedMedia[],
  dropFrame: number,
  target: DropTarget,
): Promise<DropResult> {
  const found = await mapWithConcurrency(dropped, ITEMS_AT_ONCE, ({ mediaId }) => resolveMediaUrl(mediaId))
  const addresses = new Map(dropped.map(({ mediaId }, at) => [mediaId, found[at] ?? null]))
  const { plannedItems, tracks } = planDrop(dropped.map(toDropEntry), dropFrame, target)
  const items = plannedItems.flatMap((planned) =>
    buildPlanned(planned, addresses.get(planned.entry.payload.mediaId) ?? null),
  )
  return { items, tracks: items.length > 0 ? tracks : ItemsStore.getState().tracks }
}

function buildPlanned(
  { entry, placements, linkVideoAudio }: PlannedDrop<DroppedMedia>,
  blobUrl: string | null,
): TimelineItem[] {
  const { media, mediaId, mediaType, label, range } = entry.payload
  const primary = placements.find((placement) => placement.mediaType !== 'audio') ?? placements[0]
  if (!blobUrl || !primary) {
    log.error('Failed to get media blob URL for', label)
    return []
  }
  const { width, height } = CurrentProjectStore.getState().currentProject?.metadata ?? DEFAULT_CANVAS
  return createMediaClipItems({
    ...range,
    media,
    mediaId,
    mediaType,
    label,
    projectFps: useTimelineStore.getState().fps,
    blobUrl,
    thumbnailUrl: null,
    canvasWidth: width,
    canvasHeight: height,
    placements: { primary, linkedAudio: placements.find((placement) => placement.mediaType === 'audio') },
    linkVideoAudio,
  })
}
