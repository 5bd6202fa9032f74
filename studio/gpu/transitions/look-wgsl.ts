import { FULL_SCREEN_WGSL } from '../full-screen'
import { LIGHT_TRANSFER_WGSL } from '../light-transfer'
import { SHADER_FUNCTIONS_WGSL } from '../shader-functions'

/**
 * Stands before the shader of every look. Both sides and the result are premultiplied. The canvas drawings repeat the
 * shared hashes bit for bit.
 */
export const LOOK_PRELUDE_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}${LIGHT_TRANSFER_WGSL}${SHADER_FUNCTIONS_WGSL}
override TRANSITION_MAX_LIGHT: f32 = 1.0;
override IN_LINEAR_LIGHT: bool = false;

@group(0) @binding(0) var texSampler: sampler;
@group(0) @binding(1) var leftTex: texture_2d<f32>;
@group(0) @binding(2) var rightTex: texture_2d<f32>;

fn outgoingAt(uv: vec2f) -> vec4f {
  return textureSampleLevel(leftTex, texSampler, clamp(uv, vec2f(0), vec2f(1)), 0.0);
}

fn incomingAt(uv: vec2f) -> vec4f {
  return textureSampleLevel(rightTex, texSampler, clamp(uv, vec2f(0), vec2f(1)), 0.0);
}

/** The pixel at the same place, which takes a processor that draws a fraction of the time of \`outgoingAt\`. */
fn outgoingHere(position: vec4f) -> vec4f {
  return textureLoad(leftTex, vec2i(position.xy), 0);
}

fn incomingHere(position: vec4f) -> vec4f {
  return textureLoad(rightTex, vec2i(position.xy), 0);
}

fn sideAt(outgoing: bool, uv: vec2f) -> vec4f {
  if (outgoing) { return outgoingAt(uv); }
  return incomingAt(uv);
}

/** Red and blue read to either side of the point. */
fn splitAt(outgoing: bool, uv: vec2f, split: vec2f) -> vec4f {
  let middle = sideAt(outgoing, uv);
  return vec4f(sideAt(outgoing, uv + split).r, middle.g, sideAt(outgoing, uv - split).b, middle.a);
}

/** 1 within the frame, else 0. */
fn insideFrame(uv: vec2f) -> f32 {
  return select(0.0, 1.0, all(uv >= vec2f(0)) && all(uv <= vec2f(1)));
}

fn scaleUv(uv: vec2f, scale: f32) -> vec2f {
  return (uv - 0.5) / scale + 0.5;
}

/** 0 at the side where the direction starts, 1 at the other. */
fn sweepPosition(uv: vec2f, direction: f32) -> f32 {
  let along = select(uv.x, uv.y, direction >= 2.0);
  return select(along, 1.0 - along, direction == 1.0 || direction == 3.0);
}

fn premultipliedClamp(color: vec4f) -> vec4f {
  let alpha = clamp(color.a, 0.0, 1.0);
  return vec4f(clamp(color.rgb, vec3f(0), vec3f(alpha * TRANSITION_MAX_LIGHT)), alpha);
}

/** A colour as it looks, whatever light the sides hold; \`lookColor\` is the way back and takes chosen colours. */
fn seenColor(color: vec3f) -> vec3f {
  if (!IN_LINEAR_LIGHT) { return color; }
  return hdrEncode(color, TRANSITION_MAX_LIGHT);
}

fn lookColor(color: vec3f) -> vec3f {
  if (!IN_LINEAR_LIGHT) { return color; }
  return hdrDecode(color, TRANSITION_MAX_LIGHT);
}

/** Four octaves, stretched to use the whole range from 0 to 1. */
fn fbm(point: vec2f) -> f32 {
  let sum = noise2d(point) * 8.0 + noise2d(point * 2.03 + 17.0) * 4.0
    + noise2d(point * 4.01 + 43.0) * 2.0 + noise2d(point * 8.05 + 71.0);
  return clamp((sum / 15.0 - 0.5) * 1.5 + 0.5, 0.0, 1.0);
}
`
