import { FULL_SCREEN_WGSL } from '@/gpu/full-screen'
import { LIGHT_TRANSFER_WGSL } from '@/gpu/light-transfer'

/** The lens gathers light at so many points of its iris. */
export const IRIS_POINTS = 64

/** Everything is premultiplied linear light. */
export const FINISHING_WGSL = /* wgsl */ `
${FULL_SCREEN_WGSL}
${LIGHT_TRANSFER_WGSL}
struct Finish {
  // Weight of a sample, or the step of a blur.
  step: vec2f,
  threshold: f32,
  gain: f32,
  toneMapping: f32,
  bloom: f32,
  // 1 where the composition blends encoded colours.
  encodedGlow: f32,
  unused: f32,
  levels: array<vec4f, 2>,
}

@group(0) @binding(0) var picture: texture_2d<f32>;
@group(0) @binding(1) var<uniform> finish: Finish;
@group(0) @binding(2) var smoothed: sampler;
@group(0) @binding(3) var level0: texture_2d<f32>;
@group(0) @binding(4) var level1: texture_2d<f32>;
@group(0) @binding(5) var level2: texture_2d<f32>;
@group(0) @binding(6) var level3: texture_2d<f32>;
@group(0) @binding(7) var level4: texture_2d<f32>;

@fragment fn accumulateFragment(input: VertexOutput) -> @location(0) vec4f {
  return textureLoad(picture, vec2u(input.position.xy), 0) * finish.step.x;
}

@fragment fn brightFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(picture, vec2u(input.position.xy), 0).rgb;
  let brightness = max(color.r, max(color.g, color.b));
  return vec4f(color * max(0.0, brightness - finish.threshold) / max(brightness, 0.0001), 0);
}

@fragment fn halveFragment(input: VertexOutput) -> @location(0) vec4f {
  let last = textureDimensions(picture) - 1;
  let corner = vec2u(input.position.xy) * 2;
  var sum = vec4f(0);
  for (var at = 0u; at < 4; at++) {
    sum += textureLoad(picture, min(corner + vec2u(at & 1, at >> 1), last), 0);
  }
  return sum / 4;
}

@fragment fn blurFragment(input: VertexOutput) -> @location(0) vec4f {
  let weights = array<f32, 5>(0.227027, 0.194595, 0.121622, 0.054054, 0.016216);
  let last = vec2i(textureDimensions(picture)) - 1;
  var sum = vec4f(0);
  for (var offset = -4; offset <= 4; offset++) {
    let place = vec2i(input.position.xy) + offset * vec2i(finish.step);
    sum += textureLoad(picture, clamp(place, vec2i(0), last), 0) * weights[abs(offset)];
  }
  return sum;
}

struct Occlusion {
  // Of the picture, where the camera looks straight ahead.
  centre: vec2f,
  zoom: f32,
  // How far away surfaces still shade each other, in px of the scene.
  reach: f32,
  intensity: f32,
}

@group(0) @binding(1) var<uniform> occlusion: Occlusion;
// Magnification and normal, weighted with the opacity; alpha is what the surfaces leave empty.
@group(0) @binding(2) var surfaces: texture_2d<f32>;

// Of the opacity: fainter surfaces tell too little of where they lie.
const FAINT = 0.002;

@fragment fn occludeFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(picture, vec2u(input.position.xy), 0);
  let openness = pow(opennessAt(input.position.xy), occlusion.intensity);
  return vec4f(color.rgb * openness, color.a);
}

// The share of the light from all around that reaches a surface past its neighbours.
fn opennessAt(place: vec2f) -> f32 {
  let surface = textureLoad(surfaces, vec2i(place), 0);
  let covered = 1 - surface.a;
  if (covered < FAINT) { return 1.0; }
  let magnification = surface.r / covered;
  let radius = occlusion.reach * magnification;
  if (radius < 1) { return 1.0; }
  let facing = surface.gb / covered;
  let normal = vec3f(facing, sqrt(max(0.0, 1 - dot(facing, facing))));
  let point = scenePoint(place, magnification);
  let size = vec2f(textureDimensions(surfaces));
  // Half floats round the depth by this much.
  let rounding = -point.z / 1024;
  var hidden = 0.0;
  for (var direction = 0; direction < 12; direction++) {
    let angle = 0.5235987756 * (f32(direction) + 0.5);
    let offset = fract(0.618034 * f32(direction + 1));
    for (var step = 0; step < 4; step++) {
      let distance = radius * (f32(step) + offset) / 4;
      let pixel = floor(place + vec2f(cos(angle), sin(angle)) * distance);
      if (any(pixel < vec2f(0)) || any(pixel >= size)) { continue; }
      let other = textureLoad(surfaces, vec2i(pixel), 0);
      if (1 - other.a < FAINT) { continue; }
      let away = scenePoint(pixel + 0.5, other.r / (1 - other.a)) - point;
      let share = dot(away, away) / (occlusion.reach * occlusion.reach);
      if (share <= 0 || share > 1) { continue; }
      let height = (dot(away, normal) - rounding) / length(away);
      hidden += max(0.0, height - 0.05) * (1 - share);
    }
  }
  return clamp(1 - hidden / 24, 0.0, 1.0);
}

// In px from the camera; y grows up and z towards the viewer.
fn scenePoint(place: vec2f, magnification: f32) -> vec3f {
  let aside = place - occlusion.centre;
  return vec3f(aside.x, -aside.y, -occlusion.zoom) / magnification;
}

struct Lens {
  // px of blur for each step of magnification away from the plane in focus.
  strength: f32,
  // The magnification of the plane in focus.
  focus: f32,
  // px; no blur reaches farther.
  reach: f32,
  // How much brighter the rim of a blurred light is.
  fringe: f32,
  highlightGain: f32,
  highlightThreshold: f32,
  highlightSaturation: f32,
  // 1 for what lies behind the plane in focus, −1 for what lies before it.
  side: f32,
  // px of a side, in which the widest blur is looked for.
  tile: f32,
  // Where each point of the iris lies, its share of the way to the rim and how much of the iris it stands for.
  iris: array<vec4f, ${IRIS_POINTS}>,
}

@group(0) @binding(1) var<uniform> lens: Lens;

// px; the sky is infinitely far away and has a colour, but no surface. 0 where nothing was drawn.
fn blurOf(surface: vec4f, alpha: f32) -> f32 {
  if (alpha < FAINT) { return 0.0; }
  // Half floats are coarse near 1. A faint px has no sky, so that its own opacity tells the same.
  let covered = select(1 - surface.a, alpha, alpha < 0.1);
  let magnification = select(0.0, surface.r / covered, covered >= FAINT);
  return min(lens.reach, lens.strength * abs(magnification - lens.focus));
}

// What is sharp does not shine into its surroundings.
fn softness(blur: f32) -> f32 {
  return clamp(blur - 0.5, 0.0, 1.0);
}

// The light that spreads; highlights shine brighter as they blur.
@fragment fn spreadingFragment(input: VertexOutput) -> @location(0) vec4f {
  let place = vec2u(input.position.xy);
  let color = textureLoad(picture, place, 0);
  let peak = max(color.r, max(color.g, color.b));
  let excess = max(0.0, peak - lens.highlightThreshold * color.a) / max(peak, 0.0001);
  let grey = vec3f(dot(color.rgb, vec3f(0.2126, 0.7152, 0.0722)));
  let shining = mix(grey, color.rgb, lens.highlightSaturation) * (1 + 9 * lens.highlightGain);
  let light = mix(color.rgb, shining, select(0.0, excess, lens.highlightGain > 0));
  return vec4f(light, color.a) * softness(blurOf(textureLoad(surfaces, place, 0), color.a));
}

// How far that light spreads, weighted with its opacity, and how much of the px is empty.
@fragment fn sourceFragment(input: VertexOutput) -> @location(0) vec4f {
  let place = vec2u(input.position.xy);
  let alpha = textureLoad(picture, place, 0).a;
  let blur = blurOf(textureLoad(surfaces, place, 0), alpha);
  return vec4f(blur * alpha * softness(blur), 1 - alpha, 0, 0);
}

// The largest blur of a tile.
@fragment fn widestFragment(input: VertexOutput) -> @location(0) vec4f {
  let side = u32(lens.tile);
  let corner = vec2u(input.position.xy) * side;
  let end = min(corner + side, textureDimensions(picture));
  var widest = 0.0;
  for (var y = corner.y; y < end.y; y++) {
    for (var x = corner.x; x < end.x; x++) {
      let place = vec2u(x, y);
      widest = max(widest, blurOf(textureLoad(surfaces, place, 0), textureLoad(picture, place, 0).a));
    }
  }
  return vec4f(widest);
}

// The largest blur that reaches this tile or those around it.
@fragment fn spreadFragment(input: VertexOutput) -> @location(0) vec4f {
  let last = vec2i(textureDimensions(picture)) - 1;
  let tile = vec2i(input.position.xy);
  let around = i32(ceil(lens.reach / lens.tile)) + 1;
  let first = max(tile - around, vec2i(0));
  let end = min(tile + around, last);
  var widest = 0.0;
  for (var y = first.y; y <= end.y; y++) {
    for (var x = first.x; x <= end.x; x++) {
      let blur = textureLoad(picture, vec2i(x, y), 0).r;
      let gap = length(max(abs(vec2f(vec2i(x, y) - tile)) - 2, vec2f(0))) * lens.tile;
      if (blur > gap) { widest = max(widest, blur); }
    }
  }
  return vec4f(widest);
}

// Each pixel takes the light of all those whose blur reaches it.
@fragment fn gatherFragment(input: VertexOutput) -> @location(0) vec4f {
  // The target may be smaller than the picture.
  let middle = input.uv * vec2f(textureDimensions(picture));
  let place = vec2u(middle);
  let own = textureLoad(picture, place, 0);
  let tiles = vec2f(textureDimensions(level0));
  // Between the tiles the radius changes smoothly, or their edges would show.
  let widest = textureSampleLevel(level0, smoothed, middle / lens.tile / tiles, 0).r;
  if (widest < 0.5) { return own; }
  let blur = blurOf(textureLoad(level3, place, 0), own.a);
  var seen = own;
  if (blur > 0.5) { seen = mix(own, blurredSurface(middle, blur), softness(blur)); }
  // Behind the plane in focus a surface hides all that is blurred more than itself.
  if (own.a >= FAINT && (lens.side > 0 || widest < blur * 1.05)) { return seen; }
  let before = lightBefore(middle, widest, blur);
  return before + seen * (1 - before.a);
}

struct Spot {
  color: vec4f,
  blur: f32,
  emptiness: f32,
}

fn spotAt(place: vec2f, detail: f32) -> Spot {
  let uv = place / vec2f(textureDimensions(picture));
  let color = textureSampleLevel(level1, smoothed, uv, detail);
  let source = textureSampleLevel(level2, smoothed, uv, detail);
  return Spot(color, source.r / max(color.a, 0.0000001), source.g);
}

// A small blur has fewer px than the iris has points: every third or fifth of them lie as evenly.
fn strideFor(radius: f32) -> i32 {
  return select(select(1, 3, radius < 3), 5, radius < 2);
}

// px between the points that are taken of the iris.
fn spacingOf(radius: f32) -> f32 {
  return radius * sqrt(3.14159 * f32(strideFor(radius)) / ${IRIS_POINTS});
}

// The share of a point in the light that a spot with that blur throws here.
fn reachOf(blur: f32, share: f32, radius: f32) -> f32 {
  let away = share * radius;
  let reached = clamp((blur - away) / max(spacingOf(radius), 1.0) + 0.5, 0.0, 1.0);
  let rim = min(1.0, away / max(blur, 0.5));
  return reached * mix(1.0, 2 * rim * rim, lens.fringe);
}

// A surface and what lies about it, all blurred like the surface at most.
fn blurredSurface(place: vec2f, radius: f32) -> vec4f {
  let detail = max(0.0, log2(spacingOf(radius)));
  var sum = vec4f(0);
  var weights = 0.0;
  let stride = strideFor(radius);
  for (var index = 0; index < ${IRIS_POINTS}; index += stride) {
    let point = lens.iris[index];
    let spot = spotAt(place - lens.side * point.xy * radius, detail);
    let blur = clamp(spot.blur, max(0.5, spacingOf(radius)), radius);
    let weight = point.w * reachOf(blur, point.z, radius) * radius * radius / (blur * blur);
    sum += spot.color * weight;
    weights += spot.color.a * weight + spot.emptiness * point.w * reachOf(radius, point.z, radius);
  }
  return shown(sum / max(weights, 0.0001));
}

// The light of all that is blurred more than the surface here.
fn lightBefore(place: vec2f, radius: f32, ownBlur: f32) -> vec4f {
  let detail = max(0.0, log2(spacingOf(radius)));
  var sum = vec4f(0);
  var weights = 0.0;
  let stride = strideFor(radius);
  for (var index = 0; index < ${IRIS_POINTS}; index += stride) {
    let point = lens.iris[index];
    let spot = spotAt(place - lens.side * point.xy * radius, detail);
    let blur = clamp(spot.blur, max(0.5, spacingOf(radius)), radius);
    let isBefore = clamp((blur - ownBlur) / max(1.0, ownBlur * 0.25), 0.0, 1.0);
    sum += spot.color * point.w * isBefore * reachOf(blur, point.z, radius) * radius * radius / (blur * blur);
    weights += point.w;
  }
  sum /= weights;
  return shown(sum / max(1.0, sum.a));
}

// A brightened light shows also where it covers little.
fn shown(light: vec4f) -> vec4f {
  let peak = min(1.0, max(light.r, max(light.g, light.b)));
  return vec4f(light.rgb, select(light.a, max(light.a, peak), lens.highlightGain > 0));
}

@fragment fn coverFragment(input: VertexOutput) -> @location(0) vec4f {
  return textureLoad(picture, vec2u(input.position.xy), 0);
}

@fragment fn enlargeFragment(input: VertexOutput) -> @location(0) vec4f {
  return textureSampleLevel(picture, smoothed, input.uv, 0);
}

@fragment fn finishFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(picture, vec2u(input.position.xy), 0);
  let straight = color.rgb / max(color.a, 0.00001);
  return vec4f(mapTones(straight * finish.gain) * color.a, color.a);
}

@fragment fn glowFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(picture, vec2u(input.position.xy), 0).rgb;
  let halo = finish.bloom * (
    textureSampleLevel(level0, smoothed, input.uv, 0).rgb * finish.levels[0].x +
    textureSampleLevel(level1, smoothed, input.uv, 0).rgb * finish.levels[0].y +
    textureSampleLevel(level2, smoothed, input.uv, 0).rgb * finish.levels[0].z +
    textureSampleLevel(level3, smoothed, input.uv, 0).rgb * finish.levels[0].w +
    textureSampleLevel(level4, smoothed, input.uv, 0).rgb * finish.levels[1].x);
  if (max(halo.r, max(halo.g, halo.b)) <= 0) { return vec4f(0); }
  let lit = mapTones((color + halo) * finish.gain);
  let plain = mapTones(color * finish.gain);
  if (finish.encodedGlow < 0.5) {
    let added = max(lit - plain, vec3f(0));
    return vec4f(added, max(added.r, max(added.g, added.b)));
  }
  let added = max(hdrEncode(lit, 1) - hdrEncode(plain, 1), vec3f(0));
  let alpha = max(added.r, max(added.g, added.b));
  return vec4f(hdrDecode(added / max(alpha, 0.00001), 1) * alpha, alpha);
}

fn mapTones(light: vec3f) -> vec3f {
  if (finish.toneMapping < 0.5) { return light; }
  if (finish.toneMapping < 1.5) { return mapAces(light); }
  if (finish.toneMapping < 2.5) { return mapAgx(light); }
  return mapNeutral(light);
}

// Stephen Hill's fit of the ACES reference and output transforms.
fn mapAces(light: vec3f) -> vec3f {
  let into = mat3x3f(0.59719, 0.076, 0.0284, 0.35458, 0.90834, 0.13383, 0.04823, 0.01566, 0.83777);
  let out = mat3x3f(1.60475, -0.10208, -0.00327, -0.53108, 1.10813, -0.07276, -0.07367, -0.00605, 1.07602);
  let value = into * light;
  let curved = (value * (value + 0.0245786) - 0.000090537) / (value * (0.983729 * value + 0.432951) + 0.238081);
  return clamp(out * curved, vec3f(0), vec3f(1));
}

// Benjamin Wrensch's polynomial of the AgX base look.
fn mapAgx(light: vec3f) -> vec3f {
  let into = mat3x3f(
    0.842479062253094, 0.0423282422610123, 0.0423756549057051,
    0.0784335999999992, 0.878468636469772, 0.0784336,
    0.0792237451477643, 0.0791661274605434, 0.879142973793104);
  let out = mat3x3f(
    1.19687900512017, -0.0528968517574562, -0.0529716355144438,
    -0.0980208811401368, 1.15190312990417, -0.0980434501171241,
    -0.0990297440797205, -0.0989611768448433, 1.15107367264116);
  let stops = clamp(log2(max(into * light, vec3f(0.0000000001))), vec3f(-12.47393), vec3f(4.026069));
  let x = (stops + 12.47393) / 16.5;
  let x2 = x * x;
  let x4 = x2 * x2;
  let curved = 15.5 * x4 * x2 - 40.14 * x4 * x + 31.96 * x4 - 6.868 * x2 * x + 0.4298 * x2 + 0.1191 * x - 0.00232;
  return pow(clamp(out * curved, vec3f(0), vec3f(1)), vec3f(2.2));
}

// The Khronos neutral mapping, which keeps colours until they near white.
fn mapNeutral(light: vec3f) -> vec3f {
  let start = 0.8 - 0.04;
  let lowest = min(light.r, min(light.g, light.b));
  let offset = select(0.04, lowest - 6.25 * lowest * lowest, lowest < 0.08);
  let color = light - offset;
  let peak = max(color.r, max(color.g, color.b));
  if (peak < start) { return color; }
  let room = 1 - start;
  let compressed = 1 - room * room / (peak + room - start);
  let whitening = 1 - 1 / (0.15 * (peak - compressed) + 1);
  return mix(color * compressed / peak, vec3f(compressed), whitening);
}
`
