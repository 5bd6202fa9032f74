/*
 * Holds two readers of lane keys against each other: parsePropertyKey, which says what a key
 * names, and the animatedProperty schema, which says whether the key may be keyed. The tables put
 * the same string through both, so a form added to one and forgotten in the other shows up here.
 * Path vertices are the exception, parsed but refused by the schema.
 */
import { expect, it } from 'vitest'
import { animatedProperty } from '../operations/property-schemas'
import { isColorProperty, parsePropertyKey } from './property-keys'

it.each([
  ['opacity', { kind: 'number' }],
  ['fontFamily', { kind: 'discrete' }],
  ['fillColor', { kind: 'color' }],
  ['position', { kind: 'vector' }],
  ['effect:blur:fx1:radius', { kind: 'effect', effectType: 'blur', effectId: 'fx1', param: 'radius' }],
  ['fontAxis:wght', { kind: 'fontAxis', tag: 'wght' }],
  ['textAnimator:a1:opacity', { kind: 'textAnimator', animatorId: 'a1', field: 'opacity' }],
  [
    'textAnimator:a1:selector:s1:amount',
    { kind: 'textAnimator', animatorId: 'a1', selectorId: 's1', field: 'amount' },
  ],
  ['audioMix:fx-1', { kind: 'audioMix', effectId: 'fx-1' }],
  ['graphicControl:size', { kind: 'graphicControl', controlId: 'size', isColor: false }],
  ['graphicColor:accent', { kind: 'graphicControl', controlId: 'accent', isColor: true }],
  ['rigIk:weight', { kind: 'rigIk' }],
  ['rigParent:layer-2:weight', { kind: 'rigParent', itemId: 'layer-2' }],
  ['puppetPin:p1:x', { kind: 'puppetPin', pinId: 'p1', axis: 'x' }],
  ['morph:Face 1:smile', { kind: 'morph', mesh: 'Face 1', target: 'smile' }],
  ['modelMaterial:Steel:roughness', { kind: 'modelMaterial', material: 'Steel', field: 'roughness' }],
  ['gradientStop:0:color', { kind: 'listColor', list: 'gradientStop', index: 0 }],
  ['extraStroke:07:width', { kind: 'listField', list: 'extraStroke', index: 7, field: 'width' }],
  ['shapeRepeater:copies', { kind: 'settingField', setting: 'shapeRepeater', field: 'copies' }],
  ['behaviour:b1:progress', { kind: 'behaviourProgress', behaviourId: 'b1' }],
])('reads %s and lets it be keyed', (key, parsed) => {
  expect(parsePropertyKey(key)).toEqual(parsed)
  expect(animatedProperty.safeParse(key).success).toBe(true)
})

it.each([['pathVertex:12:inX', { kind: 'pathVertex', index: 12, component: 'inX' }]])(
  'reads %s, which only the editor keys',
  (key, parsed) => {
    expect(parsePropertyKey(key)).toEqual(parsed)
    expect(animatedProperty.safeParse(key).success).toBe(false)
  },
)

// Several rows sit just past a bound: 65 characters where an audioMix id may have 64, three digits
// where a list index may have two, and 12 + 400 + 7 = 419 characters where a whole key may have
// 400. The row of 30 million characters passes quickly because length is checked before a pattern
// runs. 'constructor' guards against a lookup that finds inherited object members.
it.each([
  'constructor',
  'effect:a:b',
  'fontAxis:wdth1',
  'textAnimator:a:color',
  'textAnimator:a:selector:s:opacity',
  `audioMix:${'a'.repeat(65)}`,
  'graphicControl:_a',
  'rigIk:amount',
  'puppetPin:p1:z',
  'gradientStop:123:color',
  'extraFill:3:width',
  'shapeMorph:0:x',
  `effect:blur:${'a'.repeat(400)}:radius`,
  `effect:blur:${'a'.repeat(30_000_000)}`,
])('refuses %.40s', (key) => {
  expect(parsePropertyKey(key)).toBeNull()
  expect(animatedProperty.safeParse(key).success).toBe(false)
})

it('knows which lanes hold colours', () => {
  // The same id 'accent' appears under both prefixes, since the prefix alone decides whether a
  // control holds a colour.
  const keys = [
    'textColor',
    'extraFill:1:color',
    'graphicColor:accent',
    'graphicControl:accent',
    'fillOpacity',
  ]
  expect(keys.map(isColorProperty)).toEqual([true, true, true, false, false])
})
