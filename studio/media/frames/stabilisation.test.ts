/*
 * Tests the stabiliser on a made-up camera path of 40 frames, which drifts right by a pixel a
 * frame and trembles by 3 pixels to either side. The record has the same size and rate as the
 * output frame, so pixels and frame numbers need no conversion in the expected values.
 */
import { describe, expect, it } from 'vitest'
import { placePoint } from '@/animation/values/box-matrix'
import type { StabilisationRecord } from '@/document/records'
import { measureShake, stabilisationWarpAt, stabilisationWarps } from './stabilisation'

const FRAME = { width: 200, height: 100, fps: 10 }

/** A hand that trembles while the camera moves to the right. */
const path = Array.from({ length: 40 }, (_, frame) => ({
  frame,
  x: frame + (frame % 2 ? 3 : -3),
  y: frame % 3,
  angle: frame % 2 ? 0.01 : -0.01,
  scale: 1 + (frame % 4) * 0.002,
}))

const record = (fields: Partial<StabilisationRecord> = {}): StabilisationRecord => ({
  mediaId: 'm',
  sourceWidth: 200,
  sourceHeight: 100,
  fps: 10,
  path,
  strength: 50,
  mode: 'smooth',
  crop: 'none',
  ...fields,
})

describe('stabilisation', () => {
  it('takes the shake out and leaves the way of the camera', () => {
    // Strength 0 has to leave the shake as it was and a locked view has to remove it all, which
    // bounds the result for the smooth mode in between.
    const { before, after } = measureShake(record())
    expect(before).toBeGreaterThan(5)
    expect(after).toBeLessThan(before / 3)
    expect(measureShake(record({ strength: 0 })).after).toBeCloseTo(before)
    expect(measureShake(record({ mode: 'locked' })).after).toBeCloseTo(0)
    expect(measureShake(record({ path: [] }))).toEqual({ before: 0, after: 0 })
  })

  it('holds the first view still when locked', () => {
    const { warps, zoom } = stabilisationWarps(path, record({ mode: 'locked' }), FRAME)
    expect(zoom).toBe(1)
    expect(placePoint(warps[0]!, { x: 7, y: 9 }).x).toBeCloseTo(7)
  })

  it('zooms in just enough to hide the edges', () => {
    const { warps, zoom } = stabilisationWarps(path, record({ crop: 'auto' }), FRAME)
    expect(zoom).toBeGreaterThan(1)
    expect(zoom).toBeLessThan(1.3)
    // How far the warped picture reaches past the left and right edges of the frame, measured at
    // half height. A negative margin would be a visible gap; the tolerance below allows for
    // rounding.
    const margins = warps.flatMap((warp) => [
      -placePoint(warp, { x: 0, y: 50 }).x,
      placePoint(warp, { x: 200, y: 50 }).x - 200,
    ])
    expect(Math.min(...margins)).toBeGreaterThan(-0.001)
    // A path without movement uncovers no edge, so automatic cropping must not zoom.
    const still = [{ frame: 0, x: 0, y: 0, angle: 0, scale: 1 }]
    expect(stabilisationWarps(still, record({ crop: 'auto' }), FRAME).zoom).toBe(1)
  })

  it('finds the warp of a moment, also past the measured frames', () => {
    const stabilised = record()
    const { warps } = stabilisationWarps(path, stabilised, FRAME)
    // At 10 frames a second 1.2 s is frame 12. The path ends with frame 39, so 99 s gets the last
    // warp, and an empty path gives null.
    expect(stabilisationWarpAt(stabilised, 1.2)).toEqual(warps[12])
    expect(stabilisationWarpAt(stabilised, 99)).toEqual(warps.at(-1))
    expect(stabilisationWarpAt(record({ path: [] }), 0)).toBeNull()
  })
})
