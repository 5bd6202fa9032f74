/*
 * Defines the effect shaders that the benchmark draws: one blur written twice, a row sort and a
 * deliberately slow loop. Both blurs weigh 33 samples, 16 to either side, with the same text, so
 * their times differ by method alone. For a run of 64 pixels the first reads the source 64 × 33 =
 * 2112 times, while the second fills a shared row of 64 + 32 = 96 slots and sums from that. The
 * definitions all pass through one helper that fills in the common fields and normalizes them.
 */
import type { CustomShaderDefinition } from '@/document/records'
import { normalizeCustomShader } from '@/document/values/custom-shader'

/**
 * The name must match `params.amount` in the shader texts that use this control.
 */
const AMOUNT = { name: 'amount', type: 'number', min: 0, max: 1, default: 0.6 } as const

/**
 * Pasted into both blurs, so a change here keeps them comparable. The divisor runs from 1 at
 * amount 0 to 17 at amount 1 and is never zero. At 0.6 it is 10.6, so a shift of 16 weighs exp(-2
 * × 1.51²), about 0.01, and the cut at 16 hardly shows.
 */
const BLUR = /* wgsl */ `
fn weightOf(shift: i32) -> f32 {
  let share = f32(shift) / (1.0 + 16.0 * params.amount);
  return exp(-2.0 * share * share);
}`

/** The same blur, each pixel for itself. */
const blurByPixel = shader('bench-fragment', {
  controls: [AMOUNT],
  source: `${BLUR}
fn shade() -> vec4f {
  var sum = vec4f(0.0);
  var total = 0.0;
  for (var shift = -16; shift <= 16; shift++) {
    sum += sourceAt(fx.coord + vec2f(f32(shift), 0.0)) * weightOf(shift);
    total += weightOf(shift);
  }
  return sum / total;
}`,
})

/** The same blur by groups that read each pixel once. */
const blurByGroup = shader('bench-compute', {
  controls: [AMOUNT],
  passes: [{ name: 'blur', kind: 'compute', region: [64, 1] }],
  source: `${BLUR}
var<workgroup> row: array<vec4f, 96>;
fn blur() {
  for (var slot = fx.index; slot < 96; slot += 64) {
    row[slot] = sourceAt(vec2f(fx.region) + vec2f(f32(slot) - 15.5, 0.5));
  }
  workgroupBarrier();
  var sum = vec4f(0.0);
  var total = 0.0;
  for (var shift = -16; shift <= 16; shift++) {
    sum += row[min(fx.index + 16 + shift, 95)] * weightOf(shift);
    total += weightOf(shift);
  }
  store(fx.px, sum / total);
}`,
})

/** Sorts the mid-tones of each row by brightness, in stretches of 256 pixels. */
export const pixelSort = shader('bench-pixel-sort', {
  controls: [
    { name: 'low', type: 'number', min: 0, max: 1, default: 0.25 },
    { name: 'high', type: 'number', min: 0, max: 1, default: 0.8 },
  ],
  passes: [{ name: 'arrange', kind: 'compute', region: [256, 1] }],
  loopBudget: 4096,
  source: `
var<workgroup> row: array<vec4f, 256>;
fn isMidTone(light: f32) -> bool {
  return light >= params.low && light <= params.high;
}
fn arrange() {
  let count = min(256, i32(fx.size.x) - fx.region.x);
  for (var slot = fx.index; slot < 256; slot += 64) {
    row[slot] = sourceAt(vec2f(fx.region + vec2i(slot, 0)) + 0.5);
  }
  workgroupBarrier();
  for (var turn = 0; turn < 256; turn++) {
    for (var pair = fx.index; pair < 128; pair += 64) {
      let left = 2 * pair + turn % 2;
      if (left + 1 < count) {
        let one = row[left];
        let other = row[left + 1];
        let lights = vec2f(fx_luma(one.rgb), fx_luma(other.rgb));
        if (isMidTone(lights.x) && isMidTone(lights.y) && lights.x > lights.y) {
          row[left] = other;
          row[left + 1] = one;
        }
      }
    }
    workgroupBarrier();
  }
  for (var slot = fx.index; slot < 256; slot += 64) {
    store(fx.region + vec2i(slot, 0), row[slot]);
  }
}`,
})

/**
 * Each turn takes the value of the turn before and the last one becomes the colour, so the loop
 * can't be skipped or run in parallel within a pixel. Its 1500 turns stay below the declared
 * budget of 4096.
 */
export const heavyShader = shader('bench-heavy', {
  controls: [AMOUNT],
  loopBudget: 4096,
  source: `
fn shade() -> vec4f {
  var value = fx.uv.x;
  for (var turn = 0; turn < 1500; turn++) { value = fract(sin(value * 91.7 + params.amount) * 437.5); }
  return vec4f(vec3f(value), 1.0);
}`,
})

/** The cost of the second is told as a share of the first's. */
export const timedShaders = [blurByPixel, blurByGroup, pixelSort] as const

/**
 * A function declaration, because the constants above call it while the module loads. The fields
 * are spread last, so they may replace the name or kind set here.
 */
function shader(id: string, fields: Partial<CustomShaderDefinition>): CustomShaderDefinition {
  return normalizeCustomShader({ id, name: id, kind: 'effect', ...fields })!
}
