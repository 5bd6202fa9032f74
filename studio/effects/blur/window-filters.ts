/*
 * Filters a picture by windows of whole pixels: a median, a median limited to specks, and a
 * denoiser. All three fetch premultiplied colours in blocks of two by two and divide by alpha
 * again at the end. Small median windows use WGSL that `sortedMedian` writes while the module
 * loads, larger ones a search by counting. `dustAndScratches` takes the same median but keeps the
 * source where the two differ by no more than the threshold. The denoiser weighs each neighbour by
 * comparing the 3 by 3 pixels around it with those around the centre.
 */
import { clamp } from '@/base/clamp'
import { fragmentEffect } from '../fragment-effect'
import type { ParamReader } from '../packed-effect'
import { numberParam, qualityParam } from '../param-specs'

/**
 * The largest window has 13 by 13 pixels, 169 colours.
 */
const LARGEST_WINDOW_PX = 6
/**
 * A reach of 5 means 121 neighbours for each pixel. The shader moves along a row two pixels at a
 * time and carries the last pair of columns over, so that it needn't be fetched again.
 */
const LARGEST_SEARCH_PX = 5
/** Strength at 100 %, in units of colour. */
const STRONGEST_DENOISE = 0.25

/** Whole premultiplied pixels; the edge of the frame carries on. */
const WINDOW_WGSL = /* wgsl */ `
/** Four at once, with this one at the top left, in the order of a gather. */
fn premultipliedBlock(pixel: vec2i) -> mat4x4f {
  let corner = vec2f(pixel + 1) / vec2f(textureDimensions(inputTexture));
  let alpha = textureGather(3, inputTexture, inputSampler, corner);
  return transpose(mat4x4f(
    textureGather(0, inputTexture, inputSampler, corner) * alpha,
    textureGather(1, inputTexture, inputSampler, corner) * alpha,
    textureGather(2, inputTexture, inputSampler, corner) * alpha,
    alpha,
  ));
}

fn straightened(color: vec4f) -> vec4f {
  if (color.a <= 0.0) { return vec4f(0); }
  return vec4f(clamp(color.rgb / color.a, vec3f(0), vec3f(1)), color.a);
}
`

/** The places in a gather, by row and column. */
const GATHERED = [
  [3, 2],
  [0, 1],
] as const

/**
 * WGSL that returns the median around `center`. Of a little more than half of the colours, the least and the greatest
 * can't be it: they go, the next colour comes in, and so on until one is left. The bits of colours, read as whole
 * numbers, have the same order and are compared several times as fast where the processor draws.
 */
function sortedMedian(radius: number): string {
  const side = 2 * radius + 1
  // `lines` collects the WGSL statements in the order they run, and `waiting` the expression for
  // each colour in the window. Nothing is compared here; this function only writes code.
  const lines: string[] = []
  const waiting: string[] = []
  for (let y = 0; y < side; y++) {
    for (let x = 0; x < side; x++) {
      // Block and pixel are found by halving: at radius 1, x = 2 belongs to column 1, which starts
      // at an offset of 1 from the centre. The window's side is odd, so the last blocks stick out
      // of it; of the 16 colours fetched then, 9 are used.
      const [column, row] = [x >> 1, y >> 1]
      const block = `block${column}${row}`
      // The first pixel of a block writes its fetch, so the name is declared ahead of any line
      // that uses it.
      if (x % 2 === 0 && y % 2 === 0) {
        const offset = `vec2i(${2 * column - radius}, ${2 * row - radius})`
        lines.push(`let ${block} = premultipliedBlock(center + ${offset});`)
      }
      // Comparing the bits as integers keeps the order only as long as no colour is negative.
      waiting.push(`bitcast<vec4i>(${block}[${GATHERED[y % 2]![x % 2]}])`)
    }
  }
  // Takes 5 of 9 colours, or 13 of 25, and leaves 4 or 12 waiting. Each round below adds one and
  // drops two, so exactly one is left when none are waiting.
  const kept = waiting.splice(0, (side ** 2 + 1) / 2)
  // Writes a compare and swap: afterwards `low` names the smaller value and `high` the larger.
  // `min` and `max` work on each channel by itself, so the channels of one pixel may part ways,
  // and the result is a median per channel, alpha included.
  const sort = (low: number, high: number) => {
    const [one, other] = [kept[low], kept[high]]
    // Each call adds one line, so the line count makes names that don't repeat within the
    // function.
    const at = lines.length
    lines.push(`let low${at} = min(${one}, ${other}); let high${at} = max(${one}, ${other});`)
    kept[low] = `low${at}`
    kept[high] = `high${at}`
  }
  // With 6 of 9 colours in hand, the least has 5 above it and the greatest 5 below it, so neither
  // can be the fifth in order. The same holds for the remaining colours in each later round.
  for (const next of waiting) {
    kept.push(next)
    const last = kept.length - 1
    // Pairs slots from the outside in, (0, 5), (1, 4) and (2, 3) for six colours. The least is
    // then in the lower half and the greatest in the upper, so each of the next two loops needs to
    // look through one half only.
    for (let at = 0; at < last - at; at++) sort(at, last - at)
    // With an odd number of colours the middle slot had no partner; `<=` here and `>=` below bring
    // it into both loops.
    for (let at = 1; at <= last - at; at++) sort(0, at)
    for (let at = last - 1; at >= last - at; at--) sort(at, last)
    // By now the greatest is in the last slot and the least in the first, and these two go.
    kept.pop()
    kept.shift()
  }
  return `${lines.join('\n')}\nreturn bitcast<vec4f>(${kept[0]});`
}

