/*
 * Checks the easing functions by hand-computed values, by round trips between names and settings,
 * and by how presets relate to the keys they are applied to. The curve tests go mostly through
 * `evaluateEasing`, and call the Bézier and spring solvers directly where exact handles or
 * settings matter. The preset tests feed the output of `resolveEasingPresetConfig` back into
 * `isEasingPresetActive`, so the two must stay in step.
 */
import { EASING_IDS } from '@quobrix/agent-core/catalogue/easings'
import { describe, expect, it } from 'vitest'
import {
  cubicBezierEase,
  easingBezierOf,
  easingName,
  easingPresetDirection,
  easingPresetLists,
  evaluateEasing,
  isEasingPresetActive,
  resolveEasingName,
  resolveEasingPresetConfig,
  springEase,
} from './easing'

describe('curves', () => {
  // Progress -1 and 2 show that input outside the segment is held at its ends, also for curves
  // that overshoot in between.
  it('starts every curve at 0 and ends it at 1', () => {
    for (const id of EASING_IDS) {
      expect(evaluateEasing(-1, id), id).toBeCloseTo(0, 9)
      expect(evaluateEasing(0, id), id).toBeCloseTo(0, 9)
      expect(evaluateEasing(1, id), id).toBeCloseTo(1, 9)
      expect(evaluateEasing(2, id), id).toBeCloseTo(1, 9)
    }
  })

  // Two of the values by hand: `ease-out-cubic` is 1 - 0.5³ = 0.875, and `ease-in-expo` is 2 to
  // the power of 10 · (0.5 - 1), which is 2⁻⁵ = 0.03125.
  it.each([
    ['ease-in', 0.25],
    ['ease-out-cubic', 0.875],
    ['ease-in-out-quint', 0.5],
    ['ease-in-expo', 0.03125],
    ['ease-out-circ', Math.sqrt(0.75)],
    ['ease-in-back', -0.0876975],
    ['ease-out-bounce', 0.765625],
    ['ease-out-elastic', 1.015625],
    ['hold', 0],
  ] as const)('%s is at %d half way', (id, value) => {
    expect(evaluateEasing(0.5, id)).toBeCloseTo(value, 6)
  })

  it('solves Bézier curves, flat starts and overshoots included', () => {
    expect(cubicBezierEase(0.37, { x1: 0, y1: 0, x2: 1, y2: 1 })).toBeCloseTo(0.37, 9)
    expect(cubicBezierEase(0.5, { x1: 0.42, y1: 0, x2: 1, y2: 1 })).toBeCloseTo(0.3154, 4)
    expect(cubicBezierEase(0.5, { x1: 0.25, y1: 0.1, x2: 0.25, y2: 1 })).toBeCloseTo(0.8024, 4)
    // With both x handles at 0, x is t cubed, so progress 0.001 belongs to t = 0.1, where y is
    // 0.271. Starting from t = 0.001, the first Newton step leaps far beyond 1 and has to be
    // clamped.
    expect(cubicBezierEase(0.001, { x1: 0, y1: 1, x2: 0, y2: 1 })).toBeGreaterThan(0.2)
    expect(cubicBezierEase(0.5, { x1: 0.5, y1: 1.5, x2: 0.5, y2: 1.5 })).toBeGreaterThan(1)
  })

  it('swings springs, and lets slow ones arrive', () => {
    const spring = (friction: number, tension = 170) => ({ tension, friction, mass: 1 })
    expect(springEase(0.5, spring(26))).toBeCloseTo(0.5967, 3)
    expect(springEase(0.25, spring(10))).toBeCloseTo(1.1711, 3)
    const peak = Math.max(...Array.from({ length: 100 }, (_, at) => springEase(at / 100, spring(5))))
    // So little friction would swing well past the ceiling, so the peak is exactly the clipped
    // value.
    expect(peak).toBe(1.2)
    expect(springEase(0.99, spring(60))).toBeGreaterThan(0.95)
    // Without friction or tension the spring would not settle at 1, so progress comes back
    // unchanged.
    expect(springEase(0.4, spring(0))).toBe(0.4)
    expect(springEase(0.4, spring(26, 0))).toBe(0.4)
  })

  // At 0.3 of four steps one step is taken: `none` spreads it over 3 jumps, 1/3, while `both` adds
  // the jump at the start and has 5, 2/5.
  it.each([
    ['start', 0, 0.25],
    ['end', 0.3, 0.25],
    ['none', 0.3, 1 / 3],
    ['both', 0.3, 0.4],
  ] as const)('jumps at the %s of steps', (jump, progress, value) => {
    expect(evaluateEasing(progress, { type: 'steps', steps: { count: 4, jump } })).toBeCloseTo(value)
  })

  it('runs a custom curve through its points', () => {
    const points = [
      { x: 0, y: 0 },
      { x: 0.25, y: 0.8 },
      { x: 1, y: 1, in: { x: -0.5, y: 0 } },
    ]
    expect(evaluateEasing(0.25, { type: 'custom', points })).toBeCloseTo(0.8)
    // Neither end of the first segment has a handle, so it is straight and half its width gives
    // half of 0.8.
    expect(evaluateEasing(0.125, { type: 'custom', points })).toBeCloseTo(0.4)
  })
})

