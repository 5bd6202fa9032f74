/*
 * Holds two effects on runs of neighbouring pixels whose brightness lies between a low and a high
 * threshold. The streak is a fragment shader: each pixel in the band looks ahead in one direction
 * and takes the brightest or darkest colour it meets before the run, the length or the picture
 * ends. The sort is a compute shader with a workgroup for each line. Its threads first agree where
 * each run begins, then find the place of each pixel, by looking through the run if the longest is
 * short, otherwise by sorting blocks and counting. Pixels outside the band keep their place.
 */
import { fragmentEffect } from '../fragment-effect'
import { packedEffect } from '../packed-effect'
import { numberParam, pixelParam, selectParam } from '../param-specs'

/**
 * Bounds the loop of the streak shader, and with it the texture reads for each pixel, whatever
 * length arrives in the uniforms. The length is clamped to 1 at least and rounded down, so 60.7
 * looks at up to 60 further pixels. The parameter itself ends at 400, so the bound matters only
 * for larger values. It is written into the shader with ".0" behind it and must stay a whole
 * number. A colour replaces the best one only if it ranks strictly higher, so among equals the
 * nearest is kept.
 */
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
  keepsCover: true,
  staysInside: true,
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

/** A workgroup sorts a row or column, in blocks that fit into its memory. */
const SORT_THREADS = 64
/**
 * With 64 threads this makes blocks of 1024 entries. At 8 bytes each they take 8192 bytes of
 * workgroup memory, beside the run starts; twice as many would pass the 16384 bytes that WebGPU
 * grants by default. The product has to stay a power of two, because sortBlock doubles its size up
 * to the block and countBefore halves its step down from it. In block 1 thread 3 reads the pixels
 * from 1024 + 3 * 16 = 1072 to 1087.
 */
const PIXELS_PER_THREAD = 16
/**
 * Lines of up to 8 * 1024 = 8192 pixels fit, the default limit of WebGPU for the side of a
 * texture; a line of 1920 takes two blocks. Each thread keeps its 16 pixels of every block in
 * arrays of its own, 128 in all, since the shared memory holds one block at a time. The blocks are
 * never merged: each is sorted in turn, and a pixel's place is the sum of the entries before it in
 * all of them. Entries past the end of the line sort last and add nothing to that sum.
 */
const MAX_SORT_BLOCKS = 8
/** Up to this length it is faster to look through a run for each of its pixels. */
const SHORT_RUN_PX = 512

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
  // Whether rows or columns are sorted is known to the shader alone.
  compute: { dispatch: (width, height) => [Math.max(width, height), 1, 1] },
  // In the order of the struct Sort. Both indices serve as flags there, so vertical and descending
  // have to remain the second options of their lists. Width and height tell surplus workgroups to
  // stop: sorting the rows of 1920 by 1080 pixels starts 1920 groups, of which 840 return at once.
  // Brightness is compared by the bits of its float, which for numbers from 0 up have the same
  // order as the numbers. Descending inverts both these bits and the index, so that equal pixels
  // are turned round too and the result mirrors the ascending one.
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

const THREADS = ${SORT_THREADS}u;
const PER_THREAD = ${PIXELS_PER_THREAD}u;
const BLOCK = ${SORT_THREADS * PIXELS_PER_THREAD}u;

/**
 * A pixel as it is sorted: where its run begins and its own place share the first number, the second is its brightness.
 * In this order all pixels of a line lie where they belong, as runs follow each other.
 */
var<workgroup> block: array<vec2u, BLOCK>;
var<workgroup> runStarts: array<u32, THREADS>;
var<workgroup> longestRun: u32;

fn isBefore(a: vec2u, b: vec2u) -> bool {
  if (a.x >> 16 != b.x >> 16) { return a.x >> 16 < b.x >> 16; }
  return select(a.x < b.x, a.y < b.y, a.y != b.y);
}

fn pixelAt(line: u32, index: u32) -> vec2u {
  return select(vec2u(index, line), vec2u(line, index), sort.isVertical > 0.5);
}

/** Negative outside the band. */
fn levelAt(line: u32, index: u32) -> f32 {
  let level = luminance(textureLoad(inputTexture, pixelAt(line, index), 0).rgb);
  return select(-1.0, max(level, 0.0), level >= sort.low && level <= sort.high);
}

fn entryOf(runStart: u32, index: u32, level: f32) -> vec2u {
  let isDescending = sort.isDescending > 0.5;
  let key = bitcast<u32>(max(level, 0.0));
  return vec2u((runStart << 16) | select(index, 0xffffu - index, isDescending), select(key, ~key, isDescending));
}

