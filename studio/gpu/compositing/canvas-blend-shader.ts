/*
 * Puts together the two fragment shaders of the canvas blends: one lays a picture over another,
 * the other lays the sides of a transition over a picture. Both take straight colours through
 * `canvasLight` before blending and through `canvasColor` after it, which encodes them again and
 * multiplies by alpha.
 */
import { FULL_SCREEN_WGSL } from '../full-screen'
import { LIGHT_TRANSFER_WGSL } from '../light-transfer'
import { COMPOSITE_WGSL, UNPREMULTIPLY_WGSL } from './blend-shader'
import { transitionSidesShader } from './sides-shader'

/** With `MAX_LIGHT` 0 colours blend as they are encoded, else in linear light up to it. */
const CANVAS_COLOR_WGSL = /* wgsl */ `${LIGHT_TRANSFER_WGSL}${UNPREMULTIPLY_WGSL}
override MAX_LIGHT: f32 = 0.0;

fn canvasLight(color: vec4f) -> vec4f {
  compositeMaxLight = max(1.0, MAX_LIGHT);
  if (MAX_LIGHT == 0.0) { return color; }
  return vec4f(hdrDecode(color.rgb, MAX_LIGHT), color.a);
}

fn canvasColor(light: vec4f) -> vec4f {
  if (MAX_LIGHT == 0.0) { return vec4f(light.rgb * light.a, light.a); }
  return vec4f(hdrEncode(light.rgb, MAX_LIGHT) * light.a, light.a);
}
`

/**
 * Texels are loaded by pixel position without scaling, so both pictures need the target's size.
 * The luma for the stencil and silhouette modes comes from the source as encoded, also when the
 * blend itself runs in linear light.
 */
export const CANVAS_BLEND_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}${COMPOSITE_WGSL}${CANVAS_COLOR_WGSL}
struct Blend {
  mode: u32,
  frame: u32,
  basePremultiplied: u32,
}

@group(0) @binding(0) var baseTexture: texture_2d<f32>;
@group(0) @binding(1) var sourceTexture: texture_2d<f32>;
@group(0) @binding(2) var<uniform> blend: Blend;

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2u(in.position.xy);
  var base = textureLoad(baseTexture, pixel, 0);
  if (blend.basePremultiplied == 1u) { base = unpremultiply(base); }
  let source = textureLoad(sourceTexture, pixel, 0);
  return canvasColor(compositeBlendSourceOver(
    canvasLight(base), canvasLight(source), source.a, 1.0, blend.mode, compositeLuma(source.rgb),
    pixel, blend.frame,
  ));
}
`

/**
 * The stacked colour is divided by its alpha before `canvasColor`, because the encoding curve must
 * see the straight colour.
 */
export const CANVAS_SIDES_WGSL = transitionSidesShader(/* wgsl */ `${CANVAS_COLOR_WGSL}
fn sideBase(texel: vec4f) -> vec4f { return canvasLight(texel); }
fn sideColor(texel: vec4f) -> vec4f { return canvasLight(texel); }
fn sideOutput(color: vec4f) -> vec4f { return canvasColor(unpremultiply(color)); }
`)
