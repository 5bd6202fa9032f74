/*
 * Holds WGSL sources put together from shared text. The video and depth shaders load straight
 * texels, make them premultiplied and, if asked, linear, calculate on that and encode the result
 * again. In the depth source, tileRadius feeds tileReach, gatherBlur uses that reach to choose its
 * taps, and fragmentMain evens out the gathered light. The time shader has its own uniforms and
 * stays in the encoded colour, premultiplying what it picked. The order of the struct members
 * fixes the byte offsets that the TypeScript writers use, so a change on one side needs the same
 * on the other.
 */
import { FULL_SCREEN_WGSL } from '../full-screen'
import { LIGHT_TRANSFER_WGSL } from '../light-transfer'

/** What frame passes begin their uniforms with, and how they read and write pictures by it. */
export const FRAME_HEAD_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}${LIGHT_TRANSFER_WGSL}
struct FrameHead {
  matteColor: vec3f,
  weight: f32,
  matted: u32,
  linear: u32,
  maxLight: f32,
  passOption: u32,
}

/** A straight texel as premultiplied colour, in linear light when the frame composes so. */
fn readColor(texel: vec4f, head: FrameHead) -> vec4f {
  var color = texel.rgb;
  if (head.matted == 1u && texel.a > 0.0) {
    color = clamp((color - head.matteColor * (1.0 - texel.a)) / texel.a, vec3f(0), vec3f(1));
  }
  if (head.linear == 1u) { color = hdrDecode(color, head.maxLight); }
  return vec4f(color * texel.a, texel.a);
}

fn writeColor(color: vec4f, head: FrameHead) -> vec4f {
  if (color.a <= 0.0) { return vec4f(0); }
  if (head.linear == 0u) { return color; }
  return vec4f(hdrEncode(color.rgb / color.a, head.maxLight) * color.a, color.a);
}
`

/**
 * Mixing premultiplied colours keeps the hidden colour of a transparent pixel out: opaque white
 * and a fully transparent pixel at weight 0.25 give white at 75% alpha. The matte is undone before
 * that: a texel of 0.75 with alpha 0.5 over a white matte is (0.75 − 0.5) / 0.5 = 0.5,
 * premultiplied 0.25. Alpha 0 skips this division, and writeColor returns zeros for it before its
 * own. With linear on, the weight applies to light instead of encoded values, and writeColor
 * divides by alpha before encoding, because the curve isn't linear and must see the straight
 * colour.
 */
export const VIDEO_FRAME_WGSL = /* wgsl */ `${FRAME_HEAD_WGSL}
@group(0) @binding(0) var earlier: texture_2d<f32>;
@group(0) @binding(1) var later: texture_2d<f32>;
@group(0) @binding(2) var<uniform> head: FrameHead;

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2u(in.position.xy);
  let first = readColor(textureLoad(earlier, pixel, 0), head);
  let second = readColor(textureLoad(later, pixel, 0), head);
  return writeColor(mix(first, second, head.weight), head);
}
`

/**
 * Also pasted into the shader as TILE, so code that sizes the tile texture must use this constant
 * and round up: 1920 × 1080 needs 60 × 34 texels, the last row covering just 24 px, which
 * tileRadius handles by stopping at the edge of the depth map. The side also sets how far
 * tileReach looks. For an amount of 40 px it visits ceil(40 / 32) = 2 tiles each way; a tile two
 * steps off leaves a gap of 32 px, so a radius of 40 there counts and one of 30 doesn't.
 */
export const DEPTH_TILE_PX = 32

/**
 * The gather reads each pixel within about 4 px, then spreads 80 taps over the remaining ring,
 * weighted by the area they stand for: a reach of 20 leaves 20.5² − 4.5² = 400, so a tap counts
 * for about 15.7 px. A tap farther away than the centre is held to the centre's radius, which
 * keeps a blurred background from spilling over a sharp foreground. In evenLight the centre passes
 * its own test, so the total can't be zero. Fog starts below the focus: at focus 0.5, range 0.2
 * and amount 0.8, depth 0.4 becomes 40% fog.
 */
export const DEPTH_EFFECT_WGSL = /* wgsl */ `${FRAME_HEAD_WGSL}
struct DepthEffect {
  head: FrameHead, // its option is the mode: blur, fog, matte
  focus: f32,
  range: f32,
  amount: f32,
  invert: u32,
  color: vec4f,
}

