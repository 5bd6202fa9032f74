import { pointOf } from '@/base/geometry'
import type { ShapePath } from '@/document/records'
import {
  combinePolygons,
  fillingCost,
  fillRings,
  type PolygonOperation,
  type SolidPolygon,
} from '@/scene3d/extrusion/polygons'
import { contourThrough } from './contour-edges'
import { type OutlineBudget, spend } from './outline-budget'
import { sampleVertices } from './path-sampling'

/** What the closed paths fill; null where they cross too often to tell in time. */
export function areaOfPaths(
  paths: readonly ShapePath[],
  rule: 'nonzero' | 'evenodd',
  budget: OutlineBudget,
  flatness?: number,
): SolidPolygon[] | null {
  const closed = paths.filter((path) => path.closed)
  // Curves have many points, which cost time too.
  const isHopeless =
    fillingCost(closed.map(({ vertices }) => vertices.map(({ position }) => pointOf(position)))) >
    budget.filling
  if (isHopeless) {
    budget.isSpent = true
    return null
  }
  const rings = closed.map(({ vertices }) => sampleVertices(vertices, 1, 1, true, flatness).points)
  return spend(budget, 'filling', fillingCost(rings)) ? fillRings(rings, rule) : null
}

/** Null where it would take too long. */
export function combineAreas(
  area: readonly SolidPolygon[],
  other: readonly SolidPolygon[],
  operation: PolygonOperation,
  budget: OutlineBudget,
): SolidPolygon[] | null {
  const cost = fillingCost([...area, ...other].flat())
  return spend(budget, 'filling', cost) ? combinePolygons(area, other, operation) : null
}

/** Holes run against their outline, so that either fill rule leaves them open. */
export function pathsOfArea(area: readonly SolidPolygon[]): ShapePath[] {
  return area.flat().map((ring) => contourThrough(ring, true))
}
