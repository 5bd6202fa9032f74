import { clampUnit } from '@/base/clamp'
import type { TimelineItem } from '@/document/records'
import { TIMELINE_SCROLL_CONTAINER } from '@/editing/interaction/timeline-marks'
import { computeFilmstripVisibleSpan, type VisibleSpan } from '@/media/filmstrip/tiles'

/** The window onto the timeline; px. */
export interface ClipViewport {
  pixelsPerSecond: number
  scrollLeft: number
  viewportWidth: number
}

/** A clip's element says where it lies, so that its canvases need no measuring. Insets are px beside the content. */
export function clipGeometryAttributes(
  { from, durationInFrames }: Pick<TimelineItem, 'from' | 'durationInFrames'>,
  fps: number,
  insets: { start?: number; end?: number } = {},
) {
  return {
    'data-timeline-start-frame': from,
    'data-timeline-duration-frames': durationInFrames,
    'data-timeline-fps': fps,
    'data-timeline-content-inset-start-px': insets.start ?? 0,
    'data-timeline-content-inset-end-px': insets.end ?? 0,
  }
}

/** Null while the clip is moved by a transform, or when its element doesn't say where it lies. */
export function geometryFromItemAttributes(
  item: HTMLElement | null,
  viewport: ClipViewport,
  overscanPx: number,
): VisibleSpan | null {
  const transform = item?.style.transform
  if (!item || (transform && transform !== 'none')) return null
  const { dataset } = item
  return computeFilmstripVisibleSpan({
    startFrame: numberOf(dataset.timelineStartFrame),
    durationFrames: numberOf(dataset.timelineDurationFrames),
    fps: numberOf(dataset.timelineFps),
    contentInsetStartPx: numberOf(dataset.timelineContentInsetStartPx),
    contentInsetEndPx: numberOf(dataset.timelineContentInsetEndPx),
    ...viewport,
    overscanPx,
  })
}

/** The same as it is on the screen. `rects` holds what this pass has measured already. */
export function measureVisibleSpan(
  host: HTMLElement,
  overscanPx: number,
  rects: Map<Element, DOMRect>,
): VisibleSpan | null {
  const scroller = host.closest(TIMELINE_SCROLL_CONTAINER)
  const { left, width } = host.getBoundingClientRect()
  if (!scroller || width === 0) return null
  const view = rects.get(scroller) ?? scroller.getBoundingClientRect()
  rects.set(scroller, view)
  const start = Math.min(width, Math.max(0, view.left - overscanPx - left))
  const end = Math.min(width, Math.max(start, view.left + view.width + overscanPx - left))
  return { renderWidth: width, visibleStartPx: Math.floor(start), visibleEndPx: Math.ceil(end) }
}

/** No wider than a canvas may be; the middle of the view stays. */
export function clampVisibleWindow({
  renderWidth,
  visibleWidth = renderWidth,
  visibleStartRatio = 0,
  visibleEndRatio = 1,
  maxWindowWidth = Number.POSITIVE_INFINITY,
}: {
  renderWidth: number
  visibleWidth?: number
  visibleStartRatio?: number
  visibleEndRatio?: number
  maxWindowWidth?: number
}): Pick<VisibleSpan, 'visibleStartPx' | 'visibleEndPx'> {
  const render = Math.max(0, renderWidth)
  const visible = Math.min(render, Math.max(0, visibleWidth))
  const startRatio = clampUnit(visibleStartRatio)
  const endRatio = Math.min(1, Math.max(startRatio, visibleEndRatio))
  const start = Math.max(0, Math.floor(visible * startRatio))
  const end = Math.min(render, Math.ceil(visible * endRatio))
  if (end - start <= maxWindowWidth) return { visibleStartPx: start, visibleEndPx: end }
  const width = Math.min(render, Math.ceil(maxWindowWidth))
  const centred = Math.floor((start + end - width) / 2)
  const visibleStartPx = Math.min(render - width, Math.max(0, centred))
  return { visibleStartPx, visibleEndPx: visibleStartPx + width }
}

/** An attribute that is missing is no number. */
function numberOf(text: string | undefined): number {
  return text ? Number(text) : Number.NaN
}
