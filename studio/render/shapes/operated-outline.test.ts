/*
 * Checks the outlines that operators, Boolean shapes and morphs make of a shape, mostly by bounds
 * and covered area instead of exact points. Most cases build a partial shape record in a 100 px
 * box, run it through the outline code and compare rounded numbers that can be worked out by hand.
 * Others make sure that overly detailed shapes are cut short and reported as such, and that bounds
 * and resampling hold on their own.
 */
import { describe, expect, it } from 'vitest'
import { signedArea } from '@/base/geometry'
import type { ShapeItem, ShapeOperator, ShapePath } from '@/document/records'
import { isOutlineTooDetailed, shapeOutlinePaths } from './operated-outline'
import { newOutlineBudget } from './outline-budget'
import { sampleVertices } from './path-sampling'
import { areaOfPaths } from './shape-areas'
import { shapeContentBounds } from './shape-bounds'
import { resampleRing } from './shape-morph'

/**
 * With sides of 100, percentages of the box and px are the same numbers.
 */
const BOX = { width: 100, height: 100 }

/**
 * The given fields come last, so they may replace the rectangle. Each call makes a new record, so
 * no outline stored for an earlier one can answer.
 */
function outlineOf(fields: Partial<ShapeItem>, seconds = 0): ShapePath[] {
  return shapeOutlinePaths({ type: 'shape', shapeType: 'rectangle', ...fields } as ShapeItem, BOX, seconds)
}

/** Bounds and covered area, as whole px. */
function measure(paths: readonly ShapePath[]): number[] {
  // Curves are sampled, so the bounds follow the line itself and not its handles.
  const points = paths.flatMap(({ vertices, closed }) => sampleVertices(vertices, 1, 1, closed).points)
  const xs = points.map(({ x }) => x)
  const ys = points.map(({ y }) => y)
  // Rings are summed with their sign, so that a hole, which runs the other way round, takes its
  // area off. The sign of the total is dropped at the end.
  const covered = areaOfPaths(paths, 'nonzero', newOutlineBudget())!
    .flat()
    .reduce((sum, ring) => sum + signedArea(ring), 0)
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys), Math.abs(covered)].map(
    Math.round,
  )
}

describe('an operator', () => {
  // Growing the square by 10 gives 120 × 120 = 14400, and a bevel cuts 10 × 10 / 2 = 50 off each
  // of the four corners, which leaves 14200. Shrinking it gives 80 × 80 = 6400. The disabled
  // offset and the wiggle of size 0 have to leave the plain 10000.
  it.each<[ShapeOperator, number[]]>([
    [{ type: 'offset', amount: 10 }, [-10, -10, 110, 110, 14400]],
    [{ type: 'offset', amount: 10, join: 'bevel' }, [-10, -10, 110, 110, 14200]],
    [{ type: 'offset', amount: -10 }, [10, 10, 90, 90, 6400]],
    [{ type: 'offset', amount: 10, enabled: false }, [0, 0, 100, 100, 10000]],
    [{ type: 'zigZag', size: 5, ridges: 1 }, [-5, -5, 105, 105, 11000]],
    [{ type: 'puckerBloat', amount: -50 }, [-25, -25, 125, 125, 7538]],
    [{ type: 'wiggle', size: 0, detail: 4, speed: 1 }, [0, 0, 100, 100, 10000]],
  ])('%j', (operator, expected) => {
    expect(measure(outlineOf({ shapeOperators: [operator] }))).toEqual(expected)
  })

  it('twists the middle and leaves the farthest corners', () => {
    const [path] = outlineOf({ shapeOperators: [{ type: 'twist', angle: 90 }] })
    const places = path!.vertices.map(({ position }) => position.map(Math.round).join())
    // The order of the points is left open; only the four corners have to stay.
    expect(places).toEqual(expect.arrayContaining(['0,0', '100,0', '100,100', '0,100']))
    // The middle of the top edge lies nearer to the centre than the corners, so the twist must
    // have moved it.
    expect(places).not.toContain('50,0')
  })

  it('wiggles the same way at the same time, and all points alike when they follow each other', () => {
    const wiggle = { type: 'wiggle', size: 10, detail: 2, speed: 1, correlation: 100 } as const
    const at = (seconds: number) => outlineOf({ shapeOperators: [wiggle] }, seconds)
    // Both sides are worked out anew from separate records, so this shows that a wiggle depends on
    // the time and not on chance.
    expect(at(1)).toEqual(at(1))
    expect(at(1)).not.toEqual(at(1.4))
    const [first, second] = at(1)[0]!.vertices.map(({ position }) => position)
    // With a detail of 2, neighbouring points on the 100 px edge lie 50 apart. At full correlation
    // both move by the same amount, so that distance has to survive.
    expect([second![0] - first![0], second![1] - first![1]]).toEqual([expect.closeTo(50), expect.closeTo(0)])
  })
})