/**
 * Both sorted bodies declare names such as `block00`, which the braces around each keep apart. The
 * search starts from a range a little wider than 0 to 1 and cuts it to a quarter five times, to
 * about 0.001, while 8-bit steps are about 0.004 apart. `rank` is the place of the median, 25 of
 * 49 at radius 3. The last loop returns the greatest colour that isn't above the range found, so
 * the result is a colour from the window and not a bound.
 */
const MEDIAN_WGSL = /* wgsl */ `${WINDOW_WGSL}
fn windowMedian(center: vec2i, radius: i32) -> vec4f {
  if (radius == 1) { ${sortedMedian(1)} }
  if (radius == 2) { ${sortedMedian(2)} }
  return searchedMedian(center, radius);
}

/**
 * For windows with too many colours to sort: quarters the range in which each channel's median lies until it holds no
 * second 8-bit step.
 */
fn searchedMedian(center: vec2i, radius: i32) -> vec4f {
  let rank = vec4f(f32(2 * radius * (radius + 1) + 1));
  var low = vec4f(-1.0 / 1024.0);
  var part = 1.0 - low.x;
  for (var round = 0; round < 5; round++) {
    part /= 4.0;
    var first = vec4f(0);
    var second = vec4f(0);
    var third = vec4f(0);
    for (var place = vec2i(-radius); place.y <= radius; place = nextBlock(place, radius)) {
      let block = windowBlock(center, place, radius);
      first += countUpTo(low + part, block);
      second += countUpTo(low + 2.0 * part, block);
      third += countUpTo(low + 3.0 * part, block);
    }
    low += part * (vec4f(first < rank) + vec4f(second < rank) + vec4f(third < rank));
  }
  var median = vec4f(0);
  for (var place = vec2i(-radius); place.y <= radius; place = nextBlock(place, radius)) {
    let block = windowBlock(center, place, radius);
    median = max(median, max(upTo(low + part, block[0]), upTo(low + part, block[1])));
    median = max(median, max(upTo(low + part, block[2]), upTo(low + part, block[3])));
  }
  return median;
}

fn upTo(limit: vec4f, color: vec4f) -> vec4f {
  return select(vec4f(0), color, color <= limit);
}

fn nextBlock(place: vec2i, radius: i32) -> vec2i {
  return select(place + vec2i(2, 0), vec2i(-radius, place.y + 2), place.x == radius);
}

/** What lies beyond the window is brighter than any median. */
fn windowBlock(center: vec2i, place: vec2i, radius: i32) -> mat4x4f {
  let beyond = 2.0 * vec2f(place == vec2i(radius));
  let right = vec4f(beyond.x);
  let below = vec4f(beyond.y);
  return premultipliedBlock(center + place) + mat4x4f(below, right + below, right, vec4f(0));
}

fn countUpTo(limit: vec4f, block: mat4x4f) -> vec4f {
  return step(block[0], limit) + step(block[1], limit) + step(block[2], limit) + step(block[3], limit);
}
`

/**
 * A radius of 0 is allowed and makes both shaders return the pixel untouched.
 */
const windowRadiusParam = { ...qualityParam('Radius', 1, 0, LARGEST_WINDOW_PX), unit: 'px' } as const

/**
 * The alpha is filtered too, so a pixel whose median alpha is 0 comes out fully transparent.
 */
