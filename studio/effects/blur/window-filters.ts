import { clamp } from '@/base/clamp'
import { fragmentEffect } from '../fragment-effect'
import type { ParamReader } from '../packed-effect'
import { numberParam, qualityParam } from '../param-specs'

const LARGEST_WINDOW_PX = 6
const LARGEST_SEARCH_PX = 5
/** Strength at 100 %, in units of colour. */
const STRONGEST_DENOISE = 0.25

/** Whole premultiplied pixels; the edge of the frame carries on. */
const WINDOW_WGSL = /* wgsl */ `
fn premultipliedAt(pixel: vec2i) -> vec4f {
  let last = vec2i(textureDimensions(inputTexture)) - 1;
  let color = textureLoad(inputTexture, clamp(pixel, vec2i(0), last), 0);
  return vec4f(color.rgb * color.a, color.a);
}

fn straightened(color: vec4f) -> vec4f {
  if (color.a <= 0.0) { return vec4f(0); }
  return vec4f(clamp(color.rgb / color.a, vec3f(0), vec3f(1)), color.a);
}
`

/** Halves the range in which each channel's median lies until it holds no second 8-bit step. */
const MEDIAN_WGSL = /* wgsl */ `${WINDOW_WGSL}
fn windowMedian(center: vec2i, radius: i32) -> vec4f {
  let side = f32(2 * radius + 1);
  let rank = vec4f((side * side + 1.0) / 2.0);
  var low = vec4f(-1.0 / 1024.0);
  var high = vec4f(1);
  for (var round = 0; round < 10; round++) {
    let middle = (low + high) / 2.0;
    var count = vec4f(0);
    for (var y = -radius; y <= radius; y++) {
      for (var x = -radius; x <= radius; x++) {
        count += select(vec4f(0), vec4f(1), premultipliedAt(center + vec2i(x, y)) <= middle);
      }
    }
    low = select(middle, low, count >= rank);
    high = select(high, middle, count >= rank);
  }
  var median = vec4f(0);
  for (var y = -radius; y <= radius; y++) {
    for (var x = -radius; x <= radius; x++) {
      let color = premultipliedAt(center + vec2i(x, y));
      median = max(median, select(vec4f(0), color, color <= high));
    }
  }
  return median;
}
`

const windowRadiusParam = { ...qualityParam('Radius', 1, 0, LARGEST_WINDOW_PX), unit: 'px' } as const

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
  let difference = abs(premultipliedAt(pixel) - median);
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
@fragment fn denoiseFragment(input: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2i(input.position.xy);
  if (params.strength <= 0.0) { return textureLoad(inputTexture, pixel, 0); }
  var around: array<vec4f, 9>;
  for (var part = 0; part < 9; part++) {
    around[part] = premultipliedAt(pixel + vec2i(part % 3, part / 3) - 1);
  }
  let reach = i32(params.reach);
  var sum = vec4f(0);
  var weights = 0.0;
  for (var y = -reach; y <= reach; y++) {
    for (var x = -reach; x <= reach; x++) {
      let neighbor = pixel + vec2i(x, y);
      var distance = 0.0;
      for (var part = 0; part < 9; part++) {
        let difference = premultipliedAt(neighbor + vec2i(part % 3, part / 3) - 1) - around[part];
        distance += dot(difference, difference);
      }
      let weight = exp(-distance / 36.0 / (params.strength * params.strength));
      sum += weight * premultipliedAt(neighbor);
      weights += weight;
    }
  }
  return straightened(sum / weights);
}
`,
})

function windowRadius(read: ParamReader<string>): number {
  return Math.round(clamp(read.number('radius'), 0, LARGEST_WINDOW_PX))
}
