import type { KeyboardEvent } from 'react'
import type { Point } from '@/base/geometry'
import { startPointerDrag } from '@/base/pointer-drag'
import { SelectionStore } from '@/document/core/selection-store'

const DRAG_THRESHOLD_PX = 3

/** Selects the layer under the pointer, and drags it once the pointer is on its way. */
export function pressLayer(itemId: string, press: PointerEvent, startDrag?: () => void): void {
  const { selectedItemIds, selectItems } = SelectionStore.getState()
  const wasSelected = selectedItemIds.includes(itemId)
  if (press.shiftKey || press.ctrlKey || press.metaKey) {
    selectItems(wasSelected ? selectedItemIds.filter((id) => id !== itemId) : [...selectedItemIds, itemId])
    return
  }
  if (!wasSelected) selectItems([itemId])
  if (!startDrag) return
  const everyMove = () => {
    stop()
    startDrag()
  }
  const click = () => selectItems([itemId])
  const stop = startPointerDrag(press, { threshold: DRAG_THRESHOLD_PX, everyMove, click })
}

const NUDGES: Record<string, Point> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
}

/** How far an arrow key moves what has the focus, px of the canvas: one, or ten with shift. The editor doesn't get the key. */
export function takeNudge(event: KeyboardEvent): Point | null {
  const step = event.ctrlKey || event.metaKey || event.altKey ? undefined : NUDGES[event.key]
  if (!step) return null
  event.preventDefault()
  event.stopPropagation()
  const px = event.shiftKey ? 10 : 1
  return { x: step.x * px, y: step.y * px }
}
