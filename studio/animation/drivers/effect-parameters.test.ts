/*
 * Tests how effect parameters take their values from keys and beat pulses, how the trail of a
 * moving point is sampled, and how expressions read parameters. All of it runs on one made-up
 * effect, which is registered before the tests and replaced by an empty list after them. The
 * entries name that effect by its id, so the registration has to come first.
 */
import { effectPropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { registerCustomGpuEffects } from '@/document/core/effect-registry'
import type { AudioPulse, EffectEntry, GpuEffectDefinition } from '@/document/records'
import { beatPulseAt } from '../values/beat-pulse'
import { effectParamValueAt, readEffectParamForExpression } from '../values/effect-values'
import { withSession } from '../values/evaluate-item'
import { makeContext, makeKeyframes, makeLayer } from '../values/layer-fixture'
import { applyAnimatedEffectParams, sampleEffectPointTrail } from './effect-parameters'

const number = (label: string, value: number) => ({ type: 'number' as const, label, default: value })
const definition = {
  id: 'gpu-test',
  name: 'Test Glow',
  custom: {},
  params: {
    strength: number('Strength', 0.5),
    angle: {
      ...number('Angle', 0),
      // Makes the angle idle in any mode but `linear`, unlike the corner below, which is only
      // hidden from view.
      actsWhen: (values: Record<string, unknown>) => values.mode === 'linear',
    },
    corner: { ...number('Corner', 0), visibleWhen: () => false },
    mode: {
      type: 'select',
      label: 'Mode',
      default: 'linear',
      options: [{ value: 'linear' }, { value: 'radial' }],
    },
    tint: { type: 'color', label: 'Tint', default: '#000000' },
    x: number('X', 0.5),
    y: number('Y', 0.5),
  },
} as unknown as GpuEffectDefinition

const entry = (params: EffectEntry['effect']['params'], audioPulse?: AudioPulse): EffectEntry => ({
  id: 'e1',
  effect: { type: 'gpu-effect', gpuEffectType: 'gpu-test', params },
  audioPulse,
})
const key = (param: string) => effectPropertyKey('gpu-test', 'e1', param)
const pulse: AudioPulse = {
  enabled: true,
  durationFrames: 10,
  strength: 2,
  chroma: 1,
  glowColorBase: 0x204060,
  beats: [{ frame: 0, amplitude: 1 }],
}

beforeAll(() => registerCustomGpuEffects([definition]))
afterAll(() => registerCustomGpuEffects([]))

describe('effect parameters', () => {
  const keyframes = makeKeyframes('a', {
    [key('strength')]: [
      [0, 0],
      [10, 1],
    ],
    [key('angle')]: [[0, 90]],
    [key('corner')]: [[0, 3]],
    [key('tint')]: [[0, '#ff0000']],
  })

  it('take their keys, shown in the inspector or not, unless another setting makes them idle', () => {
    const [linear, radial] = applyAnimatedEffectParams(
      [entry({ mode: 'linear' }), entry({ mode: 'radial', angle: 5 })],
      keyframes,
      5,
      30,
    )
    // Frame 5 lies halfway between the strength keys, hence 0.5. The corner follows its key
    // although `visibleWhen` hides it.
    expect(linear!.effect.params).toEqual({
      mode: 'linear',
      strength: 0.5,
      angle: 90,
      corner: 3,
      tint: '#ff0000',
    })
    // In radial mode the angle is idle, so the stored 5 stays and the key at 90 is passed over.
    expect(radial!.effect.params.angle).toBe(5)
    expect(effectParamValueAt(entry({}), 'nothing', { keyframes, frame: 0, fps: 30 })).toBeNull()
  })

  it('keep the list when nothing moves', () => {
    const effects = [entry({ strength: 1 })]
    // `toBe` asks for the very same list, not an equal one, so that callers can tell by identity
    // that nothing moved.
    expect(applyAnimatedEffectParams(effects, undefined, 5, 30)).toBe(effects)
    expect(applyAnimatedEffectParams(effects, makeKeyframes('a', { x: [[0, 1]] }), 5, 30)).toBe(effects)
  })

  it('beat before they follow keys, until the pulse is over', () => {
    const effects = [entry({}, pulse)]
    const at = (frame: number) =>
      applyAnimatedEffectParams(effects, keyframes, frame, 30)[0]!.effect.params.strength
    // At frame 1.5 the keys are still near 0, so a value near 2 can only come from the pulse.
    expect(at(1.5)).toBeCloseTo(2)
    // The keys have reached 1 by this frame, yet the 0 of the finished pulse is what counts.
    expect(at(10)).toBe(0)
    expect(beatPulseAt(pulse, 10)).toEqual({ strength: 0, chroma: 0, phase: 0, glowColor: 0x204060 })
    expect(beatPulseAt({ ...pulse, enabled: false }, 1)).toBeNull()
  })
})

describe('point trails', () => {
  const keyframes = makeKeyframes('a', {
    [key('x')]: [
      [0, 0],
      [100, 1],
    ],
  })
  const params = { x: 'x', y: 'y', length: 'strength' }

  // A trail of 10 frames ending at 100 starts at 90, where x is 0.9, and has 10 × 4 + 1 = 41
  // samples. A length of 0 goes back to frame 0, which gives 401. Frame 9999 would need 39997 and
  // is held at 4096. The y has no keys and rests at 0.5.
  it.each([
    [{ strength: 10 }, 100, 41, '0.9000,0.5000'],
    [{ strength: 0 }, 100, 401, '0.0000,0.5000'],
    [{ strength: 0 }, 0, 1, '0.0000,0.5000'],
    [{ strength: 0 }, 9999, 4096, '0.0000,0.5000'],
  ])('with %j at frame %d have %d samples', (values, frame, count, first) => {
    const samples = sampleEffectPointTrail(entry(values), params, keyframes, frame, 30)!.split(';')
    expect([samples.length, samples[0]]).toEqual([count, first])
  })

  it('are none for a point that stands still', () => {
    expect(sampleEffectPointTrail(entry({}), params, undefined, 5, 30)).toBeNull()
  })
})

describe('expressions', () => {
  // The clip starts at 10 and is read at 15, so the keys are evaluated at frame 5 and give 0.5;
  // taken as a clip frame, 15 would give 1.
  const layer = makeLayer('a', {}, { from: 10, effects: [entry({ mode: 'radial' })] })
  const context = withSession(
    makeContext(
      [layer],
      [
        makeKeyframes('a', {
          [key('strength')]: [
            [0, 0],
            [10, 1],
          ],
        }),
      ],
    ),
  )
  const read = (effect: string | number, param: string | number) =>
    readEffectParamForExpression(context, 'a', effect, param, 15)

  it('read settings by name or number', () => {
    // Effects and parameters count from one, so `read(1, 1)` is the strength again. A select reads
    // as the place of its option, also from one: `radial` is the second.
    expect([read('Test Glow', 'Strength'), read(1, 1), read('e1', 'mode')]).toEqual([0.5, 0.5, 2])
    expect(() => read('Blur', 1)).toThrow('The layer has no effect “Blur”')
    expect(() => read(1, 'Size')).toThrow('Test Glow has no parameter “Size”')
    // The tint exists, so this must fail with another message than the unknown name above.
    expect(() => read(1, 'Tint')).toThrow('Test Glow: “Tint” is not a number expressions can read')
  })
})
