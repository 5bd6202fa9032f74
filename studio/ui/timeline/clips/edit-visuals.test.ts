/*
 * Pins the pixel geometry of the edit visuals with one clip and a scale of two pixels a frame. A
 * helper turns boxes and limit marks back into frames, so that the expected numbers can be
 * compared with the clip and its limits directly.
 */
import { describe, expect, test } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import { slideVisual, slipVisual, stretchVisual, trimVisual } from './edit-visuals'

const PIXELS_PER_FRAME = 2
/**
 * 20 source frames lie before the window and 40 after it.
 */
const shot = makeClip('shot', 'V1', 100, 200, { sourceStart: 20, sourceEnd: 120, sourceDuration: 160 })
/**
 * The right edge is drawn at frame 190 although the stored end is 200: boxes must follow the
 * stored clip, edge marks the drawn one.
 */
const drawn = {
  item: shot,
  frameToPixels: (frame: number) => frame * PIXELS_PER_FRAME,
  constrained: false,
  currentLeftPx: 200,
  currentRightPx: 380,
}
const limits = { min: -20, max: 30 }

/** In frames: the box from start to end, then the marks. */
function spans({ boxLeftPx, boxWidthPx, limitEdgePositionsPx }: ReturnType<typeof trimVisual>) {
  // No box at all is told apart from a box without width.
  if (boxLeftPx === null || boxWidthPx === null) return null
  const start = boxLeftPx / PIXELS_PER_FRAME
  return [
    start,
    start + boxWidthPx / PIXELS_PER_FRAME,
    ...limitEdgePositionsPx.map((px) => px / PIXELS_PER_FRAME),
  ]
}

describe('trims', () => {
  const plain = { isRollingEdit: false, isRippleEdit: false }
  // With limits of -20 and 30 the start at 100 may go from 80 to 130, and the end at 200 from 180
  // to 230. A ripple of the start turns the signs round: 30 frames cut leave the end at 170, 20
  // gained put it at 220.
  test.each([
    ['start', plain, [80, 200, 80, 130], 'trim'],
    ['end', plain, [100, 230, 180, 230], 'trim'],
    ['end', { ...plain, isRollingEdit: true }, [180, 230, 180, 230], 'rolling'],
    ['end', { ...plain, isRippleEdit: true }, [100, 230, 180, 230], 'ripple'],
    // The start of a ripple stays: its limits are those of the clip's end.
    ['start', { ...plain, isRippleEdit: true }, [100, 220, 170, 220], 'ripple'],
  ] as const)('of the %s %o', (handle, kind, expected, mode) => {
    const visual = trimVisual({ ...drawn, ...kind, handle, limits })
    expect(spans(visual)).toEqual(expected)
    expect(visual.mode).toBe(mode)
  })
})

test('a slide shows both ends of its way', () => {
  const visual = slideVisual({ ...drawn, limits, constraintEdge: 'end' })
  expect(spans(visual)).toEqual([80, 230, 80, 230])
  // The states come from the constraint edge alone; the general flag is false here.
  expect(visual.edgeConstraintStates).toEqual([false, true])
})

test('a slip shows the source beyond each end, at the speed of the clip', () => {
  const slip = (fields: object) =>
    slipVisual({ ...drawn, item: { ...shot, ...fields }, fps: 30, constraintEdge: null })
  expect(spans(slip({}))).toEqual([80, 240, 80, 240])
  // At double speed the 20 and 40 source frames fill only 10 and 20 frames of the timeline.
  expect(spans(slip({ speed: 2 }))).toEqual([90, 220, 90, 220])
  // Without a known source end the box goes, but both edges are still marked.
  const endless = slip({ sourceEnd: undefined })
  expect([spans(endless), endless.edgePositionsPx]).toEqual([null, [200, 380]])
})

test('a stretch is bounded by the slowest speed, an animated picture by nothing', () => {
  // The 100 source frames last 1000 timeline frames at the slowest speed, so the end can reach
  // 1100.
  expect(spans(stretchVisual({ ...drawn, fps: 30, handle: 'end' }))).toEqual([100, 1100, 100, 1100])
  const picture = makeClip('Cat.GIF', 'V1', 0, 30, { type: 'image' })
  expect(spans(stretchVisual({ ...drawn, item: picture, fps: 30, handle: 'end' }))).toBeNull()
})
