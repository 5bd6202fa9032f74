/*
 * Checks the vertex editing, the box fitting, the layer mapping and the hit test of paths with
 * small figures whose results can be worked out by hand. Positions and handles are fractions of a
 * layer box, and the shared view shows the project at half its size. Where rotation or curves
 * bring rounding, pictures and points are compared with toBeCloseTo.
 */
import { describe, expect, it } from 'vitest'
import { bezierAt } from '@/animation/values/bezier'
import type { FractionPair, PathVertex } from '@/document/records'
import { boxCorners } from '@/editing/structure/box-corners'
import { layerBoxMapping } from './layer-mapping'
import { hitTestPathHandles } from './path-drawing'
import {
  bezierExtremaParameters,
  insertVertexOnSegment,
  normalizePathToBox,
  smoothVertex,
  withVertexHandle,
} from './path-vertices'

const vertex = (
  position: FractionPair,
  inHandle: FractionPair = [0, 0],
  outHandle: FractionPair = [0, 0],
): PathVertex => ({ position, inHandle, outHandle, tangentMode: 'corner' })

const CANVAS = { width: 640, height: 360 }
const view = { playerSize: { width: 320, height: 180 }, projectSize: CANVAS }
const square = [vertex([0, 0]), vertex([1, 0]), vertex([1, 1]), vertex([0, 1])]

describe('a new vertex', () => {
  // Segment 3 of the square is the closing one, from [0, 1] back to [0, 0], so its new vertex
  // comes last, at index 4.
  it('on a straight segment is a corner in its middle', () => {
    expect(insertVertexOnSegment(square, 3)[4]).toEqual(vertex([0, 0.5]))
  })

  it('leaves a curve as it was', () => {
    const curve = [vertex([0, 0], [0, 0], [0.2, 0.8]), vertex([1, 0], [-0.4, 0.6])]
    const split = insertVertexOnSegment(curve, 0, 0.25)
    const pointAt = (path: PathVertex[], segment: number, t: number) =>
      ([0, 1] as const).map((axis) => {
        const [from, to] = [path[segment]!, path[segment + 1]!]
        const [p0, p3] = [from.position[axis], to.position[axis]]
        return bezierAt(t, p0, p0 + from.outHandle[axis], p3 + to.inHandle[axis], p3)
      })
    for (const t of [0, 0.5, 1]) {
      // The second part of the split covers 0.25 to 1 of the old curve, so its t of 0.5 has to
      // land on the old 0.625.
      const [x, y] = pointAt(curve, 0, 0.25 + 0.75 * t)
      expect(pointAt(split, 1, t)[0]).toBeCloseTo(x!)
      expect(pointAt(split, 1, t)[1]).toBeCloseTo(y!)
    }
    expect(split[1]!.tangentMode).toBe('continuous')
  })
})

// The out handle goes from length 0.1 to 0.3. A smooth vertex mirrors it, a continuous one turns
// the other handle but keeps its 0.1, a corner leaves the other alone, and breaking does the same
// while changing the mode.
it.each([
  ['smooth', false, [-0.3, 0], 'smooth'],
  ['continuous', false, [-0.1, 0], 'continuous'],
  ['corner', false, [0, 0.1], 'corner'],
  ['continuous', true, [0, 0.1], 'broken'],
] as const)('leads the other handle of a %s vertex (broken: %s)', (mode, isBroken, inHandle, after) => {
  const start = { ...vertex([0, 0], [0, 0.1], [0.1, 0]), tangentMode: mode }
  const { inHandle: led, outHandle, tangentMode } = withVertexHandle(start, 'out', [0.3, 0], isBroken)
  expect({ led, outHandle, tangentMode }).toEqual({ led: inHandle, outHandle: [0.3, 0], tangentMode: after })
})

it('smooths a corner along its neighbours, and the end of an open path along its one', () => {
  // The neighbours of [1, 0] are [0, 0] and [1, 1], so the handles run along the diagonal, each a
  // third of a side of length 1. At the open end the missing neighbour is replaced by the vertex
  // itself, and a lone vertex stays as it is.
  const smooth = smoothVertex(square, 1)[1]!
  expect(smooth.outHandle[0]).toBeCloseTo(smooth.outHandle[1])
  expect(smooth.inHandle[0]).toBeCloseTo(-smooth.outHandle[0])
  expect(smoothVertex(square, 0, false)[0]!.outHandle).toEqual([1 / 3, 0])
  expect(smoothVertex([vertex([0, 0])], 0)).toEqual([vertex([0, 0])])
})

