/*
 * Packs a radius of 100,000 at three scales and expects the blur's own limit times the scale, 25
 * for the Gaussian at half size.
 */
import { expect, it } from 'vitest'
import { effectParamsAtScale } from '@/document/values/effect-params'
import { boxBlur, gaussianBlur } from './square-blurs'

it.each([
  [gaussianBlur, 50],
  [boxBlur, 20],
])('takes no more steps than its largest radius has, at each size of the picture', (blur, largest) => {
  for (const scale of [0.5, 1, 2]) {
    const values = effectParamsAtScale(blur, { radius: 100_000 }, scale)
    expect(blur.packUniforms(values, 1920, 1080, 0, 0)?.[0]).toBe(largest * scale)
  }
})
