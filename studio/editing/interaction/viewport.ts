/*
 * Keeps the timeline's scroll position and width in a store and derives from them what is on the
 * screen. Scroll changes pass through a short queue, while other changes go out at once and take
 * the queued position along. Clips read the store through a hook that combines it with the zoom
 * state and hands back the same object until their visible share really changes. Scrolling to
 * items goes the other way and sets the position on the container element itself.
 */
import { useRef, useSyncExternalStore } from 'react'
import { createStore } from '@/base/store'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import { timelineScrollContainer } from './timeline-marks'

interface TimelineViewport {
  /** Pixels, as the next one. */
  scrollLeft: number
  viewportWidth: number
  /** The view goes there and clears it. */
  pendingScrollToFrame?: number
}

interface TimelineViewportState extends TimelineViewport {
  /** Scroll positions that follow fast on each other are thinned out; the last always arrives. */
  setViewport(fields: Partial<TimelineViewport>): void
}

const SCROLL_UPDATE_MS = 50
const REVEAL_MARGIN_PX = 48
const OVERSCAN_PX = 600
const END_ROOM_SHARE = 0.1
const SAME_RATIO = 0.0005
const SAME_SCALE = 0.001

export const TimelineViewportStore = createStore<TimelineViewportState>((set, get) => {
  // These three belong together: a timer runs only while something is queued, and applying resets
  // both and notes the time.
  let queued: Partial<TimelineViewport> | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  // Makes the first scroll position count as overdue, so it is applied without waiting.
  let appliedAt = Number.NEGATIVE_INFINITY

  const apply = (fields: Partial<TimelineViewport>) => {
    clearTimeout(timer)
    timer = undefined
    queued = null
    appliedAt = performance.now()
    set(fields)
  }
  return {
    scrollLeft: 0,
    viewportWidth: 0,
    pendingScrollToFrame: undefined,
    setViewport(fields) {
      // Compared with what is queued as well, so going back counts as a change: with 100 applied
      // and 200 queued, a new 100 must replace the 200.
      const current = { ...get(), ...queued }
      const names = (Object.keys(fields) as (keyof TimelineViewport)[]).filter(
        (name) => fields[name] !== current[name],
      )
      if (names.length === 0) return
      // Only names whose value changed are counted, so a scroll that repeats the known width is
      // still a scroll.
      const isScroll = names.length === 1 && names[0] === 'scrollLeft'
      const wait = appliedAt + SCROLL_UPDATE_MS - performance.now()
      if (!isScroll || wait <= 0) {
        apply({ ...queued, ...fields })
        return
      }
      // Replacing the queue loses nothing, since only the scroll position differs in it.
      queued = fields
      // A running timer is kept, so steady scrolling cannot put the update off. Applied at 0 ms, a
      // scroll at 10 ms sets a wait of 40 ms; one at 20 ms only swaps the value, which arrives at
      // 50 ms.
      timer ??= setTimeout(() => queued && apply(queued), wait)
    },
  }
})

export function revealFrame(frame: number): void {
  TimelineViewportStore.getState().setViewport({ pendingScrollToFrame: frame })
}

/** Scrolls no further than it takes to show them; of what is longer than the view, the start. */
export function scrollToItems(itemIds: readonly string[]): void {
  if (itemIds.length === 0) return
  // Items, zoom and container are read inside the callback, so they are those of the coming frame,
  // not of the call.
  requestAnimationFrame(() => {
    const container = timelineScrollContainer()
    const { itemById } = ItemsStore.getState()
    const { fps } = useTimelineStore.getState()
    // Ids without an item are skipped.
    const items = itemIds.flatMap((id) => itemById.get(id) ?? [])
    if (!container || items.length === 0 || fps <= 0) return
    const pixelsPerFrame = TimelineZoomStore.getState().pixelsPerSecond / fps
    const start = Math.min(...items.map((item) => item.from)) * pixelsPerFrame
    const { scrollLeft, clientWidth } = container
    const room = clientWidth - 2 * REVEAL_MARGIN_PX
    // Cutting the end to the room between the margins keeps the start in view. In a view of 1000
    // px the room is 904: a start at 2000 caps the end at 2904, which scrolls to 1952, 48 px
    // before the start.
    const end = Math.min(Math.max(...items.map(itemEnd)) * pixelsPerFrame, start + room)
    if (start < scrollLeft + REVEAL_MARGIN_PX) {
      container.scrollLeft = Math.max(0, start - REVEAL_MARGIN_PX)
    } else if (end > scrollLeft + clientWidth - REVEAL_MARGIN_PX) {
      container.scrollLeft = Math.max(0, end - clientWidth + REVEAL_MARGIN_PX)
    }
  })
}

