import { clamp } from '@/base/clamp'
import type { GpuEffectDefinition } from '@/document/records'
import { finiteOr } from '../packing'
import { numberParam, pixelParam } from '../param-specs'

/**
 * Lets the matte follow the edges of the picture, down to hair: around each pixel the first pass fits the alpha
 * as a linear function of the colour, and the second one averages what the fits around a pixel say of it.
 */
export const refineEdge: GpuEffectDefinition = {
  id: 'gpu-refine-edge',
  name: 'Refine Edge',
  category: 'keying',
  params: {
    radius: pixelParam('Radius', 4, 1, 16, 0.5),
    smoothing: numberParam('Smoothing', 25, 0, 100),
  },
  entryPoint: 'refineEdgeFragment',
  uniformSize: 16,
  readsInput: true,
  passes: () => 2,
  packUniforms({ radius, smoothing }, _width, _height, _timeSeconds, pass = 0) {
    return new Float32Array([
      Math.round(clamp(finiteOr(radius, 4), 0, 16)),
      10 ** (-5 + (4 * clamp(finiteOr(smoothing, 25), 0, 100)) / 100),
      pass === 0 ? 1 : 0,
      0,
    ])
  },
  shader: /* wgsl */ `
struct Refinement { radius: f32, regularizer: f32, isFit: f32 }
@group(0) @binding(1) var inputTexture: texture_2d<f32>;
@group(0) @binding(2) var<uniform> refinement: Refinement;
@group(0) @binding(4) var effectInput: texture_2d<f32>;

/** The part of the window around a pixel that lies in the frame. */
struct Window { first: vec2i, last: vec2i, count: f32 }

fn windowAround(pixel: vec2i) -> Window {
  let reach = vec2i(i32(refinement.radius));
  let first = max(pixel - reach, vec2i(0));
  let last = min(pixel + reach, vec2i(textureDimensions(effectInput)) - 1);
  let size = last - first + 1;
  return Window(first, last, f32(size.x * size.y));
}

fn fitAt(pixel: vec2i) -> vec4f {
  let center = textureLoad(effectInput, pixel, 0).rgb;
  let window = windowAround(pixel);
  var colors = vec3f(0);
  var squares = vec3f(0);
  /** Red with green, red with blue, green with blue. */
  var products = vec3f(0);
  var alphas = 0.0;
  var colorAlphas = vec3f(0);
  for (var y = window.first.y; y <= window.last.y; y++) {
    for (var x = window.first.x; x <= window.last.x; x++) {
      let texel = textureLoad(effectInput, vec2i(x, y), 0);
      let color = texel.rgb - center;
      colors += color;
      squares += color * color;
      products += color.rrg * color.gbb;
      alphas += texel.a;
      colorAlphas += color * texel.a;
    }
  }
  let meanColor = colors / window.count;
  let meanAlpha = alphas / window.count;
  let covariance = colorAlphas / window.count - meanColor * meanAlpha;
  let diagonal = squares / window.count - meanColor * meanColor + refinement.regularizer;
  let mixed = products / window.count - meanColor.rrg * meanColor.gbb;
  let slope = solveSymmetric(diagonal, mixed, covariance);
  return vec4f(slope, meanAlpha - dot(slope, meanColor));
}

/** By an LDL factorisation, which stays stable where a window holds only two colours. */
fn solveSymmetric(diagonal: vec3f, mixed: vec3f, right: vec3f) -> vec3f {
  let l10 = mixed.x / diagonal.x;
  let l20 = mixed.y / diagonal.x;
  let d1 = diagonal.y - l10 * mixed.x;
  let l21 = (mixed.z - l20 * mixed.x) / d1;
  let d2 = diagonal.z - l20 * mixed.y - l21 * l21 * d1;
  let y1 = right.y - l10 * right.x;
  let y2 = right.z - l20 * right.x - l21 * y1;
  let z = y2 / d2;
  let y = y1 / d1 - l21 * z;
  return vec3f(right.x / diagonal.x - l10 * y - l20 * z, y, z);
}

@fragment fn refineEdgeFragment(input: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2i(input.position.xy);
  if (refinement.isFit > 0.5) { return fitAt(pixel); }
  let color = textureLoad(effectInput, pixel, 0).rgb;
  let window = windowAround(pixel);
  var sum = 0.0;
  for (var y = window.first.y; y <= window.last.y; y++) {
    for (var x = window.first.x; x <= window.last.x; x++) {
      let fit = textureLoad(inputTexture, vec2i(x, y), 0);
      sum += dot(fit.rgb, color - textureLoad(effectInput, vec2i(x, y), 0).rgb) + fit.a;
    }
  }
  return vec4f(color, clamp(sum / window.count, 0.0, 1.0));
}
`,
}
