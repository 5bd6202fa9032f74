/*
 * Lights the picture from one side by comparing brightness at two places lying opposite each other
 * around the pixel. The scaled difference is added to mid grey or to the pixel's colour, and the
 * result is mixed with the original.
 */
import { NO_WRAP, SAMPLE_WGSL } from '../distort/warp-sampling'
import { packedEffect } from '../packed-effect'
import { angleParam, booleanParam, numberParam, pixelParam } from '../param-specs'

export const emboss = packedEffect({
  id: 'gpu-emboss',
  name: 'Emboss',
  category: 'stylize',
  keepsCover: true,
  staysInside: true,
  params: {
    direction: angleParam('Direction', 45, -360, 360),
    relief: pixelParam('Relief', 2, 0, 20, 0.1),
    contrast: numberParam('Contrast', 100, 0, 500),
    colorEmboss: booleanParam('Color Emboss', false),
    blend: numberParam('Blend With Original', 0, 0, 100),
  },
  entryPoint: 'embossFragment',
  pack(read) {
    // The sine is negated below because pixel rows count downward: 45 degrees with relief 2 gives
    // (1.41, -1.41), up and to the right.
    const angle = read.radians('direction')
    // At 0 both samples coincide, so the slope vanishes and flat grey or the plain colour remains.
    const relief = read.limited('relief')
    // The order is that of the Relief struct, whose first two floats form the light vector.
    return [
      Math.cos(angle) * relief,
      -Math.sin(angle) * relief,
      read.share('contrast'),
      read.flag('colorEmboss'),
      read.share('blend'),
    ]
  },
  shader: /* wgsl */ `${SAMPLE_WGSL}
struct Relief { light: vec2f, contrast: f32, keepsColor: f32, blend: f32 }
@group(0) @binding(2) var<uniform> relief: Relief;

fn shadeAt(position: vec2f) -> f32 {
  return luminance(premultipliedSample(inputTexture, position, ${NO_WRAP}).rgb);
}

@fragment fn embossFragment(input: VertexOutput) -> @location(0) vec4f {
  let position = input.position.xy;
  let color = textureLoad(inputTexture, vec2i(position), 0);
  let slope = (shadeAt(position - relief.light) - shadeAt(position + relief.light)) * relief.contrast;
  let embossed = select(vec3f(0.5), color.rgb, relief.keepsColor > 0.5) + slope;
  return vec4f(mix(clamp(embossed, vec3f(0), vec3f(1)), color.rgb, relief.blend), color.a);
}
`,
})
