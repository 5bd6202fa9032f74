/*
 * Holds the controls and the WGSL that the wipes have in common. A shader works out how visible a
 * pixel is, from frameSpan for one moving edge or periodicHidden for repeated runs, and hands that
 * to shown, which scales the alpha.
 */
import { numberParam, pixelParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/**
 * Starts at 0, where the transitions leave the layer whole.
 */
export const completionParam = numberParam('Transition Completion', 0, 0, 100)
/**
 * In pixels. The wipes raise it to at least 1 before they divide by it, so 0 still gives an edge
 * smoothed over one pixel.
 */
export const featherParam = pixelParam('Feather', 0, 0, 2000)

/** For effects that take a layer away and change nothing but its transparency. */
export const WIPE_WGSL = /* wgsl */ `${EFFECT_INPUT_WGSL}
fn shown(input: VertexOutput, visible: f32) -> vec4f {
  let color = textureLoad(inputTexture, vec2i(input.position.xy), 0);
  return vec4f(color.rgb, color.a * visible);
}

/** Angles turn clockwise from straight up. */
fn wipeAxis(angle: f32) -> vec2f {
  return vec2f(sin(angle), -cos(angle));
}

/** Where the frame begins and ends along an axis. */
fn frameSpan(axis: vec2f) -> vec2f {
  let corner = vec2f(textureDimensions(inputTexture)) * axis;
  return vec2f(min(corner.x, 0.0) + min(corner.y, 0.0), max(corner.x, 0.0) + max(corner.y, 0.0));
}

/** The hidden length from 0 to a place when each period begins with a hidden run. */
fn hiddenUpTo(place: f32, period: f32, hidden: f32) -> f32 {
  let whole = floor(place / period);
  return whole * hidden + min(place - whole * period, hidden);
}

/** The hidden share of what the feather covers around a place, for runs that hide this share of each period. */
fn periodicHidden(place: f32, period: f32, share: f32, feather: f32) -> f32 {
  if (share <= 0.0 || share >= 1.0 || period <= feather) { return clamp(share, 0.0, 1.0); }
  let hidden = share * period;
  let start = hiddenUpTo(place - feather / 2.0, period, hidden);
  return clamp((hiddenUpTo(place + feather / 2.0, period, hidden) - start) / feather, 0.0, 1.0);
}
`
