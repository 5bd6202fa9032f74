/*
 * Defines two blurs that smear along a straight line, on one shared WGSL gather that walks from
 * one end of the streak to the other, with weights falling to exp(-2) at both ends. Each blur
 * supplies its own `reach()` and `tapCount()`. Motion blur packs its settings as they are and
 * computes the reach in the shader, while directional blur packs a finished reach. In both, one
 * test of whether there is anything to blur feeds the pass count and the mode alike.
 */
import { clamp } from '@/base/clamp'
import type { EffectValues } from '@/document/records'
import { degreesToRadians, finiteOr } from '../packing'
import { angleParam, numberParam, pixelParam, qualityParam } from '../param-specs'
import { blurEffect, blurModeFor, blurPassCount } from './blur-effect'

/** The longest streak to each side, as a fraction of the frame. */
const MAX_MOTION_LENGTH = 0.2
const MIN_MOTION_LENGTH = 0.001
/**
 * A streak of 20 pixels to each side has 31 gaps over 40 pixels, about 1.3 pixels each. The gather
 * divides by the count less one, so it must be above 1.
 */
const DIRECTIONAL_TAPS = 32

/** A streak that fades to both sides, `reach()` long to each, with `tapCount()` taps. */
const STREAK_GATHER_WGSL = /* wgsl */ `
fn tapGap(uv: vec2f) -> vec2f {
  return 2.0 * reach() / (tapCount() - 1.0);
}

fn gather(uv: vec2f) -> vec4f {
  let taps = tapCount();
  var sum = vec4f(0);
  var weights = 0.0;
  for (var tap = 0.0; tap < taps; tap += 1.0) {
    let place = tap / (taps - 1.0) * 2.0 - 1.0;
    let weight = exp(-2.0 * place * place);
    sum += weight * inputAt(uv + reach() * place);
    weights += weight;
  }
  return sum / weights;
}
`

/**
 * The angle is in radians, unlike that of `directionalBlur`. At the defaults the shutter is open
 * for half the time, so the streak reaches 0.025 to each side.
 */
export const motionBlur = blurEffect({
  id: 'gpu-motion-blur',
  name: 'Motion Blur',
  keepsCover: true,
  entryPoint: 'motionBlurFragment',
  params: {
    amount: numberParam('Amount', 0.05, 0, 0.3, 0.005),
    angle: angleParam('Angle', 0, 0, 6.28318, 0.01),
    samples: qualityParam('Samples', 16, 4, 32),
    shutterAngle: numberParam('Shutter Angle', 180, 0, 360),
  },
  uniforms: ['amount', 'angle', 'shutterAngle', 'samples', 'maxLength', 'mode'],
  uniformSize: 32,
  passes: (values) => blurPassCount(motionBlurActive(values)),
  pack: (values, _width, _height, pass) => [
    finiteOr(values.amount, 0.05),
    finiteOr(values.angle, 0),
    motionBlurShutterAngle(values),
    finiteOr(values.samples, 16),
    MAX_MOTION_LENGTH,
    blurModeFor(motionBlurActive(values), pass),
  ],
  along: 'streak',
  gather: /* wgsl */ `
fn reach() -> vec2f {
  let exposed = clamp(blur.shutterAngle / 360.0, 0.0, 1.0);
  return min(max(blur.amount, 0.0) * exposed, blur.maxLength) * vec2f(cos(blur.angle), sin(blur.angle));
}

fn tapCount() -> f32 {
  return floor(clamp(blur.samples, 4.0, 32.0));
}
${STREAK_GATHER_WGSL}`,
})

export const directionalBlur = blurEffect({
  id: 'gpu-directional-blur',
  name: 'Directional Blur',
  keepsCover: true,
  entryPoint: 'directionalBlurFragment',
  params: {
    angle: angleParam('Angle', 0, -180, 180),
    length: pixelParam('Length', 20, 0, 500),
  },
  uniforms: ['reachX', 'reachY', 'taps', 'mode'],
  uniformSize: 16,
  passes: (values) => blurPassCount(directionalLength(values) >= 0.5),
  pack(values, width, height, pass) {
    const length = directionalLength(values)
    const angle = degreesToRadians(finiteOr(values.angle, 0))
    // Each part is divided by its own side of the frame, so that length and angle hold in pixels
    // on a frame that isn't square.
    return [
      (length * Math.cos(angle)) / width,
      (length * Math.sin(angle)) / height,
      DIRECTIONAL_TAPS,
      blurModeFor(length >= 0.5, pass),
    ]
  },
  along: 'streak',
  gather: /* wgsl */ `
fn reach() -> vec2f {
  return vec2f(blur.reachX, blur.reachY);
}

fn tapCount() -> f32 {
  return blur.taps;
}
${STREAK_GATHER_WGSL}`,
})

/** Effects stored before the shutter had a control were drawn with an open one. */
function motionBlurShutterAngle(values: EffectValues): number {
  // The scale is ignored here: values that hold nothing else count as a fresh effect and get 180,
  // while any other setting without a shutter angle means 360.
  const isEmpty = Object.keys(values).every((key) => key === 'lengthScale')
  return finiteOr(values.shutterAngle, isEmpty ? 180 : 360)
}

function motionBlurActive(values: EffectValues): boolean {
  const exposed = clamp(motionBlurShutterAngle(values) / 360, 0, 1)
  // Repeats the limits of the shader's `reach()` and must change along with it. An amount of 0.3
  // with an open shutter is cut to 0.2; a closed shutter gives 0 and switches the blur off.
  const length = Math.min(Math.max(finiteOr(values.amount, 0.05), 0) * exposed, MAX_MOTION_LENGTH)
  return length >= MIN_MOTION_LENGTH && exposed >= 0.001
}

function directionalLength(values: EffectValues): number {
  // A negative length becomes 0, which is below the half pixel needed for a blur.
  return Math.max(finiteOr(values.length, 20), 0)
}
