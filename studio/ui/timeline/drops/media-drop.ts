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
  return buildItems(planDrop(entries.map(toDropEntry), dropFrame, { trackId }))
}

export function planMediaDropOnZone(
  entries: readonly DroppedMedia[],
  dropFrame: number,
  zone: TrackKind,
  anchorTrackId: string,
): Promise<DropResult> {
  return buildItems(planDrop(entries.map(toDropEntry), dropFrame, { zone, anchorTrackId }))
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

/** New tracks come along only with something to lie on them. */
async function buildItems({
  plannedItems,
  tracks,
}: {
  plannedItems: readonly PlannedDrop<DroppedMedia>[]
  tracks: Track[]
}): Promise<DropResult> {
  const built = await mapWithConcurrency(plannedItems, ITEMS_AT_ONCE, buildPlanned)
  const items = built.flatMap((made) => made ?? [])
  return { items, tracks: items.length > 0 ? tracks : ItemsStore.getState().tracks }
}

async function buildPlanned({
  entry,
  placements,
  linkVideoAudio,
}: PlannedDrop<DroppedMedia>): Promise<TimelineItem[]> {
  const { media, mediaId, mediaType, label, range } = entry.payload
  const blobUrl = await resolveMediaUrl(mediaId)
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
