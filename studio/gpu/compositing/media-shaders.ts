/*
 * Shader texts that place a picture on the output, halve it, blend two layers and prepare masks,
 * each built on the shared full-screen part. Placing works backwards: an output pixel is carried
 * to a point of the layer, and the screen derivatives of that point give the area the pixel covers
 * there. These derivatives come before the early return because WGSL wants them in uniform control
 * flow. Covers of edges, feather, corners, opacity and mask multiply into one factor. The picture
 * is sampled premultiplied, with cubic weights when enlarged and several taps in a smaller copy
 * when reduced, and asWanted divides by alpha last.
 */
import { FULL_SCREEN_WGSL } from '../full-screen'
import { COMPOSITE_WGSL } from './blend-shader'
import { LEAST_REDUCTION, REACH, REACH_OF_PAIRS } from './picture-sharpness'

/** Places a picture: each output pixel is carried back through rotation, flips and corner pin. */
export const MEDIA_RENDER_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}
struct Media {
  outputSize: vec2f,
  sourceSize: vec2f,
  sourceRect: vec4f,
  destRect: vec4f,
  opacity: f32,
  rotation: f32,
  flip: vec2f,
  transformRect: vec4f,
  feather: vec4f, // left, right, top, bottom
  cornerRadius: f32,
  hasCornerPin: f32,
  hasMask: f32,
  maskInvert: f32,
  pinOrigin: vec2f,
  pinSize: vec2f,
  pinRow0: vec3f,
  outputPremultiplied: f32,
  pinRow1: vec3f,
  sourcePremultiplied: f32,
  pinRow2: vec3f,
  maskLuma: f32,
}

const MAX_TAPS = 8.0;
const LEAST_TEXELS = ${LEAST_REDUCTION};
const REACH = ${REACH};
const REACH_OF_SAMPLER = ${REACH_OF_PAIRS};

@group(0) @binding(0) var linearSampler: sampler;
@group(0) @binding(1) var picture: texture_2d<f32>;
@group(0) @binding(2) var<uniform> media: Media;
@group(0) @binding(3) var maskTexture: texture_2d<f32>;

fn toLayerPoint(position: vec2f) -> vec3f {
  let center = media.transformRect.xy + media.transformRect.zw * 0.5;
  let offset = position - center;
  let turn = vec2f(cos(media.rotation), sin(media.rotation));
  let upright = vec2f(dot(offset, turn), dot(offset, vec2f(-turn.y, turn.x))) * media.flip;
  let point = center + upright;
  if (media.hasCornerPin == 0.0) { return vec3f(point, 1); }
  let corner = vec3f(point - media.pinOrigin, 1);
  let divisor = dot(media.pinRow2, corner);
  let flat = vec2f(dot(media.pinRow0, corner), dot(media.pinRow1, corner));
  return vec3f(media.pinOrigin + flat / select(divisor, 0.000001, abs(divisor) < 0.000001), divisor);
}

/** How much of a pixel lies between two edges. */
fn edgeCover(point: vec2f, footprint: vec2f, low: vec2f, high: vec2f) -> f32 {
  let half = footprint * 0.5;
  let overlap = (min(point + half, high) - max(point - half, low)) / footprint;
  let cover = clamp(overlap, vec2f(0), vec2f(1));
  return cover.x * cover.y;
}

fn roundedCover(point: vec2f, footprint: f32) -> f32 {
  let half = media.transformRect.zw * 0.5;
  let radius = min(media.cornerRadius, min(half.x, half.y));
  let offset = abs(point - media.transformRect.xy - half) - half + radius;
  let distance = length(max(offset, vec2f(0))) + min(max(offset.x, offset.y), 0.0) - radius;
  return clamp(0.5 - distance / footprint, 0.0, 1.0);
}

fn featherCover(point: vec2f) -> f32 {
  let low = media.destRect.xy;
  let high = low + media.destRect.zw;
  let inside = vec4f(point.x - low.x, high.x - point.x, point.y - low.y, high.y - point.y);
  let ramps = select(vec4f(1), clamp(inside / max(media.feather, vec4f(0.0001)), vec4f(0), vec4f(1)),
    media.feather > vec4f(0));
  return ramps.x * ramps.y * ramps.z * ramps.w;
}

fn premultiplied(color: vec4f) -> vec4f {
  return vec4f(color.rgb * select(color.a, 1.0, media.sourcePremultiplied == 1.0), color.a);
}

