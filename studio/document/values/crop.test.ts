/*
 * Checks where a cropped source lands in its box, which part shows and how wide its soft edges
 * are, with 1600 × 900 in a box of 800 × 800 as the usual case.
 */
import { expect, it } from 'vitest'
import { computeCroppedPlacement } from './crop'

const place = (crop: object, fit?: 'contain' | 'fill') =>
  computeCroppedPlacement(1600, 900, 800, 800, crop, fit)
const noEdges = { top: 0, right: 0, bottom: 0, left: 0 }

it('fits the whole source without a crop and shows whole pixels', () => {
  // The scale is 0.5, and (800 - 450) / 2 leaves 175 above.
  const rect = { x: 0, y: 175, width: 800, height: 450 }
  expect(place({})).toMatchObject({
    mediaRect: rect,
    cropViewportRect: rect,
    viewportRect: rect,
    featherPixels: noEdges,
  })
  // The picture runs from 16.75 to 33.25, which takes the whole pixels 16 to 34.
  expect(computeCroppedPlacement(100, 33, 50, 50, undefined).viewportRect).toEqual({
    x: 0,
    y: 16,
    width: 50,
    height: 18,
  })
  expect(place({}, 'fill').mediaRect).toEqual({ x: 0, y: 0, width: 800, height: 800 })
})

it.each([
  ['outward, no further than the cut', 0.9, { x: 0, width: 800 }, 200],
  ['outward', 0.1, { x: 155, width: 645 }, 45],
  ['inward', -0.1, { x: 200, width: 600 }, 45],
  ['not at all', 0, { x: 200, width: 600 }, 0],
])('softens a cropped edge alone: %s', (_, softness, viewport, feather) => {
  const { viewportRect, featherPixels } = place({ left: 0.25, softness })
  expect(viewportRect).toMatchObject(viewport)
  expect(featherPixels).toEqual({ ...noEdges, left: feather })
})

it('shares what is left between two soft edges, and shows nothing of a picture cut away', () => {
  // Two cuts of 360 leave 80 px, so the 225 wanted by both sides become 40.
  expect(place({ left: 0.45, right: 0.45, softness: -0.5 }).featherPixels).toMatchObject({
    left: 40,
    right: 40,
  })
  expect(place({ left: 0.7, right: 0.6 }).cropViewportRect.width).toBe(0)
})
