/*
 * Turns colours into grey by adding to the smallest channel a weighted share of each hue family,
 * then optionally tints the result. The parameters, their packing and the shader's `Filters`
 * struct describe the same block and have to change together.
 */
import type { EffectParamSpec, GpuEffectDefinition } from '@/document/records'
import { hexColorToRgba, percentParam } from '../packing'
import { colorParam, numberParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'
import { HUE_FAMILIES_WGSL } from './hue-families'

const PAPER: [number, number, number, number] = [1, 1, 1, 1]

/**
 * The order of these keys is the order in the uniform block: the first four fill `warm` and the
 * last two the start of `cold`.
 */
const familyParams: Record<string, EffectParamSpec> = {
  reds: numberParam('Reds', 40, -200, 300),
  yellows: numberParam('Yellows', 60, -200, 300),
  greens: numberParam('Greens', 40, -200, 300),
  cyans: numberParam('Cyans', 60, -200, 300),
  blues: numberParam('Blues', 20, -200, 300),
  magentas: numberParam('Magentas', 80, -200, 300),
}

/** A grey picture in which each family of colours has its own brightness, as with a filter before the lens. */
export const blackWhite: GpuEffectDefinition = {
  id: 'gpu-black-white',
  name: 'Black & White',
  category: 'color',
  pointwise: true,
  params: {
    ...familyParams,
    tintColor: colorParam('Tint Color', '#e1c69b'),
    tint: numberParam('Tint Amount', 0, 0, 100),
  },
  entryPoint: 'blackWhiteFragment',
  uniformSize: 48,
  // Twelve floats make the 48 bytes. The two zeros fill up `cold`, so that `tint` starts on a
  // vec4f boundary; its alpha is dropped to make room for the amount. In the shader the tint
  // weighs 4 · gray · (1 − gray): 1 at 0.5, 0.75 at 0.25 and 0 at both ends.
  packUniforms: (values) =>
    new Float32Array([
      ...Object.entries(familyParams).map(([key, spec]) =>
        percentParam(values, key, Number(spec.default), -200, 300),
      ),
      0,
      0,
      ...hexColorToRgba(values.tintColor, hexColorToRgba('#e1c69b', PAPER)).slice(0, 3),
      percentParam(values, 'tint', 0, 0, 100),
    ]),
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}${HUE_FAMILIES_WGSL}
struct Filters { warm: vec4f, cold: vec4f, tint: vec4f }
@group(0) @binding(2) var<uniform> filters: Filters;

@fragment fn blackWhiteFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  let hues = hueFamilies(color.rgb);
  let low = min(color.r, min(color.g, color.b));
  let warm = dot(filters.warm, vec4f(hues[0], hues[1], hues[2], hues[3]));
  let gray = clamp(low + warm + dot(filters.cold.xy, vec2f(hues[4], hues[5])), 0.0, 1.0);
  // The tint lies in the midtones: paper stays white and ink black.
  let toned = mix(vec3f(gray), filters.tint.rgb * gray / max(luminance601(filters.tint.rgb), 0.001), 4.0 * gray * (1.0 - gray));
  return vec4f(clamp(mix(vec3f(gray), toned, filters.tint.w), vec3f(0), vec3f(1)), color.a);
}
`,
}
