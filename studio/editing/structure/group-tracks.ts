import type { TimelineItem, Track } from '@/document/records'

/** Where the track of a new group goes: just above or below the tracks of its layers, among those of their level. */
export function groupTrackPlacement(
  children: readonly Pick<TimelineItem, 'trackId'>[],
  tracks: readonly Track[],
  side: 'above' | 'below',
): { order: number; parentTrackId?: string } {
  const childTrackIds = new Set(children.map((child) => child.trackId))
  const childTracks = tracks.filter((track) => childTrackIds.has(track.id))
  const levels = new Set(childTracks.map((track) => track.parentTrackId))
  const [parentTrackId] = levels
  const isShared = levels.size === 1
  // Layers of several levels meet at the top: there a group of tracks stands for its members.
  const outer = isShared ? [] : childTracks.map((track) => track.parentTrackId ?? track.id)
  const beside = isShared
    ? childTracks
    : tracks.filter((track) => outer.includes(track.parentTrackId ?? track.id))
  const orders = (beside.length > 0 ? beside : tracks).map((track) => track.order)
  const lowest = Math.max(-1, ...orders)
  // A drag may have put a track between two whole numbers.
  const next = Math.min(lowest + 1, ...tracks.map((track) => track.order).filter((order) => order > lowest))
  const order = side === 'above' && beside.length > 0 ? Math.min(...orders) : next
  return { order, ...(isShared && parentTrackId && { parentTrackId }) }
}

/** The tracks below make room. */
export function insertTrack(tracks: readonly Track[], added: Track): Track[] {
  return [
    ...tracks.map((track) => (track.order >= added.order ? { ...track, order: track.order + 1 } : track)),
    added,
  ]
}
