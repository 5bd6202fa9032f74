/*
 * Both effects draw their randomness in the shader by hashing whole numbers, so nothing is kept
 * between frames and the same values at the same time give the same picture. Each pack function
 * lays the parameter values out as floats in the order of the WGSL struct below it, and the shader
 * reads them by position at binding 2. A changed order on one side therefore needs the same change
 * on the other.
 */
import { packedEffect } from '../packed-effect'
import { booleanParam, colorParam, numberParam, pixelParam, seedParam, selectParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/** Takes each pixel from a random place near it. */
export const scatter = packedEffect({
  id: 'gpu-scatter',
  name: 'Scatter',
  category: 'stylize',
  keepsCover: true,
  params: {
    amount: pixelParam('Scatter Amount', 8, 0, 200),
    grain: selectParam('Grain', [
      ['both', 'Both'],
      ['horizontal', 'Horizontal'],
      ['vertical', 'Vertical'],
    ]),
    randomizeEveryFrame: booleanParam('Randomize Every Frame', false),
    seed: seedParam,
  },
  entryPoint: 'scatterFragment',
  // With the flag off the time is 0 at every moment, so the pattern stands still; with it on, the
  // bits of the time enter the hash and each new time gives another pattern. The shift runs up to
  // the amount either way: a hash of 0.75 with amount 8 gives (0.75 * 2 - 1) * 8 = 4 pixels. The
  // grain index follows the option order, where 1 drops the vertical shift and 2 the horizontal
  // one.
  pack: (read, _width, _height, seconds) => [
    read.limited('amount'),
    read.index('grain'),
    Math.round(read.limited('seed')),
    read.flag('randomizeEveryFrame') * seconds,
  ],
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Scatter { amount: f32, grain: f32, seed: f32, time: f32 }
@group(0) @binding(2) var<uniform> scatter: Scatter;

@fragment fn scatterFragment(input: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2i(input.position.xy);
  let place = bitcast<vec2u>(pixel);
  let seed = seedHash(u32(scatter.seed)) ^ pcgHash(bitcast<u32>(scatter.time));
  let first = pcgHash(place.x ^ pcgHash(place.y ^ seed));
  var shift = (vec2f(unitHash(first), unitHash(pcgHash(first))) * 2.0 - 1.0) * scatter.amount;
  if (scatter.grain == 1.0) { shift.y = 0.0; }
  if (scatter.grain == 2.0) { shift.x = 0.0; }
  let last = vec2i(textureDimensions(inputTexture)) - 1;
  return textureLoad(inputTexture, clamp(pixel + vec2i(round(shift)), vec2i(0), last), 0);
}
`,
})

/**
 * Lights or clears the layer for the first part of a period. The chance is hashed from the number
 * of the flash, not from the time, so one flash is lit or skipped as a whole. With period 0.5 and
 * duration 0.05, second 1.02 lies 0.02 into flash 2 and is lit, while 1.06 is not.
 */
export const strobeLight = packedEffect({
  id: 'gpu-strobe-light',
  name: 'Strobe Light',
  category: 'stylize',
  params: {
    color: colorParam('Strobe Color', '#ffffff'),
    blend: numberParam('Blend With Original', 0, 0, 100),
    duration: numberParam('Strobe Duration', 0.05, 0, 10, 0.01),
    period: numberParam('Strobe Period', 0.5, 0.01, 10, 0.01),
    probability: numberParam('Strobe Probability', 100, 0, 100),
    strobe: selectParam('Strobe', [
      ['color', 'Operates on Color Only'],
      ['transparent', 'Makes Layer Transparent'],
    ]),
    seed: seedParam,
  },
  entryPoint: 'strobeLightFragment',
  // The blend follows the three colour floats directly because it fills the fourth slot of the
  // vec3f. Period comes before duration here, unlike in the parameters.
  pack: (read, _width, _height, seconds) => [
    ...read.rgb('color'),
    read.share('blend'),
    seconds,
    read.limited('period'),
    read.limited('duration'),
    read.share('probability'),
    read.index('strobe'),
    Math.round(read.limited('seed')),
  ],
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Strobe {
  color: vec3f, blend: f32,
  time: f32, period: f32, duration: f32, probability: f32,
  clearsLayer: f32, seed: f32,
}
@group(0) @binding(2) var<uniform> strobe: Strobe;

@fragment fn strobeLightFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(inputTexture, vec2i(input.position.xy), 0);
  // A moment that rounds to just before a flash belongs to it.
  let flash = floor(strobe.time / strobe.period + 0.001);
  let chance = unitHash(pcgHash(bitcast<u32>(i32(flash)) ^ seedHash(u32(strobe.seed))));
  let isLit = strobe.time - flash * strobe.period < strobe.duration && chance < strobe.probability;
  if (!isLit) { return color; }
  if (strobe.clearsLayer > 0.5) { return vec4f(color.rgb, color.a * strobe.blend); }
  return vec4f(mix(strobe.color, color.rgb, strobe.blend), color.a);
}
`,
})
