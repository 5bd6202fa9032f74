import type { ShapePath } from '@/document/records'
import { fillRings, type SolidPolygon } from '@/scene3d/extrusion/polygons'
import { contourThrough } from './contour-edges'
import { sampleVertices } from './path-sampling'

/** What the closed paths fill. */
export function areaOfPaths(paths: readonly ShapePath[], rule: 'nonzero' | 'evenodd'): SolidPolygon[] {
  const rings = paths
    .filter(({ closed }) => closed)
    .map(({ vertices }) => sampleVertices(vertices, 1, 1, true).points)
  return fillRings(rings, rule)
}

/** Holes run against their outline, so that either fill rule leaves them open. */
export function pathsOfArea(area: readonly SolidPolygon[]): ShapePath[] {
  return area.flat().map((ring) => contourThrough(ring, true))
}
