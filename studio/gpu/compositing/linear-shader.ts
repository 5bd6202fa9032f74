/*
 * Holds the WGSL that adds layers to a stack in linear light and turns the finished stack into
 * output. Layer texels are decoded first and tone-mapped second, then leave multiplied by alpha
 * and opacity. `blendFragment` reads the stack itself and returns the finished pixel, while
 * `overFragment` and `premultipliedFragment` return only the layer's share. The closing fragments
 * read the stack through `source`. `layer` and `output` share binding 1, so one entry point may
 * use only one of them. `presentFragment` clamps after dithering to the encoded peak times alpha,
 * which keeps fully transparent pixels at zero.
 */
import { FULL_SCREEN_WGSL } from '../full-screen'
import { LIGHT_TRANSFER_WGSL } from '../light-transfer'
import { COMPOSITE_WGSL, UNPREMULTIPLY_WGSL } from './blend-shader'
import { transitionSidesShader } from './sides-shader'

/**
 * Every picture is tone-mapped to the frame's peak where it enters the stack; the way out only limits what
 * adding up has pushed above it.
 */
export const LINEAR_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}${LIGHT_TRANSFER_WGSL}
${UNPREMULTIPLY_WGSL}${COMPOSITE_WGSL}
struct Layer {
  opacity: f32,
  mode: u32,
  frame: u32,
  maxLight: f32,
  peak: f32,
  corner: vec2u, // of the stack on the source
}

struct Output {
  peak: f32,
  maxLight: f32,
  corner: vec2f, // of the stack on the frame
}

override DITHER: f32 = 1.0;

@group(0) @binding(0) var source: texture_2d<f32>;
@group(0) @binding(1) var<uniform> layer: Layer;
@group(0) @binding(2) var stack: texture_2d<f32>;
@group(0) @binding(1) var<uniform> output: Output;

fn layerLight(texel: vec4f) -> vec3f {
  return hdrToneMap(hdrDecode(texel.rgb, layer.maxLight), layer.peak);
}

@fragment fn overFragment(in: VertexOutput) -> @location(0) vec4f {
  let texel = textureLoad(source, vec2u(in.position.xy) + layer.corner, 0);
  return vec4f(layerLight(texel) * texel.a, texel.a) * layer.opacity;
}

@fragment fn premultipliedFragment(in: VertexOutput) -> @location(0) vec4f {
  return textureLoad(source, vec2u(in.position.xy) + layer.corner, 0) * layer.opacity;
}

@fragment fn blendFragment(in: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2u(in.position.xy);
  let place = pixel + layer.corner;
  let texel = textureLoad(source, place, 0);
  let base = unpremultiply(textureLoad(stack, pixel, 0));
  compositeMaxLight = layer.maxLight;
  let result = compositeBlendSourceOver(
    base, vec4f(layerLight(texel), texel.a), texel.a * layer.opacity, 1.0, layer.mode,
    compositeLuma(texel.rgb), place, layer.frame,
  );
  return vec4f(result.rgb * result.a, result.a);
}

fn encodedStack(position: vec4f, maxLight: f32) -> vec4f {
  let color = unpremultiply(textureLoad(source, vec2u(position.xy), 0));
  let alpha = min(color.a, 1.0);
  return vec4f(hdrEncode(color.rgb, maxLight) * alpha, alpha);
}

/** Breaks up the bands of soft gradients, yet too weak to move a colour that 8 bits hold exactly. */
fn ditherStep(position: vec4f) -> f32 {
  let place = floor(position.xy) + output.corner;
  let noise = fract(52.9829189 * fract(dot(place, vec2f(0.06711056, 0.00583715))));
  return (noise - 0.5) * 0.8 / 255.0;
}

@fragment fn presentFragment(in: VertexOutput) -> @location(0) vec4f {
  let peak = max(1.0, output.peak);
  let color = encodedStack(in.position, peak);
  let highest = hdrEncode(vec3f(peak), peak) * color.a;
  return vec4f(clamp(color.rgb + DITHER * ditherStep(in.position), vec3f(0), highest), color.a);
}

@fragment fn backdropFragment(in: VertexOutput) -> @location(0) vec4f {
  return encodedStack(in.position, output.maxLight);
}

@fragment fn lightFragment(in: VertexOutput) -> @location(0) vec4f {
  return clamp(textureLoad(source, vec2u(in.position.xy), 0), vec4f(0), vec4f(vec3f(output.maxLight), 1));
}
`

/**
 * Supplies the colour functions that `transitionSidesShader` builds its shader around. `sideColor`
 * decodes before it tone-maps, as `layerLight` does, and keeps alpha straight, while `sideOutput`
 * passes the result on unencoded because the stack stays linear. `sideBase` also sets
 * `compositeMaxLight`, as `blendFragment` does before it blends. The light limits are override
 * constants, fixed when a pipeline is created, so another maximum or peak needs another pipeline.
 */
export const LINEAR_SIDES_WGSL = transitionSidesShader(/* wgsl */ `${LIGHT_TRANSFER_WGSL}${UNPREMULTIPLY_WGSL}
override SIDES_MAX_LIGHT: f32 = 1.0;
override SIDES_PEAK: f32 = 1.0;

fn sideBase(texel: vec4f) -> vec4f {
  compositeMaxLight = SIDES_MAX_LIGHT;
  return unpremultiply(texel);
}

fn sideColor(texel: vec4f) -> vec4f {
  return vec4f(hdrToneMap(hdrDecode(texel.rgb, SIDES_MAX_LIGHT), SIDES_PEAK), texel.a);
}

fn sideOutput(color: vec4f) -> vec4f { return color; }
`)
