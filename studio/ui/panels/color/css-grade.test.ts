import { beforeAll, expect, test } from 'vitest'
import type { EffectEntry, EffectValues } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { gradeToCssFilter } from './css-grade'

// The category of an effect is looked up in the registry; unregistered, none would count as a
// colour effect.
beforeAll(registerBuiltInEffects)

const entry = (name: string, params: EffectValues = {}, enabled = true): EffectEntry => ({
  id: name,
  enabled,
  effect: { type: 'gpu-effect', gpuEffectType: `gpu-${name}`, params },
})
const NEUTRAL = 'brightness(1.000) contrast(1.000) saturate(1.000)'

// The filter names keep their order whatever the order of the effects. Hue 60 is 10 past the
// middle, times 3.6 degrees; contrasts of 2 and 3 multiply to 6 and are cut to 4.
test.each<[string, EffectEntry[], string | undefined]>([
  ['no colour effect', [entry('gaussian-blur')], undefined],
  ['one that is off', [entry('invert', {}, false)], undefined],
  ['fixed order', [entry('invert'), entry('grayscale')], `invert(100%) grayscale(100%) ${NEUTRAL}`],
  ['neutral wheels', [entry('color-wheels')], NEUTRAL],
  ['a turned hue', [entry('color-wheels', { hue: 60 })], `${NEUTRAL} hue-rotate(36deg)`],
  ['a stop more', [entry('exposure', { exposure: 1 })], NEUTRAL.replace('1.000', '2.000')],
  [
    'effects that add up',
    [entry('contrast', { amount: 2 }), entry('contrast', { amount: 3 })],
    NEUTRAL.replace('contrast(1', 'contrast(4'),
  ],
])('%s', (_, effects, filter) => {
  const { hasGrade, imageStyle } = gradeToCssFilter(effects)
  expect(hasGrade).toBe(filter !== undefined)
  expect(imageStyle?.filter).toBe(filter)
})

test('a wheel and a colour curve wash the picture', () => {
  const washes = (effects: EffectEntry[]) => gradeToCssFilter(effects).overlayStyle?.backgroundImage
  expect(washes([entry('color-wheels', { offsetHue: 240, offsetAmount: 1 })])).toContain(
    'hsl(240 90% 55% / 0.220)',
  )
  // A lowered red curve pulls toward the opposite hue, 180.
  expect(washes([entry('curves', { redHighlightY: 0.5 })])).toContain('hsl(180 ')
  expect(washes([entry('curves')])).toBeUndefined()
})
