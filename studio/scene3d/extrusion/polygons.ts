import {
  booleanOpDWithPolyTree,
  ClipType,
  FillRule,
  type PathsD,
  type PolyPathD,
  PolyTreeD,
} from 'clipper2-ts'
import type { Ring } from './outline'

/** An outline, then its holes; the outline runs clockwise on the screen and the holes the other way. */
export type SolidPolygon = readonly Ring[]

export type PolygonOperation = 'union' | 'subtract' | 'intersect' | 'exclude'

const CLIP_TYPES: Record<PolygonOperation, ClipType> = {
  union: ClipType.Union,
  subtract: ClipType.Difference,
  intersect: ClipType.Intersection,
  exclude: ClipType.Xor,
}
/** Decimals of a px that are told apart. */
export const PRECISION = 3
/** Of a point, for edges that may cross. */
const CROSSING_COST = 5

export function combinePolygons(
  area: readonly SolidPolygon[],
  other: readonly SolidPolygon[],
  operation: PolygonOperation,
): SolidPolygon[] {
  return clip(CLIP_TYPES[operation], area.flat(), other.flat(), FillRule.NonZero)
}

/** The filled area as polygons without overlaps. */
export function fillRings(rings: readonly Ring[], rule: CanvasFillRule): SolidPolygon[] {
  return clip(ClipType.Union, rings, [], rule === 'evenodd' ? FillRule.EvenOdd : FillRule.NonZero)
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

function clip(
  type: ClipType,
  area: readonly Ring[],
  other: readonly Ring[],
  filling: FillRule,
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
export function pathsOf(rings: readonly Ring[]): PathsD {
  return rings.map((ring) => ring.map(({ x, y }) => ({ x, y })))
}
