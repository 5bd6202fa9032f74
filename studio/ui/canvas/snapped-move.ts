/*
 * Turns the way of the pointer into the way a dragged box goes. A drag opens one function and
 * calls it for each move, always with the whole way from the start.
 */
import type { Point } from '@/base/geometry'
import type { ItemTransform } from '@/document/records'
import { type LayerBounds, type SnapLine, snapLayerTransform } from '@/editing/interaction/layer-snapping'
import { moveBox } from './box-drags'
import type { DragKeys } from './drag-sessions'
import { type OverlayView, overlayViewScale } from './overlay-mapping'

interface SnappedMove {
  start: ItemTransform
  strokeWidth?: number
  view: OverlayView
  /** What holds the box beside the canvas. */
  others: readonly LayerBounds[]
  showSnapLines(lines: readonly SnapLine[]): void
}

/** How far a dragged box goes, held on lines. Shift keeps the way straight, control lets go. */
export function openSnappedMove({
  start,
  strokeWidth,
  view,
  others,
  showSnapLines,
}: SnappedMove): (way: Point, keys: DragKeys) => Point {
  const scale = overlayViewScale(view)
  // The lines of the last move go into the next snap. Holding control empties them.
  let lines: readonly SnapLine[] = []
  return (pointerWay, { shiftKey, ctrlKey }) => {
    const free = moveBox(start, pointerWay, shiftKey)
    const snapped = ctrlKey
      ? { transform: free, snapLines: [] }
      : snapLayerTransform(free, view.projectSize, lines, strokeWidth, scale, others)
    lines = snapped.snapLines
    showSnapLines(lines)
    // With shift, an axis that moveBox held still must not be moved by a snap: start 100, free 100
    // and snapped 104 give 0, not 4.
    return {
      x: shiftKey && free.x === start.x ? 0 : snapped.transform.x - start.x,
      y: shiftKey && free.y === start.y ? 0 : snapped.transform.y - start.y,
    }
  }
}
