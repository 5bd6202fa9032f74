/*
 * Holds the WGSL for counting a picture's pixels into bins and for painting those bins as a scope.
 * Both shaders share one grid, stored column by column, with the largest count in an extra slot at
 * its end. The counting entry points fill the grid, then `findPeak` must run before anything is
 * drawn, since brightness and bar height are measured against the peak. The grid has to be zeroed
 * before each count.
 */
import { FULL_SCREEN_WGSL } from '@/gpu/full-screen'

/**
 * The scopes use the columns differently. The waveform spreads the picture over all 512; the
 * parade gives each channel 512 / 3 = 170 and leaves the last two empty; the vectorscope takes the
 * first 256 for the blue difference; the histogram uses column 0 alone. Fewer columns than levels
 * would squeeze the vectorscope's right side into the last column.
 */
const SCOPE_COLUMNS = 512
/**
 * With a range of 0 to 1, a value of 0.2 lands in level 0.2 × 255 = 51. Values beyond the range
 * are clamped into level 0 or 255.
 */
const SCOPE_LEVELS = 256

/** The counts of all bins, and behind them the largest. */
export const SCOPE_BINS = SCOPE_COLUMNS * SCOPE_LEVELS

/**
 * A bin's index is column × 256 + level, so the last is 511 × 256 + 255 = 131071 and the peak
 * follows at 131072. `Scope` takes 16 bytes, weights first and range from byte 8, which the buffer
 * writes of the renderer rely on.
 */
const SHARED_WGSL = /* wgsl */ `
const COLUMNS = ${SCOPE_COLUMNS}u;
const LEVELS = ${SCOPE_LEVELS}u;
const PEAK = ${SCOPE_BINS}u;

struct Scope {
  // What red and blue weigh in the luma.
  weights: vec2f,
  // The values at the bottom and the top.
  range: vec2f,
}
`

/** Sorts the pixels of a picture into bins: by column and level, or by their colour difference. */
export const SCOPE_COUNT_WGSL = /* wgsl */ `
${SHARED_WGSL}
@group(0) @binding(0) var picture: texture_2d<f32>;
@group(0) @binding(1) var<uniform> scope: Scope;
@group(0) @binding(2) var<storage, read_write> bins: array<atomic<u32>>;

fn lumaOf(color: vec3f) -> f32 {
  return dot(color, vec3f(scope.weights.x, 1 - scope.weights.x - scope.weights.y, scope.weights.y));
}

fn levelOf(value: f32) -> u32 {
  let share = clamp((value - scope.range.x) / (scope.range.y - scope.range.x), 0, 1);
  return u32(round(share * f32(LEVELS - 1)));
}

fn count(column: u32, level: u32) {
  atomicAdd(&bins[min(column, COLUMNS - 1) * LEVELS + level], 1);
}

fn columnOf(x: u32, columns: u32) -> u32 {
  return x * columns / textureDimensions(picture).x;
}

fn isOutside(place: vec3u) -> bool {
  return any(place.xy >= textureDimensions(picture));
}

@compute @workgroup_size(8, 8) fn countWaveform(@builtin(global_invocation_id) place: vec3u) {
  if (isOutside(place)) { return; }
  count(columnOf(place.x, COLUMNS), levelOf(lumaOf(textureLoad(picture, place.xy, 0).rgb)));
}

@compute @workgroup_size(8, 8) fn countParade(@builtin(global_invocation_id) place: vec3u) {
  if (isOutside(place)) { return; }
  let color = textureLoad(picture, place.xy, 0).rgb;
  let third = COLUMNS / 3;
  let column = columnOf(place.x, third);
  for (var channel = 0u; channel < 3; channel++) {
    count(channel * third + column, levelOf(color[channel]));
  }
}

@compute @workgroup_size(8, 8) fn countVectorscope(@builtin(global_invocation_id) place: vec3u) {
  if (isOutside(place)) { return; }
  let color = textureLoad(picture, place.xy, 0).rgb;
  let difference = (color.br - lumaOf(color)) / (2 * (1 - scope.weights.yx)) + 0.5;
  let bin = vec2u(round(clamp(difference, vec2f(0), vec2f(1)) * f32(LEVELS - 1)));
  count(bin.x, bin.y);
}

@compute @workgroup_size(8, 8) fn countHistogram(@builtin(global_invocation_id) place: vec3u) {
  if (isOutside(place)) { return; }
  count(0, levelOf(lumaOf(textureLoad(picture, place.xy, 0).rgb)));
}

@compute @workgroup_size(64) fn findPeak(@builtin(global_invocation_id) place: vec3u) {
  atomicMax(&bins[PEAK], atomicLoad(&bins[place.x]));
}
`

