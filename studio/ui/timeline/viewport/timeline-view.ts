import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import { surfaceContentWidth, timelineWidthStyle } from '@/editing/interaction/surface-width'
import { TimelineViewportStore, timelineEndRoom, timelineScrollWidth } from '@/editing/interaction/viewport'
import { frameToPixels, PIXELS_PER_SECOND_AT_LEVEL_1, pixelsToFrame } from './scale'

const ZOOM_SETTLES_AFTER_MS = 240
const SAVE_SCROLL_AFTER_MS = 300
/** Where a frame that was out of view comes to stand. */
const REVEAL_SHARE = 0.25

interface ViewElements {
  scroller: HTMLElement
  /** As wide as all that can be scrolled. */
  content: HTMLElement
  surface: HTMLElement
}

/** The window onto the timeline as it is at this moment; `TimelineViewportStore` hears of it a little later. */
interface TimelineView {
  scrollLeft: number
  viewportWidth: number
}

let elements: ViewElements | null = null
let view: TimelineView = { scrollLeft: 0, viewportWidth: 0 }
let isZooming = false
let zoomSettling: ReturnType<typeof setTimeout> | undefined
let scrollSaving: ReturnType<typeof setTimeout> | undefined
let nextFrame = 0
const listeners = new Set<() => void>()
const contentLayers = new Set<HTMLElement>()

export function timelineView(): TimelineView {
  return view
}