// For the bow the slope is -6t + 3, which is zero at 0.5. Control values at even thirds give a
// constant slope, so the line never turns.
it.each([
  ['a bow', [0, 1, 1, 0], [0.5]],
  ['a line', [0, 1 / 3, 2 / 3, 1], []],
  ['an S', [0, 2, -1, 1], [0.724, 0.276]],
])('finds where %s turns round', (_, [a, b, c, d], expected) => {
  const found = bezierExtremaParameters(a!, b!, c!, d!)
  expect(found.map((t) => Math.round(t * 1000) / 1000)).toEqual(expected)
})

describe('a box drawn close around its path', () => {
  // One vertex lies outside the box and one segment bulges, so the new box has to grow as well as
  // shrink.
  const path = [vertex([0.25, 0.5]), vertex([1.5, 0.5], [0, 0], [0, 0.5]), vertex([1, 1.25])]

  it.each([
    ['turned', { rotation: 30 }],
    ['about an anchor', { rotation: 30, anchorX: 10, anchorY: 70 }],
    ['flipped and skewed', { rotation: -50, skew: 20, skewAxis: 10, flipHorizontal: true }],
  ])('keeps the picture in place: %s', (_, fields) => {
    const box = { x: 20, y: -10, width: 200, height: 80, opacity: 1, ...fields }
    const { pathVertices, transform } = normalizePathToBox(path, box)
    for (const [at, { position }] of path.entries()) {
      const before = layerBoxMapping(box, view).toScreen(position)
      const after = layerBoxMapping(transform, view).toScreen(pathVertices[at]!.position)
      expect(after.x).toBeCloseTo(before.x)
      expect(after.y).toBeCloseTo(before.y)
    }
    // No curve goes further left than the first vertex at 0.25, so that vertex must end up on the
    // left edge.
    expect(Math.min(...pathVertices.map(({ position }) => position[0]))).toBeCloseTo(0)
  })

  it('is never flatter than two pixels', () => {
    const box = { x: 0, y: 0, width: 100, height: 50, rotation: 0, opacity: 1 }
    // The path has no height at all: 2 px of 50 make the smallest fraction 0.04, which gives 2 px
    // again.
    const { transform } = normalizePathToBox([vertex([0, 0.5]), vertex([1, 0.5])], box)
    expect(transform).toMatchObject({ width: 100, height: 2 })
  })
})

it('maps a layer as it stands, there and back', () => {
  const box = { x: 20, y: -10, width: 200, height: 80, rotation: 30, opacity: 1, skew: 10 }
  const mapping = layerBoxMapping(box, view)
  const [, topRight] = boxCorners(box)
  const onScreen = mapping.toScreen([1, 0])
  // Corners are counted from the middle of the project, hence the added 320; the division by 2 is
  // the scale of the view.
  expect(onScreen.x).toBeCloseTo((topRight.x + CANVAS.width / 2) / 2)
  expect(mapping.toLayer(onScreen)[0]).toBeCloseTo(1)
  expect(mapping.toLayer(onScreen)[1]).toBeCloseTo(0)
})

it('finds a handle before any vertex', () => {
  const mapping = layerBoxMapping({ x: 0, y: 0, width: 100, height: 100, rotation: 0, opacity: 1 }, view)
  // The layer is 50 px wide on screen, so the in handle at 0.05 is 2.5 px from the first vertex.
  // Pressing right on that vertex still has to give the handle, within the 8 allowed.
  const vertices = [vertex([0, 0]), vertex([0.5, 0], [-0.45, 0])]
  const hitAt = (place: FractionPair) => hitTestPathHandles({ vertices, mapping }, mapping.toScreen(place), 8)
  expect(hitAt([0, 0])).toEqual({ type: 'inHandle', index: 1 })
  expect(hitAt([0.5, 0.1])).toEqual({ type: 'vertex', index: 1 })
  expect(hitAt([0.5, 0.5])).toBeNull()
})
