import { onCanvasesLost } from '@/base/canvas-loss'
import { lookUp } from '@/base/known-entries'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import { TIMELINE_SCROLL_CONTAINER } from '@/editing/interaction/timeline-marks'
import type { VisibleSpan } from '@/media/filmstrip/tiles'
import { onTimelineView, timelineView } from '../viewport/timeline-view'
import {
  type ClipViewport,
  clampVisibleWindow,
  geometryFromItemAttributes,
  measureVisibleSpan,
} from './clip-geometry'

/** What of a clip's content the canvas holds; px from the start of the content. */
export interface CanvasWindow extends VisibleSpan {
  height: number
  pixelsPerSecond: number
}

type Paint = (context: CanvasRenderingContext2D, window: CanvasWindow) => void

interface Registration {
  canvas: HTMLCanvasElement
  host: HTMLElement
  /** The element that says where the content lies. */
  item: HTMLElement | null
  overscanPx: number
  paint: Paint
  /** The views for which the last painting is enough. */
  painted: {
    pixelsPerSecond: number
    viewportWidth: number
    height: number
    firstScroll: number
    lastScroll: number
  } | null
}

const MAX_CANVAS_PX = 8_192
const MAX_PIXEL_RATIO = 2
const SAME_SCALE = 0.001
/** Rows that far above and below the visible ones are painted already; clips beside the view have an overscan. */
const NEAR = '320px 10000px'

const registrations = new Map<HTMLCanvasElement, Registration>()
/** px, as the browser last told them; so no pass has to measure them. */
const hostHeights = new WeakMap<Element, number>()
/** Most rows of a film with many tracks: they are painted once they come near. */
const farHosts = new WeakSet<Element>()
/** Of the running pass. */
const outdated: Registration[] = []
let pendingPass = 0
let hostSizes: ResizeObserver | null = null
let hostPlaces: IntersectionObserver | null = null
let stopFollowing = () => {}

/**
 * Keeps a canvas inside a clip painted where it is in view, and `overscanPx` beside it. The painter draws in pixels of
 * the clip's content. Answers the end of it.
 */
export function registerWindowedCanvas(
  canvas: HTMLCanvasElement,
  overscanPx: number,
  paint: Paint,
): () => void {
  const host = canvas.parentElement
  if (!host?.closest(TIMELINE_SCROLL_CONTAINER)) return () => {}
  if (registrations.size === 0) startFollowing()
  const item = host.closest<HTMLElement>('[data-timeline-start-frame]')
  registrations.set(canvas, { canvas, host, item, overscanPx, paint, painted: null })
  hostSizes?.observe(host)
  hostPlaces?.observe(host)
  schedulePass()
  return () => {
    registrations.delete(canvas)
    hostPlaces?.unobserve(host)
    if (registrations.size === 0) stopFollowing()
  }
}

/** What the canvas shows has changed. */
export function repaintCanvas(canvas: HTMLCanvasElement): void {
  const registration = registrations.get(canvas)
  if (!registration) return
  registration.painted = null
  schedulePass()
}

function startFollowing(): void {
  const releases = [
    onTimelineView(schedulePass),
    onCanvasesLost(() => {
      for (const canvas of registrations.keys()) repaintCanvas(canvas)
    }),
  ]
  const observer = new ResizeObserver((entries) => {
    for (const { target, contentRect } of entries) hostHeights.set(target, contentRect.height)
    schedulePass()
  })
  hostSizes = observer
  const places = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) {
        if (isIntersecting) farHosts.delete(target)
        else farHosts.add(target)
      }
      schedulePass()
    },
    { rootMargin: NEAR, scrollMargin: NEAR },
  )
  hostPlaces = places
  stopFollowing = () => {
    for (const release of releases) release()
    observer.disconnect()
    places.disconnect()
    cancelAnimationFrame(pendingPass)
    pendingPass = 0
  }
}

function schedulePass(): void {
  pendingPass ||= requestAnimationFrame(runPass)
}

