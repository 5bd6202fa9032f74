/*
 * Checks the timing and arithmetic of moving text with hand-computed numbers. The cases follow the
 * motion from choosing the active slot, through the movement of one letter and the share a
 * selector gives it, to the typing caret. Small factories supply complete slots and selectors, so
 * that a case states only the fields it depends on. The functions are called directly with frames
 * and strings, and nothing is drawn.
 */
import { expect, it } from 'vitest'
import type { TextAnimator, TextItem, TextMotionSlot, TextSelector } from '@/document/records'
import { textItem } from '../test-fonts/text-fixture'
import { evaluateTextSelector, NEUTRAL_MOTION } from './animators'
import { caretRectangle, isCaretShown } from './caret'
import { combineGlyphMotion, createTextMotionState } from './glyph-motion'
import { isTextMotionActiveAt, resolveTextMotionSlot } from './motion-slots'
import { combineAmounts, rangeSelectorAmounts } from './selectors'

const slot = (fields: Partial<TextMotionSlot>): TextMotionSlot => ({
  presetId: 'rise',
  durationFrames: 30,
  staggerFrames: 0,
  intensity: 1,
  order: 'forward',
  easing: 'linear',
  seed: 0,
  unit: 'character',
  ...fields,
})
const LOOP = slot({ presetId: 'pulse' })

// Rows without a slot and start expect undefined for both, which is what the optional chaining
// below yields for a null result. With 30 frames each in a clip of 40, the entrance covers frames
// 0 to 29 and the exit starts at 10, so frame 10 belongs to both. The delayed entrance of 20
// frames can start no later than 60 - 20 = 40.
it.each<
  [
    name: string,
    motion: TextItem['textMotion'],
    frame: number,
    duration: number,
    slot?: string,
    start?: number,
  ]
>([
  ['the entrance before the exit', { in: slot({}), out: slot({}) }, 9, 40, 'in', 0],
  ['the exit over the entrance', { in: slot({}), out: slot({}) }, 10, 40, 'out', 10],
  [
    'an entrance pulled back into the clip',
    { in: slot({ durationFrames: 20, offsetFrames: 100 }) },
    0,
    60,
    'in',
    40,
  ],
  ['a loop from the start', { loop: LOOP }, 0, 60, 'loop', 0],
  ['a loop after the entrance', { in: slot({ durationFrames: 12 }), loop: LOOP }, 12, 60, 'loop', 12],
  ['nothing after the entrance', { in: slot({ durationFrames: 12 }) }, 12, 60],
  ['nothing for an unknown preset', { in: slot({ presetId: 'toString' }) }, 0, 60],
  ['nothing in a clip without length', { loop: LOOP }, 0, 0],
])('plays %s', (_name, motion, frame, duration, expected, start) => {
  const active = resolveTextMotionSlot(motion, frame, duration, ['Title'])
  expect([active?.slot, active?.startFrame]).toEqual([expected, start])
})

// The hint is asked without the words, so it cannot count letters for the stagger. Only one
// direction is required: it may report motion for a resting text, but must not miss a moving one.
it('never hints that a text rests while a slot moves it', () => {
  for (const staggerFrames of [0, 3]) {
    const motion = {
      in: slot({ staggerFrames, offsetFrames: 5 }),
      out: slot({ staggerFrames, offsetFrames: 2 }),
    }
    // Starts before the clip and runs past its 90 frames, so that both edges are covered.
    for (let frame = -5; frame < 95; frame++) {
      const isMoving = resolveTextMotionSlot(motion, frame, 90, ['Some words']) !== null
      if (isMoving) expect(isTextMotionActiveAt(motion, frame, 90)).toBe(true)
    }
  }
})

it('moves a letter beside the middle of its turning word round that middle', () => {
  const item = textItem({
    text: 'ab',
    textMotion: { in: slot({ presetId: 'pop', unit: 'whole-clip', durationFrames: 10 }) },
  })
  const motion = createTextMotionState(item, ['ab'], { relativeFrame: 5, fps: 30, durationInFrames: 60 })
  // The letter lies 20 px before the word's middle. Halfway through the entrance the scale is 0.5,
  // so the letter belongs 10 px before the middle and has to move by +10.
  const moved = motion.motionOf(0, 0, 0, 40, 'x', -20)!
  expect(moved.scale).toBeCloseTo(0.5, 5)
  expect(moved.dx).toBeCloseTo(10, 5)
})

// Spreading alone turns a missing motion into a neutral one with a shift, along y in a column.
// Without any spread the answer stays null, so a resting letter is still recognised as such.
it('carries spread letters along their line, in columns downwards', () => {
  expect(combineGlyphMotion(null, null, 4, 'y')).toEqual({ ...NEUTRAL_MOTION, dy: 4 })
  expect(combineGlyphMotion(null, null)).toBeNull()
})

const range = (fields: Partial<Extract<TextSelector, { type: 'range' }>>) => ({
  id: 's',
  type: 'range' as const,
  mode: 'add' as const,
  basedOn: 'characters' as const,
  units: 'index' as const,
  start: 0,
  end: 4,
  offset: 0,
  amount: 100,
  shape: 'square' as const,
  smoothness: 100,
  easeHigh: 0,
  easeLow: 0,
  ...fields,
})

