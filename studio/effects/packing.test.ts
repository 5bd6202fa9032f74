import { expect, it } from 'vitest'
import { effectParamsAtScale } from '@/document/values/effect-params'
import { bilateralBlur } from './blur/bilateral-blur'
import { lensBlur } from './blur/lens-blur'
import { displacementMap } from './distort/displacement-map'
import { hexColorToRgba, optionIndex, seedValue } from './packing'
import { cartoon } from './stylize/cartoon'
import { radialWipe } from './transition/wipes'

it('packs an unknown option as the first and keeps seeds in range', () => {
  expect(optionIndex({ shape: 'star' }, 'shape', ['ellipse', 'rectangle'])).toBe(0)
  expect([12_000, -3, 41.5].map((seed) => seedValue({ seed }))).toEqual([9999, 0, 42])
})

it('lets angles run on past their slider, and nothing else', () => {
  const { startAngle, completion } = effectParamsAtScale(radialWipe, { startAngle: 900, completion: 900 })
  expect([startAngle, completion]).toEqual([900, 100])
})

it.each([
  ['#abc', [170, 187, 204, 255]],
  ['#abc8', [170, 187, 204, 136]],
  ['#0080FF40', [0, 128, 255, 64]],
  ['#12345', null],
  ['red', null],
  ['#abz', null],
])('reads the color %s', (text, bytes) => {
  const fallback: [number, number, number, number] = [1, 1, 1, 1]
  expect(hexColorToRgba(text, fallback)).toEqual(bytes?.map((value) => value / 255) ?? fallback)
})

it.each([
  [lensBlur, { radius: 90 }, 1],
  [bilateralBlur, { radius: 40 }, 1],
  [cartoon, { detailRadius: 18 }, 1],
  [cartoon, { edgeWidth: 4.5 }, 10],
  [displacementMap, { maxHorizontal: 3000 }, 0],
] as const)('keeps the reach of %o in a film of another size', (definition, values, at) => {
  const reachAt = (scale: number) => {
    const scaled = effectParamsAtScale(definition, values, scale)
    return definition.packUniforms(scaled, 100 * scale, 100 * scale)![at]
  }
  const [length] = Object.values(values)
  expect([0.5, 1, 2].map(reachAt)).toEqual([length! / 2, length, length! * 2])
})
