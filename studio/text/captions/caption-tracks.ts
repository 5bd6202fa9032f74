import { newId } from '@/base/ids'
import { createTrack, resolveTracks } from '@/document/core/tracks'
import type { CaptionItem, TimelineItem, Track } from '@/document/records'
import type { CaptionPlace, PlacedItems } from './placed-items'

/** A track of the list, or the last one of a longer list. */
interface TrackChoice {
  track: Track
  tracks: readonly Track[]
}

/** For the captions of a clip: the preferred track, else the first caption track with room, else a new one on top. */
export function chooseCaptionTrack(
  tracks: readonly Track[],
  placed: PlacedItems,
  span: CaptionPlace,
  preferredTrackId?: string,
): TrackChoice {
  const resolved = resolveTracks(tracks)
  const captionTracks = resolved.filter(({ id }) => placed.hasCaptions(id)).sort((a, b) => a.order - b.order)
  const preferred = resolved.filter(({ id }) => id === preferredTrackId)
  const usable = [...preferred, ...captionTracks].find(
    (track) => !track.locked && placed.hasRoom(track.id, span),
  )
  if (usable) return { track: usable, tracks }
  const name = captionTracks.length > 0 ? `Captions ${captionTracks.length + 1}` : 'Captions'
  const top = tracks.reduce((lowest, { order }) => Math.min(lowest, order), 0)
  return withNewTrack(tracks, { id: `track-captions-${newId()}`, name, order: top - 1 })
}

/** For captions and looks that follow their clip: the track they name when it has room there, else a new one above it. */
export function captionTrackFor(
  item: TimelineItem,
  placed: PlacedItems,
  tracks: readonly Track[],
): TrackChoice {
  const own = tracks.find(({ id }) => id === item.trackId)
  if (own && placed.hasRoom(own.id, item, item.id)) return { track: own, tracks }
  const source = own ?? tracks[0]
  const order = halfwayAbove(tracks, source?.order ?? 0)
  const track: Track = {
    ...(source ?? createTrack({ tracks, kind: 'video', order })),
    id: `track-captions-${newId()}`,
    name: 'Captions',
    order,
    items: [],
  }
  return { track, tracks: [...tracks, track] }
}

/** Above the captions, so that what draws their lines lies over the film: a track of looks with room, else a new one. */
export function captionLookTrack(
  caption: CaptionItem,
  span: CaptionPlace,
  placed: PlacedItems,
  tracks: readonly Track[],
): TrackChoice {
  const order = tracks.find(({ id }) => id === caption.trackId)?.order ?? 0
  const next = resolveTracks(tracks)
    .filter((track) => track.order < order)
    .sort((a, b) => b.order - a.order)[0]
  const isUsable = next && !next.locked && placed.hasOnlyLooks(next.id) && placed.hasRoom(next.id, span)
  if (isUsable) return { track: next, tracks }
  return withNewTrack(tracks, {
    id: `track-caption-looks-${newId()}`,
    name: 'Caption looks',
    order: halfwayAbove(tracks, order),
  })
}

function withNewTrack(
  tracks: readonly Track[],
  { id, name, order }: Pick<Track, 'id' | 'name' | 'order'>,
): TrackChoice {
  const track: Track = { ...createTrack({ tracks, kind: 'video', order }), id, name }
  return { track, tracks: [...tracks, track] }
}

/** Lower orders lie above. */
function halfwayAbove(tracks: readonly Track[], order: number): number {
  const above = tracks.filter((track) => track.order < order)
  if (above.length === 0) return order - 1
  return (Math.max(...above.map((track) => track.order)) + order) / 2
}
