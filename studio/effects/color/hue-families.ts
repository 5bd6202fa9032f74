/**
 * How much a colour belongs to each of the six hue families: the largest channel leads a primary, the smallest
 * one leaves a secondary. The order is reds, yellows, greens, cyans, blues, magentas.
 */
export const HUE_FAMILIES_WGSL = /* wgsl */ `
fn hueFamilies(color: vec3f) -> array<f32, 6> {
  let high = max(color.r, max(color.g, color.b));
  let low = min(color.r, min(color.g, color.b));
  let middle = color.r + color.g + color.b - high - low;
  let isHigh = vec3f(color >= vec3f(high)) * (high - middle);
  let isLow = vec3f(color <= vec3f(low)) * (middle - low);
  return array<f32, 6>(isHigh.r, isLow.b, isHigh.g, isLow.r, isHigh.b, isLow.g);
}
`
