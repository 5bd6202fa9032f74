/*
 * Checks the switch from the promised frame rate to the measured one.
 */
import { expect, it } from 'vitest'
import { ProgressEstimate } from './progress-estimate'

it('goes by the measured rate once it knows enough frames', () => {
  const estimate = new ProgressEstimate(10, 30)
  const tick = (frame: number) => estimate.tick(frame * 100, frame === 0 ? null : 0.1)
  for (let frame = 0; frame < 4; frame++) tick(frame)
  expect(estimate.estimatedTotalFrames).toBe(300)
  // The fourth gap counts: 10 s at 10 fps, and 95 frames of 100 ms left.
  tick(4)
  expect([estimate.estimatedTotalFrames, estimate.fraction]).toEqual([100, 0.05])
  expect(estimate.etaSeconds).toBeCloseTo(9.5)
})
