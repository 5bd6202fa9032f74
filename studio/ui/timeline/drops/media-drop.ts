import { prewarmDroppedAudio } from '@/audio/decode/media-elements'
import { lookUp } from '@/base/known-entries'
import { type TextKey, translate } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import { clipSourceRange, createMediaClipItems } from '@/document/core/new-clips'
import { openTimelineKey } from '@/document/core/open-timeline'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { DEFAULT_TRACK_HEIGHT } from '@/document/core/tracks'
import type { TimelineItem, Track, TrackKind } from '@/document/records'
import { DEFAULT_CANVAS } from '@/document/values/default-canvas'
import {
  type DroppedMedia,
  planTrackDrop,
  planZoneDrop,
  reportPlacementResult,
} from '@/editing/clips/drop-planning'
import type { DropEntry, PlannedDrop } from '@/editing/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { mapWithConcurrency } from '@/storage/workspace/map-with-concurrency'
import { tellBrokenMedia } from '@/ui/panels/media/relink'

/** A lane, or the area beside the lanes where new tracks are made. */
export type DropTarget = { trackId: string } | { zone: TrackKind; anchorTrackId: string }

export interface DropResult {
  items: TimelineItem[]
  tracks: Track[]
}

const ITEMS_AT_ONCE = 4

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

let lastDrop: Promise<unknown> = Promise.resolve()

/**
 * Places and selects what can be read, and tells about the rest. The text of `labelKey` names them together. The target
 * is asked for when all that was dropped before lies on the timeline, however long its files took.
 */
export async function dropMedia(
  dropped: readonly DroppedMedia[],
  dropFrame: number,
  findTarget: () => DropTarget,
  labelKey: TextKey,
): Promise<void> {
  const timeline = openTimelineKey()
  const placing = Promise.all([findReadable(dropped), lastDrop]).then(([readable]) => {
    if (openTimelineKey() !== timeline) return null
    if (readable.size > 0) {
      const plan = planMediaDrop(readable, dropFrame, findTarget())
      placeDrop(plan, readable.size, labelKey)
    }
    return readable
  })
  lastDrop = placing.catch(() => null)
  const readable = await placing
  if (readable) {
    const unreadable = dropped.filter((media) => !readable.has(media))
    await updateMediaFaults(dropped, unreadable)
  }
}

export function placeDrop(dropResult: DropResult, requestedCount: number, labelKey: TextKey): void {
  const label = translate(labelKey, { count: requestedCount })
  if (!reportPlacementResult({ dropResult, requestedCount, label })) return
  prewarmDroppedAudio(MediaLibraryStore.getState().mediaItems, dropResult.items)
  SelectionStore.getState().selectItems(dropResult.items.map((item) => item.id))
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

/** With the address of each. */
async function findReadable(dropped: readonly DroppedMedia[]): Promise<Map<DroppedMedia, string>> {
  const found = await mapWithConcurrency(dropped, ITEMS_AT_ONCE, ({ mediaId }) => resolveMediaUrl(mediaId))
  return new Map(dropped.flatMap((media, at) => (found[at] ? [[media, found[at]] as const] : [])))
}

/** New tracks come along only with clips. */
function planMediaDrop(
  readable: ReadonlyMap<DroppedMedia, string>,
  dropFrame: number,
  target: DropTarget,
): DropResult {
  const { plannedItems, tracks } = planDrop([...readable.keys()].map(toDropEntry), dropFrame, target)
  const items = plannedItems.flatMap((planned) =>
    buildPlanned(planned, lookUp(readable, planned.entry.payload)),
  )
  return { items, tracks: items.length > 0 ? tracks : ItemsStore.getState().tracks }
}

/** Reading may have asked for a missing permission; whether a file is gone or only locked shows at a new look. */
async function updateMediaFaults(
  dropped: readonly DroppedMedia[],
  unreadable: readonly DroppedMedia[],
): Promise<void> {
  const { brokenMediaInfo, mediaById, scanMediaHealth } = MediaLibraryStore.getState()
  if (unreadable.length === 0 && !dropped.some(({ mediaId }) => mediaId in brokenMediaInfo)) return
  await scanMediaHealth()
  tellBrokenMedia(unreadable.flatMap(({ mediaId }) => mediaById[mediaId] ?? []))
}

function buildPlanned(
  { entry, placements, linkVideoAudio }: PlannedDrop<DroppedMedia>,
  blobUrl: string,
): TimelineItem[] {
  const { media, mediaId, mediaType, label, range } = entry.payload
  const primary = placements.find((placement) => placement.mediaType !== 'audio') ?? placements[0]
  if (!primary) return []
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
