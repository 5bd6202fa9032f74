import { FULL_SCREEN_WGSL } from '../full-screen'

/** Works on one value a pixel: the alpha of a layer, its blur, the height of a relief. Outside it is 0. */
export const FIELD_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}
struct Settings {
  // px of the layer by which the result is moved
  offset: vec2f,
  axis: vec2i,
  // px of the layer for a texel of the field
  texelSize: f32,
  // texels
  sigma: f32,
  // how often the field lies over itself
  choke: f32,
  inverted: f32,
  // px to the edge; the side is 1 outside, −1 inside
  width: f32,
  side: f32,
  spread: i32,
  relief: u32,
  light: vec3f,
  steepness: f32,
}

@group(0) @binding(0) var field: texture_2d<f32>;
@group(0) @binding(1) var edges: texture_2d<f32>;
@group(0) @binding(2) var<uniform> settings: Settings;

const NO_EDGE = vec2f(1e6);

fn valueAt(texel: vec2i) -> f32 {
  if (any(texel < vec2i(0)) || any(texel >= vec2i(textureDimensions(field)))) { return 0.0; }
  return textureLoad(field, texel, 0).r;
}

/** Between texels. */
fn valueNear(position: vec2f) -> f32 {
  let texel = position / settings.texelSize - 0.5;
  let first = vec2i(floor(texel));
  let part = texel - floor(texel);
  let upper = mix(valueAt(first), valueAt(first + vec2i(1, 0)), part.x);
  let lower = mix(valueAt(first + vec2i(0, 1)), valueAt(first + vec2i(1, 1)), part.x);
  return mix(upper, lower, part.y);
}

@fragment fn alphaMain(in: VertexOutput) -> @location(0) vec4f {
  return vec4f(textureLoad(field, vec2i(in.position.xy), 0).a);
}

@fragment fn halveMain(in: VertexOutput) -> @location(0) vec4f {
  let corner = vec2i(in.position.xy) * 2;
  return vec4f(valueAt(corner) + valueAt(corner + vec2i(1, 0)) + valueAt(corner + vec2i(0, 1))
    + valueAt(corner + vec2i(1, 1))) / 4.0;
}

@fragment fn blurMain(in: VertexOutput) -> @location(0) vec4f {
  let texel = vec2i(in.position.xy);
  let reach = i32(ceil(3.0 * settings.sigma));
  var sum = 0.0;
  var total = 0.0;
  for (var at = -reach; at <= reach; at++) {
    let weight = exp(-0.5 * f32(at * at) / (settings.sigma * settings.sigma));
    sum += valueAt(texel + settings.axis * at) * weight;
    total += weight;
  }
  return vec4f(sum / total);
}

@fragment fn shadeMain(in: VertexOutput) -> @location(0) vec4f {
  var value = valueNear(in.position.xy - settings.offset);
  value = clamp(mix(value, 1.0 - value, settings.inverted), 0.0, 1.0);
  let layers = exp2(floor(log2(settings.choke)));
  let choked = 1.0 - pow(1.0 - value, layers);
  return vec4f(choked + (1.0 - choked) * choked * (settings.choke / layers - 1.0));
}

@fragment fn satinMain(in: VertexOutput) -> @location(0) vec4f {
  let apart = abs(
    valueNear(in.position.xy - settings.offset * 0.5) - valueNear(in.position.xy + settings.offset * 0.5),
  );
  return vec4f(mix(apart, 1.0 - apart, settings.inverted));
}

/** Faint layers have an edge as well: it runs where they reach half of what lies around. */
fn shareAt(texel: vec2i) -> f32 {
  var strongest = 0.0;
  for (var y = -1; y <= 1; y++) {
    for (var x = -1; x <= 1; x++) { strongest = max(strongest, valueAt(texel + vec2i(x, y))); }
  }
  return select(valueAt(texel) / max(strongest, 1e-4), 0.0, strongest == 0.0);
}

