import { LIGHT_TRANSFER_WGSL } from '@/gpu/light-transfer'

/**
 * For effects that average neighbours: a transparent pixel adds nothing to the colour beside it. In a chain
 * that works in linear light the averages are light as well.
 */
export const PREMULTIPLIED_WGSL = /* wgsl */ `${LIGHT_TRANSFER_WGSL}
override LINEAR_LIGHT = false;
override EFFECT_MAX_LIGHT = 1.0;

fn fxPremultiply(color: vec4f) -> vec4f {
  var light = color.rgb;
  if (LINEAR_LIGHT) { light = hdrDecode(light, EFFECT_MAX_LIGHT); }
  return vec4f(light * color.a, color.a);
}

fn fxUnpremultiply(color: vec4f) -> vec4f {
  if (color.a <= 0.0) { return vec4f(0); }
  var straight = color.rgb / color.a;
  if (LINEAR_LIGHT) { straight = hdrEncode(straight, EFFECT_MAX_LIGHT); }
  return vec4f(straight, color.a);
}
`
