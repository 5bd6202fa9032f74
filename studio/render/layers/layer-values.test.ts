/*
 * Pins down the fade factor at chosen frames, and the scaling of a resolved transform together
 * with the span its fades run over.
 */
import { describe, expect, it } from 'vitest'
import type { CanvasSettings } from '@/animation/records'
import type { TimelineItem } from '@/document/records'
import { makeSolid } from '../frame/frame-fixture'
import { fadeFactor, resolveRenderTransform } from './layer-values'

const clip = (durationInFrames: number, fades: object) =>
  makeSolid('clip', '#fff', { from: 10, durationInFrames, ...fades }) as TimelineItem

describe('fadeFactor', () => {
  // At 30 fps a fade of 0.5 s lasts 15 frames, so position 6 gives 0.4. Two fades of 30 frames in
  // a clip of 30 peak at 0.5 in the middle; at position 24 the fall is 9/15 done, which leaves
  // 0.2. Frame 40 is the clip's exclusive end.
  it.each([
    ['rises', 100, { fadeIn: 0.5 }, 10 + 6, 0.4],
    ['stays', 100, { fadeIn: 0.5 }, 10 + 99, 1],
    ['falls', 100, { fadeOut: 1 }, 10 + 85, 0.5],
    ['meets in the middle', 30, { fadeIn: 1, fadeOut: 1 }, 10 + 15, 0.5],
    ['falls after it', 30, { fadeIn: 1, fadeOut: 1 }, 10 + 24, 0.2],
    ['is nothing past the clip', 30, {}, 40, 0],
  ])('%s', (_, duration, fades, frame, factor) => {
    expect(fadeFactor(clip(duration, fades), frame, 30)).toBeCloseTo(factor)
  })
})

it('places a layer on a smaller surface, faded by the span that a transition shows it for', () => {
  const canvas = {
    width: 960,
    height: 540,
    logicalWidth: 1920,
    logicalHeight: 1080,
    fps: 30,
  } as CanvasSettings
  const item = makeSolid('clip', '#fff', {
    from: 10,
    fadeIn: 1,
    transform: { x: 100, y: -50, width: 400, height: 200, anchorX: 0, cornerRadius: 20 },
  })
  const span = { from: 0, durationInFrames: 60, sourceStart: 0 }
  // The surface is half the logical size, so lengths halve, and the missing anchorY comes out as
  // half the height. With the span from 0, frame 6 is 6/30 into the fade.
  expect(resolveRenderTransform(item, undefined, 6, canvas, span)).toMatchObject({
    x: 50,
    y: -25,
    width: 200,
    height: 100,
    anchorX: 0,
    anchorY: 50,
    cornerRadius: 10,
    opacity: expect.closeTo(0.2),
  })
  // Without the span the clip starts at frame 10, so frame 6 lies before it.
  expect(resolveRenderTransform(item, undefined, 6, canvas).opacity).toBe(0)
})