/** The way from the pixel to the point of the edge that it holds. */
@fragment fn edgeMain(in: VertexOutput) -> @location(0) vec4f {
  let texel = vec2i(in.position.xy);
  let share = shareAt(texel);
  if (share == 0.0) { return vec4f(NO_EDGE, 0, 0); }
  let fall = vec2f(
    valueAt(texel - vec2i(1, 0)) - valueAt(texel + vec2i(1, 0)),
    valueAt(texel - vec2i(0, 1)) - valueAt(texel + vec2i(0, 1)),
  ) * share / max(valueAt(texel), 1e-4);
  let slope = length(fall);
  let offset = (share - 0.5) / select(slope * 0.5, 1.0, slope > 0.8);
  if (slope < 1e-3 || abs(offset) > 0.75) { return vec4f(NO_EDGE, 0, 0); }
  return vec4f(fall / slope * offset, 0, 0);
}

/** Looks further in smaller and smaller steps, until each pixel knows the point nearest to it. */
@fragment fn spreadMain(in: VertexOutput) -> @location(0) vec4f {
  let texel = vec2i(in.position.xy);
  let last = vec2i(textureDimensions(edges)) - 1;
  var nearest = NO_EDGE;
  for (var y = -1; y <= 1; y++) {
    for (var x = -1; x <= 1; x++) {
      let other = clamp(texel + vec2i(x, y) * settings.spread, vec2i(0), last);
      let way = textureLoad(edges, other, 0).xy + vec2f(other - texel);
      if (length(way) < length(nearest)) { nearest = way; }
    }
  }
  return vec4f(nearest, 0, 0);
}

/** Below 0 inside the layer. */
fn distanceAt(texel: vec2i) -> f32 {
  let far = length(textureLoad(edges, texel, 0).xy);
  return select(far, -far, shareAt(texel) > 0.5);
}

@fragment fn strokeMain(in: VertexOutput) -> @location(0) vec4f {
  let texel = vec2i(in.position.xy);
  let covered = clamp(settings.width - settings.side * distanceAt(texel) + 0.5, 0.0, 1.0);
  if (settings.side < 0.0) { return vec4f(covered); }
  // The layer's alpha is taken out of it later, which would leave it standing behind a faint layer.
  let alpha = valueAt(texel);
  return vec4f(select(covered * (1.0 - shareAt(texel)) / (1.0 - alpha), 0.0, alpha >= 1.0));
}

/** The relief in px; its slope rises over the size of the bevel. */
@fragment fn heightMain(in: VertexOutput) -> @location(0) vec4f {
  let distance = distanceAt(vec2i(in.position.xy)) / settings.width;
  let rises = vec4f(-distance, 1.0 - distance, 0.5 - distance, 2.0 * abs(distance));
  return vec4f(clamp(rises[settings.relief], 0.0, 1.0) * settings.width * settings.steepness);
}

/** What the light adds to a slope, or takes from it when inverted. */
@fragment fn litMain(in: VertexOutput) -> @location(0) vec4f {
  let texel = vec2i(in.position.xy);
  let last = vec2i(textureDimensions(field)) - 1;
  let slope = 0.5 / settings.texelSize * vec2f(
    valueAt(vec2i(min(texel.x + 1, last.x), texel.y)) - valueAt(vec2i(max(texel.x - 1, 0), texel.y)),
    valueAt(vec2i(texel.x, min(texel.y + 1, last.y))) - valueAt(vec2i(texel.x, max(texel.y - 1, 0))),
  );
  let light = settings.light;
  let gain = (light.z - dot(slope, light.xy)) / sqrt(dot(slope, slope) + 1.0) - light.z;
  // A flat place under high light still shows some relief.
  return vec4f(clamp(gain * mix(1.0, -1.0, settings.inverted) / max(0.05, 1.0 - light.z), 0.0, 1.0));
}
`
