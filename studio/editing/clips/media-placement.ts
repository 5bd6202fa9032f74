/*
 * Works out where dropped media would lie and builds the clips for it, without writing to any
 * store. Media become drop entries with a length in project frames, a target names a lane or a
 * zone for new tracks, and the planners turn both into placements. The resulting clips and tracks
 * are returned together, and the caller has to store both, since clips may lie on tracks that
 * exist only in the result.
 */
import { idSeries } from '@/base/ids'
import { firstOf, lookUp } from '@/base/known-entries'
import { ItemsStore } from '@/document/core/items-store'
import { clipSourceRange, createMediaClipItems } from '@/document/core/new-clips'
import { CurrentProjectStore } from '@/document/core/project-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { DEFAULT_TRACK_HEIGHT } from '@/document/core/tracks'
import type { TimelineItem, Track, TrackKind } from '@/document/records'
import { DEFAULT_CANVAS } from '@/document/values/default-canvas'
import type { DropEntry, PlannedDrop } from '../records'
import { type DroppedMedia, planTrackDrop, planZoneDrop } from './drop-planning'
import { findTrackForMedia, kindOfItemType } from './placement'

/** A lane, or the area beside the lanes where new tracks are made. */
export type DropTarget = { trackId: string } | { zone: TrackKind; anchorTrackId: string }

/**
 * The track list is the complete one to store, not just the additions.
 */
export interface DropResult {
  items: TimelineItem[]
  tracks: Track[]
}

export function toDropEntry(dropped: DroppedMedia): DropEntry<DroppedMedia> {
  const { media, mediaType, label, range } = dropped
  const projectFps = useTimelineStore.getState().fps
  // The range is spread last into the length calculation, so a trimmed medium is measured by its
  // trimmed part. The dropped object itself stays on as payload, which planMediaDrop later uses as
  // a key.
  return {
    payload: dropped,
    label,
    mediaType,
    durationInFrames: clipSourceRange({ media, mediaType, projectFps, ...range }).durationInFrames,
    hasLinkedAudio: mediaType === 'video' && Boolean(media.audioCodec),
  }
}

/** Footage on the main track, pictures above what is there; where no track is free, on a new one. */
export function targetForMedia(dropped: readonly DroppedMedia[], frame: number): DropTarget {
  // The first medium decides the kind of track for the whole drop.
  const { mediaType } = firstOf(dropped)
  // The search asks for room for all media end to end: three clips of 50 frames need 150 free
  // frames from the drop frame on.
  const length = dropped.reduce((sum, media) => sum + toDropEntry(media).durationInFrames, 0)
  const track = findTrackForMedia(mediaType, frame, length)
  return track ? { trackId: track.id } : newOuterTrack(kindOfItemType(mediaType))
}

/** Above all pictures, or below all sounds. */
export function newOuterTrack(zone: TrackKind): DropTarget {
  const { tracks } = ItemsStore.getState()
  // The list runs from top to bottom, so sounds anchor at its last track and everything else at
  // its first.
  return { zone, anchorTrackId: (zone === 'audio' ? tracks.at(-1) : tracks[0])?.id ?? '' }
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
  // A drop on a lane names an existing track; the other form of target goes on to the zone planner
  // below.
  if ('trackId' in target) return planTrackDrop({ ...scene, dropTargetTrackId: target.trackId })
  const anchor = tracks.find((track) => track.id === target.anchorTrackId)
  // New tracks are to take the height of the anchor, or the default where no track has its id.
  return planZoneDrop({ ...scene, ...target, preferredTrackHeight: anchor?.height ?? DEFAULT_TRACK_HEIGHT })
}

/** The clips of media with their addresses. New tracks come along only with clips. */
export function planMediaDrop(
  readable: ReadonlyMap<DroppedMedia, string>,
  dropFrame: number,
  target: DropTarget,
): DropResult {
  // The map's keys become the entries, in the order in which they were inserted.
  const { plannedItems, tracks } = planDrop([...readable.keys()].map(toDropEntry), dropFrame, target)
  // One series serves all clips of the drop, instead of each call starting its own.
  const nextId = idSeries()
  const items = plannedItems.flatMap((planned) =>
    buildPlanned(planned, lookUp(readable, planned.entry.payload), nextId),
  )
  // If nothing could be placed, the tracks planned for it are dropped and the current list goes
  // back.
  return { items, tracks: items.length > 0 ? tracks : ItemsStore.getState().tracks }
}

function buildPlanned(
  { entry, placements, linkVideoAudio }: PlannedDrop<DroppedMedia>,
  blobUrl: string,
  nextId: () => string,
): TimelineItem[] {
  const { media, mediaId, mediaType, label, range } = entry.payload
  // For a video this picks the picture's placement whatever the order; for an audio file, which
  // has no other kind, it falls back to the first.
  const primary = placements.find((placement) => placement.mediaType !== 'audio') ?? placements[0]
  if (!primary) return []
  // Without an open project the default canvas gives the size.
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
    nextId,
  })
}
