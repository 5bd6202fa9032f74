import { EFFECT_INPUT_WGSL } from '../prelude'

export const NO_WRAP = 'vec2<bool>(false, false)'

/**
 * For effects that read a picture at other pixels than their own: transparent outside the frame unless an axis wraps, and
 * filtered premultiplied, so that transparent neighbours don't darken edges. Positions are in pixels.
 */
export const SAMPLE_WGSL = /* wgsl */ `${EFFECT_INPUT_WGSL}
fn sourceTexel(picture: texture_2d<f32>, pixel: vec2i, size: vec2i, wrap: vec2<bool>) -> vec4f {
  let place = select(pixel, (pixel % size + size) % size, wrap);
  if (any(place < vec2i(0)) || any(place >= size)) { return vec4f(0); }
  let color = textureLoad(picture, place, 0);
  return vec4f(color.rgb * color.a, color.a);
}

fn premultipliedSample(picture: texture_2d<f32>, position: vec2f, wrap: vec2<bool>) -> vec4f {
  let size = vec2i(textureDimensions(picture));
  let corner = floor(position - 0.5);
  let share = position - 0.5 - corner;
  let pixel = vec2i(corner);
  let top = mix(
    sourceTexel(picture, pixel, size, wrap),
    sourceTexel(picture, pixel + vec2i(1, 0), size, wrap),
    share.x,
  );
  let bottom = mix(
    sourceTexel(picture, pixel + vec2i(0, 1), size, wrap),
    sourceTexel(picture, pixel + vec2i(1, 1), size, wrap),
    share.x,
  );
  return mix(top, bottom, share.y);
}

fn sampleTexture(picture: texture_2d<f32>, position: vec2f, wrap: vec2<bool>) -> vec4f {
  let color = premultipliedSample(picture, position, wrap);
  if (color.a <= 0.0) { return vec4f(0); }
  return vec4f(clamp(color.rgb / color.a, vec3f(0), vec3f(1)), min(color.a, 1.0));
}

fn sampleSource(position: vec2f, wrap: vec2<bool>) -> vec4f {
  return sampleTexture(inputTexture, position, wrap);
}
`
