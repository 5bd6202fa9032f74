/*
 * Pushes each pixel away from or towards its own gray, by less the wider its channels already lie
 * apart. Pure red has a spread near 1 and hardly changes, while (0.5, 0.4, 0.4) gets about 0.8 of
 * the amount.
 */
import type { GpuEffectDefinition } from '@/document/records'
import { finiteOr } from '../packing'
import { numberParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/** Saturation that spares colours which are saturated already. */
export const vibrance: GpuEffectDefinition = {
  id: 'gpu-vibrance',
  name: 'Vibrance',
  category: 'color',
  pointwise: true,
  params: { amount: numberParam('Amount', 0, -1, 1, 0.01) },
  entryPoint: 'vibranceFragment',
  uniformSize: 16,
  // The zeros fill the single `f32` up to the 16 bytes that `uniformSize` declares.
  packUniforms: (values) => new Float32Array([finiteOr(values.amount, 0), 0, 0, 0]),
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Params { amount: f32 }
@group(0) @binding(2) var<uniform> params: Params;

@fragment fn vibranceFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  let high = max(color.r, max(color.g, color.b));
  let low = min(color.r, min(color.g, color.b));
  let change = params.amount * (1.0 - (high - low) / (high + 0.001));
  let result = mix(vec3f(luminance601(color.rgb)), color.rgb, 1.0 + change);
  return vec4f(clamp(result, vec3f(0), vec3f(1)), color.a);
}
`,
}
