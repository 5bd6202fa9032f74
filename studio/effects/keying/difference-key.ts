/*
 * Compares each pixel with the same place in a chosen layer and lowers alpha where the two colours
 * are close. The distance is scaled so that black against white is 1, then ramped from the
 * tolerance over the softness. The layer's own alpha limits the effect: an equal colour is cleared
 * under an opaque plate, halved under one of alpha 0.5 and kept where the plate is empty.
 */
import { clamp } from '@/base/clamp'
import type { GpuEffectDefinition } from '@/document/records'
import { LAYER_INPUT_WGSL } from '../layer-input'
import { finiteOr } from '../packing'
import { layerParam, numberParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/** Clears what looks as it does on a clean plate. */
export const differenceKey: GpuEffectDefinition = {
  id: 'gpu-difference-key',
  name: 'Difference Key',
  category: 'keying',
  params: {
    differenceLayer: layerParam('Difference Layer'),
    tolerance: numberParam('Matching Tolerance', 0.1, 0, 1, 0.01),
    softness: numberParam('Matching Softness', 0.1, 0, 1, 0.01),
  },
  layerInput: 'differenceLayer',
  entryPoint: 'differenceKeyFragment',
  uniformSize: 16,
  // Values that are not finite fall back to the defaults of the controls, and the rest are held to
  // their range. The two zeros fill the buffer to the 16 bytes of uniformSize.
  packUniforms: ({ tolerance, softness }) =>
    new Float32Array([
      clamp(finiteOr(tolerance, 0.1), 0, 1),
      clamp(finiteOr(softness, 0.1), 0, 1),
      ...[0, 0],
    ]),
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}${LAYER_INPUT_WGSL}
struct Key { tolerance: f32, softness: f32 }
@group(0) @binding(2) var<uniform> key: Key;

@fragment fn differenceKeyFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(inputTexture, vec2i(input.position.xy), 0);
  let plate = layerAt(input.uv);
  let difference = length(color.rgb - plate.rgb) / sqrt(3.0);
  let kept = softStep(key.tolerance, key.tolerance + key.softness, difference);
  return vec4f(color.rgb, color.a * (1.0 - (1.0 - kept) * plate.a));
}
`,
}
