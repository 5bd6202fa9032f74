import type { Track } from '@/document/records'
import { TIMELINE_SCROLL_CONTAINER, TRACK_ROW, TRACK_SECTION_SCROLL, TRACK_SECTIONS } from './timeline-marks'

export interface TrackRow {
  trackId: string
  /** Pixels in the content of the pane; on the screen without one. */
  top: number
  bottom: number
  /** The section that the row scrolls in. */
  pane: HTMLElement | null
}

/** Where the rows of the tracks stand, as a drag over them begins. */
export function readTrackRows(tracks: readonly Track[]): {
  tracks: readonly Track[]
  trackContainer: ParentNode
  rows: TrackRow[]
} {
  const trackContainer =
    document.querySelector(TRACK_SECTIONS) ?? document.querySelector(TIMELINE_SCROLL_CONTAINER) ?? document
  const rows = Array.from(trackContainer.querySelectorAll<HTMLElement>(TRACK_ROW), (row): TrackRow => {
    const pane = row.closest<HTMLElement>(TRACK_SECTION_SCROLL)
    const offset = pane ? pane.scrollTop - pane.getBoundingClientRect().top : 0
    const { top, bottom } = row.getBoundingClientRect()
    return { trackId: row.dataset.trackId!, top: top + offset, bottom: bottom + offset, pane }
  })
  return { tracks, trackContainer, rows }
}
