/*
 * Defines a colour grade that runs a pixel through tinted wheels, balance, exposure, contrast,
 * lift, gain, gamma, levels and saturation in a fixed order. `params` holds the defaults and
 * ranges, while `UNIFORM_ORDER` drives both the packing and the generated struct, so a value's
 * slot and its field in the shader can't drift apart. A parameter left out of that order would
 * appear among the effect's parameters but never reach the shader.
 */
import type { EffectParamSpec, GpuEffectDefinition } from '@/document/records'
import { finiteOr } from '../packing'
import { angleParam, numberParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/**
 * The defaults leave the picture unchanged: wheels with amount 0 are skipped, factors such as
 * contrast, gamma and gain are 1, and `hue` rests at 50 because the shader subtracts 50 before
 * turning. A hue of 75 thus turns the colours by a quarter of the circle.
 */
const params = {
  shadowsHue: angleParam('Lift Hue', 0, 0, 360),
  shadowsAmount: numberParam('Lift Amount', 0, 0, 1, 0.01),
  midtonesHue: angleParam('Gamma Hue', 0, 0, 360),
  midtonesAmount: numberParam('Gamma Amount', 0, 0, 1, 0.01),
  highlightsHue: angleParam('Gain Hue', 0, 0, 360),
  highlightsAmount: numberParam('Gain Amount', 0, 0, 1, 0.01),
  offsetHue: angleParam('Offset Hue', 0, 0, 360),
  offsetAmount: numberParam('Offset Amount', 0, 0, 1, 0.01),
  temperature: numberParam('Temperature', 0, -100, 100),
  tint: numberParam('Tint', 0, -100, 100),
  saturation: numberParam('Saturation', 0, -100, 100),
  exposure: numberParam('Exposure', 0, -3, 3, 0.05),
  contrast: numberParam('Contrast', 1, 0, 2, 0.01),
  pivot: numberParam('Pivot', 0.5, 0, 1, 0.01),
  lift: numberParam('Lift', 0, -2, 2, 0.01),
  gamma: numberParam('Gamma', 1, 0, 4, 0.01),
  gain: numberParam('Gain', 1, 0, 16, 0.01),
  offset: numberParam('Offset', 0, -2, 2, 0.0025),
  blackPoint: numberParam('Black Point', 0, 0, 0.5, 0.005),
  whitePoint: numberParam('White Point', 1, 0.5, 1.5, 0.005),
  midDetail: numberParam('Mid/Detail', 0, -100, 100),
  colorBoost: numberParam('Color Boost', 0, -100, 100),
  shadows: numberParam('Shadows', 0, -100, 100),
  highlights: numberParam('Highlights', 0, -100, 100),
  hue: numberParam('Hue', 50, 0, 100),
  lumMix: numberParam('Lum Mix', 100, 0, 100),
} satisfies Record<string, EffectParamSpec>

/** The uniform block in its order, which the struct of the shader repeats. */
const UNIFORM_ORDER: readonly (keyof typeof params)[] = [
  'shadowsHue',
  'shadowsAmount',
  'midtonesHue',
  'midtonesAmount',
  'highlightsHue',
  'highlightsAmount',
  'temperature',
  'tint',
  'saturation',
  'exposure',
  'contrast',
  'pivot',
  'lift',
  'gamma',
  'gain',
  'offset',
  'blackPoint',
  'whitePoint',
  'offsetHue',
  'offsetAmount',
  'midDetail',
  'colorBoost',
  'shadows',
  'highlights',
  'hue',
  'lumMix',
]

/**
 * The masks come from the source's luminance before any step, so later steps can't move a pixel
 * into another range. They add up to 1: at 0.25 shadows and midtones have half each. The order of
 * steps matters, as contrast turns around the pivot after exposure: 0.4 with exposure 1 becomes
 * 0.8, and contrast 1.5 around 0.5 then makes it 0.95. Negative values are cut before the gamma
 * power, which isn't defined for them.
 */
export const colorWheels: GpuEffectDefinition = {
  id: 'gpu-color-wheels',
  name: 'Color Wheels',
  category: 'color',
  pointwise: true,
  params,
  entryPoint: 'colorWheelsFragment',
  uniformSize: 112,
  packUniforms(values) {
    // The 26 values take 104 bytes, rounded up to the 112 of `uniformSize`; the last two floats
    // stay 0. More than 28 keys would need both sizes raised, since a typed array silently ignores
    // writes past its end.
    const packed = new Float32Array(28)
    UNIFORM_ORDER.forEach((key, index) => {
      // Only the default is handed over, not the range of the parameter. The shader itself keeps
      // gamma at 0.05 or more and the distance between white and black point at 0.001 or more, so
      // neither division meets a zero.
      packed[index] = finiteOr(values[key], Number(params[key].default))
    })
    return packed
  },
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Grade { ${UNIFORM_ORDER.map((key) => `${key}: f32`).join(', ')} }
@group(0) @binding(2) var<uniform> grade: Grade;

fn wheelTint(color: vec3f, hue: f32, amount: f32, mask: f32) -> vec3f {
  if (amount < 0.001) { return color; }
  let tint = hsv2rgb(vec3f(hue / 360.0, 1.0, 1.0));
  return mix(color, color * mix(vec3f(1), tint, amount), mask);
}

fn scaleFromGray(color: vec3f, factor: f32) -> vec3f {
  return mix(vec3f(luminance601(color)), color, factor);
}

@fragment fn colorWheelsFragment(input: VertexOutput) -> @location(0) vec4f {
  let source = inputAt(input.uv);
  let level = luminance601(source.rgb);
  let inShadows = 1.0 - smoothstep(0.0, 0.5, level);
  let inHighlights = smoothstep(0.5, 1.0, level);
  let inMidtones = 1.0 - inShadows - inHighlights;

  var color = wheelTint(source.rgb, grade.shadowsHue, grade.shadowsAmount, inShadows);
  color = wheelTint(color, grade.midtonesHue, grade.midtonesAmount, inMidtones);
  color = wheelTint(color, grade.highlightsHue, grade.highlightsAmount, inHighlights);
  color = wheelTint(color, grade.offsetHue, grade.offsetAmount, 1.0);

  color += grade.temperature / 100.0 * vec3f(0.1, 0, -0.1);
  color += grade.tint / 100.0 * vec3f(0.05, -0.1, 0.05);
  color *= exp2(grade.exposure);
  color = (color - grade.pivot) * grade.contrast + grade.pivot;
  if (abs(grade.midDetail) > 0.001) {
    color = mix(color, scaleFromGray(color, 1.0 + grade.midDetail / 100.0), inMidtones);
  }
  color = (color + grade.lift + grade.offset) * grade.gain;
  color = pow(max(color, vec3f(0)), vec3f(1.0 / max(grade.gamma, 0.05)));
  color = (color - grade.blackPoint) / max(grade.whitePoint - grade.blackPoint, 0.001);
  color += grade.shadows / 100.0 * inShadows + grade.highlights / 100.0 * inHighlights;
  color = scaleFromGray(color, 1.0 + grade.saturation / 100.0);

  if (abs(grade.colorBoost / 100.0) > 0.001) {
    let gray = vec3f(luminance601(color));
    let chroma = color - gray;
    color = gray + chroma * (1.0 + grade.colorBoost / 100.0 * (1.0 - clamp(length(chroma), 0.0, 1.0)));
  }
  if (abs(grade.hue - 50.0) > 0.001) {
    let hsv = rgb2hsv(color);
    color = hsv2rgb(vec3f(fract(hsv.x + (grade.hue - 50.0) / 100.0), hsv.yz));
  }
  color = scaleFromGray(color, clamp(grade.lumMix / 100.0, 0.0, 1.0));
  return vec4f(clamp(color, vec3f(0), vec3f(1)), source.a);
}
`,
}
