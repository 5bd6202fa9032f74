import { FULL_SCREEN_WGSL } from '../full-screen'
import type { TransitionSides } from '../records'
import { blendModeCode } from './blend-modes'
import { COMPOSITE_WGSL } from './blend-shader'

/** Stack, both sides, both weights, both covers, mask, uniforms. */
export const SIDES_BINDINGS = [...Array<'texture'>(8).fill('texture'), 'uniform'] as const

export const SIDES_UNIFORM_BYTES = 32

/**
 * Lays both sides of a transition over the stack, each as its own clip would blend. The hooks `sideBase` and
 * `sideColor` read a texel of the stack and of a side into straight colour; `sideOutput` writes premultiplied
 * colour back in the target's encoding.
 */
export function transitionSidesShader(hooks: string): string {
  return /* wgsl */ `${FULL_SCREEN_WGSL}${COMPOSITE_WGSL}${hooks}
struct SideUniforms {
  modes: vec4u, // left mode, right mode, left knocks out, right knocks out
  frame: vec4u, // frame number, whether the mask applies
}

@group(0) @binding(0) var stackTexture: texture_2d<f32>;
@group(0) @binding(1) var leftColor: texture_2d<f32>;
@group(0) @binding(2) var rightColor: texture_2d<f32>;
@group(0) @binding(3) var leftWeight: texture_2d<f32>;
@group(0) @binding(4) var rightWeight: texture_2d<f32>;
@group(0) @binding(5) var leftCover: texture_2d<f32>;
@group(0) @binding(6) var rightCover: texture_2d<f32>;
@group(0) @binding(7) var maskTexture: texture_2d<f32>;
@group(0) @binding(8) var<uniform> sides: SideUniforms;

fn compositeTransitionSide(
  stack: vec4f, side: vec4f, weight: f32, cover: f32, mask: f32, mode: u32, knocksOut: bool, luma: f32,
  pixel: vec2u, frame: u32,
) -> vec4f {
  let unweight = select(0.0, 1.0 / max(weight, 0.00001), weight > 0.00001);
  var under = stack;
  if (knocksOut) { under = compositeMatte(stack, clamp(cover * unweight, 0.0, 1.0) * mask); }
  let alpha = clamp(side.a * unweight, 0.0, 1.0) * mask;
  return compositeBlendSourceOver(under, side, alpha, 1.0, mode, luma, pixel, frame);
}

/** At most one together, so that the stack never gets a negative share. */
fn transitionSideWeights(left: f32, right: f32) -> vec2f {
  let weights = clamp(vec2f(left, right), vec2f(0), vec2f(1));
  return weights / max(1.0, weights.x + weights.y);
}

fn mixTransitionSides(stack: vec4f, left: vec4f, right: vec4f, weights: vec2f) -> vec4f {
  return vec4f(left.rgb * left.a, left.a) * weights.x
    + vec4f(right.rgb * right.a, right.a) * weights.y
    + vec4f(stack.rgb * stack.a, stack.a) * (1.0 - weights.x - weights.y);
}

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2u(in.position.xy);
  let stack = sideBase(textureLoad(stackTexture, pixel, 0));
  let left = textureLoad(leftColor, pixel, 0);
  let right = textureLoad(rightColor, pixel, 0);
  let weights = vec2f(textureLoad(leftWeight, pixel, 0).a, textureLoad(rightWeight, pixel, 0).a);
  let mask = select(1.0, textureLoad(maskTexture, pixel, 0).a, sides.frame.y == 1u);
  let composedLeft = compositeTransitionSide(
    stack, sideColor(left), weights.x, textureLoad(leftCover, pixel, 0).a, mask, sides.modes.x,
    sides.modes.z == 1u, compositeLuma(left.rgb), pixel, sides.frame.x,
  );
  let composedRight = compositeTransitionSide(
    stack, sideColor(right), weights.y, textureLoad(rightCover, pixel, 0).a, mask, sides.modes.y,
    sides.modes.w == 1u, compositeLuma(right.rgb), pixel, sides.frame.x,
  );
  return sideOutput(
    mixTransitionSides(stack, composedLeft, composedRight, transitionSideWeights(weights.x, weights.y)),
  );
}
`
}

export function packSideUniforms(
  [left, right]: TransitionSides,
  frame: number,
  masked: boolean,
): Uint32Array<ArrayBuffer> {
  return new Uint32Array([
    blendModeCode(left.blendMode),
    blendModeCode(right.blendMode),
    left.cover ? 1 : 0,
    right.cover ? 1 : 0,
    Math.max(0, Math.floor(frame)),
    masked ? 1 : 0,
    0,
    0,
  ])
}

/** The resources of `SIDES_BINDINGS`; a missing cover or mask is bound to something that is never read. */
export function sidesResources(
  [left, right]: TransitionSides,
  stack: GPUTextureView,
  mask: GPUTextureView | null,
  uniforms: GPUBuffer,
): GPUBindingResource[] {
  const textures = [
    left.side,
    right.side,
    left.weight,
    right.weight,
    left.cover ?? left.weight,
    right.cover ?? right.weight,
  ]
  return [stack, ...textures.map((texture) => texture.createView()), mask ?? stack, { buffer: uniforms }]
}
