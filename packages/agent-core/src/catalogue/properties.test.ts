/*
 * Checks the numeric, discrete and colour catalogues together: keys, ranges, grouping, lookup and
 * accepted values.
 */
import { expect, it } from 'vitest'
import { COLOR_PROPERTY_KEYS } from './color-properties'
import { DISCRETE_PROPERTY_KEYS, discretePropertyDefinition, isDiscreteValue } from './discrete-properties'
import { PROPERTY_DEFINITIONS, PROPERTY_GROUPS, PROPERTY_KEYS, propertyDefinition } from './properties'

it('names every property once, with its default inside both ranges', () => {
  const keys = [...PROPERTY_KEYS, ...DISCRETE_PROPERTY_KEYS, ...COLOR_PROPERTY_KEYS]
  expect(new Set(keys).size).toBe(keys.length)
  // Collects the failing definitions instead of a yes or no, so that a failure shows which rows
  // are at fault.
  const faulty = PROPERTY_DEFINITIONS.filter(({ min, max, limits: [low, high], defaultValue: value }) => {
    // A default must lie where slider and limits overlap. For `fontSize` that is 8 to 500, from
    // [8, 500] and [1, 2000], and 60 fits.
    const isInside = value === undefined || (value >= Math.max(min, low) && value <= Math.min(max, high))
    return !(min < max && low < high && isInside)
  })
  expect(faulty).toEqual([])
})

it('groups the properties without changing their order', () => {
  // Holds only while the rows of a group stand together in the table.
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
