import { FULL_SCREEN_WGSL } from '@/gpu/full-screen'
import { SHADER_FUNCTIONS_WGSL } from '@/gpu/shader-functions'

/** Stands before the shader of every effect. */
export const EFFECT_PRELUDE_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}${SHADER_FUNCTIONS_WGSL}
const E = 2.71828182846;

fn seedHash(seed: u32) -> u32 {
  return pcgHash(seed + 0x9e3779b9u);
}

fn hash21(point: vec2f) -> f32 {
  return hash(point);
}

fn smootherstep(start: f32, end: f32, value: f32) -> f32 {
  let t = rampBetween(start, end, value);
  return t * t * t * (t * (t * 6.0 - 15.0) + 10.0);
}

fn gaussian(distance: f32, sigma: f32) -> f32 {
  return exp(-distance * distance / (2.0 * sigma * sigma));
}

fn luminance(color: vec3f) -> f32 {
  return dot(color, vec3f(0.2126, 0.7152, 0.0722));
}

fn luminance601(color: vec3f) -> f32 {
  return dot(color, vec3f(0.299, 0.587, 0.114));
}

/** Hue in turns, red at 0. */
fn rgb2hsv(color: vec3f) -> vec3f {
  let p = select(vec4f(color.gb, 0.0, -1.0 / 3.0), vec4f(color.bg, -1.0, 2.0 / 3.0), color.g < color.b);
  let q = select(vec4f(color.r, p.yzx), vec4f(p.xyw, color.r), color.r < p.x);
  let chroma = q.x - min(q.w, q.y);
  return vec3f(abs(q.z + (q.w - q.y) / (6.0 * chroma + 1e-10)), chroma / (q.x + 1e-10), q.x);
}

fn hsv2rgb(color: vec3f) -> vec3f {
  let hue = abs(fract(color.x + vec3f(1.0, 2.0 / 3.0, 1.0 / 3.0)) * 6.0 - 3.0);
  return color.z * mix(vec3f(1), clamp(hue - 1.0, vec3f(0), vec3f(1)), color.y);
}

fn rgb2hsl(color: vec3f) -> vec3f {
  let high = max(color.r, max(color.g, color.b));
  let low = min(color.r, min(color.g, color.b));
  let lightness = (high + low) / 2.0;
  let chroma = high - low;
  if (chroma <= 0.0) { return vec3f(0, 0, lightness); }
  let saturation = chroma / select(high + low, 2.0 - high - low, lightness > 0.5);
  var hue = (color.r - color.g) / chroma + 4.0;
  if (high == color.r) {
    hue = (color.g - color.b) / chroma + select(0.0, 6.0, color.g < color.b);
  } else if (high == color.g) {
    hue = (color.b - color.r) / chroma + 2.0;
  }
  return vec3f(hue / 6.0, saturation, lightness);
}

fn hue2rgb(low: f32, high: f32, hue: f32) -> f32 {
  let turn = fract(hue);
  if (turn < 1.0 / 6.0) { return low + (high - low) * 6.0 * turn; }
  if (turn < 0.5) { return high; }
  if (turn < 2.0 / 3.0) { return low + (high - low) * (2.0 / 3.0 - turn) * 6.0; }
  return low;
}

fn hsl2rgb(color: vec3f) -> vec3f {
  if (color.y == 0.0) { return vec3f(color.z); }
  let high = select(color.z * (1.0 + color.y), color.z + color.y - color.z * color.y, color.z >= 0.5);
  let low = 2.0 * color.z - high;
  return vec3f(
    hue2rgb(low, high, color.x + 1.0 / 3.0),
    hue2rgb(low, high, color.x),
    hue2rgb(low, high, color.x - 1.0 / 3.0),
  );
}
`

/** The standard bindings of a fragment effect; uniforms, data texture and layers follow from binding 2 on. */
export const EFFECT_INPUT_WGSL = /* wgsl */ `
@group(0) @binding(0) var inputSampler: sampler;
@group(0) @binding(1) var inputTexture: texture_2d<f32>;

fn inputAt(uv: vec2f) -> vec4f {
  return textureSampleLevel(inputTexture, inputSampler, uv, 0.0);
}
`
