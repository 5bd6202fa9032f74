import { fragmentEffect } from '../fragment-effect'
import { packedEffect } from '../packed-effect'
import { numberParam, pixelParam, selectParam } from '../param-specs'

const LONGEST_STREAK_PX = 512

/** By the options of the direction. */
const STREAK_STEPS = [
  [1, 0],
  [-1, 0],
  [0, 1],
  [0, -1],
] as const

/** Drags the brightest or darkest colour of each run of pixels along it. */
export const pixelSort = fragmentEffect({
  id: 'gpu-pixel-sort',
  name: 'Pixel Sort (Streak)',
  category: 'stylize',
  params: {
    direction: selectParam('Direction', [
      ['right', 'Right'],
      ['left', 'Left'],
      ['down', 'Down'],
      ['up', 'Up'],
    ]),
    order: selectParam('Carry', [
      ['bright', 'Bright streaks'],
      ['dark', 'Dark streaks'],
    ]),
    low: numberParam('Threshold Low', 0.25, 0, 1, 0.01),
    high: numberParam('Threshold High', 1, 0, 1, 0.01),
    length: { ...pixelParam('Length', 60, 2, 400), animatable: undefined, quality: true },
  },
  entryPoint: 'pixelSortFragment',
  uniforms: [
    ['stepX', (read) => STREAK_STEPS[read.index('direction')]![0]],
    ['stepY', (read) => STREAK_STEPS[read.index('direction')]![1]],
    'low',
    'high',
    'length',
    ['carriesBright', (read) => 1 - read.index('order')],
    'width',
    'height',
  ],
  shader: /* wgsl */ `
fn isInBand(level: f32) -> bool {
  return level >= params.low && level <= params.high;
}

fn rankOf(level: f32) -> f32 {
  return select(-level, level, params.carriesBright > 0.5);
}

@fragment fn pixelSortFragment(input: VertexOutput) -> @location(0) vec4f {
  let source = inputAt(input.uv);
  let level = luminance(source.rgb);
  if (!isInBand(level)) { return source; }
  let pixel = vec2f(params.stepX, params.stepY) / vec2f(params.width, params.height);
  let steps = floor(clamp(params.length, 1.0, ${LONGEST_STREAK_PX}.0));
  var best = source.rgb;
  var bestRank = rankOf(level);
  for (var step = 1.0; step <= steps; step += 1.0) {
    let place = input.uv + pixel * step;
    if (any(place < vec2f(0)) || any(place > vec2f(1))) { break; }
    let color = inputAt(place).rgb;
    let next = luminance(color);
    if (!isInBand(next)) { break; }
    if (rankOf(next) > bestRank) {
      best = color;
      bestRank = rankOf(next);
    }
  }
  return vec4f(best, source.a);
}
`,
})

/** Sorts each run of pixels from end to end. */
export const pixelSortHq = packedEffect({
  id: 'gpu-pixel-sort-hq',
  name: 'Pixel Sort',
  category: 'stylize',
  params: {
    orientation: selectParam('Orientation', [
      ['horizontal', 'Horizontal'],
      ['vertical', 'Vertical'],
    ]),
    order: selectParam('Order', [
      ['ascending', 'Dark → Bright'],
      ['descending', 'Bright → Dark'],
    ]),
    low: numberParam('Threshold Low', 0.25, 0, 1, 0.01),
    high: numberParam('Threshold High', 0.9, 0, 1, 0.01),
  },
  entryPoint: 'pixelSortHqMain',
  compute: { dispatch: (width, height) => [Math.ceil(width / 8), Math.ceil(height / 8), 1] },
  pack: (read, width, height) => [
    read.number('low'),
    read.number('high'),
    read.index('orientation'),
    read.index('order'),
    width,
    height,
  ],
  shader: /* wgsl */ `
struct Sort { low: f32, high: f32, isVertical: f32, isDescending: f32, width: f32, height: f32 }
@group(0) @binding(0) var inputTexture: texture_2d<f32>;
@group(0) @binding(1) var outputTexture: texture_storage_2d<rgba8unorm, write>;
@group(0) @binding(2) var<uniform> sort: Sort;

fn levelAt(pixel: vec2i) -> f32 {
  return luminance(textureLoad(inputTexture, pixel, 0).rgb);
}

fn isInBand(level: f32) -> bool {
  return level >= sort.low && level <= sort.high;
}

/** Every pixel looks up its own place in its run, so no two write to the same one. */
@compute @workgroup_size(8, 8) fn pixelSortHqMain(@builtin(global_invocation_id) id: vec3u) {
  let pixel = vec2i(id.xy);
  let size = vec2i(vec2f(sort.width, sort.height));
  if (any(pixel >= size)) { return; }
  let color = textureLoad(inputTexture, pixel, 0);
  let level = luminance(color.rgb);
  if (!isInBand(level)) {
    textureStore(outputTexture, pixel, color);
    return;
  }
  let isVertical = sort.isVertical > 0.5;
  let step = select(vec2i(1, 0), vec2i(0, 1), isVertical);
  let index = select(pixel.x, pixel.y, isVertical);
  let count = select(size.x, size.y, isVertical);
  var start = index;
  var end = index;
  var rank = 0;
  while (start > 0) {
    let other = levelAt(pixel + step * (start - 1 - index));
    if (!isInBand(other)) { break; }
    rank += select(0, 1, other <= level);
    start--;
  }
  while (end < count - 1) {
    let other = levelAt(pixel + step * (end + 1 - index));
    if (!isInBand(other)) { break; }
    rank += select(0, 1, other < level);
    end++;
  }
  let place = select(start + rank, end - rank, sort.isDescending > 0.5);
  textureStore(outputTexture, pixel + step * (place - index), color);
}
`,
})
