/** The marks by which the timeline's elements are found on the page. */
export const TIMELINE_SCROLL_CONTAINER = '[data-timeline-scroll-container]'
export const TRACK_SECTIONS = '#timeline-track-sections'
export const TRACK_SECTION_SCROLL = '[data-track-section-scroll]'
export const TRACK_ROW = '[data-track-id]'
export const TRACK_CONTENT_LAYER = '[data-timeline-track-content-layer]'
export const TIMELINE_ITEM = '[data-timeline-item][data-item-id]'

export function timelineScrollContainer(): HTMLElement | null {
  return document.querySelector<HTMLElement>(TIMELINE_SCROLL_CONTAINER)
}
