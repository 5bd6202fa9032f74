/*
 * Multiplies each pixel by a glass colour, weakened by the density, and can then scale the result
 * back to the luma it had before. The colour, density and switch share one uniform block of two
 * four-part vectors.
 */
import type { GpuEffectDefinition } from '@/document/records'
import { hexColorToRgba, percentParam } from '../packing'
import { booleanParam, colorParam, numberParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/**
 * Both the default of the parameter and the fallback for a colour that cannot be read.
 */
const WARMING = '#ec8a00'

/** A coloured glass before the lens. */
export const photoFilter: GpuEffectDefinition = {
  id: 'gpu-photo-filter',
  name: 'Photo Filter',
  category: 'color',
  pointwise: true,
  params: {
    color: colorParam('Color', WARMING),
    density: numberParam('Density', 25, 0, 100),
    preserveLuminosity: booleanParam('Preserve Luminosity', true),
  },
  entryPoint: 'photoFilterFragment',
  uniformSize: 32,
  // The alpha of the colour is cut off because the shader reads the density from that fourth
  // place. Only an explicit false turns luminosity off, so a missing value keeps it on. Three
  // zeros fill the block to 32 bytes.
  packUniforms: (values) =>
    new Float32Array([
      ...hexColorToRgba(values.color, hexColorToRgba(WARMING, [1, 1, 1, 1])).slice(0, 3),
      percentParam(values, 'density', 25, 0, 100),
      values.preserveLuminosity === false ? 0 : 1,
      0,
      0,
      0,
    ]),
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Glass { color: vec4f, flags: vec4f }
@group(0) @binding(2) var<uniform> glass: Glass;

@fragment fn photoFilterFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  var filtered = color.rgb * mix(vec3f(1), glass.color.rgb, glass.color.a);
  if (glass.flags.x > 0.5) {
    filtered *= luminance601(color.rgb) / max(luminance601(filtered), 0.0001);
  }
  return vec4f(clamp(filtered, vec3f(0), vec3f(1)), color.a);
}
`,
}
