/*
 * Builds the WGSL module around a shader's source. The source gets its loop budget and stands
 * right after the prelude; behind it come the readers, the uniform block, the colour steps and the
 * entry points, each chosen by the shader's kind, form and colour space. At run time an entry
 * fills the budget and the `fx` values, calls the user's function, brings the colour to
 * premultiplied form, and finishes it in the form that the target holds.
 */
import type { CustomShaderDefinition } from '@/document/records'
import type { WrappedShader } from '../records'
import {
  budgetPrelude,
  DISCARD_HOOK,
  DISCARD_WGSL,
  HELPERS_WGSL,
  LIGHT_WGSL,
  OVERBRIGHT_WGSL,
  VERTEX_WGSL,
} from './engine-wgsl'
import { instrumentLoopBudget } from './loop-budget'
import { passEntry, passReaders } from './pass-code'
import type { ShaderStep } from './records'
import { BINDING } from './shader-bindings'
import { layoutControls } from './uniform-block'

/**
 * The number of loop ticks a pixel may spend, as `fx_color` refills the budget for each one. With
 * a limit of 2, `fx_tick` counts 1, 0, -1 and so returns true at the third call.
 */
const DEFAULT_LOOP_BUDGET = 16_384

/**
 * Each brings what the user code returned to premultiplied colour. With straight alpha, (1, 0.5,
 * 0, 0.5) becomes (0.5, 0.25, 0, 0.5); opaque ignores the returned alpha.
 */
const ALPHA_EXPRESSIONS: Record<CustomShaderDefinition['alpha'], string> = {
  premultiplied: 'color',
  straight: 'vec4f(color.rgb * color.a, color.a)',
  opaque: 'vec4f(color.rgb, 1.0)',
}

/** The whole module that is compiled. User code keeps its lines, after a prelude of fixed length. */
export function wrapShader(shader: CustomShaderDefinition, plan?: readonly ShaderStep[]): WrappedShader {
  const { source, loopBudget: budget = DEFAULT_LOOP_BUDGET, form } = shader
  const computePasses = (shader.passes ?? []).filter(({ kind }) => kind === 'compute')
  // The discard hook is left out when there are passes: it counts while `fx_probing` is set, which
  // the probe entry of `singleEntries` does.
  const { code, insertions, discards } = instrumentLoopBudget(source, {
    uniformFunctions: new Set(computePasses.map(({ name }) => name)),
    discardHook: plan ? undefined : DISCARD_HOOK,
  })
  const prelude = budgetPrelude(budget)
  const layout = layoutControls(shader.controls)
  // WGSL lets declarations stand in any order, so user code can call what follows it. Putting any
  // of this before the code would shift its lines.
  const around = [
    VERTEX_WGSL,
    OVERBRIGHT_WGSL,
    form === 'module' ? moduleSurroundings(shader) : functionSurroundings(shader, layout),
    colorFunctions(shader),
    discards ? DISCARD_WGSL : '',
    plan ? passReaders(shader.passes!) + plan.map(passEntry).join('') : singleEntries(shader, discards),
  ]
  return {
    code: [`${prelude}${code}`, ...around].join('\n'),
    lineOffset: prelude.split('\n').length - 1,
    sourceLines: source.split('\n').length,
    insertions,
    layout,
    budget,
    discards,
  }
}

/** Colour is straight in a chain's textures and premultiplied in those of a transition. */
function colorFunctions({ alpha, space, kind, form }: CustomShaderDefinition): string {
  // A module in linear space is not converted here; it returns display values.
  const isLinear = space === 'linear' && form === 'function'
  // The light curve holds for straight colour, so alpha is divided out first. `fx_finish` returns
  // early at zero alpha, which keeps this division from running on zero.
  const straight = isLinear ? 'fx_to_display(rgb / alpha)' : 'rgb / alpha'
  // Imported code comes from pages that clamp what they draw.
  const returned = form === 'module' ? 'clamp(returned, vec4f(0.0), vec4f(1.0))' : 'returned'
  const layer = form === 'module' ? 'fx_coverage_source' : 'fx_source'
  // In `fx_finish`, (0.25, 0.1, 0.9, 0.5) is clamped to its alpha, (0.25, 0.1, 0.5), and becomes
  // (0.5, 0.2, 1) in straight colour. A transition multiplies by alpha again. `fx_cover` scales
  // all four channels, as the colour is premultiplied there, so a generator shows just where its
  // layer does.
  return /* wgsl */ `
fn fx_adapt(returned: vec4f) -> vec4f {
  let color = ${returned};
  return ${ALPHA_EXPRESSIONS[alpha]};
}
fn fx_finish(color: vec4f) -> vec4f {
  let alpha = clamp(color.a, 0.0, 1.0);
  let rgb = clamp(color.rgb, vec3f(0.0), vec3f(alpha));
  if (alpha <= 0.0) { return vec4f(0.0); }
  return vec4f((${straight})${kind === 'transition' ? ' * alpha' : ''}, alpha);
}
fn fx_cover(color: vec4f, p: vec4f) -> vec4f {
  return color${kind === 'generator' ? ` * textureLoad(${layer}, vec2i(p.xy), 0).a` : ''};
}
`
}

