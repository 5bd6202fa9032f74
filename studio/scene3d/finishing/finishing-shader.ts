import { FULL_SCREEN_WGSL } from '@/gpu/full-screen'
import { LIGHT_TRANSFER_WGSL } from '@/gpu/light-transfer'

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
@group(0) @binding(2) var surfaces: texture_2d<f32>;

@fragment fn occludeFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(picture, vec2u(input.position.xy), 0);
  let openness = pow(opennessAt(input.position.xy), occlusion.intensity);
  return vec4f(color.rgb * openness, color.a);
}

// The share of the light from all around that reaches a surface past its neighbours.
fn opennessAt(place: vec2f) -> f32 {
  let surface = textureLoad(surfaces, vec2i(place), 0);
  if (surface.a < 0.001) { return 1.0; }
  let magnification = surface.r / surface.a;
  let radius = occlusion.reach * magnification;
  if (radius < 1) { return 1.0; }
  let facing = surface.gb / surface.a;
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
      if (other.a < 0.001) { continue; }
      let away = scenePoint(pixel + 0.5, other.r / other.a) - point;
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
