/*
 * Checks how paintings are read and what field of offsets their strokes leave. The first tests
 * feed text and plain values to the parser and compare the whole result, problem text included.
 * The others build fields from small strokes around the middle of the frame and look at single
 * nodes, whose offsets can be worked out by hand. The last two cover going on from an earlier
 * field and the 16-bit encoding.
 */
import { describe, expect, it } from 'vitest'
import type { LiquifyStroke } from '../records'
import { parseLiquifyStrokes } from './liquify'
import { buildLiquifyField, encodeLiquifyField } from './liquify-field'

/**
 * One point in the middle at full pressure, so a tool has weight 1 at its centre. With the default
 * warp tool it paints nothing until a second point gives it a movement.
 */
const stroke = (changes: object = {}) => ({
  tool: 'warp',
  size: 0.25,
  pressure: 100,
  points: [[0.5, 0.5]],
  ...changes,
})
const painting = (...strokes: unknown[]) => ({ aspect: 1, strokes })

// Each row breaks one rule and keeps the rest valid, so the expected text shows which check
// refused it. Strokes and points are counted from 0.
it.each([
  ['{', 'strokes is not JSON'],
  ['[]', 'strokes must be an object'],
  [{ aspect: 20, strokes: [] }, 'aspect must be the frame width over height'],
  [painting(...new Array(501).fill(stroke())), 'strokes must be a list of at most 500 strokes'],
  [painting(stroke(), null), 'strokes/1 is not a stroke'],
  [
    painting(stroke({ tool: 'smudge' })),
    'strokes/0/tool must be one of warp, twirlClockwise, twirlCounterclockwise, pucker, bloat, reconstruct',
  ],
  [painting(stroke({ size: 0 })), 'strokes/0/size must be a radius from 0.0001 to 2 frame heights'],
  [painting(stroke({ pressure: Number.NaN })), 'strokes/0/pressure must be from 0 to 100'],
  [painting(stroke({ points: [] })), 'strokes/0/points must list the path'],
  [
    painting(
      stroke({
        points: [
          [0, 0],
          [0, 3],
        ],
      }),
    ),
    'strokes/0/points/1 must be [x, y] in frame fractions (-1 to 2)',
  ],
  [painting(stroke({ points: new Array(20_001).fill([0, 0]) })), 'strokes may hold 20000 points in all'],
])('refuses a painting with its first problem', (value, problem) => {
  expect(parseLiquifyStrokes(value)).toEqual({ problem })
})

it('reads a painting from JSON, and nothing as an empty one', () => {
  expect(parseLiquifyStrokes(JSON.stringify(painting(stroke())))).toEqual({ painting: painting(stroke()) })
  expect(parseLiquifyStrokes('')).toEqual({ painting: { aspect: 1, strokes: [] } })
})

describe('the field of a painting', () => {
  const fieldOf = (...strokes: object[]) =>
    buildLiquifyField({ aspect: 1, strokes: strokes.map(stroke) as LiquifyStroke[] })
  /** At a node, given in steps of an eighth of the frame. */
  const offsetAt = ({ columns, offsets }: ReturnType<typeof fieldOf>, x: number, y: number) => {
    // At aspect 1 the grid has 65 nodes a side, so an eighth of the frame is 8 nodes: (4, 4) is
    // row 32, column 32, node 32 * 65 + 32 = 2112.
    const node = ((y * (columns - 1)) / 8) * columns + (x * (columns - 1)) / 8
    return [...offsets.subarray(node * 2, node * 2 + 2)]
  }

  it('follows the brush, and only within its radius', () => {
    const field = fieldOf({
      points: [
        [0.4, 0.5],
        [0.5, 0.5],
      ],
    })
    // The brush moved by 0.1 and has weight 1 here, so the node at 0.5 reads at 0.4. The
    // subtraction rounds, hence closeTo.
    expect(offsetAt(field, 4, 4)).toEqual([expect.closeTo(-0.1), 0])
    // This node lies at 0.875, which is 0.375 from the centre and outside the radius of 0.25.
    expect(offsetAt(field, 7, 4)).toEqual([0, 0])
    expect(fieldOf({}).offsets.every((offset) => offset === 0)).toBe(true)
  })

  it('reads farther out where it puckers and nearer where it bloats', () => {
    // The node is 0.125 from the centre, where the falloff is (1 - 0.25) squared, or 0.5625. The
    // pucker reads farther out by 0.125 * 0.02 * 0.5625, about 0.0014.
    expect(offsetAt(fieldOf({ tool: 'pucker' }), 5, 4)[0]).toBeGreaterThan(0)
    expect(offsetAt(fieldOf({ tool: 'bloat' }), 5, 4)[0]).toBeLessThan(0)
    expect(offsetAt(fieldOf({ tool: 'twirlClockwise' }), 5, 4)[1]).toBeLessThan(0)
  })

  it('carries earlier strokes along and takes them back bit by bit', () => {
    const right = {
      points: [
        [0.4, 0.5],
        [0.5, 0.5],
      ],
    }
    // The second stroke reads at 0.4, where the first left about -0.07, and adds its own -0.1. A
    // stroke that merely replaced the first would stop at -0.1.
    const twice = offsetAt(fieldOf(right, right), 4, 4)[0]!
    expect(twice).toBeLessThan(-0.12)
    const restored = fieldOf(right, { tool: 'reconstruct' })
    expect(offsetAt(restored, 4, 4)[0]).toBeCloseTo(-0.1 * 0.95)
  })

  it('goes on from the field of an earlier painting, and starts anew where that differs', () => {
    const strokes = [stroke({ tool: 'pucker' }), stroke({ tool: 'bloat' }), stroke({ tool: 'pucker' })]
    const painting = (...picked: number[]) => ({
      aspect: 1.5,
      strokes: picked.map((at) => strokes[at]) as LiquifyStroke[],
    })
    const earlier = { painting: painting(0, 1), field: buildLiquifyField(painting(0, 1)) }
    // The first painting extends the earlier one; the second swaps its strokes and the third is
    // shorter, so both are played from the start. All three use the same earlier field, which
    // therefore must not change.
    for (const next of [painting(0, 1, 2), painting(1, 0, 2), painting(0)]) {
      expect(buildLiquifyField(next, earlier)).toEqual(buildLiquifyField(next))
    }
  })

  it('stores up to two frame heights around the middle of 16 bits', () => {
    const offsets = Float64Array.from([0, 1, -3, 3])
    const bytes = encodeLiquifyField({ columns: 2, rows: 1, aspect: 1, offsets })
    const stored = Array.from({ length: 4 }, (_, index) => bytes[index * 2]! * 256 + bytes[index * 2 + 1]!)
    // An offset of 1 is half the range: 32767 + round(16383.5) = 49151. Both 3s are cut to the
    // ends, and 65535 stays unused so that zero has an exact code.
    expect(stored).toEqual([32_767, 49_151, 0, 65_534])
  })
})
