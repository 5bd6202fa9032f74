/*
 * Generates the shader that draws a layer with its styles, along with the limits and the binding
 * list that the renderer has to match. For each pixel it blends the paints around the layer,
 * weighs them by one minus the layer's alpha and adds the layer painted within that alpha. Both
 * parts are premultiplied so that they can simply be summed, and the sum is divided by its alpha
 * when the target wants straight colour. Texels are loaded by whole pixel without a sampler, so
 * each plane or picture must line up with the layer pixel for pixel.
 */
import { FULL_SCREEN_WGSL } from '../full-screen'
import { LIGHT_TRANSFER_WGSL } from '../light-transfer'
import { COMPOSITE_WGSL } from './blend-shader'

/** Pictures and planes that one layer's styles may have, and the paints made of them. */
export const MAX_PAINT_TEXTURES = 11
/**
 * Fixes the length of the uniform array. `Styles` has 44 bytes before `paints`, padded to 48, and
 * a `Paint` takes 32, so the block is 48 + 16 × 32 = 560 bytes, which the renderer's byte
 * constants must follow. It may exceed the texture limit because plain colours need no texture and
 * several paints can share one.
 */
export const MAX_PAINTS = 16

/**
 * The position in the list is the binding number: 0 the uniforms, 1 the layer, 2 to 12 the paints.
 * Each of them needs a resource even when a layer has fewer pictures. These 12 textures fit
 * WebGPU's default limit of 16 sampled textures per shader stage, which bounds any increase.
 */
export const LAYER_STYLE_BINDINGS = [
  'uniform',
  ...Array<'data-texture'>(1 + MAX_PAINT_TEXTURES).fill('data-texture'),
] as const

/**
 * Both the declarations and the switch cases come from these numbers, so they can't drift apart. A
 * paint's `texture` field holds one of them.
 */
const slots = Array.from({ length: MAX_PAINT_TEXTURES }, (_, slot) => slot)

/**
 * The shift of two leaves room for the uniforms and the layer, so slot 0 is at binding 2 and slot
 * 10 at binding 12.
 */
const paintTextures = slots
  .map((slot) => `@group(0) @binding(${slot + 2}) var paint${slot}: texture_2d<f32>;`)
  .join('\n')

/** A shader can't loop over textures, only over the number of the one to read. */
const paintCases = slots
  .map((slot) => `    case ${slot}u: { return textureLoad(paint${slot}, pixel, 0); }`)
  .join('\n')

/**
 * The first paints lie around the layer, which takes itself out of them and fills the hole. The others blend over the
 * layer's own colour at its fill opacity, and all of that is cut to the layer's alpha.
 */
export const LAYER_STYLES_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}${LIGHT_TRANSFER_WGSL}${COMPOSITE_WGSL}
struct Paint {
  color: vec4f,
  opacity: f32,
  mode: u32,
  texture: u32,
  kind: u32,
}

struct Styles {
  // of the target on the layer
  corner: vec2i,
  around: u32,
  count: u32,
  frame: u32,
  linear: u32,
  // the first paint comes through where the fill is faded
  showsShadow: u32,
  premultiplied: u32,
  fillOpacity: f32,
  maxLight: f32,
  peak: f32,
  paints: array<Paint, ${MAX_PAINTS}>,
}

// The colour alone, the colour within a plane, or a picture.
const PLANE = 1u;
const PICTURE = 2u;

@group(0) @binding(0) var<uniform> styles: Styles;
@group(0) @binding(1) var layerTexture: texture_2d<f32>;
${paintTextures}

fn styleLight(color: vec3f) -> vec3f {
  if (styles.linear == 0u) { return color; }
  return hdrToneMap(hdrDecode(color, styles.maxLight), styles.peak);
}

fn texelOf(slot: u32, pixel: vec2u) -> vec4f {
  switch (slot) {
${paintCases}
    default: { return vec4f(0); }
  }
}

fn paintAt(paint: Paint, pixel: vec2u) -> vec4f {
  var color = vec4f(paint.color.rgb, 1);
  if (paint.kind == PLANE) { color.a = texelOf(paint.texture, pixel).r; }
  if (paint.kind == PICTURE) { color = texelOf(paint.texture, pixel); }
  return vec4f(color.rgb, color.a * paint.opacity);
}

/** In the canvas encoding, as everything that a layer lies on. */
fn aroundLayer(pixel: vec2u) -> vec4f {
  compositeMaxLight = styles.maxLight;
  var below = vec4f(0);
  for (var slot = 0u; slot < styles.around; slot++) {
    let paint = styles.paints[slot];
    let color = paintAt(paint, pixel);
    below = compositeBlendSourceOver(
      below, color, color.a, 1.0, paint.mode, compositeLuma(color.rgb), pixel, styles.frame,
    );
  }
  return vec4f(below.rgb * below.a, below.a);
}

fn paintedLayer(layer: vec4f, pixel: vec2u) -> vec4f {
  var base = vec4f(styleLight(layer.rgb), styles.fillOpacity);
  var visible = 1.0 - styles.fillOpacity;
  for (var slot = styles.around; slot < styles.count; slot++) {
    let paint = styles.paints[slot];
    let color = paintAt(paint, pixel);
    let alpha = compositeAlpha(color.a, paint.mode, pixel, styles.frame);
    visible *= 1.0 - alpha;
    base = compositeBlendSourceOver(
      base, vec4f(styleLight(color.rgb), 1), alpha, 1.0, paint.mode, compositeLuma(color.rgb), pixel,
      styles.frame,
    );
  }
  var light = vec4f(base.rgb * base.a, base.a) * layer.a;
  if (styles.showsShadow == 1u) {
    let shadow = paintAt(styles.paints[0], pixel);
    light += vec4f(styleLight(shadow.rgb), 1) * shadow.a * layer.a * visible;
  }
  if (light.a <= 0.0) { return vec4f(0); }
  let alpha = min(light.a, 1.0);
  let color = light.rgb / light.a;
  if (styles.linear == 0u) { return vec4f(color * alpha, alpha); }
  return vec4f(hdrEncode(color, styles.maxLight) * alpha, alpha);
}

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let place = vec2i(in.position.xy) + styles.corner;
  if (any(place < vec2i(0)) || any(place >= vec2i(textureDimensions(layerTexture)))) { return vec4f(0); }
  let pixel = vec2u(place);
  let layer = textureLoad(layerTexture, pixel, 0);
  let color = aroundLayer(pixel) * (1.0 - layer.a) + paintedLayer(layer, pixel);
  if (styles.premultiplied == 1u) { return color; }
  return select(vec4f(0), vec4f(color.rgb / max(color.a, 0.00001), color.a), color.a > 0.00001);
}
`
