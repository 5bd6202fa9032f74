/*
 * Defines a Gaussian and a box blur on one shared WGSL gather, to which each adds its own reach,
 * spacing and weight of taps. The TypeScript side limits the radius and decides whether one pass
 * over the whole square will do or rows and columns are blurred separately. `passes` and `pack`
 * both put that question to the same helpers, because the mode packed for a pass makes sense only
 * with the pass count that belongs to it.
 */
import { clamp } from '@/base/clamp'
import type { EffectValues } from '@/document/records'
import { finiteOr, lengthParam } from '../packing'
import { pixelParam, qualityParam } from '../param-specs'
import { BLUR_MODES, blurEffect, blurModeFor, blurPassCount, separateModeFor } from './blur-effect'

/**
 * A smaller radius counts as no blur, both for the number of passes and for the mode.
 */
const MIN_RADIUS_PX = 0.5
/**
 * Limits at a scale of 1; a picture drawn at twice the size may have a radius of 100 here and 40
 * for the box.
 */
const MAX_GAUSSIAN_PX = 50
const MAX_BOX_PX = 20
/** Taps on each side of the pixel up to which one pass over the whole square is the faster way. */
const MAX_GRID_REACH = 5
/** In radii: how far the Gaussian spreads, and where it ends, so low that a point of light turns into a round spot. */
const GAUSSIAN_SIGMA = 0.6
const GAUSSIAN_END = 1.5

/**
 * Averages over a square, or a row or column of it. It reads `tapReach()`, the taps on each side,
 * `tapSize()`, the way between two, and `tapWeight(index)` along either axis. Over the whole square `TAPS_PER_READ` is 2
 * where the taps are neighbours, as one filtered read stands for both.
 */
const SQUARE_WGSL = /* wgsl */ `
fn gather(uv: vec2f) -> vec4f {
  if (blur.mode == ${BLUR_MODES.blurRows}.0) { return gatherLine(uv, tapSize() * vec2f(1, 0)); }
  if (blur.mode == ${BLUR_MODES.blurColumns}.0) { return gatherLine(uv, tapSize() * vec2f(0, 1)); }
  let reach = tapReach();
  var sum = vec4f(0);
  var weights = 0.0;
  for (var y = -reach; y <= reach; y += TAPS_PER_READ) {
    let row = readFrom(y);
    for (var x = -reach; x <= reach; x += TAPS_PER_READ) {
      let column = readFrom(x);
      let weight = column.weight * row.weight;
      sum += weight * inputAt(uv + vec2f(column.place, row.place) * tapSize());
      weights += weight;
    }
  }
  return sum / weights;
}

struct Read { place: f32, weight: f32 }

fn readFrom(tap: f32) -> Read {
  let next = select(0.0, tapWeight(tap + 1.0), TAPS_PER_READ > 1.0 && tap < tapReach());
  let weight = tapWeight(tap) + next;
  return Read(tap + next / weight, weight);
}

/** One filtered read between two taps stands for both. */
fn gatherLine(uv: vec2f, tapStep: vec2f) -> vec4f {
  let reach = tapReach();
  var sum = tapWeight(0.0) * inputAt(uv);
  var weights = tapWeight(0.0);
  for (var tap = 1.0; tap <= reach; tap += 2.0) {
    let outer = select(0.0, tapWeight(tap + 1.0), tap < reach);
    let weight = tapWeight(tap) + outer;
    let place = tapStep * (tap + outer / weight);
    sum += weight * (inputAt(uv + place) + inputAt(uv - place));
    weights += 2.0 * weight;
  }
  return sum / weights;
}
`

/**
 * `pack` must return its numbers in the order of `uniforms`. At the default radius of 10 the blur
 * ends at 15 pixels, more than the 5 rings of the default samples, so it runs along rows and
 * columns.
 */
