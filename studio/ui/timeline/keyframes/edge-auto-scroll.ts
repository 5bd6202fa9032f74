import type { FrameScale } from './frame-scale'

/** Pixels from an edge of the lanes at which they begin to scroll. */
const EDGE_PX = 24
const PX_PER_SECOND_AT_EDGE = 240
const FASTEST_PX_PER_SECOND = 1200
const FIRST_STEP_SECONDS = 1 / 60

/** Scrolls in time while a drag is held at an edge of the lanes; `onScroll` gets the last move again. */
export function startFrameEdgeScroll(
  scale: FrameScale,
  lanes: HTMLElement | null,
  onScroll: (event: PointerEvent) => void,
) {
  let last: PointerEvent | null = null
  let lastMs: number | null = null
  let request = 0

  const edgeAutoScrollStep = (nowMs: number) => {
    request = 0
    if (!last || !lanes) return
    const speed = edgeSpeed(last.clientX, lanes.getBoundingClientRect())
    const seconds = lastMs === null ? FIRST_STEP_SECONDS : (nowMs - lastMs) / 1000
    lastMs = speed === 0 ? null : nowMs
    if (speed === 0) return
    const before = scale.store.getState().startFrame
    scale.scrollFrames((speed * seconds) / scale.pixelsPerFrame())
    if (scale.store.getState().startFrame !== before) onScroll(last)
    request = requestAnimationFrame(edgeAutoScrollStep)
  }
  return {
    follow(event: PointerEvent) {
      last = event
      if (!request) request = requestAnimationFrame(edgeAutoScrollStep)
    },
    stop() {
      cancelAnimationFrame(request)
      last = null
    },
  }
}

/** Pixels a second, faster the further the pointer is beyond the edge. */
function edgeSpeed(clientX: number, { left, right }: DOMRect): number {
  const beyond = Math.min(0, clientX - left - EDGE_PX) + Math.max(0, clientX - right + EDGE_PX)
  const speed = (beyond / EDGE_PX) * PX_PER_SECOND_AT_EDGE
  return Math.max(-FASTEST_PX_PER_SECOND, Math.min(FASTEST_PX_PER_SECOND, speed))
}
