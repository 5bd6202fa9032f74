/*
 * Tries the schemas for property patches and property keys with inputs on both sides of their
 * rules. Values, composed keys and the wording of the errors are covered, since the agent corrects
 * itself from those messages.
 */
import { expect, it } from 'vitest'
import { effectPropertyKey } from '../catalogue/property-keys'
import { animatedProperty, drivenProperty, propertyValuesSchema } from './property-schemas'

// A present key whose value is undefined sets nothing, so that patch is refused. `JSON.parse` is
// needed in the last row because it makes `__proto__` an own key, while an object literal would
// set the prototype.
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

it('drives numbers of layers, effects, font axes and shape lists only', () => {
  const accepted = [
    'x',
    'counterValue',
    'satinSize',
    'fontAxis:wght',
    'effect:blur:fx1:radius',
    'shapeMorph:x',
  ]
  const refused = ['fontSize', 'fillColor', 'audioMix:fx-1', 'gradientStop:0:color', 'morph:a:b']
  // The id alone fills the 120 characters a driven key may have, so the whole key is too long.
  const tooLong = effectPropertyKey('blur', 'a'.repeat(120), 'radius')
  expect(accepted.filter((key) => drivenProperty.safeParse(key).success)).toEqual(accepted)
  expect([...refused, tooLong].filter((key) => drivenProperty.safeParse(key).success)).toEqual([])
})

it('suggests the property that was meant', () => {
  expect(animatedProperty.safeParse('opactiy').error?.issues[0]?.message).toBe(
    'Unknown property; did you mean "opacity"?',
  )
})
