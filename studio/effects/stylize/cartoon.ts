/*
 * Turns a picture into flat steps of brightness with dark lines, in two or three passes of one
 * shader. planModes sets the order: colours are premultiplied, then smoothed if the detail radius
 * is large enough, then drawn. packUniforms looks up the mode of the current pass in the same
 * plan, and the fragment function branches on it. The draw branch unpremultiplies its input, so it
 * relies on the premultiply pass having run before it.
 */
import { clamp } from '@/base/clamp'
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { BILATERAL_WGSL, discTapCount } from '../blur/bilateral-blur'
import { PREMULTIPLIED_WGSL } from '../blur/premultiplied'
import { finiteOr, lengthParam, optionIndex, percentParam } from '../packing'
import { numberParam, pixelParam, qualityParam, selectParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/**
 * The shader text takes these numbers with ".0" written behind them, so they must stay whole.
 */
const MODES = { premultiply: 0, smooth: 1, draw: 2 }

/** Flat shades with ink lines where the brightness changes. */
export const cartoon: GpuEffectDefinition = {
  id: 'gpu-cartoon',
  name: 'Cartoon',
  category: 'stylize',
  keepsCover: true,
  params: {
    render: selectParam('Render', [
      ['fillAndEdges', 'Fill & Edges'],
      ['fill', 'Fill'],
      ['edges', 'Edges'],
    ]),
    detailRadius: pixelParam('Detail Radius', 4, 0, 20, 0.5),
    detailThreshold: numberParam('Detail Threshold', 0.15, 0.01, 1, 0.01),
    shadingSteps: qualityParam('Shading Steps', 6, 1, 32),
    shadingSmoothness: numberParam('Shading Smoothness', 0.3, 0, 1, 0.01),
    edgeThreshold: numberParam('Edge Threshold', 0.1, 0, 1, 0.01),
    edgeSoftness: numberParam('Edge Softness', 0.1, 0, 1, 0.01),
    edgeWidth: pixelParam('Edge Width', 1, 0.5, 5, 0.1),
    edgeOpacity: numberParam('Edge Opacity', 100, 0, 100),
  },
  entryPoint: 'cartoonFragment',
  uniformSize: 64,
  // The count comes from the plan that packUniforms reads; a fixed 3 would draw twice when
  // smoothing is left out, since a pass beyond the plan falls back to draw.
  passes: (values) => planModes(values).length,
  packUniforms(values, width, height, _timeSeconds, pass = 0) {
    const plan = planModes(values)
    const radius = detailRadius(values)
    const edgeWidth = lengthParam(values, 'edgeWidth', 1, 0.5, 5)
    const edgeReach = edgeReachPx(values, edgeWidth)
    // Order follows the Cartoon struct: 13 values and three zeros make 16 floats, the 64 bytes of
    // uniformSize. Opacity is multiplied by edgeWidth / edgeReach, so a line that reaches wider
    // than asked gets paler. With 6 steps and smoothness 0.3, a level of 0.55 lands at 3.3; its
    // fraction lies below the rise from 0.35 to 0.65, so it is drawn at 3 / 6 = 0.5.
    return new Float32Array([
      plan[pass] ?? MODES.draw,
      radius,
      clamp(finiteOr(values.detailThreshold, 0.15), 0.01, 1),
      discTapCount(radius),
      1 / width,
      1 / height,
      Math.round(clamp(finiteOr(values.shadingSteps, 6), 1, 32)),
      clamp(finiteOr(values.shadingSmoothness, 0.3), 0, 1),
      clamp(finiteOr(values.edgeThreshold, 0.1), 0, 1),
      clamp(finiteOr(values.edgeSoftness, 0.1), 0, 1),
      edgeReach,
      percentParam(values, 'edgeOpacity', 100, 0, 100) * (edgeWidth / edgeReach),
      optionIndex(values, 'render', ['fillAndEdges', 'fill', 'edges']),
      ...[0, 0, 0],
    ])
  },
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}${PREMULTIPLIED_WGSL}${BILATERAL_WGSL}
struct Cartoon {
  mode: f32, radius: f32, threshold: f32, taps: f32,
  pixel: vec2f, steps: f32, smoothness: f32,
  edgeThreshold: f32, edgeSoftness: f32, edgeReach: f32, edgeOpacity: f32,
  render: f32,
}
@group(0) @binding(2) var<uniform> cartoon: Cartoon;

fn levelAt(uv: vec2f) -> f32 {
  return luminance(fxUnpremultiply(inputAt(uv)).rgb);
}

fn shadedColor(color: vec3f) -> vec3f {
  let level = luminance(color);
  let place = level * cartoon.steps;
  let start = 0.5 - cartoon.smoothness / 2.0;
  let rise = softStep(start, start + cartoon.smoothness, fract(place));
  let shaded = (floor(place) + rise) / cartoon.steps;
  if (level <= 0.0001) { return vec3f(shaded); }
  return clamp(color * shaded / level, vec3f(0), vec3f(1));
}

fn inkAt(uv: vec2f) -> f32 {
  let across = vec2f(cartoon.pixel.x * cartoon.edgeReach, 0);
  let down = vec2f(0, cartoon.pixel.y * cartoon.edgeReach);
  let slope = vec2f(levelAt(uv + across) - levelAt(uv - across), levelAt(uv + down) - levelAt(uv - down));
  let start = cartoon.edgeThreshold - cartoon.edgeSoftness / 2.0;
  return softStep(start, start + cartoon.edgeSoftness, length(slope) * 0.5) * cartoon.edgeOpacity;
}

@fragment fn cartoonFragment(input: VertexOutput) -> @location(0) vec4f {
  if (cartoon.mode == ${MODES.premultiply}.0) { return fxPremultiply(inputAt(input.uv)); }
  if (cartoon.mode == ${MODES.smooth}.0) {
    return bilateralAverage(input.uv, cartoon.radius, cartoon.threshold, cartoon.taps, cartoon.pixel);
  }
  let color = fxUnpremultiply(inputAt(input.uv));
  let fill = select(shadedColor(color.rgb), vec3f(1), cartoon.render == 2.0);
  let ink = select(inkAt(input.uv), 0.0, cartoon.render == 1.0);
  return vec4f(fill * (1.0 - ink), color.a);
}
`,
}

function planModes(values: EffectValues): number[] {
  const { premultiply, smooth, draw } = MODES
  // A radius of 0.4 gives two passes, 0.5 already gives three.
  return detailRadius(values) < 0.5 ? [premultiply, draw] : [premultiply, smooth, draw]
}

/** In a small preview neither side of a line may lie within its own pixel; the ink is thinner instead. */
function edgeReachPx({ lengthScale }: EffectValues, width: number): number {
  // Scales above 1 count as 1, which leaves the reach equal to the width.
  const scale = Math.min(1, finiteOr(lengthScale, 1))
  // Dividing by the scale undoes the shrinking of the preview, up to one pixel. A width of 0.25 at
  // scale 0.25 reaches 1 pixel, and its opacity falls to a quarter.
  return Math.max(width, Math.min(1, width / scale))
}

/**
 * Read by both the plan and the uniforms, so the choice to smooth and the radius it uses cannot
 * disagree.
 */
function detailRadius(values: EffectValues): number {
  return lengthParam(values, 'detailRadius', 4, 0, 20)
}
