import { drawLater } from '@/base/late-views'

/** Keeps the last of many moves for the next animation frame. */
export interface MoveQueue<Move> {
  queue(move: Move): void
  /** Runs what waits, at once. */
  flush(): void
  cancel(): void
}

export function createMoveQueue<Move>(run: (move: Move) => void): MoveQueue<Move> {
  let waiting: { move: Move } | null = null
  let request = 0
  const cancel = () => {
    cancelAnimationFrame(request)
    waiting = null
  }
  const flush = () => {
    const last = waiting
    cancel()
    if (last) run(last.move)
  }
  return {
    queue(move) {
      if (!waiting) request = requestAnimationFrame(flush)
      waiting = { move }
    },
    flush,
    cancel,
  }
}

interface TimelineDrag {
  /** At most once an animation frame: writes the previews. */
  move(event: PointerEvent): void
  /** Released: commits once. */
  end(): void
  /** Always, after the end and in its place when the drag is broken off: clears the previews. */
  leave(): void
}

let runningDrags = 0

export function isTimelineDragRunning(): boolean {
  return runningDrags > 0
}

/** Follows the pointer over the whole page until its release, Escape or the answered function. */
export function startTimelineDrag(pointerId: number, drag: TimelineDrag): () => void {
  const stop = new AbortController()
  const { signal } = stop
  const moves = createMoveQueue(drag.move)
  runningDrags++

  const leave = () => {
    if (signal.aborted) return
    stop.abort()
    moves.cancel()
    runningDrags--
    drag.leave()
  }
  const ofPointer = (handle: (event: PointerEvent) => void) => (event: PointerEvent) => {
    if (event.pointerId === pointerId) handle(event)
  }
  const release = (event: PointerEvent) =>
    drawLater(() => {
      moves.queue(event)
      moves.flush()
      try {
        drag.end()
      } finally {
        leave()
      }
    })
  const breakOff = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    leave()
  }
  window.addEventListener('pointermove', ofPointer(moves.queue), { signal })
  window.addEventListener('pointerup', ofPointer(release), { signal })
  window.addEventListener('pointercancel', ofPointer(leave), { signal })
  window.addEventListener('keydown', breakOff, { signal, capture: true })
  // A style of the body, which all inherit, would cost a frame in a large project at every press.
  window.addEventListener('selectstart', (event) => event.preventDefault(), { signal })
  return leave
}
