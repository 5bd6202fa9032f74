import { contentX, scrollTimelineTo, timelineView } from './timeline-view'

/** Pixels from an edge of the view at which it begins to scroll. */
const EDGE_PX = 24
const FASTEST_PX_PER_FRAME = 32

interface EdgeScroll {
  /** With each move of the pointer. */
  follow(event: PointerEvent): void
  stop(): void
}

/** Scrolls in time while a drag is held at an edge of the view; `onScroll` gets the last move again. */
export function startEdgeScroll(onScroll: (event: PointerEvent) => void): EdgeScroll {
  let last: PointerEvent | null = null
  let request = 0
  const step = () => {
    request = 0
    const distance = last ? distanceBeyondEdge(last.clientX) : 0
    if (!last || distance === 0) return
    const before = timelineView().scrollLeft
    const speed = Math.max(-FASTEST_PX_PER_FRAME, Math.min(FASTEST_PX_PER_FRAME, distance / 2))
    scrollTimelineTo(before + speed)
    if (timelineView().scrollLeft === before) return
    onScroll(last)
    request = requestAnimationFrame(step)
  }
  return {
    follow(event) {
      last = event
      if (!request) request = requestAnimationFrame(step)
    },
    stop() {
      cancelAnimationFrame(request)
      last = null
    },
  }
}

function distanceBeyondEdge(clientX: number): number {
  const { scrollLeft, viewportWidth } = timelineView()
  const x = contentX(clientX) - scrollLeft
  return x < EDGE_PX ? x - EDGE_PX : Math.max(0, x - viewportWidth + EDGE_PX)
}
