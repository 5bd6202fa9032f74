import type { ShapePath } from '@/document/records'
import {
  combinePolygons,
  fillingCost,
  fillRings,
  type PolygonOperation,
  type SolidPolygon,
} from '@/scene3d/extrusion/polygons'
import { contourThrough } from './contour-edges'
import { sampleVertices } from './path-sampling'

/** Some 50 ms. */
const MOST_FILLED = 130_000

/** What the closed paths fill; null where they cross too often to tell in time. */
export function areaOfPaths(
  paths: readonly ShapePath[],
  rule: 'nonzero' | 'evenodd',
  flatness?: number,
): SolidPolygon[] | null {
  const rings = paths
    .filter(({ closed }) => closed)
    .map(({ vertices }) => sampleVertices(vertices, 1, 1, true, flatness).points)
  return fillingCost(rings) > MOST_FILLED ? null : fillRings(rings, rule)
}

/** Null where it would take too long. */
export function combineAreas(
  area: readonly SolidPolygon[],
  other: readonly SolidPolygon[],
  operation: PolygonOperation,
): SolidPolygon[] | null {
  const isSlow = fillingCost([...area, ...other].flat()) > MOST_FILLED
  return isSlow ? null : combinePolygons(area, other, operation)
}

/** Holes run against their outline, so that either fill rule leaves them open. */
export function pathsOfArea(area: readonly SolidPolygon[]): ShapePath[] {
  return area.flat().map((ring) => contourThrough(ring, true))
}