function singleEntries({ kind, form }: CustomShaderDefinition, discards: boolean): string {
  const entry = kind === 'transition' ? 'transition' : 'shade'
  // `fx` and `params` are private variables that are zero until `fx_begin` fills them, so it must
  // come before the user's function. A module reads its own uniforms.
  const begin = form === 'module' ? '' : 'fx_begin(p.xy, fx_uniforms.frame.size, 1.0);'
  const returned = form === 'module' ? 'fx_shade(p)' : `${entry}()`
  // Both entries go through `fx_color`, so the probe meets the same work as a real draw. Its flags
  // tell whether the budget ran out and whether a channel exceeds alpha by more than 0.004. The
  // second is read before `fx_finish`, whose clamp would hide it.
  return /* wgsl */ `
struct FxProbe {
  @location(0) color: vec4f,
  @location(1) flags: vec4f,
}
fn fx_color(p: vec4f) -> vec4f {
  fx_budget = fx_budget_limit;
  ${begin}
  return fx_cover(fx_adapt(${returned}), p);
}
@fragment fn fx_main(@builtin(position) p: vec4f) -> @location(0) vec4f {
  return fx_finish(fx_color(p));
}
@fragment fn fx_probe(@builtin(position) p: vec4f) -> FxProbe {
  ${discards ? 'fx_probing = true;' : ''}
  let color = fx_color(p);
  let flags = vec4f(f32(fx_budget < 0), f32(fx_overbright(color)), 0.0, 1.0);
  return FxProbe(fx_finish(color), flags);
}
`
}

function moduleSurroundings({ kind }: CustomShaderDefinition): string {
  // A module doesn't get `fx_source`, yet `fx_cover` needs the layer's alpha for a generator, so
  // the texture is declared under a name of its own.
  return kind === 'generator'
    ? `@group(0) @binding(${BINDING.source}) var fx_coverage_source: texture_2d<f32>;`
    : ''
}

function functionSurroundings(shader: CustomShaderDefinition, layout: WrappedShader['layout']): string {
  const isTransition = shader.kind === 'transition'
  return [
    HELPERS_WGSL,
    shader.space === 'linear' ? LIGHT_WGSL : '',
    frameValues(layout, isTransition ? 3 : 2),
    isTransition ? transitionReaders(shader.space === 'linear') : layerReaders(shader),
  ].join('')
}

