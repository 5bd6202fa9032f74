/*
 * Holds the WGSL text that lays one straight colour over another, for other shaders to put before
 * their own code. Control enters at `compositeBlendSourceOver`, which settles the alpha, lets
 * stencils and silhouettes change just the base's alpha, and sends most other modes through
 * `blendColors`. Light is summed premultiplied and divided by the coverage at the end, so the
 * result is straight again. White at alpha 0.5 over black at alpha 0.5 in `normal` gives light 0.5
 * and coverage 0.75, so a colour of about 0.667. The last clamp cuts at `compositeMaxLight`, which
 * has to be set before the call.
 */
import { BLEND_MODES } from '@quobrix/agent-core/catalogue/paint-blend-modes'

/**
 * Each mode becomes a WGSL constant that holds its place in the list, so `color-burn` turns into
 * `COLOR_BURN`. `blendModeCode` numbers the modes from the same list, which keeps the uniform and
 * the switches in step even when the order changes. A name that the shader mentions must stay in
 * the list, or the shader won't compile. A mode without a case of its own falls to the default
 * branches and looks like `normal`. Formulas that hold only up to white work on the base cut to 1
 * and multiply by `gain` afterwards: a base of 3 blends as 1, then comes back times 3.
 */
const blendConstants = BLEND_MODES.map(
  (mode, code) => `const ${mode.toUpperCase().replaceAll('-', '_')} = ${code}u;`,
).join('\n')

/**
 * Lays one straight colour over another by a blend mode. The formulas are those of the W3C compositing
 * specification wherever a 2D canvas has the mode. Light above white, which only HDR frames have, keeps its
 * gain; such shaders raise `compositeMaxLight` first.
 */
