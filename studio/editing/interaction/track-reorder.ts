/*
 * Works out what a drag of track headers does and what an overview strip shows, from the tracks
 * and items passed in. A drag begins with the pressed track, which fixes the section and the
 * tracks that go along. A drop then becomes a map from each old track to the one its clips go to,
 * either among the existing rows or on newly added outer tracks, and that map is turned into item
 * moves. The strip is built separately: visible clips are cut into front-most stretches, which
 * logged shots divide further.
 */
import { lookUp } from '@/base/known-entries'
import { translate } from '@/base/translate'
import { queryIntervalIndex } from '@/document/core/interval-index'
import { itemEnd } from '@/document/core/item-rules'
import { isTransitionCapable } from '@/document/core/transition-rules'
import type { Marker, TimelineItem, Track, TrackKind } from '@/document/records'
import { addOuterTrack } from '../clips/drop-tracks'
import type { FrameRange, ItemMove } from '../records'
import { markerName } from './marker-name'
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
  // A group header cannot start a drag, and an unknown id gives null as well.
  if (!anchor || anchor.isGroup) return null
  const sectionTrackIds = sectionOf(tracks, anchor.kind).map((track) => track.id)
  if (sectionTrackIds.length === 0) return null
  // Pressing a track outside the selection drags it alone. Filtering the section instead of the
  // selection keeps row order and drops selected tracks of the other kind.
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
  // An index outside the section counts as its nearest end.
  const place = Math.max(0, Math.min(sectionTrackIds.length, insertIndex))
  // The section is sliced before the dragged ids are filtered out, because the index still counts
  // them. With a, b, c, d, dragging b to 3 gives a and c, then b, then d; filtering first would
  // put b after d.
  const reordered = [
    ...sectionTrackIds.slice(0, place).filter((id) => !isDragged(id)),
    ...sectionTrackIds.filter(isDragged),
    ...sectionTrackIds.slice(place).filter((id) => !isDragged(id)),
  ]
  // The reordered list holds the same ids as the section, so each place has a track. The id now at
  // a place sends its clips to the track that has stood there all along.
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
  // Taken from the section, so the order is that of the rows, whatever order the dragged ids come
  // in.
  const dragged = sectionOf(tracks, kind).filter((track) => draggedTrackIds.includes(track.id))
  if (dragged.length === 0) return null
  const targetOf = new Map<string, string>()
  let next = tracks
  // Picture tracks are added upwards: the last one first keeps their order.
  for (const track of kind === 'video' ? dragged.toReversed() : dragged) {
    // Each call gets the list that the one before returned, so a later track is placed with the
    // earlier additions already there. The new track takes over the height of the dragged one.
    const added = addOuterTrack(next, kind, track.height)
    next = added.tracks
    targetOf.set(track.id, added.trackId)
  }
  return { tracks: next, updates: moveToTracks(items, targetOf) }
}

interface ShotSpan {
  from: number
  to: number
  item: TimelineItem
}

/** What shows when: the front-most shot of each stretch. */
export function overviewShotSpans(tracks: readonly Track[], items: readonly TimelineItem[]): ShotSpan[] {
  // Also serves as the list of tracks that count: a track without a visible field is shown, and
  // only an explicit false hides it.
  const orderOf = new Map(
    tracks
      .filter((track) => track.visible !== false && track.kind !== 'audio')
      .map((track) => [track.id, track.order]),
  )
  // The lowest order comes first, which is the front. Filtering makes a new array, so the sort
  // leaves the caller's items alone.
  const shots = items
    .filter((item) => isTransitionCapable(item) && orderOf.has(item.trackId))
    .sort((a, b) => lookUp(orderOf, a.trackId) - lookUp(orderOf, b.trackId))
  // Between two neighbouring boundaries no shot starts or ends, so one query settles the whole
  // stretch. The set drops edges that clips share, which would otherwise give empty stretches.
  const boundaries = [...new Set(shots.flatMap((item) => [item.from, itemEnd(item)]))].sort((a, b) => a - b)
  const spans: ShotSpan[] = []
  for (const [at, from] of boundaries.slice(0, -1).entries()) {
    const to = boundaries[at + 1]!
    // The first hit is taken as the front-most, which relies on hits coming in the order of the
    // sorted shots.
    const [item] = queryIntervalIndex(shots, { start: from, end: to })
    const last = spans.at(-1)
    // A gap gives no span.
    if (!item) continue
    // The edge of a clip hidden behind the front one would split it in two, so the span is
    // extended instead. In the sequence below, above, below the last span belongs to another item,
    // and a new one starts.
    if (last?.item === item && last.to === from) last.to = to
    else spans.push({ from, to, item })
  }
  return spans
}

/** Spans that were found in a clip, in timeline frames. */
interface LoggedSpan {
  from: number
  to: number
}

/** The whole timeline as shots, sections of its sound and markers. */
export function overviewStripEntries<Span extends LoggedSpan>({
  tracks,
  items,
  markers,
  loggedSpans,
}: {
  tracks: readonly Track[]
  items: readonly TimelineItem[]
  markers: readonly Marker[]
  loggedSpans(item: TimelineItem, kind: 'shots' | 'sections'): readonly Span[]
}) {
  const shots = overviewShotSpans(tracks, items).flatMap(({ from, to, item }) => {
    const { id: itemId, label, thumbnailUrl } = item
    // Logged shots are trimmed to the stretch in which the clip is in front, so the numbers start
    // at 1 again in each stretch.
    const pieces = loggedSpans(item, 'shots').flatMap((span) => within(span, { start: from, end: to }))
    // With one piece or none the whole stretch is kept, without a number.
    const isCut = pieces.length > 1
    return (isCut ? pieces : [{ from, to }]).map((piece, at) => ({
      itemId,
      label: isCut ? `${label} · ${at + 1}` : label,
      ...(thumbnailUrl && { posterUrl: thumbnailUrl }),
      ...piece,
    }))
  })
  // Sorting across clips before numbering makes the numbers follow the timeline, not the order of
  // the items.
  const sections = items
    .filter((item) => item.type === 'audio')
    .flatMap((item) => loggedSpans(item, 'sections'))
    .toSorted((a, b) => a.from - b.from)
    .map((span, at) => ({
      ...span,
      label: translate('timeline.overview.section', { number: at + 1 }),
    }))
  return {
    shots,
    sections,
    markers: markers.map(({ id, frame, color, label }, at) => ({
      id,
      frame,
      color,
      label: markerName({ label }, at + 1, translate),
    })),
  }
}

/**
 * Group rows are left out, so indexes into a section count only tracks of the kind.
 */
function sectionOf(tracks: readonly Track[], kind: TrackKind): Track[] {
  return buildTrackSections(tracks).filter((track) => !track.isGroup && track.kind === kind)
}

/**
 * Clips on tracks outside the map, or mapped to their own track, give no move. The start frame is
 * passed on unchanged.
 */
function moveToTracks(items: readonly TimelineItem[], targetOf: ReadonlyMap<string, string>): ItemMove[] {
  return items.flatMap(({ id, from, trackId }) => {
    const target = targetOf.get(trackId)
    return target && target !== trackId ? [{ id, from, trackId: target }] : []
  })
}

/**
 * Gives a list so that flatMap drops what does not overlap: -10 to 30 within 0 to 40 gives 0 to
 * 30, while 70 to 200 gives nothing.
 */
function within(span: LoggedSpan, { start, end }: FrameRange): LoggedSpan[] {
  const from = Math.max(start, span.from)
  const to = Math.min(end, span.to)
  return to > from ? [{ from, to }] : []
}
