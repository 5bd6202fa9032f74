import { timelineScrollWidth } from './viewport'

const DEFAULT_VIEWPORT_PX = 1920

const contentWidths = new WeakMap<HTMLElement, number>()

/** Writes the timeline's width straight to its elements, so that a zoom draws no view again. */
export function timelineWidthStyle({
  outer,
  surface,
  duration,
  viewportWidth = DEFAULT_VIEWPORT_PX,
  livePixelsPerSecond,
  fps,
}: {
  outer: HTMLElement
  surface: HTMLElement
  /** Seconds. */
  duration: number
  viewportWidth?: number
  livePixelsPerSecond: number
  fps?: number
}): void {
  const contentWidth = Number(Math.max(0, duration * livePixelsPerSecond).toFixed(6))
  const width = `${timelineScrollWidth({ contentWidth, viewportWidth })}px`
  outer.style.width = width
  surface.style.width = width
  surface.style.transform = 'none'
  if (fps !== undefined) {
    surface.style.setProperty('--timeline-percent-per-frame', percentOf(duration * fps))
    surface.style.setProperty('--timeline-percent-per-second', percentOf(duration))
  }
  contentWidths.set(surface, contentWidth)
}

/** Pixels of content on a surface; undefined before its first layout. */
export function surfaceContentWidth(surface: HTMLElement): number | undefined {
  return contentWidths.get(surface)
}

function percentOf(parts: number): string {
  return `${parts > 0 ? 100 / parts : 0}%`
}
