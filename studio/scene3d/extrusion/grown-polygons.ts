import {
  EndType,
  getBoundsPathsD,
  inflatePathsD,
  JoinType,
  type PathD,
  type PathsD,
  type PointD,
  simplifyPathsD,
} from 'clipper2-ts'
import type { Ring } from './outline'
import { fillingCost, PRECISION, pathsOf, type SolidPolygon } from './polygons'

const ARC_FLATNESS_PX = 0.25
const UNSEEN_PX = 0.05
/** Beside that of filling as many points. */
const GROWTH_COST = 1.5
/** A busy outline grows by steps, each so many times as far as the one before: gaps close before edges cross. */
const GROWTH_STEP = 3
const FIRST_GROWTH_PX = 8
/** Many small rings reach each other sooner. */
const FEW_RINGS = 25
/** Bevelled corners come out a little rounder that way. */
const BUSY_OUTLINE_POINTS = { miter: 300, round: 300, bevel: 400 }
/** Above it, corners cut square in the first step stay so in the next. */
const LOWEST_LATER_MITER = 2
/** Points on this side of a gap among which its edge is looked for. */
const MOST_LOOKED_BACK = 24

interface Growth {
  /** Below 0 it shrinks. */
  px: number
  join: 'miter' | 'round' | 'bevel'
  miterLimit: number
}

/** Null where there is no time for what it costs, as `fillingCost` tells it. */
export function growPolygons(
  area: readonly SolidPolygon[],
  { px, join, miterLimit }: Growth,
  hasTime: (cost: number) => boolean,
): Ring[] | null {
  const outlines = area.map((polygon) => simplifyPathsD(pathsOf(polygon), UNSEEN_PX))
  const points = outlines.flat().reduce((sum, ring) => sum + ring.length, 0)
  const isBusy = points > BUSY_OUTLINE_POINTS[join]
  // Without the small corners beside them, pointed ones would look another way.
  const keepsGaps = join !== 'round' && !isBusy
  const rings = outlines.flatMap((outline) => lastingRings(outline, px, keepsGaps))
  if (rings.length === 0) return []
  if (!hasTime(GROWTH_COST * fillingCost(rings))) return null
  const joins = { miter: JoinType.Miter, round: JoinType.Round, bevel: JoinType.Bevel }
  const grow = (outline: PathsD, by: number, limit: number) =>
    inflatePathsD(outline, by, joins[join], EndType.Polygon, limit, PRECISION, ARC_FLATNESS_PX)
  const [whole, way] = [Math.abs(px), Math.sign(px)]
  const first = FIRST_GROWTH_PX / Math.max(1, rings.length / FEW_RINGS)
  let reached = isBusy ? Math.min(whole, first) : whole
  let grown = grow(rings, way * reached, miterLimit)
  while (reached < whole && grown.length > 0) {
    const next = Math.min(whole, reached * GROWTH_STEP)
    const limit = Math.max(miterLimit, LOWEST_LATER_MITER)
    grown = grow(simplifyPathsD(grown, UNSEEN_PX), way * (next - reached), limit)
    reached = next
  }
  return grown
}

/** What is left of a polygon and of its holes once it has grown; their edges would cross for nothing. */
function lastingRings([edge, ...holes]: PathsD, px: number, keepsGaps: boolean): PathsD {
  const last = (ring: PathD, isEaten: boolean): PathsD => {
    const { left, top, right, bottom } = getBoundsPathsD([ring])
    if (isEaten && Math.min(right - left, bottom - top) <= 2 * Math.abs(px)) return []
    // A ring of two points has no area in which a gap could close.
    if (keepsGaps || ring.length < 3) return [ring]
    const lasting = withoutClosedGaps(ring, px)
    return lasting.length < 3 ? [] : [lasting]
  }
  const outer = edge ? last(edge, px < 0) : []
  return outer.length > 0 ? [...outer, ...holes.flatMap((hole) => last(hole, px > 0))] : []
}

/** Goes straight over gaps that close as the outline grows, and below 0 over what is worn away. */
function withoutClosedGaps(ring: PathD, px: number): PathD {
  const once = bridgeGaps(ring, px)
  // What lies across the first point.
  const half = once.length >> 1
  return bridgeGaps([...once.slice(half), ...once.slice(0, half)], px)
}

function bridgeGaps(ring: PathD, px: number): PathD {
  const [reach, way] = [Math.abs(px), Math.sign(px)]
  // Between two points so far apart the grown outline dips by a flatness.
  const widest = Math.sqrt(8 * reach * ARC_FLATNESS_PX)
  // Twice that of a circle which the growth just fills.
  const largest = 2 * Math.PI * reach ** 2
  const kept: PathD = []
  for (const point of ring) {
    const last = kept.length - 1
    let [edge, area] = [last, 0]
    for (let at = last - 1; at >= Math.max(0, last - MOST_LOOKED_BACK); at--) {
      const from = kept[at]!
      area += way * crossOf(point, from, kept[at + 1]!)
      const isNarrow = (from.x - point.x) ** 2 + (from.y - point.y) ** 2 <= widest ** 2
      if (!isNarrow || area > 0 || area < -largest) continue
      let between = at + 1
      while (between <= last && way * crossOf(from, kept[between]!, point) <= 0) between++
      if (between > last) edge = at
    }
    kept.length = edge + 1
    kept.push(point)
  }
  return kept
}

/** Twice the area of the triangle, positive where it runs clockwise on the screen. */
function crossOf(from: PointD, by: PointD, to: PointD): number {
  return (by.x - from.x) * (to.y - from.y) - (by.y - from.y) * (to.x - from.x)
}
