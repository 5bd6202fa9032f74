/*
 * Checks that unusable canvas sizes and rates are refused, and that motion blur settings are
 * brought into range instead of being refused.
 */
import { expect, it } from 'vitest'
import { checkCanvas, isSupportedProjectFps, normalizeMotionBlur } from './canvas-rules'

it.each([
  [{ width: 1080, height: 1920, fps: 30 }, true],
  [{ width: 1080.5, height: 1920, fps: 30 }, false],
  [{ width: 0, height: 1920, fps: 30 }, false],
  [{ width: 1080, height: 1920, fps: Number.NaN }, false],
])('can work with %j: %s', (canvas, isUsable) => {
  expect(checkCanvas(canvas) === null).toBe(isUsable)
})

it('takes the rates of projects', () => {
  expect([23.976, 30, 31].map(isSupportedProjectFps)).toEqual([true, true, false])
})

it.each([
  [
    { samplesPerFrame: 16, adaptiveSampleLimit: 8 },
    { samplesPerFrame: 16, adaptiveSampleLimit: 16 },
  ],
  [
    { shutterAngle: 900, samplesPerFrame: 3.6 },
    { shutterAngle: 720, samplesPerFrame: 4 },
  ],
  [{ shutterPhase: 'late' }, undefined],
  [null, undefined],
])('keeps motion blur %j within its limits', (value, settings) => {
  expect(normalizeMotionBlur(value)).toEqual(settings)
})
