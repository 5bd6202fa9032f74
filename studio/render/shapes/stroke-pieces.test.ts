/*
 * Checks how a stroke is cut up, from dash and trim arithmetic on plain numbers to the sampled
 * points of whole pieces. Both sample lines are 100 px long, so percentages of the trim read
 * directly as px.
 */
import { describe, expect, it } from 'vitest'
import { measurePolyline, type SampledPolyline } from './path-sampling'
import { individualTrimRanges, splitIntoDashes, strokePieces, trimSegments } from './stroke-pieces'

/** 100 px, from left to right. */
const line = measurePolyline(
  [0, 100].map((x) => ({ x, y: 0 })),
  false,
)
const square = measurePolyline(
  [
    [0, 0],
    [25, 0],
    [25, 25],
    [0, 25],
    [0, 0],
  ].map(([x, y]) => ({ x: x!, y: y! })),
  true,
)

describe('splitIntoDashes', () => {
  // In the first case 3 px of the first dash are already used, so 7 remain, and the last dash is
  // cut at 30. A phase of -5 wraps to 10 in a period of 15, which is the start of the gap. The
  // last case would need 25,000 dashes, above the limit of 20,000.
  it.each([
    [
      'starts inside the pattern',
      30,
      [10, 5],
      3,
      [
        [0, 7],
        [12, 22],
        [27, 30],
      ],
    ],
    ['takes a phase below 0', 20, [10, 5], -5, [[5, 15]]],
    [
      'keeps dots',
      10,
      [0, 4],
      0,
      [
        [0, 0],
        [4, 4],
        [8, 8],
      ],
    ],
    ['strokes all without a length', 30, [0, 0], 0, [[0, 30]]],
    ['gives up on too many', 50_000, [1, 1], 0, null],
  ])('%s', (_, length, lengths, phase, dashes) => {
    expect(splitIntoDashes({ start: 0, length }, { lengths, phase })).toEqual(dashes)
  })
})

describe('trimSegments', () => {
  const segment = (start: number, length: number, visibleProgressStart = 0) => ({
    start: expect.closeTo(start),
    length: expect.closeTo(length),
    visibleProgressStart: expect.closeTo(visibleProgressStart),
  })

  // A trim from 80 to 20 wraps to a length of 0.4. The open line splits it into two halves, the
  // second starting at 0.5 of the visible stroke; the closed one keeps a single segment that ends
  // at 1.2.
  it.each([
    ['all of it', line, {}, [segment(0, 1)]],
    [
      'over the end of an open path',
      line,
      { trimPathStart: 80, trimPathEnd: 20 },
      [segment(0.8, 0.2), segment(0, 0.2, 0.5)],
    ],
    ['over the seam of a closed one', square, { trimPathStart: 80, trimPathEnd: 20 }, [segment(0.8, 0.4)]],
    ['nothing between equal ends', square, { trimPathStart: 30, trimPathEnd: 30 }, []],
    ['turned by half a loop', line, { trimPathEnd: 50, trimPathOffset: 180 }, [segment(0.5, 0.5)]],
    ['turned by a whole loop', line, { trimPathEnd: 50, trimPathOffset: 360 }, [segment(0, 0.5)]],
  ])('%s', (_, path, stroke, segments) => {
    expect(trimSegments(path, stroke)).toEqual(segments)
  })
})

it('runs one trim through several outlines', () => {
  const stroke = { trimPathMode: 'individually', trimPathEnd: 50 } as const
  // Half of the 400 px in total is 200: the whole first outline and 100 of the 300 px of the
  // second.
  expect(individualTrimRanges(stroke, [100, 300])).toEqual([
    [{ start: 0, end: 100 }],
    [{ start: 0, end: expect.closeTo(33.333, 2) }],
  ])
  expect(individualTrimRanges({ trimPathEnd: 50 }, [100, 300])).toBeNull()
})

describe('strokePieces', () => {
  const ends = (lines: readonly SampledPolyline[], stroke: object) =>
    strokePieces(lines, stroke).map((piece) =>
      [piece[0]!, piece.at(-1)!].map(({ x, y, progress }) =>
        [x, y, progress].map((v) => Math.round(v * 100) / 100),
      ),
    )

  it('keeps the corner at the seam of a closed path', () => {
    const [piece] = strokePieces([square], { trimPathStart: 90, trimPathEnd: 10 })
    expect(piece!.map(({ x, y }) => [x, y])).toEqual([
      [0, expect.closeTo(10)],
      [0, 0],
      [expect.closeTo(10), 0],
    ])
  })

  it('lets dashes run on over the end of an open path', () => {
    // The pattern repeats after 20 px, which is just what is visible before the end. With 40 px
    // visible in total, the first dash ends at 16 / 40 and the second runs from 20 / 40 to 36 /
    // 40.
    const stroke = { trimPathStart: 80, trimPathEnd: 20, strokeDash: 16, strokeGap: 4 }
    expect(ends([line], stroke)).toEqual([
      [
        [80, 0, 0],
        [96, 0, 0.4],
      ],
      [
        [0, 0, 0.5],
        [16, 0, 0.9],
      ],
    ])
  })

  it('samples a taper closely and a plain stroke only at its corners', () => {
    expect(strokePieces([line], { trimPathEnd: 50 })[0]).toHaveLength(2)
    // The taper is sampled about each 2 px, which gives some 50 points over 100 px.
    expect(strokePieces([line], { taperEndLength: 50, taperEndWidth: 0 })[0]!.length).toBeGreaterThan(40)
  })
})
