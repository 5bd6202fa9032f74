/*
 * Checks that depth settings are clamped and completed per mode, and that a clip's depth job
 * depends on its stretch of media and not on its look.
 */
import { expect, it } from 'vitest'
import type { TimelineItem } from '../records'
import { depthJobFor, depthSettingsOf, normalizeDepthSettings } from './depth'

it.each([
  [
    { mode: 'blur', focus: 7, invert: true },
    { mode: 'blur', focus: 1, range: 0.2, amount: 24 },
  ],
  [
    { mode: 'fog', amount: 5 },
    { mode: 'fog', focus: 0.6, range: 0.5, amount: 1, color: '#c8d2dc' },
  ],
  [
    { mode: 'matte', invert: true },
    { mode: 'matte', focus: 1, range: 0.4, amount: 0.1, invert: true },
  ],
] as const)('completes %j', (settings, complete) => {
  // Focus 7 is held at 1, missing values come from the mode's preset, and `invert` survives for
  // matte only.
  expect(normalizeDepthSettings(settings)).toEqual(complete)
})

it('needs one depth map for all settings of the same stretch', () => {
  const clip = {
    type: 'video',
    mediaId: 'media',
    durationInFrames: 60,
    sourceStart: 30,
    depth: { mode: 'blur' },
  } as TimelineItem
  const job = depthJobFor(clip, 30)
  // Frame 30 at 30 fps is second 1, and 60 frames last until second 3.
  expect(job?.job).toMatchObject({ op: 'depth', start: 1, end: 3, fps: 30 })
  expect(depthJobFor({ ...clip, depth: { mode: 'fog' } } as TimelineItem, 30)?.key).toBe(job?.key)
  expect(depthSettingsOf({ ...clip, type: 'image' } as TimelineItem)).toBeUndefined()
})
