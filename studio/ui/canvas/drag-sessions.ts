import type { Point } from '@/base/geometry'
import { startPointerDrag } from '@/base/pointer-drag'
import { holdLiveEdit } from '@/document/core/live-edits'
import { clientToCanvasPoint, type OverlayView } from './overlay-mapping'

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
  press: Pick<PointerEvent, 'pointerId' | 'clientX' | 'clientY'>,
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
  const leave = startPointerDrag(press, {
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
