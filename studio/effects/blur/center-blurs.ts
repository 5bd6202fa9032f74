/*
 * Builds two streak blurs around a movable centre on top of blurEffect, sharing the centre's
 * parameters, the uniform order and the WGSL helpers. In each, one activity test feeds both the
 * pass count and the mode, so an idle blur runs as a single identity pass and an active one as
 * two. The first of those averages along tapGap to close the gaps between taps, and the second
 * runs gather over its result.
 */
import type { EffectValues } from '@/document/records'
import { finiteOr } from '../packing'
import { numberParam, qualityParam } from '../param-specs'
import { blurEffect, blurModeFor, blurPassCount } from './blur-effect'

const center = {
  centerX: numberParam('Center X', 0.5, 0, 1, 0.01),
  centerY: numberParam('Center Y', 0.5, 0, 1, 0.01),
}
/**
 * At least 4 taps keep the divisor `tapCount() - 1.0` at 3 or more.
 */
const CENTER_WGSL = /* wgsl */ `
fn center() -> vec2f {
  return vec2f(blur.centerX, blur.centerY);
}

fn tapCount() -> f32 {
  return floor(clamp(blur.samples, 4.0, 256.0));
}
`
/**
 * Both pack functions must list their numbers in this order, since blurEffect copies them into the
 * block by position; the types would not notice a swap.
 */
const uniforms = ['amount', 'centerX', 'centerY', 'samples', 'mode']

/** Streaks toward the centre, which grow with the square of the distance from it. */
export const radialBlur = blurEffect({
  id: 'gpu-radial-blur',
  name: 'Radial Blur',
  keepsCover: true,
  entryPoint: 'radialBlurFragment',
  params: {
    amount: numberParam('Amount', 0.5, 0, 2, 0.01),
    ...center,
    samples: qualityParam('Samples', 32, 4, 256),
  },
  uniforms,
  uniformSize: 32,
  passes: (values) => blurPassCount(isRadial(values)),
  // Amount 0.5 at a uv distance of 0.4 gives a reach of 0.5 * 0.2 * 0.4 = 0.04, so the last tap
  // lies 4% nearer to the centre.
  pack: (values, _width, _height, pass) => [
    finiteOr(values.amount, 0.5),
    ...centerOf(values),
    finiteOr(values.samples, 32),
    blurModeFor(isRadial(values), pass),
  ],
  along: 'streak',
  gather: /* wgsl */ `${CENTER_WGSL}
fn tapGap(uv: vec2f) -> vec2f {
  let away = uv - center();
  return away * blur.amount * 0.2 * length(away) / (tapCount() - 1.0);
}

fn gather(uv: vec2f) -> vec4f {
  let away = uv - center();
  let reach = blur.amount * 0.2 * length(away);
  let taps = tapCount();
  var sum = vec4f(0);
  var weights = 0.0;
  for (var tap = 0.0; tap < taps; tap += 1.0) {
    let place = tap / (taps - 1.0);
    let weight = 1.0 - 0.5 * place;
    sum += weight * inputAt(center() + away * (1.0 - reach * place));
    weights += weight;
  }
  return sum / weights;
}
`,
})

/** Streaks away from the centre, which grow with the distance from it. */
export const zoomBlur = blurEffect({
  id: 'gpu-zoom-blur',
  name: 'Zoom Blur',
  keepsCover: true,
  entryPoint: 'zoomBlurFragment',
  params: {
    amount: numberParam('Amount', 0.3, 0, 1, 0.01),
    ...center,
    samples: qualityParam('Samples', 16, 4, 256),
  },
  uniforms,
  uniformSize: 32,
  passes: (values) => blurPassCount(isZoomed(values)),
  // With amount 0.3 the last tap lies at 1 + 0.3 * 0.5 = 1.15 times the pixel's distance from the
  // centre.
  pack: (values, _width, _height, pass) => [
    finiteOr(values.amount, 0.3),
    ...centerOf(values),
    finiteOr(values.samples, 16),
    blurModeFor(isZoomed(values), pass),
  ],
  along: 'streak',
  gather: /* wgsl */ `${CENTER_WGSL}
fn tapGap(uv: vec2f) -> vec2f {
  return (uv - center()) * blur.amount * 0.5 / (tapCount() - 1.0);
}

fn gather(uv: vec2f) -> vec4f {
  let taps = tapCount();
  var sum = vec4f(0);
  for (var tap = 0.0; tap < taps; tap += 1.0) {
    let place = tap / (taps - 1.0);
    sum += inputAt(center() + (uv - center()) * (1.0 + blur.amount * 0.5 * place));
  }
  return sum / taps;
}
`,
})

function centerOf(values: EffectValues): [number, number] {
  return [finiteOr(values.centerX, 0.5), finiteOr(values.centerY, 0.5)]
}

function isRadial(values: EffectValues): boolean {
  return finiteOr(values.amount, 0.5) >= 0.01
}

function isZoomed(values: EffectValues): boolean {
  return finiteOr(values.amount, 0.3) > 0
}
