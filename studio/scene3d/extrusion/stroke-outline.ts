import { distanceBetween, edgesOf, type Point } from '@/base/geometry'
import type { ShapeStyle } from '@/document/records'
import type { Ring } from './outline'

export type StrokeForm = Pick<
  ShapeStyle,
  'strokeWidth' | 'strokeLineCap' | 'strokeLineJoin' | 'strokeMiterLimit'
>

/** Where the stroke gets wider or narrower, half its width there. */
type LinePoint = Point & { halfWidth?: number }

/** A piece of the line: its direction and its length. */
interface Segment extends Point {
  length: number
}

const SAME_POINT = 1e-4
const MITER_LIMIT = 4
/** Radians of a round join or cap that one edge may span, and the px that it may miss the circle. */
const ARC_STEP = Math.PI / 12
const ARC_FLATNESS = 0.1

/** What a stroke along these points covers, to be filled by its turns; both edges of a closed line. */
export function outlineStrokeForExtrusion(
  points: readonly LinePoint[],
  closed: boolean,
  form: StrokeForm,
): Ring[] {
  const radius = (form.strokeWidth ?? 0) / 2
  const radiusAt = (at: number) => line[at]!.halfWidth ?? radius
  const line = withoutDoubles(points, closed)
  if (line.length < 2 || !(radius > 0)) return []
  const count = line.length
  const segments = edgesOf(line).map(([from, to]): Segment => {
    const length = distanceBetween(from, to)
    return { x: (to.x - from.x) / length, y: (to.y - from.y) / length, length }
  })
  const sideOf = (side: 1 | -1) =>
    line.flatMap((point, at) => {
      const isEnd = !closed && (at === 0 || at === count - 1)
      if (isEnd) return [offset(point, segments[at === 0 ? 0 : at - 1]!, side * radiusAt(at))]
      return joinSide(point, segments.at(at - 1)!, segments[at]!, side * radiusAt(at), form)
    })
  const [left, right] = [sideOf(-1), sideOf(1).reverse()]
  if (closed) return [left, right].filter((ring) => ring.length >= 3)
  const [first, last] = [segments[0]!, segments[count - 2]!]
  const end = capAround(line[count - 1]!, last, radiusAt(count - 1), form)
  const start = capAround(line[0]!, { ...first, x: -first.x, y: -first.y }, radiusAt(0), form)
  return [[...left, ...end, ...right, ...start]]
}

/** The edge past a corner, on the side that the sign of the offset tells. */
function joinSide(corner: Point, before: Segment, after: Segment, away: number, form: StrokeForm): Point[] {
  const [from, to] = [offset(corner, before, away), offset(corner, after, away)]
  const bend = before.x * after.y - before.y * after.x
  const along = before.x * after.x + before.y * after.y
  // Where both edges meet, as a multiple of the way from the corner to their middle.
  const reach = 2 / (1 + along)
  const meeting = {
    x: corner.x + ((from.x + to.x) / 2 - corner.x) * reach,
    y: corner.y + ((from.y + to.y) / 2 - corner.y) * reach,
  }
  const isOuter = bend * away < 0
  if (!isOuter) {
    const back = Math.abs(away) * Math.sqrt(Math.max(0, reach - 1))
    return back <= Math.min(before.length, after.length) ? [meeting] : [from, corner, to]
  }
  const { strokeLineJoin = 'miter', strokeMiterLimit = MITER_LIMIT } = form
  if (strokeLineJoin === 'round') return [from, ...arcBetween(corner, from, to), to]
  const isPointed = strokeLineJoin === 'miter' && reach <= strokeMiterLimit ** 2
  return isPointed || reach < 1.001 ? [meeting] : [from, to]
}

/** From the left edge round the end of the line to the right one. */
function capAround(end: Point, forward: Segment, radius: number, { strokeLineCap }: StrokeForm): Point[] {
  const [left, right] = [offset(end, forward, -radius), offset(end, forward, radius)]
  if (strokeLineCap === 'round') {
    const tip = { x: end.x + forward.x * radius, y: end.y + forward.y * radius }
    return [...arcBetween(end, left, tip), tip, ...arcBetween(end, tip, right)]
  }
  if (strokeLineCap !== 'square') return []
  return [left, right].map(({ x, y }) => ({ x: x + forward.x * radius, y: y + forward.y * radius }))
}

/** The points between two others on a circle, the short way. */
function arcBetween(centre: Point, from: Point, to: Point): Point[] {
  const start = Math.atan2(from.y - centre.y, from.x - centre.x)
  const turn = Math.atan2(to.y - centre.y, to.x - centre.x) - start
  const way = turn - 2 * Math.PI * Math.round(turn / (2 * Math.PI))
  const radius = Math.hypot(from.x - centre.x, from.y - centre.y)
  const flat = 2 * Math.acos(1 - Math.min(1, ARC_FLATNESS / radius))
  const steps = Math.ceil(Math.abs(way) / Math.min(ARC_STEP, flat))
  return Array.from({ length: Math.max(0, steps - 1) }, (_, at) => {
    const angle = start + (way * (at + 1)) / steps
    return { x: centre.x + radius * Math.cos(angle), y: centre.y + radius * Math.sin(angle) }
  })
}

/** To the right of the direction for a positive distance, as y grows down. */
function offset({ x, y }: Point, direction: Segment, distance: number): Point {
  return { x: x - direction.y * distance, y: y + direction.x * distance }
}

function withoutDoubles(points: readonly LinePoint[], closed: boolean): LinePoint[] {
  return points.filter(({ x, y }, at) => {
    const previous = at > 0 || closed ? points.at(at - 1)! : null
    return !previous || Math.hypot(x - previous.x, y - previous.y) > SAME_POINT
  })
}
