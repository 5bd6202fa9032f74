/*
 * Lights the picture as if the brightness of another layer were its height. The shader samples
 * that height one pixel to either side along the light direction and adds the difference, times
 * the contrast, to each colour channel, while alpha stays as it was.
 */
import { clamp } from '@/base/clamp'
import type { GpuEffectDefinition } from '@/document/records'
import { NO_WRAP, SAMPLE_WGSL } from '../distort/warp-sampling'
import { LAYER_INPUT_WGSL } from '../layer-input'
import { degreesToRadians, finiteOr } from '../packing'
import { angleParam, layerParam, numberParam } from '../param-specs'

/** Presses another layer into the picture as a relief. */
export const texturize: GpuEffectDefinition = {
  id: 'gpu-texturize',
  name: 'Texturize',
  category: 'stylize',
  keepsCover: true,
  staysInside: true,
  params: {
    textureLayer: layerParam('Texture Layer'),
    lightDirection: angleParam('Light Direction', 135, -360, 360),
    contrast: numberParam('Texture Contrast', 1, 0, 2, 0.01),
  },
  layerInput: 'textureLayer',
  entryPoint: 'texturizeFragment',
  uniformSize: 16,
  packUniforms({ lightDirection, contrast }) {
    const angle = degreesToRadians(finiteOr(lightDirection, 135))
    // The sine is negated because y grows downwards in a texture: 135 degrees gives about (-0.71,
    // -0.71), towards the upper left. Heights of 0.6 and 0.4 at contrast 1 brighten a pixel by
    // 0.2. The last 0 pads to 16 bytes.
    return new Float32Array([Math.cos(angle), -Math.sin(angle), clamp(finiteOr(contrast, 1), 0, 2), 0])
  },
  shader: /* wgsl */ `${SAMPLE_WGSL}${LAYER_INPUT_WGSL}
struct Relief { light: vec2f, contrast: f32 }
@group(0) @binding(2) var<uniform> relief: Relief;

/** The edge of the texture carries on past the frame. */
fn heightAt(position: vec2f) -> f32 {
  let last = max(vec2f(textureDimensions(layerTexture)) - 0.5, vec2f(0.5));
  return luminance(premultipliedSample(layerTexture, clamp(position, vec2f(0.5), last), ${NO_WRAP}).rgb);
}

@fragment fn texturizeFragment(input: VertexOutput) -> @location(0) vec4f {
  let position = input.position.xy;
  let color = textureLoad(inputTexture, vec2i(position), 0);
  let slope = heightAt(position - relief.light) - heightAt(position + relief.light);
  return vec4f(clamp(color.rgb + slope * relief.contrast, vec3f(0), vec3f(1)), color.a);
}
`,
}
