/*
 * Bakes a swaying clip and a glow with one beat into keys, running the generator of planMotionBake
 * to its end in one go. The first test plays the keys back through evaluateLane and compares them
 * with the live transform; the second checks on which frames the keys of a pulse fall.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { expect, it } from 'vitest'
import type { ItemPatch } from '@/document/core/item-patch'
import { makeClip } from '@/document/core/timeline-fixture'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { evaluateLane } from '../values/interpolation'
import { resolveLocalItemTransform } from '../values/item-transform'
import { createMotionModifier } from '../values/motion-layers'
import { planMotionBake } from './motion-bakes'

const canvas = { width: 1920, height: 1080, fps: 30 }
const clip = (fields: ItemPatch) => makeClip('a', 'V1', 0, 90, fields)
const own: ItemKeyframes = {
  itemId: 'a',
  properties: [
    {
      property: 'x',
      keyframes: [
        { id: '1', frame: 0, value: 0, easing: 'linear' },
        { id: '2', frame: 89, value: 300, easing: 'linear' },
      ],
    },
  ],
}
/**
 * The second clip has nothing to bake, so the plan of the item under test has to come back alone.
 */
const plan = (item: TimelineItem) =>
  runAtOnce(
    planMotionBake({
      items: [item, clip({})],
      keyframesByItemId: new Map([['a', own]]),
      fps: 30,
      frameWidth: canvas.width,
      frameHeight: canvas.height,
    }),
  )

it('keys a modifier so that the layer moves as before', () => {
  const item = clip({ motionModifiers: [createMotionModifier('sway', 'm')] })
  const [baked, ...others] = plan(item)
  expect(others).toEqual([])
  expect(baked).toMatchObject({
    clearProperties: ['x', 'y', 'rotation'],
    clearMotionModifiers: true,
    clearMotionLayers: false,
  })
  for (const property of ['x', 'y', 'rotation'] as const) {
    const keys = baked!.keyframes
      .filter((key) => key.property === property)
      .map((key) => ({ id: '', frame: key.frame, value: key.value, easing: 'linear' as const }))
    // Keys stand at sampled frames and a straight line runs between them, so the curve is met only
    // within the margin of 0.6. Frames 0 and 89 are both ends of the clip.
    for (const frame of [0, 7, 40, 89]) {
      const moved = resolveLocalItemTransform(item, { canvas, relativeFrame: frame, keyframes: own })
      expect(Math.abs(evaluateLane(keys, frame, 0, canvas.fps) - moved[property])).toBeLessThan(0.6)
    }
  }
})

it('keys the pulses of an effect where they begin, peak and end', () => {
  const audioPulse = {
    enabled: true,
    beats: [{ frame: 0, amplitude: 1 }],
    durationFrames: 10,
    strength: 0.5,
    chroma: 1,
    glowColorBase: 0xff0000,
  }
  const entry = {
    id: 'glow',
    effect: { type: 'gpu-effect', gpuEffectType: 'gpu-glow', params: {} },
    audioPulse,
  } as const
  const [baked] = plan(clip({ effects: [entry] as never }))
  const strength = baked!.keyframes.filter(({ property }) => property === 'effect:gpu-glow:glow:strength')
  // The beat at 0 peaks at 2 and ends at 10, and 89 is the last frame of the clip. The frame
  // before the beat is clamped to 0 and merges with its start.
  expect(strength.map(({ frame }) => frame)).toEqual([0, 2, 10, 89])
  expect(baked!.clearAudioPulseEffectIds).toEqual(['glow'])
  expect(baked!.keyframes.find(({ property }) => property.endsWith(':glowColor'))?.value).toMatch(
    /^#[0-9a-f]{6}$/,
  )
})
