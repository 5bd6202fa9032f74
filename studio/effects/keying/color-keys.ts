/*
 * Defines four keying effects, each pairing its controls with a WGSL fragment shader that runs per
 * pixel. The luma and linear colour keys turn a measured likeness into a factor for alpha and
 * leave the colour alone, the spill suppressor changes colour and leaves alpha, and the chroma key
 * does both. Select controls reach the shaders as the index of the chosen option, so the order of
 * the options is part of the shader's logic. For the packed effects, the order of the packed
 * numbers must also match the shader's struct.
 */
import type { RgbUnit } from '@/base/color'
import { fragmentEffect } from '../fragment-effect'
import { packedEffect } from '../packed-effect'
import { booleanParam, colorParam, numberParam, selectParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/**
 * Default of the two free colour pickers; chromaKey works with pure green or blue instead.
 */
const GREEN_SCREEN = '#00b140'

/**
 * Kinds 0 and 1 compare luminance with the threshold, kinds 2 and 3 its distance from the
 * threshold with the tolerance; the odd kinds invert the result. The feather is centred on the
 * limit: with threshold 0 and softness 0.1 the ramp runs from -0.05 to 0.05, so black lies in its
 * middle and keeps half its alpha.
 */
export const lumaKey = fragmentEffect({
  id: 'gpu-luma-key',
  name: 'Luma Key',
  category: 'keying',
  staysInside: true,
  params: {
    keyType: selectParam('Key Type', [
      ['keyOutDarker', 'Key Out Darker'],
      ['keyOutBrighter', 'Key Out Brighter'],
      ['keyOutSimilar', 'Key Out Similar'],
      ['keyOutDissimilar', 'Key Out Dissimilar'],
    ]),
    threshold: numberParam('Threshold', 0.2, 0, 1, 0.01),
    tolerance: numberParam('Tolerance', 0.1, 0, 1, 0.01),
    softness: numberParam('Edge Feather', 0.05, 0, 1, 0.01),
  },
  entryPoint: 'lumaKeyFragment',
  uniforms: [
    ['kind', (read) => read.index('keyType')],
    ['threshold', (read) => read.limited('threshold')],
    ['tolerance', (read) => read.limited('tolerance')],
    ['softness', (read) => read.limited('softness')],
  ],
  shader: /* wgsl */ `
@fragment fn lumaKeyFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(inputTexture, vec2i(input.position.xy), 0);
  let level = luminance(color.rgb);
  let keysLikeness = params.kind > 1.5;
  let value = select(level, abs(level - params.threshold), keysLikeness);
  let start = select(params.threshold, params.tolerance, keysLikeness) - params.softness / 2.0;
  let kept = softStep(start, start + params.softness, value);
  let keepsRest = params.kind == 1.0 || params.kind == 3.0;
  return vec4f(color.rgb, color.a * select(kept, 1.0 - kept, keepsRest));
}
`,
})

/**
 * Each way of matching yields a distance from 0 to 1, so tolerance and softness mean the same for
 * all three. RGB distance is divided by the root of 3, the length from black to white. Hue wraps
 * around: 0.9 and 0.1 are 0.2 apart, which doubles to 0.4. As chroma falls below 0.15 the hue
 * distance blends towards 1, so greys do not match. The ramp starts at the tolerance: with both
 * defaults, a distance of 0.15 is halfway.
 */
export const linearColorKey = packedEffect({
  id: 'gpu-linear-color-key',
  name: 'Linear Color Key',
  category: 'keying',
  staysInside: true,
  params: {
    keyColor: colorParam('Key Color', GREEN_SCREEN),
    matchSpace: selectParam('Match Colors', [
      ['rgb', 'Using RGB'],
      ['hue', 'Using Hue'],
      ['chroma', 'Using Chroma'],
    ]),
    tolerance: numberParam('Matching Tolerance', 0.1, 0, 1, 0.01),
    softness: numberParam('Matching Softness', 0.1, 0, 1, 0.01),
    operation: selectParam('Key Operation', [
      ['keyColors', 'Key Colors'],
      ['keepColors', 'Keep Colors'],
    ]),
  },
  entryPoint: 'linearColorKeyFragment',
  // Follows the fields of Key. The colour takes three slots and matchSpace the fourth, which fits
  // because a vec3f leaves room for one number before the next 16-byte boundary.
  pack: (read) => [
    ...read.rgb('keyColor'),
    read.index('matchSpace'),
    read.limited('tolerance'),
    read.limited('softness'),
    read.index('operation'),
  ],
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Key { color: vec3f, matchSpace: f32, tolerance: f32, softness: f32, keepsColors: f32 }
@group(0) @binding(2) var<uniform> key: Key;

fn chromaOf(color: vec3f) -> vec2f {
  return (color.br - luminance(color)) / vec2f(1.8556, 1.5748);
}

/** Grays have no hue and are far from every one. */
fn hueDistance(color: vec3f) -> f32 {
  let around = abs(rgb2hsv(color).x - rgb2hsv(key.color).x);
  let chroma = max(color.r, max(color.g, color.b)) - min(color.r, min(color.g, color.b));
  return mix(1.0, min(around, 1.0 - around) * 2.0, smoothstep(0.0, 0.15, chroma));
}

@fragment fn linearColorKeyFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(inputTexture, vec2i(input.position.xy), 0);
  var distance = length(color.rgb - key.color) / sqrt(3.0);
  if (key.matchSpace == 1.0) { distance = hueDistance(color.rgb); }
  if (key.matchSpace == 2.0) {
    distance = min(length(chromaOf(color.rgb) - chromaOf(key.color)) / 1.1913, 1.0);
  }
  let unlike = softStep(key.tolerance, key.tolerance + key.softness, distance);
  return vec4f(color.rgb, color.a * select(unlike, 1.0 - unlike, key.keepsColors > 0.5));
}
`,
})

/** Takes the light of the screen off the subject; the matte stays. */
export const spillSuppressor = packedEffect({
  id: 'gpu-spill-suppressor',
  name: 'Spill Suppressor',
  category: 'keying',
  staysInside: true,
  pointwise: true,
  params: {
    keyColor: colorParam('Key Color', GREEN_SCREEN),
    amount: numberParam('Suppression', 100, 0, 100),
    method: selectParam('Limit', [
      ['average', 'Average'],
      ['max', 'Max'],
    ]),
    restoreLuminance: booleanParam('Restore Luminance', true),
  },
  entryPoint: 'spillSuppressorFragment',
  // Turns the key colour into three masks, so the shader can pick channels with dot products
  // instead of branches. For green the numbers are 0, 1, 0, amount, 1, 0, 0, method, 0, 0, 1,
  // restore. Of rgb(100 200 60), the average limit is 80, so full suppression takes 120 from
  // green; the max limit is 100 and takes 100. Restoring luminance then adds one equal amount to
  // the three channels.
  pack(read) {
    const channels = [0, 1, 2]
    const key = dominantChannel(read.rgb('keyColor'))
    // The key is one of the three indices, so exactly two remain. Their order does not matter, as
    // the average and the maximum are symmetric.
    const [first, second] = channels.filter((channel) => channel !== key)
    const maskOf = (chosen: number | undefined) => channels.map((channel) => (channel === chosen ? 1 : 0))
    return [
      ...maskOf(key),
      read.share('amount'),
      ...maskOf(first),
      read.index('method'),
      ...maskOf(second),
      read.flag('restoreLuminance'),
    ]
  },
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
/** Each channel as a mask of the colour. */
struct Spill { key: vec3f, amount: f32, first: vec3f, usesMax: f32, second: vec3f, restoresLuminance: f32 }
@group(0) @binding(2) var<uniform> spill: Spill;

@fragment fn spillSuppressorFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(inputTexture, vec2i(input.position.xy), 0);
  let first = dot(color.rgb, spill.first);
  let second = dot(color.rgb, spill.second);
  let limit = select((first + second) / 2.0, max(first, second), spill.usesMax > 0.5);
  let excess = max(dot(color.rgb, spill.key) - limit, 0.0);
  var cleaned = color.rgb - spill.key * excess * spill.amount;
  cleaned += (luminance(color.rgb) - luminance(cleaned)) * spill.restoresLuminance;
  return vec4f(clamp(cleaned, vec3f(0), vec3f(1)), color.a);
}
`,
})

