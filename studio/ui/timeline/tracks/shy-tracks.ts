/*
 * Holds the switch that hides shy tracks and derives the visible rows from it. Filtering comes
 * after buildTrackSections, so the remaining rows keep its order and the given tracks stay
 * untouched.
 */
import { createStore } from '@/base/store'
import type { Track } from '@/document/records'
import { buildTrackSections } from '@/editing/interaction/timeline-indexes'

interface ShyTracks {
  hideShyTracks: boolean
  toggle(): void
}

export const ShyTracksStore = createStore<ShyTracks>((set) => ({
  hideShyTracks: false,
  toggle: () => set(({ hideShyTracks }) => ({ hideShyTracks: !hideShyTracks })),
}))

/** The rows of the timeline from top to bottom. */
export function shownTrackRows(tracks: readonly Track[], hideShyTracks: boolean): Track[] {
  const rows = buildTrackSections(tracks)
  return hideShyTracks ? rows.filter((track) => !track.shy) : rows
}