/** The uniform block, and `fx` and `params` as user code reads them. */
function frameValues({ fields }: WrappedShader['layout'], binding: number): string {
  // WGSL allows no `bool` in a uniform block. A switch named grain is a `u32` in `FxControls`, a
  // `bool` in `FxParams`, and is turned by `!= 0u` between them.
  const members = (wordOfBoolean: string) =>
    fields.map(({ name, type }) => `  ${name}: ${type === 'u32' ? wordOfBoolean : type},\n`).join('')
  const values = fields.map(
    ({ name, type }) => `fx_uniforms.controls.${name}${type === 'u32' ? ' != 0u' : ''}`,
  )
  // A WGSL struct needs at least one member, so without controls the structs and `params` are left
  // out altogether.
  const hasControls = fields.length > 0
  // The order of `FxFrame` must match the bytes that are packed for it. Its members fill 48 bytes
  // with `reserved`, a multiple of 16, which a struct in a uniform block needs for its offset; so
  // `controls` can follow directly.
  return /* wgsl */ `
struct FxFrame {
  size: vec2f,
  scale: f32,
  time: f32,
  layerTime: f32,
  frame: f32,
  fps: f32,
  progress: f32,
  seed: u32,
  probe: u32,
  reserved: vec2u,
}
${hasControls ? `struct FxControls {\n${members('u32')}}\nstruct FxParams {\n${members('bool')}}` : ''}
struct FxUniforms {
  frame: FxFrame,
  ${hasControls ? 'controls: FxControls,' : ''}
}
struct FxValues {
  coord: vec2f,
  uv: vec2f,
  size: vec2f,
  scale: f32,
  time: f32,
  layerTime: f32,
  frame: f32,
  fps: f32,
  progress: f32,
  seed: u32,
  px: vec2i,
  region: vec2i,
  regionSize: vec2i,
  index: i32,
}
@group(0) @binding(${BINDING.sampler}) var fx_sampler: sampler;
@group(0) @binding(${binding}) var<uniform> fx_uniforms: FxUniforms;
var<private> fx: FxValues;
${hasControls ? 'var<private> params: FxParams;' : ''}
fn fx_begin(coord: vec2f, size: vec2f, scale: f32) {
  let frame = fx_uniforms.frame;
  fx.coord = coord;
  fx.uv = coord / size;
  fx.size = size;
  fx.scale = frame.scale * scale;
  fx.time = frame.time;
  fx.layerTime = frame.layerTime;
  fx.frame = frame.frame;
  fx.fps = frame.fps;
  fx.progress = frame.progress;
  fx.seed = frame.seed;
  ${hasControls ? `params = FxParams(${values.join(', ')});` : ''}
}
`
}

/** Layers are held in straight colour; user code sees it premultiplied. */
function layerReaders({ inputs, space }: CustomShaderDefinition): string {
  const rgb = space === 'linear' ? 'fx_to_light(texel.rgb)' : 'texel.rgb'
  // The place in `inputs` sets both bindings, so textures and samplers must be bound in that same
  // order. `textureSampleLevel` also works inside branches and in compute passes, where
  // `textureSample` is not allowed.
  const readers = inputs.map(
    ({ name }, index) => /* wgsl */ `
@group(0) @binding(${BINDING.inputs + index}) var fx_input_${index}: texture_2d<f32>;
@group(0) @binding(${BINDING.inputSamplers + index}) var fx_input_sampler_${index}: sampler;
fn input_${name}(uv: vec2f) -> vec4f {
  return fx_read(textureSampleLevel(fx_input_${index}, fx_input_sampler_${index}, uv, 0.0));
}`,
  )
  // `sourceAt` takes pixels and divides by `fx.size`, so it depends on `fx_begin` having run.
  return /* wgsl */ `
@group(0) @binding(${BINDING.source}) var fx_source: texture_2d<f32>;
fn fx_read(texel: vec4f) -> vec4f {
  return vec4f(${rgb} * texel.a, texel.a);
}
fn source(uv: vec2f) -> vec4f {
  return fx_read(textureSampleLevel(fx_source, fx_sampler, uv, 0.0));
}
fn sourceAt(px: vec2f) -> vec4f {
  return source(px / fx.size);
}
${readers.join('')}
`
}

/** Both sides of a transition are held premultiplied. */
function transitionReaders(isLinear: boolean): string {
  // Linear light needs straight colour: alpha is divided out, the curve applied and alpha
  // multiplied in again. An empty texel returns first, as it can't be divided. In display space
  // the texel is already what user code expects.
  const read = isLinear
    ? `if (texel.a <= 0.0) { return vec4f(0.0); }
  return vec4f(fx_to_light(texel.rgb / texel.a) * texel.a, texel.a);`
    : 'return texel;'
  return /* wgsl */ `
@group(0) @binding(1) var fx_from: texture_2d<f32>;
@group(0) @binding(2) var fx_to: texture_2d<f32>;
fn fx_read(texel: vec4f) -> vec4f {
  ${read}
}
fn getFromColor(uv: vec2f) -> vec4f {
  return fx_read(textureSampleLevel(fx_from, fx_sampler, uv, 0.0));
}
fn getToColor(uv: vec2f) -> vec4f {
  return fx_read(textureSampleLevel(fx_to, fx_sampler, uv, 0.0));
}
`
}
