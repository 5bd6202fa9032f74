/*
 * Spreads each point of light into a disc or a regular polygon by averaging taps laid out on a
 * golden-angle spiral. `lensOf` reads and limits the settings, and `stagesOf` turns them into the
 * list of stages; the pass count is the length of that list, and packing looks up the stage of one
 * pass in it. The shader branches on the stage number: it premultiplies and brightens highlights,
 * smooths rows and columns if the taps lie far apart, then gathers and divides by alpha again.
 */
import { clamp } from '@/base/clamp'
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { degreesToRadians, finiteOr, lengthParam } from '../packing'
import { angleParam, numberParam, pixelParam, qualityParam, selectParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'
import { PREMULTIPLIED_WGSL } from './premultiplied'

/**
 * The shader tests these with `<` against the next higher one and writes them as `${...}.0`, so
 * they must stay whole numbers in ascending order.
 */
const STAGES = { passThrough: -1, prepare: 0, boxH: 1, boxV: 2, gather: 3 }
const MIN_RADIUS_PX = 0.5

/** An out-of-focus lens: points of light spread into the shape of its iris. */
export const lensBlur: GpuEffectDefinition = {
  id: 'gpu-lens-blur',
  name: 'Lens Blur',
  category: 'blur',
  keepsCover: true,
  params: {
    radius: pixelParam('Radius', 12, 0, 100, 0.5),
    iris: selectParam(
      'Iris',
      [
        ['circle', 'Circle'],
        ['3', 'Triangle'],
        ['4', 'Square'],
        ['5', 'Pentagon'],
        ['6', 'Hexagon'],
        ['7', 'Heptagon'],
        ['8', 'Octagon'],
        ['9', 'Nonagon'],
        ['10', 'Decagon'],
      ],
      '6',
    ),
    rotation: angleParam('Iris Rotation', 0, 0, 360),
    threshold: numberParam('Highlight Threshold', 0.9, 0, 1, 0.01),
    gain: numberParam('Highlight Gain', 4, 0, 100, 0.5),
    samples: qualityParam('Samples', 192, 32, 512),
  },
  entryPoint: 'lensBlurFragment',
  uniformSize: 48,
  averagesLight: true,
  passes: (values) => stagesOf(values).length,
  // The order follows the struct `Lens`, and two zeros fill the twelve floats up to the 48 bytes
  // of `uniformSize`. A pass beyond the list is packed as `passThrough`. The box is at least 1
  // wide because the shader divides by it; at 1 it covers just the pixel itself.
  packUniforms(values, width, height, _timeSeconds, pass = 0) {
    const { radius, blades, samples, spacing } = lensOf(values)
    return new Float32Array([
      stagesOf(values)[pass] ?? STAGES.passThrough,
      radius,
      blades,
      degreesToRadians(finiteOr(values.rotation, 0)),
      clamp(finiteOr(values.threshold, 0.9), 0, 1),
      clamp(finiteOr(values.gain, 4), 0, 100),
      samples,
      1 / width,
      1 / height,
      Math.max(spacing, 1),
      0,
      0,
    ])
  },
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}${PREMULTIPLIED_WGSL}
const GOLDEN_ANGLE = 2.39996322972865332;

struct Lens {
  stage: f32, radius: f32, blades: f32, rotation: f32, threshold: f32, gain: f32,
  samples: f32, pixelWidth: f32, pixelHeight: f32, box: f32,
}
@group(0) @binding(2) var<uniform> lens: Lens;

@fragment fn lensBlurFragment(input: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2f(lens.pixelWidth, lens.pixelHeight);
  if (lens.stage < ${STAGES.prepare}.0) { return inputAt(input.uv); }
  if (lens.stage < ${STAGES.boxH}.0) { return boosted(inputAt(input.uv)); }
  if (lens.stage < ${STAGES.boxV}.0) { return boxAlong(input.uv, pixel * vec2f(1, 0)); }
  if (lens.stage < ${STAGES.gather}.0) { return boxAlong(input.uv, pixel * vec2f(0, 1)); }
  return fxUnpremultiply(gather(input.uv, pixel));
}

/** Highlights go beyond white before they spread, so that they stay bright. */
fn boosted(color: vec4f) -> vec4f {
  var boost = 1.0;
  if (lens.gain > 0.0 && lens.threshold < 1.0) {
    boost += lens.gain * smoothstep(lens.threshold, 1.0, luminance(color.rgb));
  }
  let light = fxPremultiply(color);
  return vec4f(light.rgb * boost, light.a);
}

fn boxAlong(uv: vec2f, pixel: vec2f) -> vec4f {
  let half = lens.box / 2.0;
  let reach = ceil(half - 0.5);
  var sum = vec4f(0);
  for (var texel = -reach; texel <= reach; texel += 1.0) {
    let covered = min(texel + 0.5, half) - max(texel - 0.5, -half);
    sum += covered * inputAt(uv + texel * pixel);
  }
  return sum / lens.box;
}

fn gather(uv: vec2f, pixel: vec2f) -> vec4f {
  var sum = vec4f(0);
  var weights = 0.0;
  for (var tap = 0.0; tap < lens.samples; tap += 1.0) {
    let angle = tap * GOLDEN_ANGLE;
    let edge = irisEdge(angle);
    let away = sqrt((tap + 0.5) / lens.samples) * lens.radius * edge;
    sum += edge * edge * inputAt(uv - vec2f(cos(angle), sin(angle)) * away * pixel);
    weights += edge * edge;
  }
  return sum / weights;
}

/** From the centre to the edge of the iris in a direction, with 1 at its corners. */
fn irisEdge(angle: f32) -> f32 {
  if (lens.blades < 2.5) { return 1.0; }
  let sector = TAU / lens.blades;
  let turned = angle - lens.rotation;
  let fromSideMiddle = turned - floor(turned / sector) * sector - sector / 2.0;
  return cos(PI / lens.blades) / cos(fromSideMiddle);
}
`,
}

function lensOf(values: EffectValues) {
  const radius = lengthParam(values, 'radius', 12, 0, 100)
  // A missing iris counts as a hexagon, whereas an unknown one becomes round.
  const blades = lensIrisBlades(values.iris ?? '6')
  const samples = Math.round(clamp(finiteOr(values.samples, 192), 32, 512))
  return { radius, blades, samples, spacing: lensTapSpacing(radius, blades, samples) }
}

/** Wide blurs are smoothed first by a box as large as the gaps between their taps. */
function stagesOf(values: EffectValues): number[] {
  // At the defaults, radius 12, six blades and 192 samples, the spacing is about 1.4 pixels, which
  // gives four passes. At radius 8 it is about 0.93, so the two box passes drop out.
  const { radius, spacing } = lensOf(values)
  if (radius < MIN_RADIUS_PX) return [STAGES.passThrough]
  return spacing > 1
    ? [STAGES.prepare, STAGES.boxH, STAGES.boxV, STAGES.gather]
    : [STAGES.prepare, STAGES.gather]
}

/** 0 is a round iris. */
function lensIrisBlades(iris: unknown): number {
  // 'circle' turns into NaN and fails the integer test, as do fractions; numbers outside 3 to 10
  // end up as 0 too. The shader takes anything below 2.5 blades as round.
  const blades = Number(iris)
  return Number.isInteger(blades) && blades >= 3 && blades <= 10 ? blades : 0
}

/** The mean distance between neighbouring taps. */
function lensTapSpacing(radius: number, blades: number, samples: number): number {
  // Area of the iris for a radius of 1: a regular polygon measured to its corners, 2 for a square
  // and about 2.6 for a hexagon, or pi for a circle. Times the squared radius and divided by the
  // samples, it is the area that falls to one tap, and the root of that is the spacing.
  const corners = blades >= 3 ? (blades / 2) * Math.sin((2 * Math.PI) / blades) : Math.PI
  return Math.sqrt((corners * radius ** 2) / samples)
}
