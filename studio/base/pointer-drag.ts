import { drawLater } from './late-views'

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

type Place = Pick<PointerEvent, 'clientX' | 'clientY'>

interface PointerDrag {
  /** px of the screen; a hand that only clicks trembles by less. */
  threshold?: number
  /** Keeps the pointer to itself: its cursor stays, and the click that follows is its own. */
  holder?: HTMLElement
  /** At once, for what adds up the ways of the pointer. */
  everyMove?(event: PointerEvent): void
  /** At most once an animation frame, and where the pointer is released. */
  move?(event: PointerEvent): void
  /** Released. */
  end?(): void
  /** Released before the threshold. */
  click?(): void
  /** Broken off: by Escape, by the system or by the answered function. */
  cancel?(): void
  /** Last, however it ended. */
  leave?(): void
}

let runningDrags = 0

export function isDragRunning(): boolean {
  return runningDrags > 0
}

/** Follows the pointer over the whole page until its release, Escape or the answered function. */
export function startPointerDrag(
  press: Place & Pick<PointerEvent, 'pointerId'>,
  drag: PointerDrag,
): () => void {
  const { pointerId } = press
  const { threshold = 0, holder } = drag
  const stop = new AbortController()
  const { signal } = stop
  const moves = createMoveQueue((event: PointerEvent) => drag.move?.(event))
  let hasStarted = threshold === 0
  let hasMoved = false
  runningDrags++

  const leave = () => {
    stop.abort()
    moves.cancel()
    runningDrags--
    if (holder?.hasPointerCapture(pointerId)) holder.releasePointerCapture(pointerId)
    drag.leave?.()
  }
  const cancel = () => {
    if (signal.aborted) return
    try {
      drag.cancel?.()
    } finally {
      leave()
    }
  }
  const wayTo = ({ clientX, clientY }: Place) => Math.hypot(clientX - press.clientX, clientY - press.clientY)
  const move = (event: PointerEvent) => {
    hasMoved = true
    hasStarted ||= wayTo(event) >= threshold
    if (!hasStarted) return
    drag.everyMove?.(event)
    if (!signal.aborted) moves.queue(event)
  }
  const release = (event: PointerEvent) =>
    drawLater(() => {
      try {
        if (hasStarted && (hasMoved || wayTo(event) > 0)) moves.queue(event)
        moves.flush()
        if (hasStarted) drag.end?.()
        else drag.click?.()
      } finally {
        if (!signal.aborted) leave()
      }
    })
  const breakOff = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    cancel()
  }
  const ofPointer = (handle: (event: PointerEvent) => void) => (event: PointerEvent) => {
    if (event.pointerId === pointerId) handle(event)
  }
  holder?.setPointerCapture(pointerId)
  const source = (holder ?? window) as HTMLElement
  source.addEventListener('pointermove', ofPointer(move), { signal })
  source.addEventListener('pointerup', ofPointer(release), { signal })
  source.addEventListener('pointercancel', ofPointer(cancel), { signal })
  window.addEventListener('keydown', breakOff, { signal, capture: true })
  window.addEventListener('blur', () => hasStarted || cancel(), { signal })
  // A style of the body, which all inherit, would cost a frame in a large project at every press.
  window.addEventListener('selectstart', (event) => event.preventDefault(), { signal })
  return cancel
}