/** Most scroll steps find everything painted. */
function runPass(): void {
  pendingPass = 0
  for (const registration of registrations.values()) if (isOutdated(registration)) outdated.push(registration)
  if (outdated.length > 0) repaint()
  outdated.length = 0
}

function isOutdated({ host, painted }: Registration): boolean {
  const height = hostHeights.get(host)
  if (!height || farHosts.has(host)) return false
  if (!painted || painted.height !== height) return true
  const { scrollLeft, viewportWidth } = timelineView()
  const { pixelsPerSecond } = TimelineZoomStore.getState()
  const isSameScale = Math.abs(painted.pixelsPerSecond - pixelsPerSecond) < SAME_SCALE
  const isInReach = scrollLeft >= painted.firstScroll && scrollLeft <= painted.lastScroll
  return !isSameScale || !isInReach || painted.viewportWidth !== viewportWidth
}

/** Everything is measured before the first canvas changes, so that the page is laid out once. */
function repaint(): void {
  const view = { ...timelineView(), pixelsPerSecond: TimelineZoomStore.getState().pixelsPerSecond }
  const rects = new Map<Element, DOMRect>()
  const plans = outdated.map((registration) => planCanvasRedraw(registration, view, rects))
  for (const plan of plans) if (plan) redraw(plan.registration, plan.span, view)
}

/** Null when the clip has no width. */
function planCanvasRedraw(
  registration: Registration,
  view: ClipViewport,
  rects: Map<Element, DOMRect>,
): { registration: Registration; span: VisibleSpan } | null {
  const { host, item } = registration
  const overscanPx = overscanOf(registration)
  const span =
    geometryFromItemAttributes(item, view, overscanPx) ?? measureVisibleSpan(host, overscanPx, rects)
  return span && span.renderWidth > 0 ? { registration, span } : null
}

/** None while a zoom gesture runs: each of its frames paints anew. */
function overscanOf({ overscanPx }: Registration): number {
  return TimelineZoomStore.getState().isZoomInteracting ? 0 : overscanPx
}

function redraw(registration: Registration, span: VisibleSpan, view: ClipViewport): void {
  const { canvas, host, paint } = registration
  const overscanPx = overscanOf(registration)
  const { pixelsPerSecond, viewportWidth, scrollLeft } = view
  const { renderWidth } = span
  const { visibleStartPx, visibleEndPx } = fitCanvas(span)
  const width = visibleEndPx - visibleStartPx
  const height = lookUp(hostHeights, host)
  const hasMoreBefore = visibleStartPx > 0 || width === 0
  const hasMoreBehind = visibleEndPx < renderWidth || width === 0
  registration.painted = {
    pixelsPerSecond,
    viewportWidth,
    height,
    firstScroll: hasMoreBefore ? scrollLeft - overscanPx : Number.NEGATIVE_INFINITY,
    lastScroll: hasMoreBehind ? scrollLeft + overscanPx : Number.POSITIVE_INFINITY,
  }
  const ratio = Math.min(MAX_PIXEL_RATIO, devicePixelRatio)
  canvas.width = Math.ceil(width * ratio)
  canvas.height = Math.ceil(height * ratio)
  Object.assign(canvas.style, { left: `${visibleStartPx}px`, width: `${width}px`, height: `${height}px` })
  const context = canvas.getContext('2d')
  if (!context || width === 0) return
  context.setTransform(ratio, 0, 0, ratio, -visibleStartPx * ratio, 0)
  paint(context, { renderWidth, visibleStartPx, visibleEndPx, height, pixelsPerSecond })
}

function fitCanvas(span: VisibleSpan): Pick<VisibleSpan, 'visibleStartPx' | 'visibleEndPx'> {
  const { renderWidth, visibleStartPx, visibleEndPx } = span
  if (visibleEndPx - visibleStartPx <= MAX_CANVAS_PX) return span
  return clampVisibleWindow({
    renderWidth,
    visibleStartRatio: visibleStartPx / renderWidth,
    visibleEndRatio: visibleEndPx / renderWidth,
    maxWindowWidth: MAX_CANVAS_PX,
  })
}
