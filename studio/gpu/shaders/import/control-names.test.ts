import { expect, it } from 'vitest'
import { layoutControls } from '../uniform-block'
import { controlReadExpression, pickControlName } from './control-names'

it('reads each control where the engine puts it', () => {
  const layout = layoutControls([
    { name: 'on', type: 'checkbox', default: true },
    { name: 'amount', type: 'number', min: 0, max: 1, default: 0 },
    { name: 'place', type: 'point', default: [0, 0] },
    { name: 'tint', type: 'color', default: '#ffffff' },
    { name: 'count', type: 'int', min: 0, max: 1, default: 0 },
  ])
  const read = ({ name }: { name: string }) => controlReadExpression(layout, name)
  expect(layout.fields.map(read)).toEqual([
    '(floatBitsToUint(fx_u[3].x) != 0u)',
    'fx_u[3].y',
    'fx_u[3].zw',
    'fx_u[4]',
    'floatBitsToInt(fx_u[5].x)',
  ])
  expect(() => read({ name: 'none' })).toThrow('No control none in the layout.')
})

it.each([
  ['speed', [], 'speed'],
  ['_Speed', [], 'speed'],
  ['Speed', ['speed'], 'uSpeed'],
  ['_Speed', ['speed', 'uSpeed'], 'control1'],
  ['offsetX', ['offset'], 'uOffsetX'],
  ['offset', ['offsetY'], 'uOffset'],
  ['time', [], 'uTime'],
  ['_', ['u', 'control1'], 'control2'],
])('names %s beside %j', (name, taken, expected) => {
  const names = new Set(taken)
  expect(pickControlName(name, names)).toBe(expected)
  expect(names).toContain(expected)
})