describe('names', () => {
  it.each([
    ['none', { type: 'linear' }],
    ['quad.in', { type: 'ease-in-quad' }],
    ['power4.in-out', { type: 'ease-in-out-quint' }],
    ['strong.in', { type: 'ease-in-quint' }],
    ['back.out(1.7)', { type: 'ease-out-back', params: { overshoot: 1.7 } }],
    ['back.out()', { type: 'ease-out-back' }],
    ['elastic.inOut(1, 0.3)', { type: 'ease-in-out-elastic', params: { amplitude: 1, period: 0.3 } }],
    ['steps(0)', { type: 'steps', steps: { count: 1, jump: 'end' } }],
    ['cubic-bezier(0.4, 0, 0.2, 1)', { type: 'cubic-bezier', bezier: { x1: 0.4, y1: 0, x2: 0.2, y2: 1 } }],
    ['cubic-bezier(1.4, 0, 0.2, 1)', null],
    ['easeInOut', null],
    ['bounce', null],
  ])('reads %s', (name, config) => {
    expect(resolveEasingName(name)).toEqual(config)
  })

  it('reads back what it names', () => {
    for (const name of [
      'steps(4)',
      'back.inOut(2.5)',
      'elastic.out(1.2, 0.4)',
      'cubic-bezier(0.4, 0, 0.2, 1)',
    ]) {
      const config = resolveEasingName(name)!
      expect(easingName(config.type, config)).toBe(name)
    }
  })
})

describe('presets', () => {
  it.each([
    ['Ease In Out', 'inout'],
    ['Out', 'out'],
    ['Smooth Out', 'out'],
    ['In', 'in'],
    ['Bounce', 'other'],
  ])('puts %s among %s', (name, direction) => {
    expect(easingPresetDirection(name)).toBe(direction)
  })

  // Fails as soon as two presets lie within the comparison tolerance of one another, since both
  // would then be marked.
  it('shows the one preset that a key has', () => {
    const presets = [...easingPresetLists.easing, ...easingPresetLists.spring]
    for (const preset of presets) {
      const { easing, easingConfig } = resolveEasingPresetConfig(preset)
      const active = presets.filter((other) => isEasingPresetActive(other, easing, easingConfig))
      expect(active, preset.name).toEqual([preset])
    }
    expect(presets.some((preset) => isEasingPresetActive(preset, 'hold'))).toBe(false)
  })

  it('shows named curves near their Bézier', () => {
    for (const id of ['ease-in', 'ease-out-cubic', 'ease-in-out-sine', 'ease-out-back'] as const) {
      for (const progress of [0.2, 0.5, 0.8]) {
        // One digit allows a gap of 0.05: the handles are for display, not a replacement for the
        // curve.
        expect(cubicBezierEase(progress, easingBezierOf(id))).toBeCloseTo(evaluateEasing(progress, id), 1)
      }
    }
  })
})
