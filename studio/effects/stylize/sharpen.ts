/*
 * Sharpens by adding the difference between a pixel and its blurred surroundings. The first pass
 * blurs along rows and weights colours by alpha; the second blurs that result along columns,
 * divides the alpha out again and compares with the untouched input. The pack function is not told
 * the pass, so the exported definition wraps the packing and writes the pass in afterwards.
 */
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { packedEffect } from '../packed-effect'
import { numberParam, pixelParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

const { packUniforms, ...effect } = packedEffect({
  id: 'gpu-sharpen',
  name: 'Sharpen',
  category: 'stylize',
  keepsCover: true,
  staysInside: true,
  params: {
    amount: numberParam('Amount', 1, 0, 5, 0.1),
    radius: pixelParam('Radius', 1, 0.5, 5, 0.1),
  },
  entryPoint: 'sharpenFragment',
  readsInput: true,
  passes: () => 2,
  // Taps lie one radius apart and sigma is counted in taps, so radius 5 gives sigma 3 and reaches
  // 15 pixels. The last 0 keeps the place for the pass.
  pack: (read, width, height) => [
    read.number('amount'),
    0.5 * read.number('radius') + 0.5,
    read.number('radius') / width,
    read.number('radius') / height,
    0,
  ],
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Sharpen { amount: f32, sigma: f32, gap: vec2f, isLast: f32 }
@group(0) @binding(2) var<uniform> sharpen: Sharpen;
@group(0) @binding(4) var effectInput: texture_2d<f32>;

/** What lies around a pixel is gathered along rows first and then along columns. */
@fragment fn sharpenFragment(input: VertexOutput) -> @location(0) vec4f {
  let isLast = sharpen.isLast > 0.5;
  let gap = sharpen.gap * select(vec2f(1, 0), vec2f(0, 1), isLast);
  var sum = vec4f(0);
  var weights = 0.0;
  for (var tap = -3.0; tap <= 3.0; tap += 1.0) {
    let neighbor = inputAt(input.uv + tap * gap);
    let weight = gaussian(tap, sharpen.sigma);
    sum += weight * vec4f(neighbor.rgb * select(neighbor.a, 1.0, isLast), neighbor.a);
    weights += weight;
  }
  if (!isLast) { return sum / weights; }
  let color = textureLoad(effectInput, vec2i(input.position.xy), 0);
  if (sum.a <= 0.0) { return color; }
  let detail = color.rgb - sum.rgb / sum.a;
  return vec4f(clamp(color.rgb + detail * sharpen.amount, vec3f(0), vec3f(1)), color.a);
}
`,
})

export const sharpen: GpuEffectDefinition = {
  ...effect,
  packUniforms(values: EffectValues, width, height, timeSeconds, pass = 0) {
    const packed = packUniforms(values, width, height, timeSeconds)!
    // Index 4 is isLast, after amount, sigma and the two floats of gap: 0 gathers rows, 1 gathers
    // columns and finishes.
    packed[4] = pass
    return packed
  },
}
