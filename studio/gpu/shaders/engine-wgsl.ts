/** Stands before user code; the counts of a compiler's lines rely on its length. */
export function budgetPrelude(limit: number): string {
  return `diagnostic(off, derivative_uniformity);
var<private> fx_budget: i32;
const fx_budget_limit: i32 = ${limit};
fn fx_tick() -> bool {
  fx_budget = max(fx_budget - 1, -1);
  return fx_budget < 0;
}
`
}

/** Covers the target with one triangle. */
export const VERTEX_WGSL = /* wgsl */ `
@vertex fn fx_vertex(@builtin(vertex_index) index: u32) -> @builtin(position) vec4f {
  return vec4f(select(-1.0, 3.0, index == 1u), select(-1.0, 3.0, index == 2u), 0.0, 1.0);
}
`

/** What user code may call; the hash is of whole numbers and so the same on every GPU. */
export const HELPERS_WGSL = /* wgsl */ `
fn fx_mix_bits(value: u32) -> u32 {
  let state = value * 747796405u + 2891336453u;
  let word = ((state >> ((state >> 28u) + 4u)) ^ state) * 277803737u;
  return (word >> 22u) ^ word;
}
fn fx_hash(p: vec2f) -> f32 {
  let bits = bitcast<vec2u>(select(p, vec2f(0.0), p == vec2f(0.0)));
  return f32(fx_mix_bits(bits.x ^ fx_mix_bits(bits.y)) >> 8u) / 16777216.0;
}
fn fx_noise(p: vec2f) -> f32 {
  let cell = floor(p);
  let place = p - cell;
  let weight = place * place * (3.0 - 2.0 * place);
  return mix(
    mix(fx_hash(cell), fx_hash(cell + vec2f(1.0, 0.0)), weight.x),
    mix(fx_hash(cell + vec2f(0.0, 1.0)), fx_hash(cell + vec2f(1.0, 1.0)), weight.x),
    weight.y,
  );
}
fn fx_fbm(p: vec2f) -> f32 {
  var sum = 0.0;
  var place = p;
  var share = 0.5;
  for (var octave = 0; octave < 5; octave++) {
    sum += share * fx_noise(place);
    place = fx_rotate(place, 0.5) * 2.0 + vec2f(17.0, 31.0);
    share *= 0.5;
  }
  return sum / 0.96875;
}
fn fx_rotate(p: vec2f, angle: f32) -> vec2f {
  let turn = vec2f(cos(angle), sin(angle));
  return vec2f(p.x * turn.x - p.y * turn.y, p.x * turn.y + p.y * turn.x);
}
fn fx_luma(color: vec3f) -> f32 {
  return dot(color, vec3f(0.2126, 0.7152, 0.0722));
}
fn fx_sdf_circle(p: vec2f, radius: f32) -> f32 {
  return length(p) - radius;
}
fn fx_sdf_box(p: vec2f, halfSize: vec2f) -> f32 {
  let outside = abs(p) - halfSize;
  return length(max(outside, vec2f(0.0))) + min(max(outside.x, outside.y), 0.0);
}
`

/** Between display values and linear light. */
export const LIGHT_WGSL = /* wgsl */ `
fn fx_to_light(display: vec3f) -> vec3f {
  let value = clamp(display, vec3f(0.0), vec3f(1.0));
  return select(pow((value + 0.055) / 1.055, vec3f(2.4)), value / 12.92, value <= vec3f(0.04045));
}
fn fx_to_display(light: vec3f) -> vec3f {
  let value = clamp(light, vec3f(0.0), vec3f(1.0));
  return select(1.055 * pow(value, vec3f(1.0 / 2.4)) - 0.055, value * 12.92, value <= vec3f(0.0031308));
}
`

/** Counts what a probe discards, as such pixels leave no other trace. */
export const DISCARD_HOOK = 'fx_count_discard(); '
export const DISCARD_WGSL = /* wgsl */ `
@group(0) @binding(27) var<storage, read_write> fx_discards: atomic<u32>;
var<private> fx_probing: bool;
fn fx_count_discard() {
  if (fx_probing) { atomicAdd(&fx_discards, 1u); }
}
`

export const OVERBRIGHT_WGSL = /* wgsl */ `
fn fx_overbright(color: vec4f) -> bool {
  return any(color.rgb > vec3f(color.a + 0.004));
}
`
