/*
 * Filters and sorts the cameras once, then returns a lookup that scans them on each call.
 */
import type { TimelineItem, Track } from '@/document/records'

/** The top-most camera whose span holds the frame, by its id. */
export function cameraSchedule(
  tracks: readonly Track[],
  items: readonly TimelineItem[],
): (frame: number) => string | null {
  const orderOf = new Map(tracks.map((track) => [track.id, track.order]))
  const hidden = new Set(tracks.filter((track) => !track.visible).map((track) => track.id))
  // The lowest track order comes first and wins an overlap; an unlisted track counts as 0.
  const cameras = items
    .filter((item) => item.type === 'camera' && !item.hidden && !hidden.has(item.trackId))
    .sort((a, b) => (orderOf.get(a.trackId) ?? 0) - (orderOf.get(b.trackId) ?? 0))
  return (frame) =>
    cameras.find(({ from, durationInFrames }) => from <= frame && frame < from + durationInFrames)?.id ?? null
}