/** As 2D canvases enlarge a picture. */
fn cubicWeights(at: f32) -> vec4f {
  let far = vec4f(1.0 + at, at, 1.0 - at, 2.0 - at);
  let inner = (7.0 * far * far * far - 12.0 * far * far + 16.0 / 3.0) / 6.0;
  let outer = (-7.0 / 3.0 * far * far * far + 12.0 * far * far - 20.0 * far + 32.0 / 3.0) / 6.0;
  return select(outer, inner, far < vec4f(1));
}

fn enlargedPicture(middle: vec2f) -> vec4f {
  // Rounding may carry the rectangle over an edge, where texels come from the opposite one.
  let last = vec2i(textureDimensions(picture)) - 1;
  let low = clamp(vec2i(floor(media.sourceRect.xy)), vec2i(0), last);
  let high = clamp(vec2i(ceil(media.sourceRect.xy + media.sourceRect.zw)) - 1, low, last);
  let first = floor(middle - 0.5);
  let across = cubicWeights(middle.x - 0.5 - first.x);
  let down = cubicWeights(middle.y - 0.5 - first.y);
  var sum = vec4f(0);
  for (var row = 0; row < 4; row++) {
    for (var column = 0; column < 4; column++) {
      let texel = clamp(vec2i(first) + vec2i(column - 1, row - 1), low, high);
      sum += premultiplied(textureLoad(picture, texel, 0)) * across[column] * down[row];
    }
  }
  let alpha = clamp(sum.a, 0.0, 1.0);
  return vec4f(clamp(sum.rgb, vec3f(0), vec3f(alpha)), alpha);
}

/** Premultiplied. A picture made smaller is averaged over all texels of a pixel, so that it doesn't flicker. */
fn samplePicture(point: vec2f, footprint: vec2f) -> vec4f {
  let scale = media.sourceRect.zw / media.destRect.zw;
  let middle = media.sourceRect.xy + (point - media.destRect.xy) * scale;
  let extent = footprint * abs(scale);
  if (max(extent.x, extent.y) < 0.99) { return enlargedPicture(middle); }
  let reduction = min(extent.x, extent.y) / LEAST_TEXELS;
  let level = clamp(floor(log2(reduction + 0.001)), 0.0, f32(textureNumLevels(picture) - 1));
  let texelSize = exp2(level);
  let texels = extent / texelSize;
  let reachOfLevel = (1.0 - 1.0 / (texelSize * texelSize)) / 12.0;
  let reach = max(REACH * texels * texels - REACH_OF_SAMPLER - reachOfLevel, vec2f(0));
  // As many as lie no further apart than texels.
  let taps = min(ceil(sqrt(12.0 * reach + 1.0)), vec2f(MAX_TAPS));
  let spread = texelSize * sqrt(12.0 * reach / max(taps * taps - 1.0, vec2f(1)));
  let low = media.sourceRect.xy + 0.5 * texelSize;
  let high = max(low, media.sourceRect.xy + media.sourceRect.zw - 0.5 * texelSize);
  // Of sides that aren't even, a smaller copy lacks the last texel.
  let sizeOfLevel = vec2f(textureDimensions(picture, i32(level))) * texelSize;
  let size = media.sourceSize * sizeOfLevel / vec2f(textureDimensions(picture));
  var sum = vec4f(0);
  for (var row = 0.5; row < taps.y; row += 1.0) {
    for (var column = 0.5; column < taps.x; column += 1.0) {
      let texel = clamp(middle + (vec2f(column, row) - taps * 0.5) * spread, low, high);
      sum += premultiplied(textureSampleLevel(picture, linearSampler, texel / size, level));
    }
  }
  return sum / (taps.x * taps.y);
}

fn maskCover(position: vec2f) -> f32 {
  if (media.hasMask == 0.0) { return 1.0; }
  let color = textureSampleLevel(maskTexture, linearSampler, position / media.outputSize, 0);
  let mask = color.a * select(1.0, dot(color.rgb, vec3f(0.3, 0.59, 0.11)), media.maskLuma == 1.0);
  return select(mask, 1.0 - mask, media.maskInvert == 1.0);
}

fn asWanted(color: vec4f) -> vec4f {
  if (media.outputPremultiplied == 1.0) { return color; }
  return select(vec4f(color.rgb / max(color.a, 0.00001), color.a), vec4f(0), color.a <= 0.00001);
}

