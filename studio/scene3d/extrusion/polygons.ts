import {
  booleanOpDWithPolyTree,
  ClipType,
  EndType,
  FillRule as Filling,
  getBoundsPathsD,
  inflatePathsD,
  JoinType,
  type PathsD,
  type PolyPathD,
  PolyTreeD,
  simplifyPathsD,
} from 'clipper2-ts'
import type { Ring } from './outline'

/** An outline, then its holes; the outline runs clockwise on the screen and the holes the other way. */
export type SolidPolygon = readonly Ring[]

export type FillRule = 'nonzero' | 'evenodd'

export type PolygonOperation = 'union' | 'subtract' | 'intersect' | 'exclude'

const CLIP_TYPES: Record<PolygonOperation, ClipType> = {
  union: ClipType.Union,
  subtract: ClipType.Difference,
  intersect: ClipType.Intersection,
  exclude: ClipType.Xor,
}
/** Decimals of a px that are told apart. */
const PRECISION = 3
const ARC_FLATNESS_PX = 0.25
const UNSEEN_PX = 0.05
/** Of a point, for edges that may cross. */
const CROSSING_COST = 5
/** Some 50 ms. */
const MOST_GROWN = 85_000
/** A busy outline grows by steps, each so many times as far as the one before: gaps close before edges cross. */
const GROWTH_STEP = 3
const FIRST_GROWTH_PX = 8
/** Bevelled corners come out a little rounder that way. */
const BUSY_OUTLINE_POINTS = { miter: 300, round: 300, bevel: 400 }
/** Above it, corners cut square in the first step stay so in the next. */
const LOWEST_LATER_MITER = 2

export function combinePolygons(
  area: readonly SolidPolygon[],
  other: readonly SolidPolygon[],
  operation: PolygonOperation,
): SolidPolygon[] {
  return clip(CLIP_TYPES[operation], area.flat(), other.flat(), Filling.NonZero)
}

/** The filled area as polygons without overlaps. */
export function fillRings(rings: readonly Ring[], rule: FillRule): SolidPolygon[] {
  return clip(ClipType.Union, rings, [], rule === 'evenodd' ? Filling.EvenOdd : Filling.NonZero)
}

/** Grown by as many px, or shrunk below 0; null where that would take too long. */
export function growPolygons(
  area: readonly SolidPolygon[],
  px: number,
  join: 'miter' | 'round' | 'bevel',
  miterLimit: number,
): Ring[] | null {
  const rings = simplifyPathsD(pathsOf(area.flat()), UNSEEN_PX)
  const { left, top, right, bottom } = getBoundsPathsD(rings)
  if (rings.length === 0 || Math.min(right - left, bottom - top) <= -2 * px) return []
  if (fillingCost(rings) > MOST_GROWN) return null
  const joins = { miter: JoinType.Miter, round: JoinType.Round, bevel: JoinType.Bevel }
  const grow = (outline: PathsD, by: number, limit: number) =>
    inflatePathsD(outline, by, joins[join], EndType.Polygon, limit, PRECISION, ARC_FLATNESS_PX)
  const isBusy = rings.reduce((sum, ring) => sum + ring.length, 0) > BUSY_OUTLINE_POINTS[join]
  const [whole, way] = [Math.abs(px), Math.sign(px)]
  let reached = isBusy ? Math.min(whole, FIRST_GROWTH_PX) : whole
  let grown = grow(rings, way * reached, miterLimit)
  while (reached < whole && grown.length > 0) {
    const next = Math.min(whole, reached * GROWTH_STEP)
    const limit = Math.max(miterLimit, LOWEST_LATER_MITER)
    grown = grow(simplifyPathsD(grown, UNSEEN_PX), way * (next - reached), limit)
    reached = next
  }
  return grown
}

/** Grows with the time that a union of the rings takes: by their points, and by how often they cross. */
export function fillingCost(rings: readonly Ring[]): number {
  let [points, climb, top, bottom] = [0, 0, Infinity, -Infinity]
  for (const ring of rings) {
    let before = ring.at(-1)
    for (const point of ring) {
      climb += Math.abs(point.y - before!.y)
      top = Math.min(top, point.y)
      bottom = Math.max(bottom, point.y)
      before = point
    }
    points += ring.length
  }
  const edgesOnLevel = climb / Math.max(1, bottom - top)
  return edgesOnLevel * (points + CROSSING_COST * edgesOnLevel)
}

/** Positive for rings that run clockwise on the screen. */
export function signedArea(ring: Ring): number {
  return (
    ring.reduce((sum, { x, y }, at) => {
      const next = ring[(at + 1) % ring.length]!
      return sum + x * next.y - next.x * y
    }, 0) / 2
  )
}

function clip(
  type: ClipType,
  area: readonly Ring[],
  other: readonly Ring[],
  filling: Filling,
): SolidPolygon[] {
  const tree = new PolyTreeD()
  booleanOpDWithPolyTree(type, pathsOf(area), pathsOf(other), tree, filling, PRECISION)
  return outlinesWithin(tree)
}

/** Outlines and holes lie within each other by turns. */
function outlinesWithin(hole: PolyPathD): SolidPolygon[] {
  return childrenOf(hole).flatMap((outline) => {
    const holes = childrenOf(outline)
    return [[outline, ...holes].map(({ poly }) => poly!), ...holes.flatMap(outlinesWithin)]
  })
}

function childrenOf(path: PolyPathD): PolyPathD[] {
  return Array.from({ length: path.count }, (_, at) => path.child(at))
}

/** As the library takes them, without what the points carry besides. */
function pathsOf(rings: readonly Ring[]): PathsD {
  return rings.map((ring) => ring.map(({ x, y }) => ({ x, y })))
}