export const COMPOSITE_WGSL = /* wgsl */ `
${blendConstants}

var<private> compositeMaxLight: f32 = 1.0;

fn compositeLuma(color: vec3f) -> f32 {
  return dot(color, vec3f(0.3, 0.59, 0.11));
}

fn compositeMatte(color: vec4f, amount: f32) -> vec4f {
  return vec4f(color.rgb, color.a * (1.0 - amount));
}

/** Whether the mode can change the base where the source has no alpha. */
fn compositeAffectsBase(mode: u32) -> bool {
  return mode == STENCIL_ALPHA || mode == STENCIL_LUMA;
}

fn compositeNoise(pixel: vec2u, frame: u32) -> f32 {
  var seed = vec3u(pixel, frame) * 1664525u + 1013904223u;
  seed.x += seed.y * seed.z; seed.y += seed.z * seed.x; seed.z += seed.x * seed.y;
  seed ^= seed >> vec3u(16u);
  seed.x += seed.y * seed.z; seed.y += seed.z * seed.x; seed.z += seed.x * seed.y;
  return f32(seed.x >> 8u) / 16777216.0;
}

fn blendScreen(base: vec3f, source: vec3f) -> vec3f {
  return base + source - min(base, vec3f(1)) * min(source, vec3f(1));
}

fn blendBurn(base: vec3f, source: vec3f) -> vec3f {
  return 1.0 - min(vec3f(1), (1.0 - base) / max(source, vec3f(0.00001)));
}

fn blendDodge(base: vec3f, source: vec3f) -> vec3f {
  return min(vec3f(1), base / max(1.0 - source, vec3f(0.00001)));
}

fn blendHardLight(base: vec3f, source: vec3f) -> vec3f {
  return select(blendScreen(base, 2.0 * source - 1.0), base * 2.0 * source, source <= vec3f(0.5));
}

fn blendSoftLight(base: vec3f, source: vec3f) -> vec3f {
  let curve = select(sqrt(base), ((16.0 * base - 12.0) * base + 4.0) * base, base <= vec3f(0.25));
  let change = select(curve - base, base * (1.0 - base), source <= vec3f(0.5));
  return base + (2.0 * source - 1.0) * change;
}

fn highest(color: vec3f) -> f32 { return max(color.r, max(color.g, color.b)); }
fn lowest(color: vec3f) -> f32 { return min(color.r, min(color.g, color.b)); }

fn withLuma(color: vec3f, luma: f32, ceiling: f32) -> vec3f {
  var result = color + luma - compositeLuma(color);
  let low = lowest(result);
  let high = highest(result);
  if (low < 0.0) { result = luma + (result - luma) * luma / (luma - low); }
  if (high > ceiling) { result = luma + (result - luma) * (ceiling - luma) / (high - luma); }
  return result;
}

fn withSaturation(color: vec3f, saturation: f32) -> vec3f {
  let low = lowest(color);
  let range = highest(color) - low;
  if (range <= 0.0) { return vec3f(0); }
  return (color - low) * saturation / range;
}

fn saturationOf(color: vec3f) -> f32 { return highest(color) - lowest(color); }

fn blendColors(base: vec3f, source: vec3f, mode: u32) -> vec3f {
  let gain = max(base, vec3f(1));
  let low = min(base, vec3f(1));
  let top = min(source, vec3f(1));
  let ceiling = max(1.0, max(highest(base), highest(source)));
  switch (mode) {
    case DARKEN: { return min(base, source); }
    case MULTIPLY: { return base * source; }
    case COLOR_BURN, CLASSIC_COLOR_BURN: { return blendBurn(low, top) * gain; }
    case LINEAR_BURN: { return max(base + source - 1.0, vec3f(0)); }
    case DARKER_COLOR: { return select(base, source, compositeLuma(source) < compositeLuma(base)); }
    case LIGHTEN: { return max(base, source); }
    case SCREEN: { return blendScreen(base, source); }
    case COLOR_DODGE, CLASSIC_COLOR_DODGE: { return blendDodge(low, top) * gain; }
    case LIGHTER_COLOR: { return select(base, source, compositeLuma(source) > compositeLuma(base)); }
    case OVERLAY: { return blendHardLight(top, low) * gain; }
    case SOFT_LIGHT: { return blendSoftLight(low, top) * gain; }
    case HARD_LIGHT: { return blendHardLight(low, top) * gain; }
    case VIVID_LIGHT: {
      let dodged = blendDodge(low, max(2.0 * top - 1.0, vec3f(0)));
      return select(dodged, blendBurn(low, min(2.0 * top, vec3f(1))), top <= vec3f(0.5)) * gain;
    }
    case LINEAR_LIGHT: { return clamp(low + 2.0 * top - 1.0, vec3f(0), vec3f(1)) * gain; }
    case PIN_LIGHT: {
      return select(max(base, 2.0 * source - 1.0), min(base, 2.0 * source), source <= vec3f(0.5));
    }
    case HARD_MIX: { return select(vec3f(0), vec3f(1), base + source >= vec3f(1)); }
    case DIFFERENCE, CLASSIC_DIFFERENCE: { return abs(base - source); }
    case EXCLUSION: { return (low + top - 2.0 * low * top) * gain; }
    case SUBTRACT: { return max(base - source, vec3f(0)); }
    case DIVIDE: { return min(low / max(top, vec3f(0.00001)), vec3f(1)) * gain; }
    case HUE: {
      return withLuma(withSaturation(source, saturationOf(base)), compositeLuma(base), ceiling);
    }
    case SATURATION: {
      return withLuma(withSaturation(base, saturationOf(source)), compositeLuma(base), ceiling);
    }
    case COLOR: { return withLuma(source, compositeLuma(base), ceiling); }
    case LUMINOSITY: { return withLuma(base, compositeLuma(source), ceiling); }
    default: { return source; }
  }
}

/** The dissolves show a pixel whole or not at all. */
fn compositeAlpha(alpha: f32, mode: u32, pixel: vec2u, frame: u32) -> f32 {
  if (mode != DISSOLVE && mode != DANCING_DISSOLVE) { return alpha; }
  return select(0.0, 1.0, compositeNoise(pixel, select(0u, frame, mode == DANCING_DISSOLVE)) < alpha);
}

fn compositeBlendSourceOver(
  base: vec4f, source: vec4f, sourceAlpha: f32, postAlpha: f32, mode: u32, luma: f32,
  pixel: vec2u, frame: u32,
) -> vec4f {
  let alpha = compositeAlpha(sourceAlpha, mode, pixel, frame) * postAlpha;
  let joined = alpha + base.a * (1.0 - alpha);
  var coverage = joined;
  var light = vec3f(0);
  switch (mode) {
    case STENCIL_ALPHA: { return vec4f(base.rgb, base.a * alpha); }
    case STENCIL_LUMA: { return vec4f(base.rgb, base.a * alpha * luma); }
    case SILHOUETTE_ALPHA: { return vec4f(base.rgb, base.a * (1.0 - alpha)); }
    case SILHOUETTE_LUMA: { return vec4f(base.rgb, base.a * (1.0 - alpha * luma)); }
    case LINEAR_DODGE, LUMINESCENT_PREMUL: { light = source.rgb * alpha + base.rgb * base.a; }
    case ALPHA_ADD: {
      coverage = min(1.0, alpha + base.a);
      light = source.rgb * alpha + base.rgb * (coverage - alpha);
    }
    // These three blend with the colour as faded by its alpha, so a faint layer still burns or dodges fully.
    case CLASSIC_COLOR_BURN, CLASSIC_COLOR_DODGE, CLASSIC_DIFFERENCE: {
      let neutral = select(vec3f(0), vec3f(1), mode == CLASSIC_COLOR_BURN);
      let blended = blendColors(base.rgb, mix(neutral, source.rgb, alpha), mode);
      light = source.rgb * alpha * (1.0 - base.a) + blended * base.a;
    }
    default: {
      let blended = blendColors(base.rgb, source.rgb, mode);
      light = mix(source.rgb, blended, base.a) * alpha + base.rgb * base.a * (1.0 - alpha);
    }
  }
  if (coverage <= 0.0) { return vec4f(0); }
  return vec4f(clamp(light / coverage, vec3f(0), vec3f(compositeMaxLight)), coverage);
}
`

/**
 * Gives the blend the straight colour it expects from a texel whose colour was already multiplied
 * by its alpha: (0.25, 0, 0, 0.5) becomes (0.5, 0, 0, 0.5). At an alpha of 0.00001 or less the
 * result is fully empty, since a division by almost nothing would blow rounding errors up into
 * bright specks; any light such a texel carried is dropped. Nothing is clamped here, so a colour
 * larger than its alpha comes out above 1. Use it just on premultiplied texels, because a straight
 * colour would be divided once too often and turn too bright wherever it is half transparent.
 */
export const UNPREMULTIPLY_WGSL = /* wgsl */ `
fn unpremultiply(color: vec4f) -> vec4f {
  if (color.a <= 0.00001) { return vec4f(0); }
  return vec4f(color.rgb / color.a, color.a);
}
`
