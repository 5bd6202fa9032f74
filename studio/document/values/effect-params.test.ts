/*
 * Checks how stored effect values meet a definition: defaults, typed reads, scaling, layer inputs
 * and the posterize entry. One made-up effect is registered for the whole file, because several
 * functions look it up by its id, while others take the definition directly.
 */
import { expect, it } from 'vitest'
import { registerGpuEffects } from '../core/effect-registry'
import type { EffectEntry, GpuEffectDefinition } from '../records'
import { isValidEffectEntry, normalizePosterizeTime } from './effect-entries'
import {
  completeEffectParams,
  effectLayerIds,
  effectParamColor,
  effectParamNumber,
  effectParamsAtScale,
  isAnimatableEffectParam,
} from './effect-params'

/**
 * Has one parameter for each rule under test: a length in px, a number that may not move, a
 * colour, and two layers.
 */
const definition = {
  id: 'test-glow',
  params: {
    radius: { type: 'number', label: 'Radius', default: 10, unit: 'px' },
    amount: { type: 'number', label: 'Amount', default: 1, animatable: false },
    tint: { type: 'color', label: 'Tint', default: '#ffffff' },
    map: { type: 'layer', label: 'Map', default: '' },
    second: { type: 'layer', label: 'Second', default: '' },
  },
  layerInputs: ['map', 'second'],
} as unknown as GpuEffectDefinition
registerGpuEffects([definition])

it('lays stored values over the defaults', () => {
  expect(completeEffectParams('test-glow', { amount: 3 })).toMatchObject({ radius: 10, amount: 3 })
  expect(completeEffectParams('unknown', { amount: 3 })).toEqual({ amount: 3 })
  expect(effectParamNumber('test-glow', { radius: 'wide' }, 'radius')).toBeNull()
  expect(effectParamNumber('test-glow', {}, 'tint')).toBeNull()
  // Every object inherits `constructor`, so this fails unless parameters are looked up among own
  // keys only.
  expect(effectParamNumber('test-glow', {}, 'constructor')).toBeNull()
  expect(effectParamColor('test-glow', {}, 'tint')).toBe('#ffffff')
  const moving = ['radius', 'amount', 'tint', 'map'].map((key) => isAnimatableEffectParam('test-glow', key))
  expect(moving).toEqual([true, false, true, false])
})

it('scales lengths alone, defaults too, and invents no other value', () => {
  // The radius is not stored, yet its default 10 becomes 5, since a length must follow the scale.
  // The missing tint and layers are not filled in.
  expect(effectParamsAtScale(definition, { amount: 3 }, 0.5)).toEqual({
    amount: 3,
    radius: 5,
    lengthScale: 0.5,
  })
  // At scale 1 even the default length stays out.
  expect(effectParamsAtScale(definition, {})).toEqual({ lengthScale: 1 })
})

it('holds numbers within their range, and lets angles turn on', () => {
  const number = { type: 'number', label: '', default: 0, min: 0, max: 50 } as const
  const params = { radius: { ...number, unit: 'px' }, angle: { ...number, wrap: true } } as const
  // The radius is held at 50 before it is halved to 25; the other order would give 50. The angle
  // wraps, so 400 passes its maximum of 50.
  expect(effectParamsAtScale({ ...definition, params }, { radius: 1e5, angle: 400 }, 0.5)).toEqual({
    radius: 25,
    angle: 400,
    lengthScale: 0.5,
  })
})

it('keeps the place of each layer input', () => {
  // The unset first input keeps an empty text, so 'b' stays second.
  expect(effectLayerIds(definition, { second: 'b' })).toEqual(['', 'b'])
})

it('reads the first posterize effect that is on', () => {
  const entry = (params: object, enabled?: boolean) =>
    ({
      id: 'e',
      enabled,
      effect: { type: 'gpu-effect', gpuEffectType: 'gpu-posterize-time', params },
    }) as EffectEntry
  // The first entry is off and is passed over, so its 5 plays no part; the 100 of the second is
  // held at 60.
  expect(normalizePosterizeTime([entry({ frameRate: 5 }, false), entry({ frameRate: 100 })])).toEqual({
    frameRate: 60,
    phase: 0,
    anchorOffset: 0,
  })
  expect(normalizePosterizeTime([entry({}, false)])).toBeNull()
  // A parameter value that is itself an object makes the entry invalid.
  expect([
    isValidEffectEntry(entry({ a: 1 })),
    isValidEffectEntry(entry({ a: {} })),
    isValidEffectEntry(null),
  ]).toEqual([true, false, false])
})
