/*
 * Checks that shifting and scaling an animation treats its kinds of content alike where they
 * depend on time, and that expressions are handed on unchanged. One container with lanes, an
 * expression and an oscillation serves both operations, so neither may alter it.
 */
import { expect, it } from 'vitest'
import type { ItemKeyframes } from '../records'
import { propertyTracks, scaleItemKeyframes, shiftItemKeyframes } from './keyframe-lanes'

const lane = (property: string, ...frames: number[]) => ({
  property,
  keyframes: frames.map((frame) => ({
    id: `${property}${frame}`,
    frame,
    value: frame,
    easing: 'linear' as const,
  })),
})
/**
 * Puts scalar and vector lanes into one object, so that a single comparison covers both.
 */
const framesOf = (container: ItemKeyframes | undefined) =>
  Object.fromEntries(
    propertyTracks(container).map(({ property, keyframes }) => [property, keyframes.map((key) => key.frame)]),
  )

it('hands the whole animation on, keys from before the cut too', () => {
  const container: ItemKeyframes = {
    itemId: 'left',
    properties: [lane('opacity', 0, 40)],
    vectorProperties: [
      { property: 'position', keyframes: [{ ...lane('p', 20).keyframes[0]!, value: { x: 1, y: 2 } }] },
    ],
    discreteProperties: [{ property: 'caps', keyframes: [{ id: 'd', frame: 30, value: 'normal' }] }],
    expressions: [{ type: 'expression', targetProperty: 'rotation', source: 'time', enabled: true }],
    behaviours: [
      { id: 'b', type: 'oscillate', targetProperty: 'x', enabled: true, start: 10, end: 50 } as never,
    ],
  }
  // Cutting at 30 puts the key at 30 on frame 0 and the span of 10 to 50 at -20 to 20.
  const shifted = shiftItemKeyframes(container, 'right', 30)
  expect(shifted).toMatchObject({
    itemId: 'right',
    discreteProperties: [{ keyframes: [{ frame: 0 }] }],
    expressions: container.expressions,
    behaviours: [{ start: -20, end: 20 }],
  })
  expect(framesOf(shifted)).toEqual({ opacity: [-30, 10], position: [-10] })
  // Twice the length doubles both ends of the span.
  expect(scaleItemKeyframes(container, 100, 200).behaviours).toMatchObject([{ start: 20, end: 100 }])
})
