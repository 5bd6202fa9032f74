/** What the shaders of effects and transitions share. Integer hashes draw the same pattern on every GPU. */
export const SHADER_FUNCTIONS_WGSL = /* wgsl */ `
const PI = 3.14159265359;
const TAU = 6.28318530718;

fn pcgHash(value: u32) -> u32 {
  let state = value * 747796405u + 2891336453u;
  let word = ((state >> ((state >> 28u) + 4u)) ^ state) * 277803737u;
  return (word >> 22u) ^ word;
}

/** From 0 to below 1. */
fn unitHash(value: u32) -> f32 {
  return f32(value >> 8u) / 16777216.0;
}

fn hash(point: vec2f) -> f32 {
  let bits = bitcast<vec2u>(select(point, vec2f(0), point == vec2f(0)));
  return unitHash(pcgHash(bits.x ^ pcgHash(bits.y)));
}

fn noise2d(point: vec2f) -> f32 {
  let cell = floor(point);
  let place = point - cell;
  let fade = place * place * (3.0 - 2.0 * place);
  let top = mix(hash(cell), hash(cell + vec2f(1, 0)), fade.x);
  let bottom = mix(hash(cell + vec2f(0, 1)), hash(cell + vec2f(1, 1)), fade.x);
  return mix(top, bottom, fade.y);
}

fn rampBetween(start: f32, end: f32, value: f32) -> f32 {
  let span = end - start;
  let ramp = clamp((value - start) / select(span, 1.0, span == 0.0), 0.0, 1.0);
  return select(ramp, select(0.0, 1.0, value >= end), span == 0.0);
}

/** A smoothstep that also takes equal and falling edges, which the built-in one leaves undefined. */
fn softStep(start: f32, end: f32, value: f32) -> f32 {
  let t = rampBetween(start, end, value);
  return t * t * (3.0 - 2.0 * t);
}
`
