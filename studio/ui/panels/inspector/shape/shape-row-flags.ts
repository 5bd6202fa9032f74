/*
 * Works out from the type, mask, fill and stroke of the selected shapes which inspector rows
 * apply, as plain booleans without touching any state.
 */
import { onlyOf } from '@/base/list-entries'
import type { ShapeItem } from '@/document/records'
import { hasStroke } from '@/render/shapes/draw-shape'

interface ShapeRowFlags {
  isSingleOpenPath: boolean
  isMaskOnly: boolean
  showPathClosure: boolean
  showFill: boolean
  showStroke: boolean
  showFillRule: boolean
  showNoAppearanceNotice: boolean
}

/** Which rows the selected shapes call for. */
export function shapeRowFlags(shapes: readonly ShapeItem[]): ShapeRowFlags {
  const isPath = ({ shapeType }: ShapeItem) => shapeType === 'path'
  // Fill is on unless it is explicitly false, so a shape without the field counts as filled.
  const hasFill = ({ fillEnabled }: ShapeItem) => fillEnabled !== false
  // This is also true for an empty list, which turns every show flag off.
  const isMaskOnly = shapes.every(({ isMask }) => isMask === true)
  const only = onlyOf(shapes)
  // An unset pathClosed counts as closed; only false makes the path open.
  const isSingleOpenPath = only !== undefined && isPath(only) && only.pathClosed === false
  return {
    isSingleOpenPath,
    isMaskOnly,
    showPathClosure: !isMaskOnly && shapes.filter(isPath).length === 1,
    showFill: !isMaskOnly && !isSingleOpenPath,
    showStroke: !isMaskOnly,
    showFillRule: !isMaskOnly && shapes.every((shape) => isPath(shape) && hasFill(shape)),
    showNoAppearanceNotice: !isMaskOnly && !shapes.some((shape) => hasFill(shape) || hasStroke(shape)),
  }
}
