/*
 * Covers how looks are timed in a clip, what they leave the layer with, and how they adapt to
 * lanes and limits it already has. The plans are built from real catalogue presets on a fixture
 * clip as large as the frame, so the resting pose has simple numbers. The timing table calls the
 * retimer directly, with no preset involved.
 */
import { expect, it } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import type { ItemKeyframes } from '@/document/records'
import { listPresets } from './catalogue'
import { blurEffectKeys } from './motion-looks'
import { planPresetApplication, presetApplyContext, presetRetimer } from './preset-plans'
import type { MotionLook, MotionScene } from './records'

const FRAME = { width: 1000, height: 500 }
const clip = (durationInFrames: number) =>
  makeClip('a', 'V1', 0, durationInFrames, { sourceWidth: 1000, sourceHeight: 500 })
const contextOf = (durationInFrames: number, keyframes?: ItemKeyframes) =>
  presetApplyContext(clip(durationInFrames), keyframes, {
    applicationId: 'app',
    fps: 30,
    frame: FRAME,
    oppositeSlotUsed: false,
  })
/**
 * An unknown id gives undefined in spite of the assertion, and planning then throws when it reads
 * the slot.
 */
const look = (id: string) => listPresets({ library: 'motion' }).find((preset) => preset.id === id)!

// On 100 frames the last is 99 and the middle 50. An entrance beside an exit therefore stops at 49
// and the exit starts at 50, so the two never share a frame. The loop keeps its own frames
// whatever the options say.
it.each([
  ['an entrance', 'in', {}, false, [0, 20]],
  ['a longer one', 'in', { durationFrames: 40 }, false, [0, 40]],
  ['one beside an exit', 'in', { durationFrames: 60 }, true, [0, 49]],
  ['an exit', 'out', { atFrame: 10 }, false, [69, 89]],
  ['a long exit beside an entrance', 'out', { durationFrames: 80 }, true, [50, 99]],
  ['a late emphasis', 'emphasis', { atFrame: 90 }, false, [90, 99]],
  ['a loop', 'loop', { atFrame: 10, durationFrames: 5 }, false, [0, 20]],
] as const)('times %s', (_name, slot, options, oppositeSlotUsed, placed) => {
  const retime = presetRetimer(slot, { from: 0, to: 20 }, options, {
    durationInFrames: 100,
    oppositeSlotUsed,
  })
  expect([retime(0), retime(20)]).toEqual(placed)
})

it('plans every motion preset so that its layer rests as it did', () => {
  for (const preset of listPresets({ library: 'motion' })) {
    const plan = planPresetApplication(preset, {}, contextOf(100))
    expect(plan.fits, preset.id).toBe(true)
    const base: Record<string, number> = { x: 0, y: 0, rotation: 0, opacity: 1, width: 1000, height: 500 }
    for (const property of new Set(plan.keys.map((key) => key.property))) {
      const keys = plan.keys.filter((key) => key.property === property)
      // An entrance must end on the resting value and an exit must begin on it. Other slots have
      // no such key here and are only asked to fit.
      const rest = preset.slot === 'in' ? keys.at(-1) : preset.slot === 'out' ? keys[0] : undefined
      // Effects come to rest at 0, where they no longer show; other properties rest at the value
      // of the untouched clip.
      const settled = property.startsWith('effect:') ? 0 : base[property]
      if (rest) expect(rest.value, `${preset.id} ${property}`).toBeCloseTo(settled!)
    }
  }
})

// With one frame, first and last key fall together, so a keyed look does not fit. A modifier has
// no keys and fits regardless.
it('has no room on a clip of one frame', () => {
  expect(planPresetApplication(look('motion:fade-in'), {}, contextOf(1)).fits).toBe(false)
  expect(planPresetApplication(look('motion:blur-in'), {}, contextOf(1)).effects).toEqual([])
  expect(planPresetApplication(look('motion:sway'), {}, contextOf(1))).toMatchObject({
    fits: true,
    modifier: 'sway',
  })
})

it('moves a layer that keys its position as points by points', () => {
  const keyframes: ItemKeyframes = {
    itemId: 'a',
    properties: [],
    vectorProperties: [
      {
        property: 'position',
        keyframes: [{ id: 'k', frame: 60, value: { x: 10, y: 20 }, easing: 'linear' }],
      },
    ],
  }
  const context = contextOf(100, keyframes)
  const plan = planPresetApplication(look('motion:slide-in-left'), {}, context)
  // The slide starts one frame width to the left of the keyed rest: 10 - 1000 = -990. The key at
  // frame 60 lies outside the window 0–18 and so supplies that rest.
  expect(plan.vectorKeys).toMatchObject([
    {
      property: 'position',
      keyframes: [
        { frame: 0, value: { x: -990, y: 20 } },
        { frame: 18, value: { x: 10, y: 20 } },
      ],
    },
  ])
  expect(plan.keys.every(({ property }) => property === 'opacity')).toBe(true)
  expect(planPresetApplication(look('motion:jitter'), {}, context).behaviours).toMatchObject([
    { type: 'wiggle', targetProperty: 'position' },
  ])
})

it('keeps an effect within its range and lets a weak blur clear all the same', () => {
  const scene = { durationInFrames: 100, fps: 30 } as MotionScene
  // One second is 30 frames, counted back from the last: 99 - 30 = 69.
  expect(blurEffectKeys({ seconds: 1 }, 0, 80, 'exit').keys(scene)).toMatchObject([
    { frame: 69, value: 0 },
    { frame: 99, value: 80 },
  ])
  expect(blurEffectKeys({ seconds: 1 }, 0, 80, 'exit').keys({ ...scene, durationInFrames: 1 })).toEqual([])
  const strong: MotionLook = {
    ...(look('motion:blur-out') as Extract<MotionLook, { engine: 'keys' }>),
    effect: blurEffectKeys({ seconds: 1 }, 0, 80, 'exit'),
  }
  // The planned 80 is cut to 50, the top of the effect's range. At half intensity the blur below
  // starts weaker, at 20, yet still ends at 0.
  expect(planPresetApplication(strong, {}, contextOf(100)).keys.map(({ value }) => value)).toEqual([0, 50])
  const weak = planPresetApplication(look('motion:blur-in'), { intensity: 0.5 }, contextOf(100))
  expect(weak.keys.map(({ value }) => value)).toEqual([20, 0])
})