/**
 * Measures distance between colour differences rather than RGB, so shades of the screen lie closer
 * to the key. Spill is what the screen channel has above the stronger of the other two; it is
 * taken from that channel and half of it is added to each other one. With green and suppression
 * 0.5, (0.2, 0.8, 0.4) has 0.4 too much, halved to 0.2, and becomes (0.3, 0.6, 0.5). Alpha depends
 * on the colour before this change.
 */
export const chromaKey = fragmentEffect({
  id: 'gpu-chroma-key',
  name: 'Chroma Key',
  category: 'keying',
  staysInside: true,
  params: {
    keyColor: selectParam('Key Color', [
      ['green', 'Green Screen'],
      ['blue', 'Blue Screen'],
    ]),
    tolerance: numberParam('Tolerance', 0.2, 0, 1, 0.01),
    softness: numberParam('Edge Softness', 0.1, 0, 0.5, 0.01),
    spillSuppression: numberParam('Spill Suppression', 0.5, 0, 1, 0.01),
  },
  entryPoint: 'chromaKeyFragment',
  uniforms: [
    ['red', () => 0],
    ['green', (read) => 1 - read.index('keyColor')],
    ['blue', (read) => read.index('keyColor')],
    'tolerance',
    'softness',
    'spillSuppression',
  ],
  shader: /* wgsl */ `
fn chromaOf(color: vec3f) -> vec2f {
  return (color.br - luminance601(color)) * vec2f(0.564, 0.713);
}

@fragment fn chromaKeyFragment(input: VertexOutput) -> @location(0) vec4f {
  let source = inputAt(input.uv);
  let key = vec3f(params.red, params.green, params.blue);
  let distance = length(chromaOf(source.rgb) - chromaOf(key));
  let kept = softStep(params.tolerance, params.tolerance + params.softness, distance);
  let screen = dot(source.rgb, key);
  let others = max(source.r, select(source.b, source.g, params.blue > 0.5));
  let spill = max(screen - others, 0.0) * max(params.spillSuppression, 0.0);
  return vec4f(source.rgb + spill * mix(vec3f(0.5), vec3f(-1), key), source.a * kept);
}
`,
})

/** Green unless another channel is stronger. */
function dominantChannel([red, green, blue]: RgbUnit): number {
  // Both comparisons are strict, so ties have a fixed result: a grey gives green, and red equal to
  // blue above green gives blue.
  const channel = blue > green ? 2 : 1
  return red > Math.max(green, blue) ? 0 : channel
}
