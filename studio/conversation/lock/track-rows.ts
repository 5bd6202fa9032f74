/** A row of the timeline: px from the element that was measured with. */
import type { Rect } from '@/base/geometry'
export interface TrackStrip extends Rect {
  /** Of the row's width that one frame takes. */
  share: number
}

export const LOCK_CLASS = 'quobrix-agent-editing'

/** The rows of the working area that the lock lies over, by track id. */
export function measureTrackRows(element: Element): Map<string, TrackStrip> {
  const origin = element.getBoundingClientRect()
  const area = element.closest(`.${LOCK_CLASS}`)?.parentElement
  const rows = area?.querySelectorAll<HTMLElement>('#timeline-track-sections [data-track-id]') ?? []
  return new Map(
    Array.from(rows, (row) => {
      const { x, y, width, height } = row.getBoundingClientRect()
      const percent = getComputedStyle(row).getPropertyValue('--timeline-percent-per-frame')
      const share = (Number.parseFloat(percent) || 0) / 100
      return [row.dataset.trackId!, { x: x - origin.x, y: y - origin.y, width, height, share }]
    }),
  )
}
