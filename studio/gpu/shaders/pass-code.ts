/*
 * Writes the WGSL that stands between user code and the passes: passReaders() makes the functions
 * that read earlier results, and passEntry() makes one entry point per step. Each entry point sets
 * the loop budget, prepares fx through fx_begin(), calls the user's function and then reports.
 * Bindings and function names must agree between the two, since a pass's index numbers its result
 * texture in both.
 */
import type { ShaderPass } from '@/document/records'
import type { ShaderStep } from './records'
import { BINDING } from './shader-bindings'

/** What user code reads of earlier passes and writes in compute passes, and the flags that a probe takes. */
export function passReaders(passes: readonly ShaderPass[]): string {
  // Loads are clamped to the texture, so a pixel beyond the border gives the one at the edge.
  const readers = passes.map(
    ({ name }, pass) => /* wgsl */ `
@group(0) @binding(${BINDING.results + pass}) var fx_result_${pass}: texture_2d<f32>;
fn pass_${name}(uv: vec2f) -> vec4f {
  return textureSampleLevel(fx_result_${pass}, fx_sampler, uv, 0.0);
}
fn pass_${name}_load(px: vec2i) -> vec4f {
  return textureLoad(fx_result_${pass}, clamp(px, vec2i(0), pass_${name}_size() - 1), 0);
}
fn pass_${name}_size() -> vec2i {
  return vec2i(textureDimensions(fx_result_${pass}));
}`,
  )
  // Flag 0 tells that a budget ran out, flag 1 counts overbright pixels and flag 2 tells that a
  // final pixel was reported. They are written only while probing.
  return /* wgsl */ `
@group(0) @binding(${BINDING.counters}) var<storage, read_write> fx_flags: array<atomic<u32>, 4>;
fn fx_report() {
  if (fx_uniforms.frame.probe != 0u && fx_budget < 0) { atomicStore(&fx_flags[0], 1u); }
}
fn fx_report_final(color: vec4f) {
  fx_report();
  if (fx_uniforms.frame.probe == 0u) { return; }
  if (fx_overbright(color)) { atomicAdd(&fx_flags[1], 1u); }
  atomicStore(&fx_flags[2], 1u);
}
fn fx_pass_size(scale: f32) -> vec2f {
  return ceil(fx_uniforms.frame.size * scale);
}
${readers.join('')}
${passes.some(({ kind }) => kind === 'compute') ? COMPUTE_WGSL : ''}`
}

const COMPUTE_WGSL = /* wgsl */ `
struct FxDispatch {
  origin: vec2u,
  reserved: vec2u,
}
@group(0) @binding(${BINDING.target}) var fx_target: texture_storage_2d<rgba16float, write>;
@group(0) @binding(${BINDING.dispatch}) var<uniform> fx_dispatch: FxDispatch;
fn store(px: vec2i, color: vec4f) {
  textureStore(fx_target, px, color);
}
`

export function passEntry(step: ShaderStep, _: number, plan: readonly ShaderStep[]): string {
  const { entry, name, kind, scale, region, final } = step
  if (kind === 'compute') {
    // The 64 invocations are laid out row by row over the region, whatever its shape: in one of 16
    // by 4, index 37 is the pixel (5, 2). fx_ub starts equal in each invocation and is handed over
    // by pointer, to match the parameter that instrumentLoopBudget() adds.
    const [width, height] = region
    return /* wgsl */ `
@compute @workgroup_size(8, 8) fn ${entry}(
  @builtin(workgroup_id) group: vec3u,
  @builtin(local_invocation_index) invocation: u32,
) {
  let size = vec2i(${width}, ${height});
  let index = i32(invocation);
  let region = vec2i(group.xy + fx_dispatch.origin) * size;
  let px = region + vec2i(index % size.x, index / size.x);
  fx_budget = fx_budget_limit;
  fx_begin(vec2f(px) + 0.5, fx_pass_size(${scale}), ${scale});
  fx.px = px;
  fx.region = region;
  fx.regionSize = size;
  fx.index = index;
  var fx_ub = fx_budget_limit;
  ${name}(&fx_ub);
  fx_report();
}
`
  }
  if (!final) {
    return /* wgsl */ `
@fragment fn ${entry}(@builtin(position) p: vec4f) -> @location(0) vec4f {
  fx_budget = fx_budget_limit;
  fx_begin(p.xy, fx_pass_size(${scale}), ${scale});
  let color = ${name}();
  fx_report();
  return color;
}
`
  }
  // A final step without a name has no function to call and copies the result of the step before
  // it, pixel by pixel.
  const copied = plan.at(-2)?.pass ?? 0
  const color = name ? `${name}()` : `textureLoad(fx_result_${copied}, vec2i(p.xy), 0)`
  return /* wgsl */ `
@fragment fn ${entry}(@builtin(position) p: vec4f) -> @location(0) vec4f {
  fx_budget = fx_budget_limit;
  fx_begin(p.xy, fx_uniforms.frame.size, 1.0);
  let color = fx_cover(fx_adapt(${color}), p);
  fx_report_final(color);
  return fx_finish(color);
}
`
}
