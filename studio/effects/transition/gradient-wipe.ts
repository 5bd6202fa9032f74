/*
 * Fades each pixel's alpha by comparing the brightness of a second layer at the same place with a
 * moving edge; the colour stays as it is. The edge travels from half a softness below 0 to half
 * above 1, so completion 0 keeps the whole picture and 100 clears it even with a wide softness.
 * Transparent parts of the gradient count as dark.
 */
import type { GpuEffectDefinition } from '@/document/records'
import { LAYER_INPUT_WGSL } from '../layer-input'
import { percentParam } from '../packing'
import { booleanParam, layerParam, numberParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'
import { completionParam } from './wipe'

/** Clears the picture in the order of another layer's brightness, from dark to bright. */
export const gradientWipe: GpuEffectDefinition = {
  id: 'gpu-gradient-wipe',
  name: 'Gradient Wipe',
  category: 'transition',
  params: {
    completion: completionParam,
    gradientLayer: layerParam('Gradient Layer'),
    softness: numberParam('Transition Softness', 0, 0, 100),
    invert: booleanParam('Invert Gradient', false),
  },
  layerInput: 'gradientLayer',
  entryPoint: 'gradientWipeFragment',
  uniformSize: 16,
  // Same order as the struct Wipe, whose three floats take 12 bytes; the last 0 fills the 16 of
  // uniformSize. The shader expects completion and softness as shares from 0 to 1.
  packUniforms: (values) =>
    new Float32Array([
      percentParam(values, 'completion', 0, 0, 100),
      percentParam(values, 'softness', 0, 0, 100),
      values.invert === true ? 1 : 0,
      0,
    ]),
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}${LAYER_INPUT_WGSL}
struct Wipe { completion: f32, softness: f32, invert: f32 }
@group(0) @binding(2) var<uniform> wipe: Wipe;

@fragment fn gradientWipeFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(inputTexture, vec2i(input.position.xy), 0);
  let gradient = layerAt(input.uv);
  let brightness = luminance(gradient.rgb) * gradient.a;
  let level = select(brightness, 1.0 - brightness, wipe.invert > 0.5);
  let softness = max(wipe.softness, 1.0 / 512.0);
  let edge = mix(-softness / 2.0, 1.0 + softness / 2.0, wipe.completion);
  return vec4f(color.rgb, color.a * clamp((level - edge) / softness + 0.5, 0.0, 1.0));
}
`,
}
