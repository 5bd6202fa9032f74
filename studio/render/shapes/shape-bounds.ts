import { placePoint } from '@/animation/values/box-matrix'
import type { Rect, Size } from '@/base/geometry'
import type { ShapeItem } from '@/document/records'
import { hasStroke } from './draw-shape'
import { hasOperatedOutline, shapeOutlinePaths } from './operated-outline'
import { sampleVertices } from './path-sampling'
import { shapeCopies } from './repeater'

/** What the outline of the shape covers, in px of its box. */
export function shapeContentBounds(shape: ShapeItem, box: Size, seconds: number): Rect {
  const { width, height } = box
  const { shapeRepeater: repeater } = shape
  const isRepeated = repeater !== undefined && repeater.enabled !== false
  // The points of a path may lie outside its box, as keys move them.
  const fillsBox = shape.shapeType !== 'path' && !hasOperatedOutline(shape)
  if (!isRepeated && fillsBox) return { x: 0, y: 0, width, height }
  const paths = shapeOutlinePaths(shape, box, seconds)
  const outline = paths.flatMap(({ vertices, closed }) => sampleVertices(vertices, 1, 1, closed).points)
  const points = shapeCopies(repeater, box).flatMap(({ matrix }) =>
    outline.map((point) => placePoint(matrix, point)),
  )
  if (points.length === 0) return { x: 0, y: 0, width, height }
  const [left, right] = rangeOf(points.map(({ x }) => x))
  const [top, bottom] = rangeOf(points.map(({ y }) => y))
  return { x: left, y: top, width: right - left, height: bottom - top }
}

/** How far strokes reach past the outline, with the points of their joins. */
export function strokeOutset(shape: ShapeItem): number {
  const widths = (shape.extraStrokes ?? [])
    .filter(({ enabled }) => enabled !== false)
    .map(({ width }) => width)
  const widest = Math.max(0, hasStroke(shape) ? shape.strokeWidth : 0, ...widths)
  const { strokeLineJoin = 'miter', strokeMiterLimit = 4, taperStartWidth = 100, taperEndWidth = 100 } = shape
  const reach = Math.max(Math.SQRT2, strokeLineJoin === 'miter' ? strokeMiterLimit : 1)
  return (widest / 2) * reach * Math.max(1, taperStartWidth / 100) * Math.max(1, taperEndWidth / 100)
}

/** At least 1 px, around the middle. */
function rangeOf(values: readonly number[]): [number, number] {
  let low = Number.POSITIVE_INFINITY
  let high = Number.NEGATIVE_INFINITY
  for (const value of values) {
    low = Math.min(low, value)
    high = Math.max(high, value)
  }
  const lacking = Math.max(0, 1 - (high - low)) / 2
  return [low - lacking, high + lacking]
}
