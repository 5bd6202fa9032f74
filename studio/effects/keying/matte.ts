import { GAUSSIAN_STAGE_WGSL } from '../blur/gaussian-stages'
import { EFFECT_INPUT_WGSL } from '../prelude'

/**
 * For effects that work on the alpha of their input over several passes. A matte travels between passes as
 * two halves in red and green, as half floats alone would show steps in it.
 */
export const MATTE_WGSL = /* wgsl */ `${EFFECT_INPUT_WGSL}${GAUSSIAN_STAGE_WGSL}
fn carry(matte: f32) -> vec4f {
  let coarse = quantizeToF16(matte);
  return vec4f(coarse, matte - coarse, 0, 0);
}

fn carried(color: vec4f) -> f32 {
  return color.r + color.g;
}

fn preparedTap(color: vec4f) -> vec4f {
  return carry(color.a);
}

fn matteBlur(input: VertexOutput, axis: vec4f, stage: vec4f) -> f32 {
  return carried(averageStage(input, axis, stage));
}

/** Of the pixel before this pass. */
fn matteAt(position: vec2f, isFirstPass: bool) -> f32 {
  if (isFirstPass) { return effectInputAt(position).a; }
  return carried(textureLoad(inputTexture, vec2i(position), 0));
}
`
