/*
 * Shader texts that average several placements of one layer as light instead of as encoded colour.
 * The layer is first decoded into a premultiplied texture with a transparent rim, then drawn as
 * one quad per instance, each weighted and meant to be added to an accumulation texture. The last
 * pass divides that sum by its alpha, encodes it again and writes premultiplied colour. Decoding
 * and encoding must use the same maxLight, or the brightness would change on the way.
 */
import { FULL_SCREEN_WGSL } from '../full-screen'
import { LIGHT_TRANSFER_WGSL } from '../light-transfer'

/**
 * The fields fill 16 bytes without gaps: size at byte 0, weight at 8, maxLight at 12. The renderer
 * writes them as four floats in this order and binds the same buffer to all its passes, so a
 * change here has to be made there too.
 */
const FRAME_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}${LIGHT_TRANSFER_WGSL}
struct Frame {
  size: vec2f,
  weight: f32,
  maxLight: f32,
}
`

/**
 * Two sets of bindings share numbers in group 0, which WGSL allows as long as no entry point uses
 * both: linearizeFragment takes the upload pair, the quad stages take the rest. An Instance is 48
 * bytes, 32 for the corners and 16 for the padded opacity. The quad grows by one texel on each
 * side to carry the transparent rim: a layer of 16 texels drawn 32 pixels wide reaches 2 pixels
 * further left and right. Places are multiplied by a depth and divided by it again per pixel,
 * which keeps the two triangles of a perspective quad from bending along their diagonal.
 */
export const MOTION_BLUR_WGSL = /* wgsl */ `${FRAME_WGSL}
struct Instance {
  corners: array<vec2f, 4>,
  @size(16) opacity: f32,
}

struct QuadOutput {
  @builtin(position) position: vec4f,
  @location(0) place: vec3f,
  @location(1) opacity: f32,
}

@group(0) @binding(0) var<uniform> upload: Frame;
@group(0) @binding(1) var uploadTexture: texture_2d<f32>;

@group(0) @binding(0) var<storage, read> instances: array<Instance>;
@group(0) @binding(1) var<uniform> frame: Frame;
@group(0) @binding(2) var layerTexture: texture_2d<f32>;
@group(0) @binding(3) var linearSampler: sampler;

/** Premultiplied light with a transparent texel all around. */
@fragment fn linearizeFragment(in: VertexOutput) -> @location(0) vec4f {
  let texel = vec2i(in.position.xy) - 1;
  let size = vec2i(textureDimensions(uploadTexture));
  if (any(texel < vec2i(0)) || any(texel >= size)) { return vec4f(0); }
  let color = textureLoad(uploadTexture, texel, 0);
  return vec4f(hdrDecode(color.rgb, upload.maxLight) * color.a, color.a);
}

fn crossOf(a: vec2f, b: vec2f) -> f32 { return a.x * b.y - a.y * b.x; }

/** How a corner counts in the picture's perspective: all alike in a parallelogram. */
fn cornerDepth(corners: array<vec2f, 4>, corner: u32) -> f32 {
  var points = corners;
  let own = points[corner];
  let opposite = points[(corner + 2u) % 4u];
  let side = points[(corner + 1u) % 4u];
  let across = points[(corner + 3u) % 4u] - side;
  let bend = crossOf(opposite - own, across);
  if (abs(bend) < 0.0001) { return 1.0; }
  let share = crossOf(side - own, across) / bend;
  return select(1.0, 1.0 / (1.0 - share), share > 0.0001 && share < 0.9999);
}

@vertex fn quadVertex(@builtin(vertex_index) index: u32, @builtin(instance_index) number: u32) -> QuadOutput {
  const order = array<u32, 6>(0, 1, 3, 3, 1, 2);
  const places = array<vec2f, 4>(vec2f(0, 0), vec2f(1, 0), vec2f(1, 1), vec2f(0, 1));
  let instance = instances[number];
  var corners = instance.corners;
  let corner = order[index];
  let place = places[corner];
  // The border lies outside of the layer's corners.
  let texels = vec2f(textureDimensions(layerTexture)) - 2.0;
  let own = corners[corner];
  let beside = corners[corner ^ 1u];
  let below = corners[3u - corner];
  let outer = own + (own - beside) / texels.x + (own - below) / texels.y;
  let clip = vec2f(outer.x / frame.size.x * 2.0 - 1.0, 1.0 - outer.y / frame.size.y * 2.0);
  let depth = cornerDepth(corners, corner);
  return QuadOutput(vec4f(clip, 0, 1), vec3f(place * depth, depth), instance.opacity);
}

@fragment fn accumulateFragment(in: QuadOutput) -> @location(0) vec4f {
  let color = textureSampleLevel(layerTexture, linearSampler, in.place.xy / in.place.z, 0);
  return color * in.opacity * frame.weight;
}
`

/**
 * The division by alpha must come before encoding, because the transfer curve isn't linear. One
 * red moment of two leaves light 0.5 with alpha 0.5; the division restores full red, and the
 * result is red at half cover instead of a darker red. Overlapping weights may add up to slightly
 * more than 1 by rounding, so alpha is capped for the output, while the division still uses the
 * true sum. Pixels that nothing reached return early, which avoids a division by zero.
 */
export const MOTION_BLUR_PRESENT_WGSL = /* wgsl */ `${FRAME_WGSL}
@group(0) @binding(0) var<uniform> frame: Frame;
@group(0) @binding(1) var accumulation: texture_2d<f32>;

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let light = textureLoad(accumulation, vec2u(in.position.xy), 0);
  if (light.a <= 0.0) { return vec4f(0); }
  let alpha = min(light.a, 1.0);
  return vec4f(hdrEncode(light.rgb / light.a, frame.maxLight) * alpha, alpha);
}
`
