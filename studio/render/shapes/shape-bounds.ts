import { placePoint } from '@/animation/values/box-matrix'
import type { Size } from '@/base/geometry'
import type { ShapeItem } from '@/document/records'
import type { LayerRegion } from '@/document/values/corner-pin'
import { hasStroke } from './draw-shape'
import { changesOutline, hasOperatedOutline, shapeOutlinePaths } from './operated-outline'
import { sampleVertices } from './path-sampling'
import { shapeCopies } from './repeater'

/** What the shape covers, in px of its box; strokes count with their half that lies outside. */
export function shapeContentBounds(shape: ShapeItem, box: Size, seconds: number): LayerRegion {
  const pad = hasStroke(shape) ? shape.strokeWidth! / 2 : 0
  const { shapeRepeater: repeater } = shape
  const isRepeated = repeater !== undefined && repeater.enabled !== false
  if (!isRepeated && !hasOperatedOutline(shape)) return grown(0, 0, box, pad)
  const paths = shapeOutlinePaths(shape, box, seconds)
  const outline = paths.flatMap(({ vertices, closed }) => sampleVertices(vertices, 1, 1, closed).points)
  const points = shapeCopies(repeater, box).flatMap(({ matrix }) =>
    outline.map((point) => placePoint(matrix, point)),
  )
  if (points.length === 0) return grown(0, 0, box, pad)
  const [left, right] = rangeOf(points.map(({ x }) => x))
  const [top, bottom] = rangeOf(points.map(({ y }) => y))
  const size = { width: right - left, height: bottom - top }
  const { flipHorizontal, flipVertical } = shape.transform ?? {}
  const region = grown(
    flipHorizontal ? box.width - right : left,
    flipVertical ? box.height - bottom : top,
    size,
    pad,
  )
  return { ...region, constantExtensions: !changesOutline(shape.shapeOperators) }
}

/** How far strokes reach past the outline, with the points of their joins. */
export function strokeOutset(shape: ShapeItem): number {
  const widths = (shape.extraStrokes ?? [])
    .filter(({ enabled }) => enabled !== false)
    .map(({ width }) => width)
  const widest = Math.max(0, hasStroke(shape) ? shape.strokeWidth! : 0, ...widths)
  const { strokeLineJoin = 'miter', strokeMiterLimit = 4, taperStartWidth = 100, taperEndWidth = 100 } = shape
  const reach = Math.max(Math.SQRT2, strokeLineJoin === 'miter' ? strokeMiterLimit : 1)
  return (widest / 2) * reach * Math.max(1, taperStartWidth / 100) * Math.max(1, taperEndWidth / 100)
}

function grown(left: number, top: number, { width, height }: Size, pad: number): LayerRegion {
  return {
    left: left - pad,
    top: top - pad,
    width: width + 2 * pad,
    height: height + 2 * pad,
    pad,
    constantExtensions: true,
  }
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
