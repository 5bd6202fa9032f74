import { expect, it } from 'vitest'
import { propertyValuesSchema } from '../operations/property-schemas'
import { COLOR_PROPERTY_KEYS } from './color-properties'
import { DISCRETE_PROPERTY_KEYS, discretePropertyDefinition, isDiscreteValue } from './discrete-properties'
import { PROPERTY_DEFINITIONS, PROPERTY_GROUPS, PROPERTY_KEYS, propertyDefinition } from './properties'

it('names every property once, with its default inside both ranges', () => {
  const keys = [...PROPERTY_KEYS, ...DISCRETE_PROPERTY_KEYS, ...COLOR_PROPERTY_KEYS]
  expect([PROPERTY_KEYS.length, DISCRETE_PROPERTY_KEYS.length, COLOR_PROPERTY_KEYS.length]).toEqual([
    153, 30, 27,
  ])
  expect(new Set(keys).size).toBe(keys.length)
  const faulty = PROPERTY_DEFINITIONS.filter(({ min, max, limits: [low, high], defaultValue: value }) => {
    const isInside = value === undefined || (value >= Math.max(min, low) && value <= Math.min(max, high))
    return !(min < max && low < high && isInside)
  })
  expect(faulty).toEqual([])
})

it('groups the properties without changing their order', () => {
  expect(PROPERTY_GROUPS.flatMap(({ properties }) => properties)).toEqual(PROPERTY_KEYS)
})

it('looks up by exact key only', () => {
  expect(propertyDefinition('Opacity')).toBeUndefined()
  expect(propertyDefinition('constructor')).toBeUndefined()
  expect(discretePropertyDefinition('opacity')).toBeUndefined()
})

it.each([
  ['castsShadows', 'only', true],
  ['castsShadows', true, false],
  ['acceptsLights', true, true],
  ['strokeLineCap', 'Round', false],
  ['fontWeight', 700, false],
  ['fontFamily', 'Inter', true],
])('%s takes %j: %s', (key, value, isTaken) => {
  expect(isDiscreteValue(discretePropertyDefinition(key)!, value)).toBe(isTaken)
})

it.each([
  [{ opacity: 1, volume: 12, width: 1, counterValue: -1e15 }, true],
  [{ opacity: 1.01 }, false],
  [{ volume: 20 }, false],
  [{ width: 0 }, false],
  [{ opacity: 1, textColor: '#ffffff' }, false],
  [{ opacity: undefined }, false],
  [JSON.parse('{"opacity":1,"__proto__":{}}'), false],
])('a patch of %j passes: %s', (patch, passes) => {
  expect(propertyValuesSchema.safeParse(patch).success).toBe(passes)
})

it('tells where the controls of a shader are set instead', () => {
  const { error } = propertyValuesSchema.safeParse({ 'effect:glow:fx1:amount': 1 })
  expect(error?.issues[0]?.message).toMatch(/`set_values`.*`set_keyframes`/)
})