const NEAR_PX = 4;
const FAR_TAPS = 80;
const TURN = 6.2831853;
const GOLDEN_ANGLE = 2.39996323;
/** px along a side of the squares whose blur is known as a whole. */
const TILE = ${DEPTH_TILE_PX};

@group(0) @binding(0) var picture: texture_2d<f32>;
@group(0) @binding(1) var depthMap: texture_2d<f32>;
@group(0) @binding(2) var<uniform> effect: DepthEffect;
@group(0) @binding(3) var tiles: texture_2d<f32>;

fn depthAt(pixel: vec2i) -> f32 { return textureLoad(depthMap, pixel, 0).r; }

fn colorAt(pixel: vec2i) -> vec4f { return readColor(textureLoad(picture, pixel, 0), effect.head); }

/** In pixels; sharp within the range of the focus, full at the farthest depth from it. */
fn blurRadius(depth: f32) -> f32 {
  let span = max(effect.focus, 1.0 - effect.focus) - effect.range;
  return effect.amount * clamp((abs(depth - effect.focus) - effect.range) / max(span, 0.001), 0.0, 1.0);
}

/** The largest radius in each tile. */
@fragment fn tileRadius(in: VertexOutput) -> @location(0) vec4f {
  let first = vec2i(in.position.xy) * TILE;
  let end = min(first + TILE, vec2i(textureDimensions(depthMap)));
  var radius = 0.0;
  for (var y = first.y; y < end.y; y++) {
    for (var x = first.x; x < end.x; x++) { radius = max(radius, blurRadius(depthAt(vec2i(x, y)))); }
  }
  return vec4f(radius);
}

/** The largest radius that reaches into each tile, its own or that of a neighbour. */
@fragment fn tileReach(in: VertexOutput) -> @location(0) vec4f {
  let tile = vec2i(in.position.xy);
  let last = vec2i(textureDimensions(tiles)) - 1;
  let way = i32(ceil(effect.amount / f32(TILE)));
  let first = max(tile - way, vec2i(0));
  let end = min(tile + way, last);
  var reach = 0.0;
  for (var y = first.y; y <= end.y; y++) {
    for (var x = first.x; x <= end.x; x++) {
      let radius = textureLoad(tiles, vec2i(x, y), 0).r;
      let gap = vec2f(max(abs(vec2i(x, y) - tile) - 1, vec2i(0)) * TILE);
      if (radius >= length(gap)) { reach = max(reach, radius); }
    }
  }
  return vec4f(reach);
}

/** Half the side of the square over which the last pass evens out the light of a place. */
fn evenedWay(radius: f32) -> i32 {
  return i32(clamp(radius / 4.0 + 0.6, 0.0, 4.0));
}

/** A neighbour counts as far as its own blur reaches, so that sharp things don't smear outwards. */
fn tapWeight(place: vec2i, distance: f32, depth: f32, radius: f32) -> f32 {
  let tapDepth = depthAt(place);
  var tapRadius = blurRadius(tapDepth);
  if (tapDepth < depth) { tapRadius = min(tapRadius, radius); }
  return clamp(tapRadius - distance + 1.0, 0.0, 1.0) * clamp(tapRadius, 0.0, 1.0);
}