fn placeInRun(line: u32, count: u32, pixel: vec2u) -> u32 {
  let start = pixel.x >> 16;
  var place = start;
  for (var index = start; index < count; index++) {
    let level = levelAt(line, index);
    if (level < 0.0) { break; }
    place += select(0u, 1u, isBefore(entryOf(start, index, level), pixel));
  }
  return place;
}

fn sortBlock(thread: u32) {
  for (var size = 2u; size <= BLOCK; size *= 2u) {
    for (var gap = size / 2u; gap > 0u; gap /= 2u) {
      for (var pair = thread; pair < BLOCK / 2u; pair += THREADS) {
        let low = 2u * pair - (pair & (gap - 1u));
        let a = block[low];
        let b = block[low + gap];
        if (isBefore(b, a) == ((low & size) == 0u)) {
          block[low] = b;
          block[low + gap] = a;
        }
      }
      workgroupBarrier();
    }
  }
}

fn countBefore(pixel: vec2u) -> u32 {
  var count = 0u;
  for (var step = BLOCK / 2u; step > 0u; step /= 2u) {
    if (isBefore(block[count + step - 1u], pixel)) { count += step; }
  }
  return count + select(0u, 1u, isBefore(block[count], pixel));
}

@compute @workgroup_size(${SORT_THREADS}) fn pixelSortHqMain(
  @builtin(workgroup_id) group: vec3u,
  @builtin(local_invocation_index) thread: u32,
) {
  let line = group.x;
  let size = vec2u(vec2f(sort.width, sort.height));
  let isVertical = sort.isVertical > 0.5;
  if (line >= select(size.y, size.x, isVertical)) { return; }
  let count = select(size.x, size.y, isVertical);
  let blocks = min((count + BLOCK - 1u) / BLOCK, ${MAX_SORT_BLOCKS}u);

  var pixels: array<vec2u, ${PIXELS_PER_THREAD * MAX_SORT_BLOCKS}>;
  var reaching = 0u;
  var longest = 0u;
  for (var at = 0u; at < blocks; at++) {
    let first = at * BLOCK + thread * PER_THREAD;
    var runStart = 0u;
    var before = -1.0;
    if (first > 0u && first < count) { before = levelAt(line, first - 1u); }
    for (var offset = 0u; offset < PER_THREAD; offset++) {
      let index = first + offset;
      let slot = at * PER_THREAD + offset;
      // What lies past the end stays behind all others.
      pixels[slot] = vec2u(0xffffffffu);
      if (index >= count) { continue; }
      let level = levelAt(line, index);
      if (level < 0.0 || before < 0.0) { runStart = index; }
      before = level;
      pixels[slot] = entryOf(runStart, index, level);
    }
    runStarts[thread] = runStart;
    workgroupBarrier();
    for (var other = 0u; other < thread; other++) { reaching = max(reaching, runStarts[other]); }
    for (var slot = at * PER_THREAD; slot < (at + 1u) * PER_THREAD; slot++) {
      let pixel = pixels[slot];
      let runStart = max(pixel.x >> 16, reaching);
      pixels[slot].x = (runStart << 16) | (pixel.x & 0xffffu);
      let index = first + slot % PER_THREAD;
      if (index < count) { longest = max(longest, index - runStart + 1u); }
    }
    for (var other = thread; other < THREADS; other++) { reaching = max(reaching, runStarts[other]); }
    workgroupBarrier();
  }

  runStarts[thread] = longest;
  workgroupBarrier();
  if (thread == 0u) {
    for (var other = 0u; other < THREADS; other++) { longest = max(longest, runStarts[other]); }
    longestRun = longest;
  }
  let isShort = workgroupUniformLoad(&longestRun) <= ${SHORT_RUN_PX}u;

  var places: array<u32, ${PIXELS_PER_THREAD * MAX_SORT_BLOCKS}>;
  for (var at = 0u; at < blocks && !isShort; at++) {
    for (var offset = 0u; offset < PER_THREAD; offset++) {
      block[thread * PER_THREAD + offset] = pixels[at * PER_THREAD + offset];
    }
    workgroupBarrier();
    sortBlock(thread);
    for (var slot = 0u; slot < blocks * PER_THREAD; slot++) { places[slot] += countBefore(pixels[slot]); }
    workgroupBarrier();
  }
  for (var slot = 0u; slot < blocks * PER_THREAD; slot++) {
    let index = (slot / PER_THREAD) * BLOCK + thread * PER_THREAD + slot % PER_THREAD;
    if (index >= count) { continue; }
    if (isShort) { places[slot] = placeInRun(line, count, pixels[slot]); }
    textureStore(outputTexture, pixelAt(line, places[slot]), textureLoad(inputTexture, pixelAt(line, index), 0));
  }
}
`,
})
