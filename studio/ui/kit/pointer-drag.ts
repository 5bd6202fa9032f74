import type { PointerEvent as ReactPointerEvent } from 'react'

interface PointerDrag {
  move(event: PointerEvent): void
  /** Released after a move. */
  end(): void
  /** Escape, or the pointer was taken away. */
  cancel(): void
  /** Released before the pointer had moved by the threshold. */
  click?(): void
}

/** Follows the pointer from its press until the release, wherever it goes. */
export function startPointerDrag(
  press: ReactPointerEvent<HTMLElement>,
  drag: PointerDrag,
  thresholdPx = 0,
): void {
  const element = press.currentTarget
  const { pointerId, clientX, clientY } = press
  const stop = new AbortController()
  const { signal } = stop
  let hasMoved = thresholdPx === 0

  const finish = (how: (() => void) | undefined) => {
    stop.abort()
    if (element.hasPointerCapture(pointerId)) element.releasePointerCapture(pointerId)
    how?.()
  }
  const move = (event: PointerEvent) => {
    hasMoved ||= Math.hypot(event.clientX - clientX, event.clientY - clientY) >= thresholdPx
    if (hasMoved) drag.move(event)
  }
  const cancelByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    finish(drag.cancel)
  }

  element.setPointerCapture(pointerId)
  element.addEventListener('pointermove', move, { signal })
  element.addEventListener('pointerup', () => finish(hasMoved ? drag.end : drag.click), { signal })
  element.addEventListener('pointercancel', () => finish(drag.cancel), { signal })
  window.addEventListener('keydown', cancelByKey, { signal, capture: true })
}
