/*
 * Checks stroke outlines by the area they cover, then a filled and stroked shape by its meshes.
 * Areas are compared because they can be worked out by hand for each join and cap, whatever points
 * the outline consists of.
 */
import { describe, expect, it } from 'vitest'
import { makeLayer } from '@/animation/values/layer-fixture'
import { signedArea } from '@/base/geometry'
import type { PathVertex, ShapeItem, ShapePath } from '@/document/records'
import { checkMeshClosure } from './mesh-closure'
import { fillRings } from './polygons'
import { shapeSolidParts } from './solid-parts'
import { outlineStrokeForExtrusion, type StrokeForm } from './stroke-outline'

const line = [
  { x: 0, y: 0 },
  { x: 100, y: 0 },
  { x: 100, y: 100 },
]
const square = [...line, { x: 0, y: 100 }]
/**
 * Area of a full circle of radius 5, half the stroke width used here.
 */
const disc = Math.PI * 25

function areaOf(points: typeof line, closed: boolean, form: StrokeForm): number {
  const rings = outlineStrokeForExtrusion(points, closed, { strokeWidth: 10, ...form })
  // The nonzero fill counts overlapping pieces of an outline once.
  const polygons = fillRings(rings, 'nonzero')
  return polygons.flat().reduce((sum, ring) => sum + signedArea(ring), 0)
}

describe('outlineStrokeForExtrusion', () => {
  // Two legs of 100 px, 10 px wide, cover 2000 with a pointed corner. Cutting it off loses half of
  // a 5 by 5 square, 12.5. Square ends add 5 by 10 twice. Round ones replace the 25 of the corner
  // by a quarter disc and add two half discs, 1.25 in all.
  it.each<[string, number, typeof line, boolean, StrokeForm]>([
    ['a corner with a point', 2000, line, false, {}],
    ['a corner that is cut off', 2000 - 12.5, line, false, { strokeLineJoin: 'bevel' }],
    ['a sharp corner past the limit', 2000 - 12.5, line, false, { strokeMiterLimit: 1 }],
    ['square ends', 2100, line, false, { strokeLineCap: 'square' }],
    [
      ...(['round ends and corners', 2000 - 25 + disc * 1.25, line, false] as const),
      { strokeLineCap: 'round', strokeLineJoin: 'round' },
    ],
    ['a closed line', 110 ** 2 - 90 ** 2, square, true, {}],
    ['a closed line the other way round', 110 ** 2 - 90 ** 2, [...square].reverse(), true, {}],
  ])('covers %s', (_, area, points, closed, form) => {
    // Dividing by the expected area makes the tolerance relative: within 0.5 percent, which leaves
    // room for arcs made of straight edges.
    expect(areaOf(points, closed, form) / area).toBeCloseTo(1, 2)
  })
})

it('makes closed solids of a stroked shape, the fill inside the stroke', async () => {
  const vertices = square.map(
    ({ x, y }): PathVertex => ({ position: [x, y], inHandle: [0, 0], outHandle: [0, 0] }),
  )
  const paths: ShapePath[] = [{ vertices, closed: true }]
  const paint = { fillColor: '#ffffff', strokeColor: '#ff0000', strokeWidth: 10 }
  const solid = (fields: object) =>
    shapeSolidParts(makeLayer('box', {}, { ...paint, ...fields }) as ShapeItem, paths, { depth: 20 }, 1000)
  const { parts } = await solid({})
  // The fill comes first and ends where the stroke's inner edge begins, at 5 and 95.
  expect(parts.map(({ colors, mesh }) => [colors.front, mesh.bounds.min[0], mesh.bounds.max[0]])).toEqual([
    ['#ffffff', 5, 95],
    ['#ff0000', -5, 105],
  ])
  for (const { mesh } of parts) {
    expect(checkMeshClosure(mesh)).toMatchObject({ openEdges: 0, nonManifoldEdges: 0, misorientedEdges: 0 })
  }
  expect((await solid({ strokeDash: 4 })).notices).toEqual([{ code: 'paint_not_extruded', flat: true }])
})
