import { clamp } from '@/base/clamp'
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { finiteOr } from '../packing'
import { numberParam, pixelParam, qualityParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/** Light reaches this many radii for each ring. */
const REACH_PER_RING = 10
/** How far the first level reaches; each one after it reaches twice as far. */
const FIRST_REACH_PX = 1.25
const MAX_LEVELS = 10

/**
 * Light around what is bright. The bright parts are made smaller level by level, side by side in one texture, and the
 * last pass lays all levels over the picture: wide halos cost no more than narrow ones and show no copies of
 * what glows.
 */
export const glow: GpuEffectDefinition = {
  id: 'gpu-glow',
  name: 'Glow',
  category: 'stylize',
  params: {
    amount: numberParam('Amount', 1, 0, 5, 0.1),
    threshold: numberParam('Threshold', 0.6, 0, 1, 0.01),
    radius: pixelParam('Radius', 20, 1, 100),
    softness: numberParam('Softness', 0.5, 0.1, 1, 0.05),
    rings: qualityParam('Rings', 4, 1, 32),
    samplesPerRing: qualityParam('Samples/Ring', 16, 4, 64),
  },
  entryPoint: 'glowFragment',
  uniformSize: 32,
  readsInput: true,
  passes: (values) => Math.ceil(levelsOf(values)) + 1,
  packUniforms: (values, _width, _height, _timeSeconds, pass = 0) =>
    new Float32Array([
      finiteOr(values.amount, 1),
      finiteOr(values.threshold, 0.6),
      finiteOr(values.softness, 0.5),
      pass + 1,
      levelsOf(values),
      Math.ceil(clamp(finiteOr(values.samplesPerRing, 16), 4, 64) / 4),
      0,
      0,
    ]),
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
/** Levels may end in a fraction, by which the last one counts. */
struct Glow { amount: f32, threshold: f32, softness: f32, level: f32, levels: f32, samples: f32 }
@group(0) @binding(2) var<uniform> glow: Glow;
@group(0) @binding(4) var effectInput: texture_2d<f32>;

/** Where a level lies: the first one at the top left, the others below each other on its right. */
struct Place { origin: vec2f, size: vec2f }

fn placeOf(level: f32) -> Place {
  let full = vec2f(textureDimensions(effectInput));
  if (level < 1.5) { return Place(vec2f(0), ceil(full / 2.0)); }
  let top = ceil(full.y * (0.5 - exp2(1.0 - level))) + level - 2.0;
  return Place(vec2f(ceil(full.x / 2.0), top), ceil(full / exp2(level)));
}

fn brightAt(uv: vec2f) -> vec3f {
  let color = textureSampleLevel(effectInput, inputSampler, uv, 0.0);
  let bright = softStep(glow.threshold - 0.1, glow.threshold + 0.1, luminance(color.rgb));
  return color.rgb * color.a * bright;
}

fn levelAt(place: Place, uv: vec2f) -> vec3f {
  let position = place.origin + clamp(uv * place.size, vec2f(0.5), place.size - 0.5);
  return inputAt(position / vec2f(textureDimensions(inputTexture))).rgb;
}

/** A level from the one before, or from the picture; the levels that are there already stay. */
fn shrink(position: vec2f) -> vec4f {
  let place = placeOf(glow.level);
  let inside = position - place.origin;
  if (any(inside < vec2f(0)) || any(inside >= place.size)) {
    if (glow.level < 1.5) { return vec4f(0); }
    return textureLoad(inputTexture, vec2i(position), 0);
  }
  let before = placeOf(glow.level - 1.0);
  var sum = vec3f(0);
  for (var tap = 0; tap < 4; tap++) {
    let uv = (inside + vec2f(f32(tap % 2), f32(tap / 2)) - 0.5) / place.size;
    if (glow.level < 1.5) { sum += brightAt(uv); }
    else { sum += levelAt(before, uv); }
  }
  return vec4f(sum / 4.0, 1);
}

@fragment fn glowFragment(input: VertexOutput) -> @location(0) vec4f {
  if (glow.level < ceil(glow.levels) + 0.5) { return shrink(input.position.xy); }
  let color = textureLoad(effectInput, vec2i(input.position.xy), 0);
  var sum = vec3f(0);
  var weights = 0.0;
  for (var level = 1.0; level < glow.levels + 1.0; level += 1.0) {
    let place = placeOf(level);
    // As much light for each px of distance, up to the softness.
    let falloff = gaussian(exp2(level - glow.levels), glow.softness + 0.3) * exp2(level);
    let weight = falloff * min(glow.levels + 1.0 - level, 1.0);
    var light = vec3f(0);
    for (var sample = 0.0; sample < glow.samples; sample += 1.0) {
      let angle = sample * TAU / glow.samples + level * 0.5;
      light += levelAt(place, input.uv + vec2f(cos(angle), sin(angle)) * 0.7 / place.size);
    }
    sum += weight * light / glow.samples;
    weights += weight;
  }
  let light = 1.0 - exp(-sum / weights * max(glow.amount, 0.0) * 2.0);
  // Laid over like a second exposure: a plain sum would burn out what glows.
  return vec4f(1.0 - (1.0 - color.rgb) * (1.0 - light), color.a);
}
`,
}

/** As precise as the shader reads it, so that both count the same passes. */
function levelsOf(values: EffectValues): number {
  const rings = Math.floor(clamp(finiteOr(values.rings, 4), 1, 32))
  const reach = rings * REACH_PER_RING * Math.max(finiteOr(values.radius, 20), 0)
  return Math.fround(clamp(Math.log2(reach / FIRST_REACH_PX), 1, MAX_LEVELS))
}