describe('an outline of many points', () => {
  const zigZag: ShapeOperator = { type: 'zigZag', size: 10, ridges: 100 }
  // Ridges five times as large as the box make the outline cross itself over and over, which is
  // costly for whatever needs its area.
  const tangle: ShapeOperator = { type: 'zigZag', size: 500, ridges: 100, smooth: true }
  const wiggle: ShapeOperator = { type: 'wiggle', size: 10, detail: 20, speed: 1 }
  const star = { shapeType: 'star', points: 100 } as const
  const copies = { copies: 100, positionX: 3, rotation: 4 }

  // The cases reach the limit in different ways: by points from operators, by crossings, by copies
  // and by the number of parts.
  it.each<[string, Partial<ShapeItem>]>([
    ['ridges on ridges', { shapeOperators: [zigZag, zigZag, zigZag] }],
    ['twelve wiggles', { shapeOperators: Array(12).fill(wiggle) }],
    ['growing what crosses itself', { shapeOperators: [tangle, { type: 'offset', amount: 20 }] }],
    [
      'cutting with what crosses itself',
      { shapeBooleans: [{ shapeType: 'rectangle', operation: 'union', shapeOperators: [tangle] }] },
    ],
    ['copies of a star', { shapeBooleans: [{ ...star, operation: 'union', shapeRepeater: copies }] }],
    [
      'many shapes that cross each other a little',
      {
        shapeBooleans: Array.from({ length: 12 }, (_, at) => ({
          ...star,
          operation: 'exclude',
          innerRadius: 0.2,
          x: at,
        })),
      },
    ],
  ])('stops at what can be drawn: %s', (_, fields) => {
    const shape = { type: 'shape', shapeType: 'rectangle', ...fields } as ShapeItem
    expect(isOutlineTooDetailed(shape, BOX)).toBe(true)
    // Same record, box and time as in the line before, so this reads the stored outline and not a
    // second one. At most 50,000 points may come out.
    expect(shapeOutlinePaths(shape, BOX, 0).flatMap(({ vertices }) => vertices).length).toBeLessThan(50_001)
  })

  it('takes one operator at its strongest, and a twist after it', () => {
    // The counterpart to the cases above: heavy use of a single operator must still fit within the
    // budget.
    const shape = { type: 'shape', ...star, shapeOperators: [zigZag, { type: 'twist', angle: 90 }] }
    expect(isOutlineTooDetailed(shape as ShapeItem, BOX)).toBe(false)
  })

  it('grows and shrinks round shapes of any size', () => {
    const areas = [-1000, -20, 20, 1000].flatMap((amount) =>
      [180, 300].map((size) => {
        const shape = { type: 'shape', shapeType: 'circle', shapeOperators: [{ type: 'offset', amount }] }
        const paths = shapeOutlinePaths(shape as ShapeItem, { width: size, height: size }, 0)
        // The ratio to the ideal circle's area. Where the offset eats up the whole radius that
        // area is 0, and dividing by 1 instead keeps the result at 0 and not NaN.
        return measure(paths)[4]! / (Math.PI * Math.max(0, size / 2 + amount) ** 2 || 1)
      }),
    )
    // The first two are the circles shrunk by 1000, which vanish. The other six come within 0.05
    // of the ideal area.
    expect(areas).toEqual([0, 0, ...Array(6).fill(expect.closeTo(1, 1))])
  })

  it('grows a star of many points as far as it is told', () => {
    const shapeOperators: ShapeOperator[] = [{ type: 'offset', amount: 1000, join: 'round' }]
    const [left, top, right, bottom, area] = measure(outlineOf({ ...star, shapeOperators }))
    expect([left, top, right, bottom]).toEqual([-1000, -1000, 1100, 1100])
    // So far out the star's spikes hardly matter: the result is nearly a circle with a radius of
    // 50 + 1000.
    expect(area! / (Math.PI * 1050 ** 2)).toBeCloseTo(1, 2)
  })
})

