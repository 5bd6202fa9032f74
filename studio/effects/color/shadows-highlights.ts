/*
 * Brightens dark areas and darkens bright ones, judging each pixel by the blurred brightness
 * around it. The planned blur passes run first and carry luminance weighted by alpha along with
 * the alpha itself; the last of them also reads the untouched input and applies the grade.
 * Dividing the two averages keeps transparent pixels from darkening an edge. The pass count and
 * the uniforms of each pass come from the same plan, so they agree.
 */
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { GAUSSIAN_STAGE_WGSL, type GaussianPass, packStage, planAxisPasses } from '../blur/gaussian-stages'
import { lengthParam, percentParam } from '../packing'
import { numberParam, pixelParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/**
 * At or below this sigma no blur is planned, and each pixel is judged by its own level.
 */
const MIN_SIGMA = 0.25

/** Lifts what lies in dark areas and holds back bright ones; an area's level is the blurred luminance. */
export const shadowsHighlights: GpuEffectDefinition = {
  id: 'gpu-shadows-highlights',
  name: 'Shadows/Highlights',
  category: 'color',
  keepsCover: true,
  staysInside: true,
  params: {
    shadowsAmount: numberParam('Shadows Amount', 35, 0, 100),
    shadowsTone: numberParam('Shadows Tone', 50, 1, 100),
    highlightsAmount: numberParam('Highlights Amount', 0, 0, 100),
    highlightsTone: numberParam('Highlights Tone', 50, 1, 100),
    radius: pixelParam('Radius', 30, 0, 500),
    colorCorrection: numberParam('Color Correction', 20, -100, 100),
  },
  entryPoint: 'shadowsHighlightsFragment',
  uniformSize: 64,
  readsInput: true,
  // Without a blur one pass is still needed to apply the grade.
  passes: (values) => Math.max(1, planPasses(values).length),
  // Called for each pass with its index. Two vectors steer the blur stage, and the tones and
  // colour correction fill the other two, 16 floats in all. With packed shadows of 0.35 and a tone
  // of 0.5, an area of 0.25 gets half the lift, 0.175, so a level of 0.25 rises to about 0.36;
  // areas from 0.5 up are not lifted.
  packUniforms(values, width, height, _timeSeconds, index = 0) {
    const plan = planPasses(values)
    const pass = plan[index]
    const flags = { isLast: index === plan.length - 1, fromInput: index === 0 }
    // The stand-by numbers serve an empty plan: the 1 in axis.w makes the shader skip the
    // averaging and go straight to the grade.
    return new Float32Array([
      ...(pass ? packStage(pass, width, height, flags) : [0, 0, 1, 1, 0, 1, 0, 0]),
      percentParam(values, 'shadowsAmount', 35, 0, 100),
      percentParam(values, 'shadowsTone', 50, 1, 100),
      percentParam(values, 'highlightsAmount', 0, 0, 100),
      percentParam(values, 'highlightsTone', 50, 1, 100),
      percentParam(values, 'colorCorrection', 20, -100, 100),
      0,
      0,
      0,
    ])
  },
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}${GAUSSIAN_STAGE_WGSL}
/** Tones: amount and reach of the shadows, then of the highlights. */
struct Light { axis: vec4f, stage: vec4f, tones: vec4f, color: vec4f }
@group(0) @binding(2) var<uniform> light: Light;

fn preparedTap(color: vec4f) -> vec4f {
  return vec4f(luminance(color.rgb) * color.a, color.a, 0, 1);
}

@fragment fn shadowsHighlightsFragment(input: VertexOutput) -> @location(0) vec4f {
  let source = effectInputAt(input.position.xy);
  let level = luminance(source.rgb);
  var area = level;
  if (light.axis.w < 0.5) {
    let average = averageStage(input, light.axis, light.stage).xy;
    if (light.axis.z < 0.5) { return vec4f(average, 0, 1); }
    if (average.y > 0.0) { area = average.x / average.y; }
  }
  let lift = light.tones.x * (1.0 - smoothstep(0.0, light.tones.y, area));
  let hold = light.tones.z * smoothstep(1.0 - light.tones.w, 1.0, area);
  let newLevel = pow(pow(max(level, 0.0), 1.0 / (1.0 + 2.0 * lift)), 1.0 + 2.0 * hold);
  if (level <= 0.0001) { return vec4f(vec3f(newLevel), source.a); }
  let scaled = source.rgb * newLevel / level;
  let color = mix(vec3f(newLevel), scaled, max(0.0, 1.0 + light.color.x * (lift + hold)));
  return vec4f(clamp(color, vec3f(0), vec3f(1)), source.a);
}
`,
}

/**
 * Depends on the values alone, so repeated calls for the same frame give the same plan.
 */
function planPasses(values: EffectValues): GaussianPass[] {
  // Half the radius is the sigma: 30 gives 15, and 0.5 gives 0.25, which is not above the limit
  // and plans nothing.
  const sigma = lengthParam(values, 'radius', 30, 0, 500) / 2
  return sigma > MIN_SIGMA ? planAxisPasses(sigma, ['horizontal', 'vertical']) : []
}
