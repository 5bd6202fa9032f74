import { invert, placePoint } from '@/animation/values/box-matrix'
import type { Matrix2D, Point, Rect } from '@/base/geometry'
import { endsOf } from '@/base/known-entries'
import type { SvgGradient, SvgGradientStop } from './svg-paint'

/** So that a box that ends with the gradient needs no other turn. */
const SLACK = 1e-6

export type GradientSpread = 'reflect' | 'repeat'

/**
 * Layers know no gradients that start anew: one that reaches over the whole area takes their place. Null where that
 * needs more stops than a layer has.
 */
export function spreadGradient(
  gradient: SvgGradient,
  spread: GradientSpread,
  area: readonly Point[],
  maxStops: number,
): SvgGradient | null {
  const places = area.map((point) => placeOn(gradient, point))
  if (!places.every(Number.isFinite)) return null
  const first = gradient.type === 'linear' ? Math.floor(Math.min(...places) + SLACK) : 0
  const count = Math.max(1, Math.ceil(Math.max(...places) - SLACK) - first)
  if (first === 0 && count === 1) return gradient
  const turn = wholeTurn(gradient.stops)
  if (count * turn.length > maxStops) return null
  const mirrored = turn.map((stop) => ({ ...stop, offset: 1 - stop.offset })).reverse()
  const stops = Array.from({ length: count }, (_, at) => {
    const isMirrored = spread === 'reflect' && (first + at) % 2 !== 0
    return (isMirrored ? mirrored : turn).map((stop) => ({ ...stop, offset: (at + stop.offset) / count }))
  }).flat()
  if (gradient.type === 'linear') {
    const { slope, intercept } = gradient
    return {
      type: 'linear',
      stops,
      intercept: (intercept - first) / count,
      slope: [slope[0] / count, slope[1] / count],
    }
  }
  const { center, focal, axisX, axisY, focalSpecified } = gradient
  const longer = ({ x, y }: Point) => ({ x: x * count, y: y * count })
  const from = longer({ x: center.x - focal.x, y: center.y - focal.y })
  return {
    type: 'radial',
    stops,
    focal,
    focalSpecified,
    axisX: longer(axisX),
    axisY: longer(axisY),
    center: { x: focal.x + from.x, y: focal.y + from.y },
  }
}

/** Of an element's box with its line around it, placed on the document. */
export function cornersOf({ x, y, width, height }: Rect, reach: number, matrix: Matrix2D): Point[] {
  const [left, top, right, bottom] = [x - reach, y - reach, x + width + reach, y + height + reach]
  return [
    ...[placePoint(matrix, { x: left, y: top }), placePoint(matrix, { x: right, y: top })],
    ...[placePoint(matrix, { x: left, y: bottom }), placePoint(matrix, { x: right, y: bottom })],
  ]
}

/** With stops at both ends. */
function wholeTurn(stops: readonly SvgGradientStop[]): SvgGradientStop[] {
  const [first, last] = endsOf(stops)
  return [
    ...(first.offset > 0 ? [{ ...first, offset: 0 }] : []),
    ...stops,
    ...(last.offset < 1 ? [{ ...last, offset: 1 }] : []),
  ]
}

/** Where the gradient stands at a point; the first turn goes from 0 to 1. */
function placeOn(gradient: SvgGradient, { x, y }: Point): number {
  if (gradient.type === 'linear') {
    return gradient.intercept + gradient.slope[0] * x + gradient.slope[1] * y
  }
  const { center, axisX, axisY, focal } = gradient
  const toCircle = invert({ a: axisX.x, b: axisX.y, c: axisY.x, d: axisY.y, e: center.x, f: center.y })
  if (!toCircle) return Number.NaN
  const start = placePoint(toCircle, focal)
  const end = placePoint(toCircle, { x, y })
  const way = { x: end.x - start.x, y: end.y - start.y }
  // Each circle lies around a centre that moves from the focal point on.
  const inside = 1 - (start.x ** 2 + start.y ** 2)
  const along = way.x * start.x + way.y * start.y
  return (along + Math.sqrt(along ** 2 + inside * (way.x ** 2 + way.y ** 2))) / inside
}
