/*
 * Builds the WGSL text of three full-screen passes: one layer over a base, a straight-alpha
 * picture onto a canvas, and the two sides of a transition. Each string joins shared chunks with a
 * body that calls their functions, so the chunks must stay in the same string as the body. The
 * layer pass and the sides pass give straight alpha, and the blit multiplies alpha in.
 */
import { FULL_SCREEN_WGSL } from '../full-screen'
import { COMPOSITE_WGSL, UNPREMULTIPLY_WGSL } from './blend-shader'
import { transitionSidesShader } from './sides-shader'

/**
 * Both variants take binding 2 and define the same `sampleLayer`, so the shader body needn't know
 * its source. An external texture needs its own built-in, as WGSL has no `textureSampleLevel` for
 * it.
 */
const LAYER_SOURCES = {
  texture: `@group(0) @binding(2) var layerTexture: texture_2d<f32>;
fn sampleLayer(uv: vec2f) -> vec4f { return textureSampleLevel(layerTexture, linearSampler, uv, 0); }`,
  'external-texture': `@group(0) @binding(2) var layerTexture: texture_external;
fn sampleLayer(uv: vec2f) -> vec4f {
  return textureSampleBaseClampToEdge(layerTexture, linearSampler, uv);
}`,
}

/** One layer over the base, in straight alpha. */
export function compositeShader(source: keyof typeof LAYER_SOURCES): string {
  // `CompositeUniforms` is sixteen 4-byte fields without padding, 64 bytes, and whatever fills the
  // buffer must keep this order. `transformUV` runs backwards from output to layer: it undoes
  // scale, then turn and tilt, then position, so the offset is itself scaled and turned. With
  // scaleX 2, posX 0.1 and equal aspects, output x 0.7 gives 0.2 / 2 - 0.1 + 0.5 = 0.5, the
  // layer's middle. A point at or behind the viewer gets -1 and so counts as outside. The mask is
  // read at the output's coordinates and doesn't move with the layer.
  return /* wgsl */ `${FULL_SCREEN_WGSL}${COMPOSITE_WGSL}
struct CompositeUniforms {
  opacity: f32,
  blendMode: u32,
  posX: f32,
  posY: f32,
  scaleX: f32,
  scaleY: f32,
  rotationZ: f32,
  sourceAspect: f32,
  outputAspect: f32,
  frame: u32,
  hasMask: u32,
  maskInvert: u32,
  rotationX: f32,
  rotationY: f32,
  perspective: f32,
  maskFeather: f32,
}

@group(0) @binding(0) var linearSampler: sampler;
@group(0) @binding(1) var baseTexture: texture_2d<f32>;
@group(0) @binding(3) var<uniform> layer: CompositeUniforms;
@group(0) @binding(4) var maskTexture: texture_2d<f32>;
${LAYER_SOURCES[source]}

/** Where on the layer an output point lies; outside 0 to 1 there is no layer. */
fn transformUV(uv: vec2f) -> vec2f {
  var point = (uv - 0.5) / vec2f(layer.scaleX, layer.scaleY);
  let turn = vec2f(cos(layer.rotationZ), sin(layer.rotationZ));
  point = vec2f(dot(point, turn), dot(point, vec2f(-turn.y, turn.x)));
  if (layer.perspective > 0.0) {
    let depth = point.x * sin(layer.rotationY);
    let tilted = vec2f(
      point.x * cos(layer.rotationY),
      point.y * cos(layer.rotationX) - depth * sin(layer.rotationX),
    );
    let distance = point.y * sin(layer.rotationX) + depth * cos(layer.rotationX);
    let divisor = 1.0 + distance / layer.perspective;
    if (divisor <= 0.001) { return vec2f(-1); }
    point = tilted / divisor;
  }
  point -= vec2f(layer.posX, layer.posY);
  point.x *= layer.outputAspect / max(layer.sourceAspect, 0.001);
  return point + 0.5;
}

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let base = textureSampleLevel(baseTexture, linearSampler, in.uv, 0);
  let uv = transformUV(in.uv);
  let inside = all(uv >= vec2f(0)) && all(uv <= vec2f(1));
  let color = sampleLayer(clamp(uv, vec2f(0), vec2f(1)));
  let maskAlpha = textureSampleLevel(maskTexture, linearSampler, in.uv, 0).a;
  let mask = select(1.0, select(maskAlpha, 1.0 - maskAlpha, layer.maskInvert == 1u), layer.hasMask == 1u);
  let alpha = color.a * layer.opacity * mask;
  let presence = select(0.0, 1.0, inside);
  if (alpha * presence <= 0.0 && !compositeAffectsBase(layer.blendMode)) { return base; }
  return compositeBlendSourceOver(
    base, color, alpha, presence, layer.blendMode, compositeLuma(color.rgb),
    vec2u(in.position.xy), layer.frame,
  );
}
`
}

/** A canvas takes premultiplied colour. */
export const BLIT_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}
@group(0) @binding(0) var linearSampler: sampler;
@group(0) @binding(1) var picture: texture_2d<f32>;

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let color = textureSampleLevel(picture, linearSampler, in.uv, 0);
  return vec4f(color.rgb * color.a, color.a);
}
`

/**
 * The shared sides shader calls these three hooks. Texels go in unchanged and only the mixed
 * result is divided by its alpha, so (0.25, 0, 0, 0.5) leaves as (0.5, 0, 0, 0.5).
 */
export const STRAIGHT_SIDES_WGSL = transitionSidesShader(/* wgsl */ `${UNPREMULTIPLY_WGSL}
fn sideBase(texel: vec4f) -> vec4f { return texel; }
fn sideColor(texel: vec4f) -> vec4f { return texel; }
fn sideOutput(color: vec4f) -> vec4f { return unpremultiply(color); }
`)
