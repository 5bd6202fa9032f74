/*
 * Defines simple colour effects as short shader bodies that pointwiseEffect wraps into full
 * definitions. Parameter keys become the fields of `params` in the shader, so a key and its use in
 * the body must be renamed together. The wrapper clamps the result to 0 to 1.
 */
import { numberParam } from '../param-specs'
import { pointwiseEffect } from './pointwise'

/**
 * Above 1 the mix runs past the colour: at 4, a channel of 0.5 over a luma of 0.4 becomes 0.8.
 */
export const saturation = pointwiseEffect({
  id: 'gpu-saturation',
  name: 'Saturation',
  params: { amount: numberParam('Amount', 1, 0, 4, 0.01) },
  grade: 'return mix(vec3f(luminance601(color)), color, params.amount);',
})

/**
 * The shift counts in turns, so 0.5 is half the colour circle.
 */
export const hueShift = pointwiseEffect({
  id: 'gpu-hue-shift',
  name: 'Hue Shift',
  params: { shift: numberParam('Shift', 0, -0.5, 0.5, 0.005) },
  grade: `
  let hsv = rgb2hsv(color);
  return hsv2rgb(vec3f(hsv.x + params.shift, hsv.yz));`,
})

/**
 * At full temperature red gains 0.1 and blue loses 0.1; full tint adds 0.05 to both and takes 0.1
 * from green.
 */
export const temperature = pointwiseEffect({
  id: 'gpu-temperature',
  name: 'Temperature',
  params: {
    temperature: numberParam('Temperature', 0, -1, 1, 0.01),
    tint: numberParam('Tint', 0, -1, 1, 0.01),
  },
  grade: `
  let warmth = 0.1 * params.temperature * vec3f(1, 0, -1);
  return color + warmth + 0.1 * params.tint * vec3f(0.5, -1, 0.5);`,
})

export const grayscale = pointwiseEffect({
  id: 'gpu-grayscale',
  name: 'Grayscale',
  params: { amount: numberParam('Amount', 1, 0, 1, 0.01) },
  grade: 'return mix(color, vec3f(luminance601(color)), params.amount);',
})

/**
 * White would reach 1.351 in red, so the toned colour is capped before mixing; at full amount
 * white becomes 1, 1, 0.937.
 */
export const sepia = pointwiseEffect({
  id: 'gpu-sepia',
  name: 'Sepia',
  params: { amount: numberParam('Amount', 1, 0, 1, 0.01) },
  grade: `
  let toned = vec3f(
    dot(color, vec3f(0.393, 0.769, 0.189)),
    dot(color, vec3f(0.349, 0.686, 0.168)),
    dot(color, vec3f(0.272, 0.534, 0.131)),
  );
  return mix(color, min(toned, vec3f(1)), params.amount);`,
})

/**
 * Without parameters the wrapper leaves out the uniform block and packs null.
 */
export const invert = pointwiseEffect({
  id: 'gpu-invert',
  name: 'Invert',
  params: {},
  grade: 'return 1.0 - color;',
})