// The expected shares match reading each of the four letters at its middle: 0.5, 1.5, 2.5 and 3.5.
// For a ramp from 1 to 3, the second letter gets (1.5 - 1) / 2 = 0.25; the first falls before the
// ramp and gets 0, the last lies beyond it and gets 1. The triangle peaks at 2, so the first
// letter gets 0.5 / 2 = 0.25.
it.each([
  ['all', range({ units: 'percentage', end: 100, amount: 50 }), [0.5, 0.5, 0.5, 0.5]],
  ['none in an empty range', range({ units: 'percentage', start: 50, end: 50 }), [0, 0, 0, 0]],
  ['the second half, fading in', range({ start: 1, end: 3, shape: 'ramp-up' }), [0, 0.25, 0.75, 1]],
  ['the first half, fading out', range({ start: 1, end: 3, shape: 'ramp-down' }), [1, 0.75, 0.25, 0]],
  ['the middle', range({ shape: 'triangle' }), [0.25, 0.75, 0.75, 0.25]],
])('reaches %s of the letters by a range', (_name, selector, amounts) => {
  const reached = rangeSelectorAmounts(selector, 4)
  for (const [unit, amount] of amounts.entries()) expect(reached[unit]).toBeCloseTo(amount, 5)
})

// The totals join 0.6 with 0.3: added, subtracted, multiplied for intersect (0.18), the smaller,
// the larger, and the distance between them.
it.each([
  ['add', 0.9],
  ['subtract', 0.3],
  ['intersect', 0.18],
  ['min', 0.3],
  ['max', 0.6],
  ['difference', 0.3],
] as const)('joins a second selector by %s', (mode, total) => {
  const segmentation = { unitOf: [[0]], unitCount: 1 }
  const results = [
    { selector: range({}), segmentation, amounts: [0.6] },
    { selector: range({ mode }), segmentation, amounts: [0.3] },
  ]
  expect(combineAmounts(results, () => 0, 'amounts')).toBeCloseTo(total, 5)
})

it('applies the properties by their share and leaves other letters alone', () => {
  const animator = (properties: TextAnimator['properties']): TextAnimator => ({
    id: 'a',
    name: 'A',
    enabled: true,
    properties,
    selectors: [range({ end: 2, amount: 50 })],
  })
  // The emoji and its skin tone take code points 0 and 1, so b is 2 and d is 4. The range ends
  // after two letters, the thumb and b, which is why code point 4 has no state.
  const context = { itemId: 'i', globalFrame: 0, relativeFrame: 0, fps: 30, durationInFrames: 60 }
  const evaluate = (list: TextAnimator[]) => evaluateTextSelector(['👍🏽bcd'], list, context)!
  const { glyphState, trackingOffset } = evaluate([
    animator({ opacity: 0, tracking: 8, fillColor: '#ff0000' }),
    animator({ fillColor: '#0000ff' }),
  ])
  const state = glyphState(0, 0)!
  expect(state.alpha).toBeCloseTo(0.5, 5)
  // Two fills at half strength lie over each other: 1 - 0.5 * 0.5 = 0.75.
  expect(state.fillAlpha).toBeCloseTo(0.75, 5)
  expect(glyphState(0, 4)).toBeNull()
  // The thumb and its tint are one letter, which spreads once.
  expect([0, 1, 2, 3, 4].map((point) => trackingOffset(0, point))).toEqual([0, 0, 4, 4, 4])
  expect(evaluateTextSelector(['a'], [{ ...animator({}), enabled: false }], context)).toBeNull()
})

const CARET = { style: 'bar' as const, widthEm: 0.01, blinkSeconds: 1, holdSeconds: 2 }

it('draws carets no thinner than a pixel, to the left of letters that read leftwards', () => {
  const run = { fontSize: 20, color: '#ffffff', top: 5, lineHeightPx: 24 }
  // A width of 0.01 em at size 20 would be 0.2 px and is raised to 1. For leftward text that same
  // width is taken off x, giving 99.
  expect(caretRectangle(CARET, run, 25, 100, false)).toEqual({
    x: 100,
    y: 5,
    width: 1,
    height: 24,
    color: '#ffffff',
  })
  expect(caretRectangle(CARET, run, 25, 100, true).x).toBe(99)
  const under = caretRectangle({ ...CARET, style: 'underscore' }, { ...run, fontSize: 40 }, 25, 0, false)
  expect(under.y).toBeCloseTo(28.2, 5)
  expect(under.height).toBeCloseTo(2.8, 5)
})

it('keeps the caret solid while letters come in, then blinks and goes', () => {
  const item = textItem({
    text: 'abcd',
    textMotion: { in: slot({ presetId: 'typewriter', durationFrames: 1, staggerFrames: 10 }) },
  })
  // Letters start at frames 0, 10, 20 and 30 and take one frame each, so typing ends at 31. One
  // blink is 30 frames, half shown and half hidden: shown from 31, hidden from 46, shown again
  // from 61, hidden from 76. The hold of two seconds ends at 91, where the next blink would
  // otherwise show the caret again.
  const isShown = (relativeFrame: number) =>
    isCaretShown(item, CARET, ['abcd'], { relativeFrame, fps: 30, durationInFrames: 300 })
  expect([0, 10, 20, 30].every(isShown)).toBe(true)
  // The last letter is in from frame 31 on.
  expect([31, 45, 46, 60, 61, 75, 76, 91, 120].map(isShown)).toEqual([
    true,
    true,
    false,
    false,
    true,
    true,
    false,
    false,
    false,
  ])
})