export function timelineScrollWidth({
  contentWidth,
  viewportWidth,
}: {
  contentWidth: number
  viewportWidth: number
}): number {
  return Math.max(viewportWidth, contentWidth + timelineEndRoom(viewportWidth))
}

/** Kept free after the content, so that its end can be dragged on. */
export function timelineEndRoom(viewportWidth: number): number {
  return Math.round(viewportWidth * END_ROOM_SHARE)
}

interface VisibleWindow {
  isVisible: boolean
  /** Shares of the clip's width. */
  visibleStartRatio: number
  visibleEndRatio: number
}

const HIDDEN: VisibleWindow = { isVisible: false, visibleStartRatio: 0, visibleEndRatio: 1 }

/** The part of a clip that is on the screen or just beside it. */
export function clipVisibleWindow(
  { scrollLeft, viewportWidth }: Pick<TimelineViewport, 'scrollLeft' | 'viewportWidth'>,
  leftPx: number,
  widthPx: number,
  overscanPx = OVERSCAN_PX,
): VisibleWindow {
  // A clip without width would otherwise divide by zero below.
  if (widthPx <= 0 || viewportWidth <= 0) return HIDDEN
  const start = Math.max(leftPx, scrollLeft - overscanPx)
  const end = Math.min(leftPx + widthPx, scrollLeft + viewportWidth + overscanPx)
  if (end <= start) return HIDDEN
  return {
    isVisible: true,
    visibleStartRatio: (start - leftPx) / widthPx,
    visibleEndRatio: (end - leftPx) / widthPx,
  }
}

/** Holds still while a zoom gesture runs or the clip is not yet laid out for the present scale. */
export function useClipVisibleWindow(
  leftPx: number,
  widthPx: number,
  contentPixelsPerSecond?: number,
): VisibleWindow {
  // The snapshot has to be the same object between changes, as useSyncExternalStore renders again
  // for a new one.
  const shown = useRef<VisibleWindow | null>(null)
  const readWindow = () => {
    const zoom = TimelineZoomStore.getState()
    const scale = contentPixelsPerSecond ?? zoom.contentPixelsPerSecond
    // Without a scale of its own the clip always matches the store's, and only a running gesture
    // holds the window still.
    const isLaidOut = !zoom.isZoomInteracting && Math.abs(scale - zoom.contentPixelsPerSecond) < SAME_SCALE
    // The very first reading goes through regardless, as there is nothing yet to hold on to.
    if (shown.current && !isLaidOut) return shown.current
    const next = clipVisibleWindow(TimelineViewportStore.getState(), leftPx, widthPx)
    if (!shown.current || !isSameWindow(shown.current, next)) shown.current = next
    return shown.current
  }
  return useSyncExternalStore(subscribeToView, readWindow, readWindow)
}

function isSameWindow(a: VisibleWindow, b: VisibleWindow): boolean {
  return (
    a.isVisible === b.isVisible &&
    Math.abs(a.visibleStartRatio - b.visibleStartRatio) < SAME_RATIO &&
    Math.abs(a.visibleEndRatio - b.visibleEndRatio) < SAME_RATIO
  )
}

/**
 * Defined outside the hook so that its identity stays the same and React does not subscribe anew
 * on each render.
 */
function subscribeToView(listener: () => void): () => void {
  const unsubscribes = [TimelineViewportStore.subscribe(listener), TimelineZoomStore.subscribe(listener)]
  return () => {
    for (const unsubscribe of unsubscribes) unsubscribe()
  }
}
