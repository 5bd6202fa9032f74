import { FULL_SCREEN_WGSL } from '../full-screen'
import { LIGHT_TRANSFER_WGSL } from '../light-transfer'
import { COMPOSITE_WGSL } from './blend-shader'

export const MAX_PAINT_LAYERS = 10

const slots = Array.from({ length: MAX_PAINT_LAYERS }, (_, slot) => slot)

const paintTextures = slots
  .map((slot) => `@group(0) @binding(${slot + 3}) var paint${slot}: texture_2d<f32>;`)
  .join('\n')

/** A shader can't loop over textures, only over the number of the one to read. */
const paintCases = slots
  .map((slot) => `    case ${slot}u: { return textureLoad(paint${slot}, pixel, 0); }`)
  .join('\n')

/**
 * The paints blend over the layer's own colour at its fill opacity; all of it is then cut to the layer's alpha,
 * and what lies below shows through what the fill and the paints leave open.
 */
export const LAYER_STYLES_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}${LIGHT_TRANSFER_WGSL}${COMPOSITE_WGSL}
struct Paint {
  color: vec4f, // a solid colour when its alpha is 1
  settings: vec4f, // opacity, blend mode
}

struct Styles {
  count: u32,
  frame: u32,
  linear: u32,
  showsBelow: u32,
  fillOpacity: f32,
  maxLight: f32,
  peak: f32,
  paints: array<Paint, ${MAX_PAINT_LAYERS}>,
}

@group(0) @binding(0) var<uniform> styles: Styles;
@group(0) @binding(1) var layerTexture: texture_2d<f32>;
@group(0) @binding(2) var belowTexture: texture_2d<f32>;
${paintTextures}

fn styleLight(color: vec3f) -> vec3f {
  if (styles.linear == 0u) { return color; }
  return hdrToneMap(hdrDecode(color, styles.maxLight), styles.peak);
}

fn drawnPaint(slot: u32, pixel: vec2u) -> vec4f {
  switch (slot) {
${paintCases}
    default: { return vec4f(0); }
  }
}

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2u(in.position.xy);
  let layer = textureLoad(layerTexture, pixel, 0);
  compositeMaxLight = styles.maxLight;
  var base = vec4f(styleLight(layer.rgb), styles.fillOpacity);
  var visible = 1.0 - styles.fillOpacity;
  for (var slot = 0u; slot < styles.count; slot++) {
    let paint = styles.paints[slot];
    var color = vec4f(paint.color.rgb, 1);
    if (paint.color.a < 0.5) { color = drawnPaint(slot, pixel); }
    let mode = u32(paint.settings.y);
    let alpha = compositeAlpha(color.a * paint.settings.x, mode, pixel, styles.frame);
    visible *= 1.0 - alpha;
    base = compositeBlendSourceOver(
      base, vec4f(styleLight(color.rgb), 1), alpha, 1.0, mode, compositeLuma(color.rgb), pixel, styles.frame,
    );
  }
  var light = vec4f(base.rgb * base.a, base.a) * layer.a;
  if (styles.showsBelow == 1u) {
    let below = textureLoad(belowTexture, pixel, 0);
    light += vec4f(styleLight(below.rgb), 1) * below.a * visible;
  }
  if (light.a <= 0.0) { return vec4f(0); }
  let alpha = min(light.a, 1.0);
  let color = light.rgb / light.a;
  if (styles.linear == 0u) { return vec4f(color * alpha, alpha); }
  return vec4f(hdrEncode(color, styles.maxLight) * alpha, alpha);
}
`
