import { expect, it } from 'vitest'
import { getGpuEffect } from '@/document/core/effect-registry'
import { invert } from './color/saturation'
import { checkEffectParam, withScriptEffects } from './param-checks'
import { booleanParam, colorParam, layerParam, numberParam, selectParam } from './param-specs'

const shape = selectParam('Shape', [
  ['ellipse', 'Ellipse'],
  ['rectangle', 'Rectangle'],
])

it.each([
  [numberParam('Radius', 5, 0, 50), [0, 50, 2.5], [-1, 51, Number.NaN, '5']],
  [booleanParam('Invert', false), [true], [1, 'true']],
  [shape, ['rectangle'], ['star', 1]],
  [colorParam('Tint', '#ffffff'), ['#12ab34', '#12ab3480'], ['red', '#123', 0]],
  [layerParam('Map'), ['', 'layer-1'], [null, 4]],
])('accepts only what the parameter can hold', (parameter, accepted, refused) => {
  for (const value of accepted) expect(checkEffectParam('value', parameter, value)).toBeNull()
  for (const value of refused) expect(checkEffectParam('value', parameter, value)).toMatch(/^value must be /)
})

it("has a script's own effects and nodes only while it is checked, also after a throw", () => {
  const custom = { shaderId: 'own', hash: '', name: 'Own', inputs: [] }
  const own = { ...invert, id: 'shader-own', custom }
  const map = layerParam('Map')
  const check = () => {
    expect(getGpuEffect('shader-own')).toBe(own)
    expect(checkEffectParam('map', map, 'sky')).toBeNull()
    expect(checkEffectParam('map', map, 'sea')).toContain('"sea"')
    throw new Error('stopped')
  }
  expect(() => withScriptEffects(new Map([[own.id, own]]), new Set(['sky']), check)).toThrow('stopped')
  expect(getGpuEffect('shader-own')).toBeUndefined()
  expect(checkEffectParam('map', map, 'sea')).toBeNull()
})
