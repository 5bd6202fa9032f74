import polygonClipping, { type MultiPolygon } from 'polygon-clipping'
import type { Point } from '@/base/geometry'
import type { ShapeBoolean, ShapePath } from '@/document/records'
import { fillRings } from '@/scene3d/extrusion/polygons'
import { contourThrough } from './contour-edges'
import { sampleVertices } from './path-sampling'

/** Filled regions with their holes. */
export type ShapeArea = MultiPolygon

const OPERATIONS: Record<ShapeBoolean['operation'], typeof polygonClipping.union> = {
  union: polygonClipping.union,
  subtract: polygonClipping.difference,
  intersect: polygonClipping.intersection,
  exclude: polygonClipping.xor,
}

/** Null when the rings are too tangled to tell. */
export function areaOfRings(
  rings: readonly (readonly Point[])[],
  rule: 'nonzero' | 'evenodd',
): ShapeArea | null {
  const polygons = fillRings(rings, rule)
  return (
    polygons?.map((parts) => parts.map((ring) => ring.map(({ x, y }): [number, number] => [x, y]))) ?? null
  )
}

export function areaOfPaths(paths: readonly ShapePath[], rule: 'nonzero' | 'evenodd'): ShapeArea | null {
  const rings = paths
    .filter(({ closed }) => closed)
    .map(({ vertices }) => sampleVertices(vertices, 1, 1, true).points)
  return areaOfRings(rings, rule)
}

export function combineAreas(
  area: ShapeArea,
  other: ShapeArea,
  operation: ShapeBoolean['operation'],
): ShapeArea {
  try {
    return OPERATIONS[operation](area, other)
  } catch {
    // The library gives up on a few outlines that nearly touch.
    return area
  }
}

export function uniteAreas(area: ShapeArea, other: ShapeArea): ShapeArea {
  return combineAreas(area, other, 'union')
}

export function subtractAreas(area: ShapeArea, other: ShapeArea): ShapeArea {
  return combineAreas(area, other, 'subtract')
}

/** Holes run against their outline, so that either fill rule leaves them open. */
export function pathsOfArea(area: ShapeArea): ShapePath[] {
  return area.flatMap((polygon) =>
    polygon.map((ring) => {
      // The library repeats the first point at the end.
      const points = ring.slice(0, -1).map(([x, y]) => ({ x, y }))
      return contourThrough(points, true)
    }),
  )
}
