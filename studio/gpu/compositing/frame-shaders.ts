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

export const DEPTH_EFFECT_WGSL = /* wgsl */ `${FRAME_HEAD_WGSL}
struct DepthEffect {
  head: FrameHead, // its option is the mode: blur, fog, matte
  focus: f32,
  range: f32,
  amount: f32,
  invert: u32,
  color: vec4f,
}

const MAX_TAPS = 128u;
const GOLDEN_ANGLE = 2.39996323;

@group(0) @binding(0) var picture: texture_2d<f32>;
@group(0) @binding(1) var depthMap: texture_2d<f32>;
@group(0) @binding(2) var<uniform> effect: DepthEffect;

fn depthAt(pixel: vec2i) -> f32 { return textureLoad(depthMap, pixel, 0).r; }

fn colorAt(pixel: vec2i) -> vec4f { return readColor(textureLoad(picture, pixel, 0), effect.head); }

/** In pixels; sharp within the range of the focus, full at the farthest depth from it. */
fn blurRadius(depth: f32) -> f32 {
  let span = max(effect.focus, 1.0 - effect.focus) - effect.range;
  return effect.amount * clamp((abs(depth - effect.focus) - effect.range) / max(span, 0.001), 0.0, 1.0);
}

/** A neighbour counts as far as its own blur reaches, so that sharp things don't smear outwards. */
fn lensBlur(pixel: vec2i) -> vec4f {
  let depth = depthAt(pixel);
  let radius = blurRadius(depth);
  var sum = colorAt(pixel);
  if (effect.amount < 0.5) { return sum; }
  var total = 1.0;
  let last = vec2i(textureDimensions(picture)) - 1;
  let reach = effect.amount;
  let taps = clamp(u32(reach * reach), 16u, MAX_TAPS);
  let turn = 6.2831853 * fract(52.9829189 * fract(dot(vec2f(pixel), vec2f(0.06711056, 0.00583715))));
  for (var tap = 0u; tap < taps; tap++) {
    let distance = reach * sqrt((f32(tap) + 0.5) / f32(taps));
    let angle = f32(tap) * GOLDEN_ANGLE + turn;
    let place = clamp(pixel + vec2i(round(distance * vec2f(cos(angle), sin(angle)))), vec2i(0), last);
    let tapDepth = depthAt(place);
    var tapRadius = blurRadius(tapDepth);
    if (tapDepth < depth) { tapRadius = min(tapRadius, radius); }
    let weight = clamp(tapRadius - distance + 1.0, 0.0, 1.0) * clamp(tapRadius, 0.0, 1.0);
    sum += colorAt(place) * weight;
    total += weight;
  }
  return sum / total;
}

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2i(in.position.xy);
  if (effect.head.passOption == 0u) { return writeColor(lensBlur(pixel), effect.head); }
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
