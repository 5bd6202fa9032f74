import type { TimelineItem, Track, TrackKind } from '@/document/records'
import { addOuterTrack } from '../clips/drop-tracks'
import type { ItemMove } from '../records'
import { buildTrackSections } from './timeline-indexes'

export interface TrackDrag {
  kind: TrackKind
  /** In the order of their rows, as the next one. */
  sectionTrackIds: string[]
  draggedTrackIds: string[]
}

/** The selected tracks of the section go along when the pressed one is among them. */
export function startTrackReorder({
  tracks,
  anchorTrackId,
  selectedTrackIds,
}: {
  tracks: readonly Track[]
  anchorTrackId: string
  selectedTrackIds: readonly string[]
}): TrackDrag | null {
  const anchor = tracks.find((track) => track.id === anchorTrackId)
  if (!anchor || anchor.isGroup) return null
  const sectionTrackIds = sectionOf(tracks, anchor.kind).map((track) => track.id)
  if (sectionTrackIds.length === 0) return null
  const draggedTrackIds = selectedTrackIds.includes(anchorTrackId)
    ? sectionTrackIds.filter((id) => selectedTrackIds.includes(id))
    : [anchorTrackId]
  return { kind: anchor.kind, sectionTrackIds, draggedTrackIds }
}

/** The tracks stay and their clips change places; `insertIndex` counts in the section as it was. */
export function reorderTrackMoves({
  sectionTrackIds,
  draggedTrackIds,
  insertIndex,
  items,
}: {
  sectionTrackIds: readonly string[]
  draggedTrackIds: readonly string[]
  insertIndex: number
  items: readonly TimelineItem[]
}): ItemMove[] {
  const isDragged = (id: string) => draggedTrackIds.includes(id)
  const place = Math.max(0, Math.min(sectionTrackIds.length, insertIndex))
  const reordered = [
    ...sectionTrackIds.slice(0, place).filter((id) => !isDragged(id)),
    ...sectionTrackIds.filter(isDragged),
    ...sectionTrackIds.slice(place).filter((id) => !isDragged(id)),
  ]
  const targetOf = new Map(reordered.map((id, at) => [id, sectionTrackIds[at]!]))
  return moveToTracks(items, targetOf)
}

/** For tracks that are dragged out beyond their section; null when none of them is of the kind. */
export function moveTracksToNewEdgeTracks({
  tracks,
  kind,
  draggedTrackIds,
  items,
}: {
  tracks: Track[]
  kind: TrackKind
  draggedTrackIds: readonly string[]
  items: readonly TimelineItem[]
}): { tracks: Track[]; updates: ItemMove[] } | null {
  const dragged = sectionOf(tracks, kind).filter((track) => draggedTrackIds.includes(track.id))
  if (dragged.length === 0) return null
  const targetOf = new Map<string, string>()
  let next = tracks
  // Picture tracks are added upwards: the last one first keeps their order.
  for (const track of kind === 'video' ? dragged.toReversed() : dragged) {
    const added = addOuterTrack(next, kind, track.height)
    next = added.tracks
    targetOf.set(track.id, added.trackId)
  }
  return { tracks: next, updates: moveToTracks(items, targetOf) }
}

function sectionOf(tracks: readonly Track[], kind: TrackKind): Track[] {
  return buildTrackSections(tracks).filter((track) => !track.isGroup && track.kind === kind)
}

function moveToTracks(items: readonly TimelineItem[], targetOf: ReadonlyMap<string, string>): ItemMove[] {
  return items.flatMap(({ id, from, trackId }) => {
    const target = targetOf.get(trackId)
    return target && target !== trackId ? [{ id, from, trackId: target }] : []
  })
}
