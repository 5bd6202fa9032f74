import { pivotOf } from '@/animation/values/box-matrix'
import { wrap } from '@/base/clamp'
import type { Point, Size } from '@/base/geometry'
import type { ItemTransform } from '@/document/records'
import type { CameraTool } from '@/render/frame/view-3d-store'

/** How the composition lies under the overlay. */
export interface OverlayView {
  /** As the picture is shown. */
  playerSize: Size
  /** Of the composition. */
  projectSize: Size
  /** Where the picture's top left corner lies in the window; without it, points count from that corner. */
  origin?: Point
}

/** The corner or edge of a box, as a compass names it. */
export type CompassSide = 'n' | 'ne' | 'e' | 'se' | 's' | 'sw' | 'w' | 'nw'

type Box = Pick<ItemTransform, 'x' | 'y' | 'width' | 'height' | 'anchorX' | 'anchorY'>

/** Screen px for one px of the canvas. */
export function overlayViewScale({ playerSize, projectSize }: OverlayView): number {
  return playerSize.width / projectSize.width
}

/** The box before it is turned, in px of the overlay. */
export function overlayBoxRect(
  { x, y, width, height }: Box,
  view: OverlayView,
): { left: number; top: number; width: number; height: number } {
  const scale = overlayViewScale(view)
  return {
    left: (view.projectSize.width / 2 + x - width / 2) * scale,
    top: (view.projectSize.height / 2 + y - height / 2) * scale,
    width: width * scale,
    height: height * scale,
  }
}

/** What the box turns about, as CSS has it. */
export function overlayTransformOrigin({ width, height, anchorX, anchorY }: Box, view: OverlayView): string {
  const scale = overlayViewScale(view)
  return `${(anchorX ?? width / 2) * scale}px ${(anchorY ?? height / 2) * scale}px`
}

/** px of the canvas from its top left corner. */
export function clientToCanvasPoint(x: number, y: number, view: OverlayView): Point {
  const scale = overlayViewScale(view)
  const { x: left, y: top } = view.origin ?? { x: 0, y: 0 }
  return { x: (x - left) / scale, y: (y - top) / scale }
}

/** What is panned stays under the pointer; the other tools turn and zoom by px of the screen. */
export function cameraDragWay(tool: CameraTool, from: Point, to: Point, view: OverlayView): Point {
  const scale = tool === 'pan' ? 1 : overlayViewScale(view)
  return { x: (to.x - from.x) * scale, y: (to.y - from.y) * scale }
}

/** The same point as transforms count it: from the centre of the canvas. */
export function pivotOnCanvas(transform: ItemTransform, { width, height }: Size): Point {
  const pivot = pivotOf(transform)
  return { x: width / 2 + pivot.x, y: height / 2 + pivot.y }
}

const SIDES: readonly CompassSide[] = ['n', 'ne', 'e', 'se', 's', 'sw', 'w', 'nw']
const CURSORS = ['ns-resize', 'nesw-resize', 'ew-resize', 'nwse-resize']

/** The resize cursor of a side of a turned box. */
export function rotatedResizeCursor(side: string, rotation: number): string {
  const eighths = SIDES.indexOf(side as CompassSide) + Math.round(rotation / 45)
  return CURSORS[wrap(eighths, 4)]!
}
