/*
 * Four tone adjustments, each handed to `pointwiseEffect` as controls plus a WGSL body that
 * computes a new `color` from the old one. The keys in `params` have to match the `params.` fields
 * the body reads. At their defaults all four leave colours between 0 and 1 as they are.
 */
import { numberParam } from '../param-specs'
import { pointwiseEffect } from './pointwise'

export const brightness = pointwiseEffect({
  id: 'gpu-brightness',
  name: 'Brightness',
  params: { amount: numberParam('Amount', 0, -1, 2, 0.01) },
  grade: 'return color * (1.0 + params.amount);',
})

export const contrast = pointwiseEffect({
  id: 'gpu-contrast',
  name: 'Contrast',
  params: { amount: numberParam('Amount', 1, 0, 3, 0.01) },
  grade: 'return (color - 0.5) * params.amount + 0.5;',
})

/**
 * Negative values are cut to 0 before `pow`, which has no defined result for a negative base.
 */
export const exposure = pointwiseEffect({
  id: 'gpu-exposure',
  name: 'Exposure',
  params: {
    exposure: numberParam('Exposure', 0, -5, 5, 0.05),
    offset: numberParam('Offset', 0, -0.5, 0.5, 0.005),
    gamma: numberParam('Gamma', 1, 0.1, 4, 0.01),
  },
  grade:
    'return pow(max(color * exp2(params.exposure) + params.offset, vec3f(0)), vec3f(1.0 / params.gamma));',
})

/**
 * `span` never falls below 0.001, so a white point at or below the black point gives a hard
 * threshold instead of a division by zero. With inputs 0.25 and 0.75, a value of 0.5 becomes 0.25
 * / 0.5 = 0.5 before gamma.
 */
export const levels = pointwiseEffect({
  id: 'gpu-levels',
  name: 'Levels',
  params: {
    inputBlack: numberParam('Input Black', 0, 0, 1, 0.005),
    inputWhite: numberParam('Input White', 1, 0, 1, 0.005),
    gamma: numberParam('Gamma', 1, 0.1, 4, 0.01),
    outputBlack: numberParam('Output Black', 0, 0, 1, 0.005),
    outputWhite: numberParam('Output White', 1, 0, 1, 0.005),
  },
  grade: `
  let span = max(params.inputWhite - params.inputBlack, 0.001);
  let level = clamp((color - params.inputBlack) / span, vec3f(0), vec3f(1));
  return mix(vec3f(params.outputBlack), vec3f(params.outputWhite), pow(level, vec3f(1.0 / params.gamma)));`,
})