it('covers the points that keys move out of the box', () => {
  // Places are fractions of the box, so 1.5 across 100 px is 150 and 2 down 50 px is 100.
  const places = [
    [0, 0],
    [1.5, 0],
    [1, 2],
  ] as const
  const pathVertices = places.map((position) => ({ position, inHandle: [0, 0], outHandle: [0, 0] }))
  const shape = { type: 'shape', shapeType: 'path', pathVertices } as unknown as ShapeItem
  expect(shapeContentBounds(shape, { width: 100, height: 50 }, 0)).toEqual({
    x: 0,
    y: 0,
    width: 150,
    height: 100,
  })
})

it('closes a narrow mouth as it grows, and keeps the room behind it', () => {
  // A square room with walls 10 thick, open at the top through a mouth 2 wide, between 49 and 51.
  const [across, down] = [
    [0, 49, 49, 10, 10, 90, 90, 51, 51, 100, 100, 0],
    [0, 0, 10, 10, 90, 90, 10, 10, 0, 0, 100, 100],
  ]
  const pathVertices = across.map((x, at) => ({
    position: [x / 100, down[at]! / 100] as [number, number],
    inHandle: [0, 0] as [number, number],
    outHandle: [0, 0] as [number, number],
  }))
  const shapeOperators: ShapeOperator[] = [{ type: 'offset', amount: 10, join: 'round' }]
  const grown = outlineOf({ shapeType: 'path', pathVertices, pathClosed: true, shapeOperators })
  // Growing by 10 from both sides shuts the mouth, so one outline becomes two: the outside at -10
  // to 110, and the room shrunk from 10–90 to 20–80.
  expect(grown.map((path) => measure([path]).slice(0, 4))).toEqual([
    [-10, -10, 110, 110],
    [20, 20, 80, 80],
  ])
})

/**
 * Half the box in size and centred in it, so it covers 25 to 75 both ways.
 */
const inner = { shapeType: 'rectangle', width: 50, height: 50 } as const

// Moved by 50 the part covers 75 to 125 across, and shares 25 × 50 = 1250 with the square. Union
// is 10000 + 2500 - 1250 = 11250, and exclude takes the shared 1250 off once more. Subtract leaves
// the part centred: 10000 - 2500 = 7500.
it.each([
  ['union', { x: 50 }, [0, 0, 125, 100, 11250]],
  ['subtract', {}, [0, 0, 100, 100, 7500]],
  ['intersect', { x: 50 }, [75, 25, 100, 75, 1250]],
  ['exclude', { x: 50 }, [0, 0, 125, 100, 10000]],
] as const)('a Boolean shape can %s', (operation, place, expected) => {
  const part = { ...inner, ...place, operation }
  expect(measure(outlineOf({ shapeBooleans: [part] }))).toEqual(expected)
})

it('works on what its Boolean shapes have made of it', () => {
  const part = { ...inner, x: 50, operation: 'union' } as const
  const [left, , right] = measure(
    outlineOf({ shapeBooleans: [part], shapeOperators: [{ type: 'offset', amount: 10 }] }),
  )
  // The right edge is the part's 125 plus the offset of 10, which holds only if the offset runs
  // after the union.
  expect([left, right]).toEqual([-10, 135])
})

it('is half way between two shapes in the middle of a morph, and each of them at its ends', () => {
  const at = (morphProgress: number) => measure(outlineOf({ shapeMorph: inner, morphProgress }))
  // Half way the left edge is at 12.5 and the right one at 87.5; both are rounded up.
  expect([at(0), at(50), at(100)].map(([left, , right]) => [left, right])).toEqual([
    [0, 100],
    [13, 88],
    [25, 75],
  ])
})

it('spreads points evenly along a line', () => {
  const square = [0, 1, 2, 3].map((corner) => ({
    x: corner === 1 || corner === 2 ? 10 : 0,
    y: corner > 1 ? 10 : 0,
  }))
  // The closed ring is 40 long, so 4 points lie 10 apart and hit the corners. On the open line
  // both ends are kept, which puts 3 points 5 apart.
  expect(resampleRing(square, true, 4)).toEqual(square)
  expect(resampleRing([square[0]!, square[1]!], false, 3).map(({ x }) => x)).toEqual([0, 5, 10])
})