/** For a picture that lies on the output pixel by pixel, which spares software most of the work. */
@fragment fn alignedFragment(in: VertexOutput) -> @location(0) vec4f {
  let color = premultiplied(textureLoad(picture, vec2i(in.position.xy), 0));
  return asWanted(color * media.opacity * maskCover(in.position.xy));
}

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let placed = toLayerPoint(in.position.xy);
  let point = placed.xy;
  let right = dpdx(point);
  let down = dpdy(point);
  let footprint = max(abs(right) + abs(down), vec2f(0.0001));
  var cover = edgeCover(point, footprint, media.destRect.xy, media.destRect.xy + media.destRect.zw);
  if (placed.z <= 0.0 || cover <= 0.0) { return vec4f(0); }
  cover *= featherCover(point) * media.opacity;
  if (media.cornerRadius > 0.0) { cover *= roundedCover(point, max(footprint.x, footprint.y)); }
  cover *= maskCover(in.position.xy);
  return asWanted(samplePicture(point, sqrt(right * right + down * down)) * cover);
}
`

/** Of straight colour, so that transparent texels tint nothing. */
export const HALVE_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}
@group(0) @binding(0) var picture: texture_2d<f32>;

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let last = vec2i(textureDimensions(picture)) - 1;
  var sum = vec4f(0);
  for (var at = 0; at < 4; at++) {
    let color = textureLoad(picture, min(vec2i(in.position.xy) * 2 + vec2i(at & 1, at >> 1), last), 0);
    sum += vec4f(color.rgb * color.a, color.a);
  }
  return select(vec4f(0), vec4f(sum.rgb / max(sum.a, 0.00001), sum.a / 4.0), sum.a > 0.0);
}
`

/**
 * The opacity scales only the alpha handed on as the cover of the top layer, not its colour: a top
 * alpha of 0.5 at opacity 0.5 arrives as 0.25 beside the unchanged rgb. Both textures are read at
 * the same uv, so each is stretched over the whole target whatever its size. The uniform holds
 * three values of four bytes: opacity at byte 0 as a float, mode at 4 and seed at 8 as unsigned
 * integers, so those two must be written as integer bits. Writing the mode as the float 1.0 would
 * select number 1065353216.
 */
export const MEDIA_BLEND_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}${COMPOSITE_WGSL}
struct Blend {
  opacity: f32,
  mode: u32,
  seed: u32,
}

@group(0) @binding(0) var linearSampler: sampler;
@group(0) @binding(1) var baseTexture: texture_2d<f32>;
@group(0) @binding(2) var topTexture: texture_2d<f32>;
@group(0) @binding(3) var<uniform> blend: Blend;

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let base = textureSampleLevel(baseTexture, linearSampler, in.uv, 0);
  let top = textureSampleLevel(topTexture, linearSampler, in.uv, 0);
  return compositeBlendSourceOver(
    base, top, top.a * blend.opacity, 1.0, blend.mode, compositeLuma(top.rgb),
    vec2u(in.position.xy), blend.seed,
  );
}
`

/** Shows only what both masks let through. */
export const MASK_COMBINE_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}
@group(0) @binding(0) var linearSampler: sampler;
@group(0) @binding(1) var firstMask: texture_2d<f32>;
@group(0) @binding(2) var secondMask: texture_2d<f32>;
@group(0) @binding(3) var<uniform> inverted: vec4f;

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let first = textureSampleLevel(firstMask, linearSampler, in.uv, 0).a;
  let second = textureSampleLevel(secondMask, linearSampler, in.uv, 0).a;
  return vec4f(1, 1, 1, mix(first, 1.0 - first, inverted.x) * mix(second, 1.0 - second, inverted.y));
}
`

/**
 * Luma is multiplied by alpha, so a transparent texel counts as black: luma 0.8 at alpha 0.5 gives
 * 0.4, and 0.6 when inverted.x is 1. The clamp comes before the inversion, since colours brighter
 * than 1 would otherwise turn negative there. The result goes into all four channels, which is
 * white premultiplied by the matte, so a reader of alpha and a reader of premultiplied colour get
 * the same value. Texels are loaded by pixel position without scaling, so the matte has to be as
 * large as the target. Inverted.x is a mix share and has to be 0 or 1 for a plain choice.
 */
export const LUMA_MATTE_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}${COMPOSITE_WGSL}
@group(0) @binding(0) var matte: texture_2d<f32>;
@group(0) @binding(1) var<uniform> inverted: vec4f;

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(matte, vec2u(in.position.xy), 0);
  let luma = clamp(compositeLuma(color.rgb) * color.a, 0.0, 1.0);
  return vec4f(mix(luma, 1.0 - luma, inverted.x));
}
`
