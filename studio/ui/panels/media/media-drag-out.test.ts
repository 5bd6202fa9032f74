/*
 * Checks that the drag picture keeps its proportions: 1600 × 900 gives 120 × 67.5, rounded to 68.
 */
import { expect, test } from 'vitest'
import { dragImageSize } from './media-drag-out'

test.each([
  [1600, 900, 120, 68],
  [900, 1600, 68, 120],
  [500, 500, 120, 120],
])('a picture of %i × %i is dragged at %i × %i', (width, height, ...expected) => {
  const size = dragImageSize(width, height)
  expect([size.width, size.height]).toEqual(expected)
})
