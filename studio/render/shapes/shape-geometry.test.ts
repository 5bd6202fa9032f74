/*
 * Checks the outlines of the shape types and how paths are written and measured. The shape tests
 * go through `shapePaths` with a box of unequal sides and compare bounds or vertex positions with
 * numbers worked out by hand. The path tests feed small vertex lists to `pathFromVertices` and
 * `sampleVertices`.
 */
import { describe, expect, it } from 'vitest'
import type { ShapeGeometry } from '@/document/records'
import { pathFromVertices, sampleVertices } from './path-sampling'
import { shapePaths } from './shape-geometry'

/**
 * Twice as wide as high, so that a shape that keeps its proportions differs from a stretched one.
 */
const SIZE = { width: 200, height: 100 }

/**
 * Left, top, right and bottom in whole px. Measured on sampled curves, since these can reach
 * further than their vertices, and rounded because samples may miss the outermost point slightly.
 */
function boundsOf(shape: ShapeGeometry, keepsProportions = true) {
  const points = shapePaths(shape, SIZE, keepsProportions).flatMap(
    ({ vertices, closed }) => sampleVertices(vertices, 1, 1, closed).points,
  )
  const xs = points.map(({ x }) => x)
  const ys = points.map(({ y }) => y)
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)].map(Math.round)
}

describe('shapePaths', () => {
  // The triangle that keeps its proportions is equilateral: 100 px high, it is about 115.5 wide
  // and runs from 42.3 to 157.7.
  it.each([
    ['rectangle', true, [0, 0, 200, 100]],
    ['ellipse', true, [0, 0, 200, 100]],
    ['circle', true, [50, 0, 150, 100]],
    ['circle', false, [0, 0, 200, 100]],
    ['triangle', true, [42, 0, 158, 100]],
    ['triangle', false, [0, 0, 200, 100]],
    ['heart', false, [0, 0, 200, 100]],
  ] as const)('fits a %s into its box (keeping proportions: %s)', (shapeType, keeps, bounds) => {
    expect(boundsOf({ shapeType }, keeps)).toEqual(bounds)
  })

  it('pulls every other point of a star in, on the ellipse of its box', () => {
    const [star] = shapePaths({ shapeType: 'star', points: 5 }, SIZE, false)
    // Distances are divided by half the box on each axis, which makes the ellipse a circle of
    // radius 1. Outer points then lie at 1 and inner ones at 0.5.
    const radii = star!.vertices.map(({ position: [x, y] }) => Math.hypot((x - 100) / 100, (y - 50) / 50))
    expect(radii).toEqual(Array.from({ length: 10 }, (_, at) => expect.closeTo(at % 2 ? 0.5 : 1)))
  })

  // The right side is 100 px long but its two radii need 160, so the share is 0.625 and 80 becomes
  // 50. The bottom has room for both and shrinks all the same. The point (200, 50) comes twice,
  // where two corners meet.
  it('shrinks corner radii that meet, all by the same share', () => {
    const shape = { shapeType: 'rectangle', cornerRadius: 80, cornerTopLeft: 0 } as const
    const [path] = shapePaths(shape, SIZE)
    expect(path!.vertices.map(({ position }) => position)).toEqual([
      [0, 0],
      [150, 0],
      [200, 50],
      [200, 50],
      [150, 100],
      [50, 100],
      [0, 50],
    ])
  })

  // The polygon is a diamond with its first corner at (50, 0). Its side runs to (0, 50), and
  // halfway along it is (25, 25), however large the radius.
  it('cuts a corner at most halfway along its shorter side', () => {
    const [path] = shapePaths(
      { shapeType: 'polygon', points: 4, cornerRadius: 500 },
      { width: 100, height: 100 },
    )
    expect(path!.vertices[0]!.position).toEqual([expect.closeTo(25), expect.closeTo(25)])
  })

  // The vertex with NaN is dropped and its neighbours are joined. A single vertex makes no path at
  // all.
  it('leaves out what no one can draw of a path from outside', () => {
    const vertex = (x: number) => ({ position: [x, 0.5], inHandle: [0, 0], outHandle: [0, 0] }) as never
    const pathVertices = [vertex(0), vertex(Number.NaN), vertex(1)]
    const shape = { shapeType: 'path', pathVertices, pathClosed: false } as const
    expect(shapePaths(shape, SIZE).map(({ vertices }) => vertices.map(({ position }) => position))).toEqual([
      [
        [0, 50],
        [200, 50],
      ],
    ])
    expect(shapePaths({ ...shape, pathVertices: [vertex(0)] }, SIZE)).toEqual([])
  })
})

describe('paths from vertices', () => {
  const none: [number, number] = [0, 0]
  const corner = (x: number, y: number, outHandle = none) =>
    ({ position: [x, y], inHandle: none, outHandle }) as never

  // The handle belongs to the last vertex, so it comes into play once the path is closed and an
  // edge leads back: (1, 0.5) times 10 by 20 is the control point 10 10.
  it('writes lines and, from one handle on, curves', () => {
    const vertices = [corner(0, 0), corner(1, 0, [0, 0.5])]
    expect(pathFromVertices(vertices, 10, 20, false)).toBe('M 0 0 L 10 0')
    expect(pathFromVertices(vertices, 10, 20, true)).toBe('M 0 0 L 10 0 C 10 10 0 0 0 0 Z')
  })

  it('measures a curve within its tolerance', () => {
    const [circle] = shapePaths({ shapeType: 'circle' }, { width: 100, height: 100 })
    const { totalLength, points } = sampleVertices(circle!.vertices, 1, 1, true)
    // With 0 digits the length may differ by less than 0.5 px; the chords run slightly short of
    // the circle.
    expect(totalLength).toBeCloseTo(100 * Math.PI, 0)
    expect(points.at(-1)!.progress).toBe(1)
    expect(sampleVertices([corner(0, 0)], 1, 1, true)).toMatchObject({ points: [], totalLength: 0 })
  })
})
