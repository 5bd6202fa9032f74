/*
 * Pins the arithmetic of the follow helpers with small hand-checked numbers: mixing two samples,
 * mapping a sample through a matrix, and averaging neighbouring frames.
 */
import { expect, it } from 'vitest'
import { interpolateTrackSample, placementOnCanvas, smoothPlacements } from './track-placements'

it('knows between two samples only what both know', () => {
  const before = { frame: 10, x: 0, y: 0, width: 10, rotation: 170 }
  const after = { frame: 20, x: 100, y: 50, width: 20, height: 5, rotation: -170 }
  expect(interpolateTrackSample(before, after, 15)).toEqual({
    frame: 15,
    x: 50,
    y: 25,
    width: 15,
    rotation: 180,
  })
})

it('reads the lean of a plane from its top edge', () => {
  const corners: Parameters<typeof placementOnCanvas>[0]['corners'] = [
    [0, 0],
    [10, 10],
    [0, 20],
    [-10, 10],
  ]
  // Doubles and then shifts 5 to the right, so the centre (0, 10) lands on (5, 20) and a width of
  // 14 becomes 28.
  const doubled = { a: 2, b: 0, c: 0, d: 2, e: 5, f: 0 }
  const placement = placementOnCanvas({ frame: 0, x: 0, y: 10, width: 14, height: 14, corners }, doubled)
  expect(placement).toMatchObject({ x: 5, y: 20, boxWidth: 28, sourceWidth: 14 })
  expect(placement.rotation).toBeCloseTo(45)
})

it('averages over the frames beside it, turns the short way round', () => {
  const at = (x: number, rotation: number) => ({ x, y: 0, boxWidth: 0, boxHeight: 0, rotation })
  // Unwound, −179 counts as 181, so the first two average to 180; the gap stays and lends nothing
  // to the last.
  const smooth = smoothPlacements([at(0, 179), at(3, -179), undefined, at(9, -179)], 1)
  expect(smooth).toEqual([at(1.5, 180), at(1.5, 180), undefined, at(9, 181)])
  expect(smoothPlacements([at(0, 179)], 0)).toEqual([at(0, 179)])
})
