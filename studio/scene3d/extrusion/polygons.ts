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

/** Grown by as many px, or shrunk below 0. */
export function growPolygons(
  area: readonly SolidPolygon[],
  px: number,
  join: 'miter' | 'round' | 'bevel',
  miterLimit: number,
): Ring[] {
  const rings = pathsOf(area.flat())
  const { left, top, right, bottom } = getBoundsPathsD(rings)
  if (rings.length === 0 || Math.min(right - left, bottom - top) <= -2 * px) return []
  const joins = { miter: JoinType.Miter, round: JoinType.Round, bevel: JoinType.Bevel }
  return inflatePathsD(rings, px, joins[join], EndType.Polygon, miterLimit, PRECISION, ARC_FLATNESS_PX)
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
