import type { TimelineItem } from '@/document/records'
import { TRACK_SECTIONS } from '@/editing/interaction/timeline-marks'
import { scrollToItems } from '@/editing/interaction/viewport'

/** For clips that came from elsewhere: they may lie beside the view. */
export function revealItems(items: readonly Pick<TimelineItem, 'id' | 'trackId'>[]): void {
  const [first] = items
  if (!first) return
  scrollToItems(items.map((item) => item.id))
  revealTrack(first.trackId)
}

/** Also one that is drawn only now. */
export function revealTrack(trackId: string): void {
  requestAnimationFrame(() => scrollTrackIntoView(document.querySelector(TRACK_SECTIONS), trackId))
}

/** Scrolls no further than it takes to show the track; false when there is no such track. */
export function scrollTrackIntoView(container: Element | null, trackId: string): boolean {
  const row = container?.querySelector(`[data-track-id="${CSS.escape(trackId)}"]`)
  if (!container || !row) return false
  const { top, bottom } = row.getBoundingClientRect()
  const offset = container.scrollTop - container.getBoundingClientRect().top
  if (top + offset < container.scrollTop) container.scrollTop = Math.max(0, top + offset)
  else if (bottom + offset > container.scrollTop + container.clientHeight) {
    container.scrollTop = bottom + offset - container.clientHeight
  }
  return true
}
