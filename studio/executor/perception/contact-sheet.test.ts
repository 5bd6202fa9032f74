/*
 * Checks the arithmetic of contact sheets without drawing any: grid sizes, the choice of frames
 * and the label text.
 */
import { expect, it } from 'vitest'
import { fitGrid, frameLabel, spreadFrames } from './contact-sheet'

it.each([
  ['few cells at their full size', [4, 16 / 9, 240], { columns: 2, rows: 2, imageWidth: 240 }],
  ['upright cells', [3, 9 / 16, 240], { imageWidth: 135, imageHeight: 240 }],
  ['one cell', [1, 16 / 9, 240], { columns: 1, rows: 1, width: 240 }],
] as const)('lays out %s', (_, [count, aspectRatio, longEdge], grid) => {
  expect(fitGrid(count, aspectRatio, longEdge)).toMatchObject(grid)
})

// The ratio of 20:1 tests very flat cells, where the fixed label height outweighs the picture.
it.each([16 / 9, 1, 9 / 16, 20])('shrinks 48 large cells of %d:1 onto one sheet', (aspectRatio) => {
  const grid = fitGrid(48, aspectRatio, 768)
  expect(grid.columns * grid.rows).toBeGreaterThanOrEqual(48)
  expect(Math.max(grid.width, grid.height)).toBeLessThanOrEqual(1536)
})

// In the second case five picks fall on two frames, so the repeats must vanish.
it.each([
  [0, 60, 4, [0, 20, 39, 59]],
  [10, 12, 5, [10, 11]],
  [0, 1, 12, [0]],
])('spreads frames from %d to before %d', (fromFrame, toFrame, count, frames) => {
  expect(spreadFrames(fromFrame, toFrame, count)).toEqual(frames)
})

it('labels a cell with its number, frame and time', () => {
  expect(frameLabel(0, 45, 30)).toBe('1 · f45 · 1.50s')
})
