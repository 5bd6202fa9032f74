/**
 * Between the canvas encoding and linear light, where 1 is display white. Both canvas colour spaces use the
 * sRGB curve, which goes on above 1 for HDR. `hdrToneMap` keeps hue and everything up to three quarters of
 * the peak, so that mapping a picture again hardly changes it.
 */
export const LIGHT_TRANSFER_WGSL = /* wgsl */ `
fn hdrDecode(encoded: vec3f, maxLight: f32) -> vec3f {
  let value = max(encoded, vec3f(0));
  let light = select(pow((value + 0.055) / 1.055, vec3f(2.4)), value / 12.92, value <= vec3f(0.04045));
  return min(light, vec3f(maxLight));
}

fn hdrEncode(light: vec3f, maxLight: f32) -> vec3f {
  let value = clamp(light, vec3f(0), vec3f(maxLight));
  return select(1.055 * pow(value, vec3f(1.0 / 2.4)) - 0.055, value * 12.92, value <= vec3f(0.0031308));
}

fn hdrToneMap(light: vec3f, peak: f32) -> vec3f {
  let brightest = max(light.r, max(light.g, light.b));
  let knee = max(1.0, 0.75 * peak);
  if (brightest <= knee) { return light; }
  let room = max(peak - knee, 0.0001);
  let excess = (brightest - knee) / room;
  return light * ((knee + room * excess / (1.0 + excess)) / brightest);
}
`

/** What decoding lets through, in multiples of display white; `peak` is the brightest light of the output. */
export function maxLightOf(peak: number): number {
  return peak > 1 ? 64 : 1
}
