/*
 * Checks brush strokes, box, area and matte on grids small enough to read by eye, with `picture`
 * drawing each cell above 0 as `#`.
 */
import { expect, test } from 'vitest'
import { logitsToMatte, maskArea, maskBox, paintStrokes } from './mask-grid'

function picture(grid: Float32Array, side: number): string[] {
  return Array.from({ length: side }, (_, row) =>
    Array.from(grid.subarray(row * side, (row + 1) * side), (value) => (value > 0 ? '#' : '.')).join(''),
  )
}

test('strokes are wider than high on a wide picture, and a later one takes away', () => {
  const empty = new Float32Array(64).fill(-1)
  // With side 8 and aspect 0.5 the brush reaches 2 cells across but 1 down, which fills rows 3 and
  // 4.
  const painted = paintStrokes(empty, 8, 0.5, [
    {
      mode: 'add',
      radius: 0.25,
      points: [
        [0.25, 0.5],
        [0.75, 0.5],
      ],
    },
    { mode: 'subtract', radius: 0, points: [[0.56, 0.56]] },
  ])
  expect(picture(painted, 8)).toEqual([
    '........',
    '........',
    '........',
    '########',
    '####.###',
    '........',
    '........',
    '........',
  ])
  expect(maskBox(painted, 8)).toEqual([0, 3 / 8, 1, 5 / 8])
  expect(maskArea(painted)).toBe(15 / 64)
  expect([maskBox(empty, 8), maskArea(empty)]).toEqual([[0, 0, 0, 0], 0])
})

test('a matte blends from cell to cell', () => {
  // The samples lie at 0, 0.1, 0.5, 0.9 and 1 between the two columns; the middle one blends to
  // logit 0, and 127.5 rounds to 128.
  const matte = logitsToMatte(new Float32Array([-100, 100, -100, 100]), 2, 5, 1)
  expect([...matte]).toEqual([0, 0, 128, 255, 255])
})
