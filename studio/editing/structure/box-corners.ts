import { linearPart, pivotOf } from '@/animation/values/box-matrix'
import type { Point, Rect } from '@/base/geometry'
import type { ItemTransform } from '@/document/records'

/** The corners of a layer, or of a part of it in px from its top left, from the centre of the canvas. */
export function boxCorners(
  box: ItemTransform,
  part: Rect = { x: 0, y: 0, width: box.width, height: box.height },
): [topLeft: Point, topRight: Point, bottomRight: Point, bottomLeft: Point] {
  const { a, b, c, d } = linearPart(box)
  const pivot = pivotOf(box)
  const corner = (left: number, top: number): Point => {
    const x = left - (box.anchorX ?? box.width / 2)
    const y = top - (box.anchorY ?? box.height / 2)
    return { x: pivot.x + a * x + c * y, y: pivot.y + b * x + d * y }
  }
  const right = part.x + part.width
  const bottom = part.y + part.height
  return [corner(part.x, part.y), corner(right, part.y), corner(right, bottom), corner(part.x, bottom)]
}