/**
 * Counts are shown on a logarithmic scale, so rare values stay visible: with a peak of 1000, a
 * count of 30 gives a share of about 0.5, and its square root, about 0.7, is the brightness. A
 * peak of 0 is raised to 1, which avoids dividing by log(1) = 0. The derivatives tell how many
 * bins a pixel spans, two columns for a waveform 256 pixels wide. The vectorscope undoes the
 * scaling of the count to tint each place with its own hue.
 */
export const SCOPE_DRAW_WGSL = /* wgsl */ `
${FULL_SCREEN_WGSL}
${SHARED_WGSL}
@group(0) @binding(0) var<uniform> scope: Scope;
@group(0) @binding(1) var<storage, read> bins: array<u32>;

const BACKGROUND = vec3f(0.012, 0.027, 0.071);

// The largest count of the bins that a pixel covers: a small scope loses no thin trace.
fn largestCount(place: vec2f, span: vec2f) -> f32 {
  let last = vec2i(vec2u(COLUMNS, LEVELS)) - 1;
  let first = clamp(vec2i(floor(place - span / 2)), vec2i(0), last);
  let end = clamp(vec2i(floor(place + span / 2)), vec2i(0), last);
  var largest = 0u;
  for (var column = first.x; column <= end.x; column++) {
    for (var level = first.y; level <= end.y; level++) {
      largest = max(largest, bins[u32(column) * LEVELS + u32(level)]);
    }
  }
  return f32(largest);
}

fn shareOf(count: f32) -> f32 {
  return log(1 + count) / log(1 + f32(max(1, bins[PEAK])));
}

fn brightness(place: vec2f) -> f32 {
  return sqrt(shareOf(largestCount(place, abs(vec2f(dpdx(place.x), dpdy(place.y))))));
}

fn traceOn(color: vec3f, share: f32) -> vec4f {
  return vec4f(mix(BACKGROUND, color, share), 1);
}

@fragment fn drawWaveform(input: VertexOutput) -> @location(0) vec4f {
  let place = vec2f(input.uv.x, 1 - input.uv.y) * vec2f(vec2u(COLUMNS, LEVELS));
  return traceOn(vec3f(0.8, 1, 0.85), brightness(place));
}

@fragment fn drawParade(input: VertexOutput) -> @location(0) vec4f {
  let third = COLUMNS / 3;
  let place = vec2f(input.uv.x, 1 - input.uv.y) * vec2f(vec2u(third * 3, LEVELS));
  var color = vec3f(0.3);
  color[min(u32(place.x) / third, 2)] = 1;
  return traceOn(color, brightness(place));
}

@fragment fn drawVectorscope(input: VertexOutput) -> @location(0) vec4f {
  let place = vec2f(input.uv.x, 1 - input.uv.y);
  let difference = (place - 0.5) * 2 * (1 - scope.weights.yx);
  let green = -(scope.weights.x * difference.y + scope.weights.y * difference.x) /
    (1 - scope.weights.x - scope.weights.y);
  let color = clamp(vec3f(difference.y, green, difference.x) + 0.6, vec3f(0), vec3f(1));
  return traceOn(color, brightness(place * f32(LEVELS)));
}

@fragment fn drawHistogram(input: VertexOutput) -> @location(0) vec4f {
  let level = input.uv.x * f32(LEVELS);
  let height = shareOf(largestCount(vec2f(0, level), vec2f(0, dpdx(level))));
  return traceOn(vec3f(0.18, 0.83, 0.75), select(0.0, 0.35 + 0.65 * height, 1 - input.uv.y < height));
}
`