export const median = fragmentEffect({
  id: 'gpu-median',
  name: 'Median',
  category: 'blur',
  keepsCover: true,
  staysInside: true,
  params: { radius: windowRadiusParam },
  entryPoint: 'medianFragment',
  uniforms: [['radius', windowRadius]],
  shader: /* wgsl */ `${MEDIAN_WGSL}
@fragment fn medianFragment(input: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2i(input.position.xy);
  if (params.radius < 1.0) { return textureLoad(inputTexture, pixel, 0); }
  return straightened(windowMedian(pixel, i32(params.radius)));
}
`,
})

/** Takes out specks that stand out from what surrounds them and leaves the rest sharp. */
export const dustAndScratches = fragmentEffect({
  id: 'gpu-dust-and-scratches',
  name: 'Dust & Scratches',
  category: 'blur',
  keepsCover: true,
  staysInside: true,
  params: { radius: windowRadiusParam, threshold: numberParam('Threshold', 0, 0, 255) },
  entryPoint: 'dustAndScratchesFragment',
  uniforms: [
    ['radius', windowRadius],
    ['threshold', (read) => read.limited('threshold') / 255],
  ],
  shader: /* wgsl */ `${MEDIAN_WGSL}
@fragment fn dustAndScratchesFragment(input: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2i(input.position.xy);
  let source = textureLoad(inputTexture, pixel, 0);
  if (params.radius < 1.0) { return source; }
  let median = windowMedian(pixel, i32(params.radius));
  let difference = abs(vec4f(source.rgb * source.a, source.a) - median);
  let largest = max(max(difference.r, difference.g), max(difference.b, difference.a));
  if (largest <= params.threshold) { return source; }
  return straightened(median);
}
`,
})

/** Averages neighbours whose surroundings look alike, so that noise goes and texture stays. */
export const denoise = fragmentEffect({
  id: 'gpu-denoise',
  name: 'Denoise',
  category: 'blur',
  keepsCover: true,
  params: {
    strength: numberParam('Strength', 30, 0, 100),
    searchRadius: { ...qualityParam('Search Radius', 3, 1, LARGEST_SEARCH_PX), unit: 'px' },
  },
  entryPoint: 'denoiseFragment',
  uniforms: [
    ['strength', (read) => read.share('strength') * STRONGEST_DENOISE],
    ['reach', (read) => Math.round(clamp(read.number('searchRadius'), 1, LARGEST_SEARCH_PX))],
  ],
  shader: /* wgsl */ `${WINDOW_WGSL}
/** Two columns beside each other, of three pixels each. */
struct Columns { left: mat3x4f, right: mat3x4f }

fn columnsAt(pixel: vec2i) -> Columns {
  let upper = premultipliedBlock(pixel);
  let lower = premultipliedBlock(pixel + vec2i(0, 2));
  return Columns(mat3x4f(upper[3], upper[0], lower[3]), mat3x4f(upper[2], upper[1], lower[2]));
}

/** The weight of a neighbour whose surroundings differ by these columns. */
fn likeness(left: mat3x4f, middle: mat3x4f, right: mat3x4f) -> f32 {
  let distance = squared(left) + squared(middle) + squared(right);
  return exp(-distance / 36.0 / (params.strength * params.strength));
}

fn squared(column: mat3x4f) -> f32 {
  return dot(column[0], column[0]) + dot(column[1], column[1]) + dot(column[2], column[2]);
}

@fragment fn denoiseFragment(input: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2i(input.position.xy);
  if (params.strength <= 0.0) { return textureLoad(inputTexture, pixel, 0); }
  let before = columnsAt(pixel - 1);
  let after = columnsAt(pixel + vec2i(1, -1));
  let around = array(before.left, before.right, after.left);
  let reach = i32(params.reach);
  var sum = vec4f(0);
  var weights = 0.0;
  for (var y = -reach; y <= reach; y++) {
    var last = columnsAt(pixel + vec2i(-reach, y) - 1);
    for (var x = -reach; x <= reach; x += 2) {
      let next = columnsAt(pixel + vec2i(x + 1, y - 1));
      let weight = likeness(last.left - around[0], last.right - around[1], next.left - around[2]);
      sum += weight * last.right[1];
      weights += weight;
      if (x < reach) {
        let weight = likeness(last.right - around[0], next.left - around[1], next.right - around[2]);
        sum += weight * next.left[1];
        weights += weight;
      }
      last = next;
    }
  }
  return straightened(sum / weights);
}
`,
})

function windowRadius(read: ParamReader<string>): number {
  // The shader converts this to an integer and picks its method by comparing with 1 and 2, so it
  // has to be whole: 2.6 becomes 3, 40 becomes 6, and anything below 0.5 becomes 0.
  return Math.round(clamp(read.number('radius'), 0, LARGEST_WINDOW_PX))
}
