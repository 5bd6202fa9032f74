/*
 * Checks where the default caption box lands on upright, wide and square canvases, and which label
 * a canvas gets.
 */
import { expect, it } from 'vitest'
import { canvasAspectLabel, captionSafeBand, defaultCaptionBox } from './caption-box'

it.each([
  [1080, 1920, 0.64],
  [1920, 1080, 0.7],
  [1080, 1080, 0.7],
])('stands in the free part of a canvas of %d × %d', (width, height, share) => {
  const box = defaultCaptionBox(width, height)
  // The box's y counts from the middle of the canvas, so half the height is added to get back to a
  // distance from the top.
  const centre = height / 2 + box.y
  const band = captionSafeBand(width, height)
  expect(centre / height).toBeCloseTo(share, 2)
  expect(centre - box.height / 2).toBeGreaterThan(band.top)
  expect(centre + box.height / 2).toBeLessThan(band.bottom)
  expect(box.height).toBeGreaterThan(height / 8)
})

it('has a size on any canvas', () => {
  const { width, height } = defaultCaptionBox(0, Number.NaN)
  expect([width, height]).toEqual([1, 1])
})

// 1000 / 1778 is 0.5624, close enough to 9:16, and a height of 0 counts as square.
it.each([
  [1000, 1778, '9:16 vertical'],
  [1000, 1000, '1:1 square'],
  [1000, 0, '1:1 square'],
  [1000, 3000, 'Vertical canvas'],
  [3000, 1000, 'Landscape canvas'],
  [1100, 1000, 'Square / feed canvas'],
])('calls a canvas of %d × %d by its shape', (width, height, label) => {
  expect(canvasAspectLabel(width, height)).toBe(label)
})
