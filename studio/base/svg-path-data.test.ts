/*
 * Checks the parser by where its curves begin and end, and by the handles of smooth curves. The
 * table covers shorthand that path data allows, such as repeated commands and missing gaps, and
 * text that breaks off.
 */
import { expect, it } from 'vitest'
import { parseSvgPathData } from './svg-path-data'

/**
 * Keeps the first start and every end of a subpath but drops the handles; rounding to thousandths
 * absorbs the floating-point error of arcs.
 */
const corners = (data: string) =>
  parseSvgPathData(data).map(({ curves, closed }) => ({
    points: [curves[0]!.from, ...curves.map((curve) => curve.to)].map(({ x, y }) => [
      Math.round(x * 1000) / 1000,
      Math.round(y * 1000) / 1000,
    ]),
    closed,
  }))

it.each([
  [
    'pairs after a moveto as lines',
    'm10,10 5 0 0 5z',
    [
      {
        points: [
          [10, 10],
          [15, 10],
          [15, 15],
        ],
        closed: true,
      },
    ],
  ],
  [
    'numbers without gaps',
    'M.5.5-1-1H3V4',
    [
      {
        points: [
          [0.5, 0.5],
          [-1, -1],
          [3, -1],
          [3, 4],
        ],
        closed: false,
      },
    ],
  ],
  [
    'a subpath that goes on after its close',
    'M0 0h4v4zl-2 0',
    [
      {
        points: [
          [0, 0],
          [4, 0],
          [4, 4],
        ],
        closed: true,
      },
      {
        points: [
          [0, 0],
          [-2, 0],
        ],
        closed: false,
      },
    ],
  ],
  [
    'what stands before a broken command',
    'M0 0L1 1M2 2L3 3L4',
    [
      {
        points: [
          [0, 0],
          [1, 1],
        ],
        closed: false,
      },
      {
        points: [
          [2, 2],
          [3, 3],
        ],
        closed: false,
      },
    ],
  ],
  [
    'the flags of an arc without gaps',
    'M0 0a5 5 0 0110 0',
    [
      {
        points: [
          [0, 0],
          [5, -5],
          [10, 0],
        ],
        closed: false,
      },
    ],
  ],
  ['nothing of a text', 'hello', []],
])('reads %s', (_name, data, subpaths) => {
  // The half circle of radius 5 comes as two quarters, hence its extra point at (5, -5).
  expect(corners(data)).toEqual(subpaths)
})

it('mirrors the last handle for smooth curves', () => {
  const curves = parseSvgPathData('M0 0C0 3 4 3 4 0S8-3 8 0Q9 6 12 0T16 0')[0]!.curves
  // The handle (4, 3) mirrored at (4, 0).
  expect(curves[1]!.control1).toEqual({ x: 4, y: -3 })
  // The control (9, 6) mirrored at (12, 0) is (15, -6); two thirds of the way there from (12, 0)
  // lies (14, -4).
  expect(curves[3]!.control1).toEqual({ x: 14, y: -4 })
})
