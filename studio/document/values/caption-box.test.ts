import { expect, it } from 'vitest'
import { captionSafeBand, defaultCaptionBox } from './caption-box'

it.each([
  [1080, 1920, 0.64],
  [1920, 1080, 0.7],
  [1080, 1080, 0.7],
])('stands in the free part of a canvas of %d × %d', (width, height, share) => {
  const box = defaultCaptionBox(width, height)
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
