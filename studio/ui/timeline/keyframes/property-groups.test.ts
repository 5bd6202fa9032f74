/*
 * Checks how property keys are sorted into groups and what the groups and rows are called. One
 * effect is registered for the whole file and another is left unknown, so that both the proper
 * names and the fallbacks are covered.
 */
import { NESTED_LIST_FIELDS, NESTED_SETTING_FIELDS } from '@quobrix/agent-core/catalogue/property-keys'
import { expect, test } from 'vitest'
import { registerGpuEffects } from '@/document/core/effect-registry'
import type { GpuEffectDefinition } from '@/document/records'
import { groupKeyframeProperties } from './property-groups'
import { keyframePropertyLabel, keyframePropertyShortLabel } from './property-labels'

/**
 * Holds only an id, a name and one parameter, hence the cast by way of unknown.
 */
const blur = { id: 'blur', name: 'Blur', params: { radius: { type: 'number', label: 'Radius' } } }
registerGpuEffects([blur as unknown as GpuEffectDefinition])

test('groups stand in the order of the catalogue, with one for each effect', () => {
  // Given out of order on purpose: the result must follow the catalogue, and the unknown effect
  // stands between two blurs to show that they are still numbered 1 and 2.
  const groups = groupKeyframeProperties([
    'effect:blur:one:radius',
    'textColor',
    'opacity',
    'volume',
    'effect:gone:three:amount',
    'x',
    'effect:blur:two:radius',
  ])
  expect(groups.map(({ label, properties }) => [label, properties])).toEqual([
    ['Transform', ['x', 'opacity']],
    ['Audio', ['volume']],
    ['Colors', ['textColor']],
    ['Blur 1', ['effect:blur:one:radius']],
    ['gone', ['effect:gone:three:amount']],
    ['Blur 2', ['effect:blur:two:radius']],
  ])
})

test('a parameter is named with its effect, and alone where the group names that', () => {
  expect(keyframePropertyLabel('effect:blur:one:radius')).toBe('Blur: Radius')
  expect(keyframePropertyShortLabel('effect:blur:one:radius')).toBe('Radius')
  // Without a registered effect there is no name to put in front, so only the parameter's own key
  // is left.
  expect(keyframePropertyLabel('effect:gone:three:amount')).toBe('amount')
  expect(keyframePropertyLabel('x')).toBe('X Position')
})

test('each number within the lists of a shape has words', async () => {
  // The index in the key starts at 0, the number in the label at 1.
  expect(keyframePropertyLabel('gradientStop:0:position')).toBe('Stop 1: Position')
  // Built from the catalogue's own lists, so a field added there is checked here without a change
  // to this test.
  const keys = [
    ...Object.entries(NESTED_LIST_FIELDS).flatMap(([list, fields]) => fields.map((f) => `${list}:0:${f}`)),
    ...Object.entries(NESTED_SETTING_FIELDS).flatMap(([name, fields]) => fields.map((f) => `${name}:${f}`)),
  ]
  // A key without a text reads as itself, with its dots.
  expect(keys.map(keyframePropertyLabel).filter((label) => label.includes('.'))).toEqual([])
})
