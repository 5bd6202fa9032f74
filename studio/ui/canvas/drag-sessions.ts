import type { Point } from '@/base/geometry'
import { holdLiveEdit } from '@/document/core/live-edits'
import { startTimelineDrag } from '@/editing/interaction/drag-session'
import { clientToCanvasPoint, type OverlayView } from './overlay-mapping'

/** px of the screen. A hand that only clicks trembles by less. */
const DRAG_THRESHOLD_PX = 3

export interface DragKeys {
  shiftKey: boolean
  /** The command key too. */
  ctrlKey: boolean
  altKey: boolean
}

interface CanvasDragSession {
  /** At most once an animation frame; points are px of the canvas. */
  move(point: Point, keys: DragKeys): void
  commit(): void
  cancel(): void
}

/** Follows the pointer from its press. A released drag commits once, and so does one that undo or a save ends. */
export function startFrameThrottledDrag(
  press: Pick<PointerEvent, 'pointerId'>,
  view: OverlayView,
  drag: CanvasDragSession,
): () => void {
  let isFinished = false
  const finish = (how: () => void) => {
    if (isFinished) return
    isFinished = true
    how()
  }
  const release = holdLiveEdit(() => {
    finish(drag.commit)
    leave()
  })
  const leave = startTimelineDrag(press.pointerId, {
    move({ clientX, clientY, shiftKey, ctrlKey, metaKey, altKey }) {
      const keys = { shiftKey, ctrlKey: ctrlKey || metaKey, altKey }
      if (!isFinished) drag.move(clientToCanvasPoint(clientX, clientY, view), keys)
    },
    end: release,
    leave() {
      finish(drag.cancel)
      release()
    },
  })
  return leave
}

/** Begins the drag once the pointer is on its way; a release before that is a click. */
export function startDragAfterThreshold(
  press: PointerEvent,
  start: (event: PointerEvent) => void,
  options: { onClick?(): void } = {},
): () => void {
  const stop = new AbortController()
  const { signal } = stop
  const end = () => stop.abort()
  const isSame = (event: PointerEvent) => event.pointerId === press.pointerId
  window.addEventListener(
    'pointermove',
    (event) => {
      const way = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY)
      if (!isSame(event) || way < DRAG_THRESHOLD_PX) return
      end()
      start(event)
    },
    { signal },
  )
  window.addEventListener(
    'pointerup',
    (event) => {
      if (!isSame(event)) return
      end()
      options.onClick?.()
    },
    { signal },
  )
  window.addEventListener('pointercancel', end, { signal })
  window.addEventListener('blur', end, { signal })
  return end
}