/** Runs right after each scroll, zoom and change of size: for what writes styles or draws on canvases. */
export function onTimelineView(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Pixels from the start of the timeline to a place on the screen. */
export function contentX(clientX: number): number {
  return elements ? clientX - elements.scroller.getBoundingClientRect().left + view.scrollLeft : 0
}

/** Where the playhead may go: from the first frame to the end, where what comes next is added. */
export function playheadFrameAt(clientX: number): number {
  const frame = Math.round(pixelsToFrame(contentX(clientX)))
  return Math.max(0, Math.min(frame, activeTimelineEnd()))
}

/** Follows the stores until released, and tells them where the person scrolls. */
export function attachTimelineView(attached: ViewElements): () => void {
  const { scroller, content, surface } = attached
  elements = attached

  const layOut = () => {
    const { fps } = useTimelineStore.getState()
    timelineWidthStyle({
      outer: content,
      surface,
      // An empty timeline still has a scale for what is marked on it.
      duration: activeTimelineEnd() / fps || 1,
      viewportWidth: view.viewportWidth,
      livePixelsPerSecond: TimelineZoomStore.getState().pixelsPerSecond,
      fps,
    })
    for (const layer of contentLayers) sizeContentLayer(layer)
  }
  const resize = () => {
    view = { ...view, viewportWidth: scroller.clientWidth }
    layOut()
    publish()
  }
  const noteScroll = () => {
    if (scroller.scrollLeft !== view.scrollLeft) publish()
  }
  const layOutAnew = () => {
    layOut()
    publish()
  }

  /** An edit changes the length in several steps: where that leaves the view is read once, when the next frame is drawn. */
  const followLength = () => {
    layOut()
    cancelAnimationFrame(nextFrame)
    nextFrame = requestAnimationFrame(publish)
  }

  const sizes = new ResizeObserver(resize)
  sizes.observe(scroller)
  scroller.addEventListener('scroll', noteScroll, { passive: true })
  const unsubscribes = [
    TimelineZoomStore.subscribe((state, previous) => {
      if (state.pixelsPerSecond !== previous.pixelsPerSecond) layOutAnew()
    }),
    ItemsStore.subscribe((state, previous) => {
      if (state.maxItemEndFrame !== previous.maxItemEndFrame) followLength()
    }),
    CompositionsStore.subscribe(followLength),
    useTimelineStore.subscribe((state, previous) => {
      if (state.fps !== previous.fps) layOutAnew()
      // Another timeline has opened, with the place where the person had left it.
      const hasLoaded = previous.isTimelineLoading && !state.isTimelineLoading
      const isSentElsewhere =
        state.scrollPosition !== previous.scrollPosition && state.scrollPosition !== view.scrollLeft
      if (hasLoaded || isSentElsewhere) scrollTimelineTo(state.scrollPosition)
    }),
    TimelineViewportStore.subscribe(({ pendingScrollToFrame }) => {
      if (pendingScrollToFrame === undefined) return
      TimelineViewportStore.getState().setViewport({ pendingScrollToFrame: undefined })
      showFrame(pendingScrollToFrame)
    }),
  ]
  resize()
  scrollTimelineTo(useTimelineStore.getState().scrollPosition)

  return () => {
    sizes.disconnect()
    scroller.removeEventListener('scroll', noteScroll)
    for (const unsubscribe of unsubscribes) unsubscribe()
    if (elements === attached) elements = null
  }
}

/** The `ref` of an element in which `--timeline-percent-per-frame` counts: as wide as the timeline is long. */
export function contentLayer(layer: HTMLElement | null): (() => void) | undefined {
  if (!layer) return undefined
  contentLayers.add(layer)
  sizeContentLayer(layer)
  return () => contentLayers.delete(layer)
}

function sizeContentLayer(layer: HTMLElement): void {
  if (elements) layer.style.width = `${surfaceContentWidth(elements.surface) ?? 0}px`
}

export function scrollTimelineTo(scrollLeft: number): void {
  if (!elements) return
  elements.scroller.scrollLeft = scrollLeft
  publish()
}

/** Scrolls only when the frame is out of view. */
export function showFrame(frame: number): void {
  const x = frameToPixels(frame)
  const isShown = x >= view.scrollLeft && x <= view.scrollLeft + view.viewportWidth
  if (!isShown) scrollTimelineTo(x - view.viewportWidth * REVEAL_SHARE)
}

/** The time at `anchorPx` from the left edge of the view stays there; without it the playhead or the middle. */
export function zoomTimeline(level: number, anchorPx = restingAnchor()): void {
  const anchorFrame = pixelsToFrame(view.scrollLeft + anchorPx)
  setZoomSilently(level)
  scrollTimelineTo(frameToPixels(anchorFrame) - anchorPx)
}

/** Sets zoom and scroll position at once, as the edges of the scroll bar do. */
export function zoomAndScroll(level: number, scrollLeft: number): void {
  setZoomSilently(level)
  scrollTimelineTo(scrollLeft)
}

export function zoomToFit(): void {
  const seconds = activeTimelineEnd() / useTimelineStore.getState().fps
  const room = view.viewportWidth - timelineEndRoom(view.viewportWidth)
  if (seconds <= 0 || room <= 0) return
  zoomAndScroll(room / seconds / PIXELS_PER_SECOND_AT_LEVEL_1, 0)
}

/** All that can be scrolled, in pixels. */
export function timelineWidth(): number {
  const contentWidth = (elements && surfaceContentWidth(elements.surface)) ?? 0
  return timelineScrollWidth({ contentWidth, viewportWidth: view.viewportWidth })
}

function restingAnchor(): number {
  const x = frameToPixels(PlaybackStore.getState().currentFrame) - view.scrollLeft
  return x >= 0 && x <= view.viewportWidth ? x : view.viewportWidth / 2
}

/** The listeners wait for the scroll position that belongs to the new scale. */
function setZoomSilently(level: number): void {
  isZooming = true
  beginZoomGesture()
  TimelineZoomStore.getState().setLevel(level)
  isZooming = false
}

/** Clips are laid out anew once the gesture rests. */
function beginZoomGesture(): void {
  clearTimeout(zoomSettling)
  if (!TimelineZoomStore.getState().isZoomInteracting) TimelineZoomStore.setState({ isZoomInteracting: true })
  zoomSettling = setTimeout(() => {
    const { pixelsPerSecond } = TimelineZoomStore.getState()
    TimelineZoomStore.setState({ isZoomInteracting: false, contentPixelsPerSecond: pixelsPerSecond })
  }, ZOOM_SETTLES_AFTER_MS)
}

function publish(): void {
  if (!elements || isZooming) return
  const { scrollLeft } = elements.scroller
  if (scrollLeft !== view.scrollLeft) keepScrollPosition()
  view = { ...view, scrollLeft }
  TimelineViewportStore.getState().setViewport(view)
  for (const listener of listeners) listener()
}

/** With the project, so that the person finds the place again. */
function keepScrollPosition(): void {
  clearTimeout(scrollSaving)
  if (useTimelineStore.getState().isTimelineLoading) return
  scrollSaving = setTimeout(
    () => elements && useTimelineStore.getState().setScrollPosition(view.scrollLeft),
    SAVE_SCROLL_AFTER_MS,
  )
}