/** Every pixel nearby, and taps that stand for the rest of the disc. */
@fragment fn gatherBlur(in: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2i(in.position.xy);
  var sum = colorAt(pixel);
  let reach = textureLoad(tiles, pixel / TILE, 0).r;
  if (reach < 0.5) { return sum; }
  let depth = depthAt(pixel);
  let radius = blurRadius(depth);
  let last = vec2i(textureDimensions(picture)) - 1;
  var total = 1.0;
  let near = min(i32(ceil(reach)), NEAR_PX);
  for (var y = -near; y <= near; y++) {
    for (var x = -near; x <= near; x++) {
      let distance = length(vec2f(vec2i(x, y)));
      if (distance == 0.0 || distance > f32(near) + 0.5) { continue; }
      let place = clamp(pixel + vec2i(x, y), vec2i(0), last);
      let weight = tapWeight(place, distance, depth, radius);
      sum += colorAt(place) * weight;
      total += weight;
    }
  }
  let inner = pow(f32(NEAR_PX) + 0.5, 2.0);
  let rest = pow(reach + 0.5, 2.0) - inner;
  if (rest <= 0.0) { return sum / total; }
  // All pixels of the square that the last pass evens out turn their taps by another part of the circle.
  let side = 2 * evenedWay(radius) + 1;
  let turn = TURN * f32(pixel.x % side + side * (pixel.y % side)) / f32(side * side);
  let area = 3.14159265 * rest / f32(FAR_TAPS);
  for (var tap = 0; tap < FAR_TAPS; tap++) {
    let distance = sqrt(inner + rest * (f32(tap) + 0.5) / f32(FAR_TAPS));
    let angle = f32(tap) * GOLDEN_ANGLE + turn;
    let place = clamp(pixel + vec2i(round(distance * vec2f(cos(angle), sin(angle)))), vec2i(0), last);
    let weight = area * tapWeight(place, distance, depth, radius);
    sum += colorAt(place) * weight;
    total += weight;
  }
  return sum / total;
}

/** The mean of the gathered light around a blurred place, without what is sharper. */
fn evenLight(pixel: vec2i) -> vec4f {
  let radius = blurRadius(depthAt(pixel));
  let way = evenedWay(radius);
  let last = vec2i(textureDimensions(picture)) - 1;
  var sum = vec4f(0);
  var total = 0.0;
  for (var y = -way; y <= way; y++) {
    for (var x = -way; x <= way; x++) {
      let place = clamp(pixel + vec2i(x, y), vec2i(0), last);
      let weight = select(0.0, 1.0, blurRadius(depthAt(place)) >= 0.5 * radius);
      sum += textureLoad(picture, place, 0) * weight;
      total += weight;
    }
  }
  return sum / total;
}

/** For a blur, the picture holds the gathered light. */
@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2i(in.position.xy);
  if (effect.head.passOption == 0u) { return writeColor(evenLight(pixel), effect.head); }
  let color = colorAt(pixel);
  let depth = depthAt(pixel);
  if (effect.head.passOption == 1u) {
    let thickness = effect.amount * clamp((effect.focus - depth) / max(effect.range, 0.001), 0.0, 1.0);
    let fog = readColor(effect.color, effect.head);
    return writeColor(vec4f(mix(color.rgb, fog.rgb * color.a, thickness), color.a), effect.head);
  }
  let outside = clamp((abs(depth - effect.focus) - effect.range) / max(effect.amount, 0.001), 0.0, 1.0);
  return writeColor(color * select(1.0 - outside, outside, effect.invert == 1u), effect.head);
}
`

/** White in the map shows the latest moment, black the earliest, middle gray and nothing the present. */
export const TIME_DISPLACEMENT_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}
struct Displacement {
  maxOffset: f32,
  quantum: f32,
  first: i32,
  count: i32,
  stride: i32,
}

@group(0) @binding(0) var samples: texture_2d_array<f32>;
@group(0) @binding(1) var map: texture_2d<f32>;
@group(0) @binding(2) var<uniform> displacement: Displacement;

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2u(in.position.xy);
  let texel = textureLoad(map, pixel, 0);
  let brightness = mix(0.5, clamp(dot(texel.rgb, vec3f(0.299, 0.587, 0.114)), 0.0, 1.0), texel.a);
  var offset = (brightness * 2.0 - 1.0) * displacement.maxOffset;
  if (displacement.quantum > 0.0) { offset = round(offset / displacement.quantum) * displacement.quantum; }
  let step = i32(round((offset - f32(displacement.first)) / f32(max(displacement.stride, 1))));
  let color = textureLoad(samples, pixel, clamp(step, 0, displacement.count - 1), 0);
  return vec4f(color.rgb * color.a, color.a);
}
`