export const gaussianBlur = blurEffect({
  id: 'gpu-gaussian-blur',
  name: 'Gaussian Blur',
  keepsCover: true,
  entryPoint: 'gaussianBlurFragment',
  params: {
    radius: pixelParam('Radius', 10, 0, MAX_GAUSSIAN_PX),
    samples: qualityParam('Samples', 5, 1, 64),
  },
  uniforms: ['radius', 'width', 'height', 'samples', 'mode'],
  uniformSize: 32,
  passes(values) {
    const { radius, samples } = gaussianOf(values)
    return passesOf(radius, isWideGaussian(radius, samples))
  },
  pack(values, width, height, pass) {
    const { radius, samples } = gaussianOf(values)
    // The samples go out unlimited; `tapReach()` clamps and floors them to the same 1 to 64 that
    // `isWideGaussian` uses, and the two have to stay alike.
    return [radius, width, height, samples, modeOf(radius, isWideGaussian(radius, samples), pass)]
  },
  gather: /* wgsl */ `${SQUARE_WGSL}
const TAPS_PER_READ = 1.0;

/** Over the whole square the taps lie in rings; rows and columns take every pixel. */
fn tapReach() -> f32 {
  return select(floor(clamp(blur.samples, 1.0, 64.0)), ceil(blur.radius * ${GAUSSIAN_END}), isSeparate());
}

fn tapPixels() -> f32 {
  return select(blur.radius * ${GAUSSIAN_END} / tapReach(), 1.0, isSeparate());
}

fn isSeparate() -> bool {
  return blur.mode > ${BLUR_MODES.blurToStraight}.0;
}

fn tapSize() -> vec2f {
  return tapPixels() / vec2f(blur.width, blur.height);
}

fn tapWeight(index: f32) -> f32 {
  return gaussian(index * tapPixels(), blur.radius * ${GAUSSIAN_SIGMA});
}
`,
})

/**
 * Every tap weighs the same. Over the whole square a radius of 5 covers 11 by 11 pixels, but with
 * two taps to a read along each axis it needs 6 by 6 reads. Any fraction of the radius is dropped,
 * so 5.9 blurs like 5.
 */
export const boxBlur = blurEffect({
  id: 'gpu-box-blur',
  name: 'Box Blur',
  keepsCover: true,
  entryPoint: 'boxBlurFragment',
  params: { radius: pixelParam('Radius', 5, 0, MAX_BOX_PX) },
  uniforms: ['radius', 'width', 'height', 'mode'],
  uniformSize: 16,
  passes: (values) => passesOf(boxRadius(values), isWideBox(boxRadius(values))),
  pack(values, width, height, pass) {
    const radius = boxRadius(values)
    return [radius, width, height, modeOf(radius, isWideBox(radius), pass)]
  },
  gather: /* wgsl */ `${SQUARE_WGSL}
const TAPS_PER_READ = 2.0;

fn tapReach() -> f32 {
  return floor(blur.radius);
}

fn tapSize() -> vec2f {
  return 1.0 / vec2f(blur.width, blur.height);
}

fn tapWeight(index: f32) -> f32 {
  return 1.0;
}
`,
})

/** Pixels. */
export interface GaussianFalloff {
  sigma: number
  /** Where it ends. */
  reach: number
}

/**
 * Uses the same two factors as the shader, so a radius of 10 yields a sigma of 6 and a reach of
 * 15, which is 2.5 sigmas. A radius of 0 makes both 0.
 */
export function gaussianFalloff(values: EffectValues): GaussianFalloff {
  const { radius } = gaussianOf(values)
  return { sigma: radius * GAUSSIAN_SIGMA, reach: radius * GAUSSIAN_END }
}

function gaussianOf(values: EffectValues): { radius: number; samples: number } {
  const radius = lengthParam(values, 'radius', 10, 0, MAX_GAUSSIAN_PX)
  return { radius, samples: finiteOr(values.samples, 5) }
}

function isWideGaussian(radius: number, samples: number): boolean {
  const rings = Math.floor(clamp(samples, 1, 64))
  // Separate passes are taken if the grid has too many rings to read at once, or if its rings
  // would lie more than a pixel apart. With 5 rings a radius of 3 ends at 4.5 and stays a grid,
  // while a radius of 4 ends at 6 and doesn't.
  return rings > MAX_GRID_REACH || radius * GAUSSIAN_END > rings
}

function boxRadius(values: EffectValues): number {
  return lengthParam(values, 'radius', 5, 0, MAX_BOX_PX)
}

function isWideBox(radius: number): boolean {
  // Floored like `tapReach()`, so the switch comes at a radius of 6, where the square would be 13
  // pixels wide.
  return Math.floor(radius) > MAX_GRID_REACH
}

function passesOf(radius: number, isWide: boolean): number {
  // The radius is tested first since many samples make even a tiny Gaussian wide: 0.3 pixels with
  // 10 samples must still count as no blur.
  return radius >= MIN_RADIUS_PX && isWide ? 3 : blurPassCount(radius >= MIN_RADIUS_PX)
}

function modeOf(radius: number, isWide: boolean, pass: number | undefined): number {
  // Branches exactly as `passesOf` does; otherwise a pass would get a mode from the other
  // sequence.
  return radius >= MIN_RADIUS_PX && isWide
    ? separateModeFor(pass)
    : blurModeFor(radius >= MIN_RADIUS_PX, pass)
}
