import { clamp } from '@/base/clamp'
import { intersect, type Point, type Rect, type Size } from '@/base/geometry'
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { finiteOr } from '../packing'
import { numberParam, pixelParam, qualityParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/** Light reaches this many radii for each ring. */
const REACH_PER_RING = 10
/** How far the first level reaches; each one after it reaches twice as far. */
const FIRST_REACH_PX = 1.25
const MAX_LEVELS = 10
/** Of all light, at the amount of 1: the finest levels that together add less shine with the next one. */
const LEAST_SHARE = 0.01
/** Texels of a level by which light leaves what is bright. */
const LEVEL_MARGIN = 3

const STAGES = { shrink: 0, gather: 1, lay: 2 }

interface GlowPass {
  stage: keyof typeof STAGES
  level: number
  /** Around each texel of the level. */
  samples: number
  /** Of the level in all light. */
  share: number
  addsWider: boolean
}

/**
 * Light around what is bright. The bright parts are made smaller level by level, side by side in one texture. On the way
 * back each level gathers its own light and that of the wider ones, and the last pass lays it over the picture: wide halos
 * cost no more than narrow ones and show no copies of what glows.
 */
export const glow: GpuEffectDefinition = {
  id: 'gpu-glow',
  name: 'Glow',
  category: 'stylize',
  keepsCover: true,
  staysInside: true,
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
  passes: (values) => passesOf(values).length,
  passArea: (values, pass, size, part) => areaOf(passesOf(values)[pass]!, size, part),
  packUniforms(values, _width, _height, _timeSeconds, pass = 0) {
    const { stage, level, samples, share, addsWider } = passesOf(values)[pass]!
    return new Float32Array([
      finiteOr(values.amount, 1),
      finiteOr(values.threshold, 0.6),
      STAGES[stage],
      level,
      samples,
      stage === 'shrink' ? Math.PI / 4 : level / 2,
      samples > 0 ? share / samples : 0,
      addsWider ? 1 : 0,
    ])
  },
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
/** Samples lie around a texel of the level, from this angle on. */
struct Glow {
  amount: f32, threshold: f32, stage: f32, level: f32,
  samples: f32, angle: f32, weight: f32, addsWider: f32,
}
@group(0) @binding(2) var<uniform> glow: Glow;
@group(0) @binding(4) var effectInput: texture_2d<f32>;

struct Place { origin: vec2f, size: vec2f }

/** As the function of this name below. */
fn originOf(level: f32) -> vec2f {
  let full = vec2f(textureDimensions(effectInput));
  if (level < 1.5) { return vec2f(0); }
  return vec2f(ceil(full.x / 2.0), ceil(full.y * (0.5 - 2.0 / f32(1u << u32(level)))) + level - 2.0);
}

fn sizeOf(level: f32) -> vec2f {
  return ceil(vec2f(textureDimensions(effectInput)) / f32(1u << u32(level)));
}

fn shrunkPlace(level: f32) -> Place {
  return Place(originOf(level), sizeOf(level));
}

fn gatheredPlace(level: f32) -> Place {
  let below = vec2f(0, ceil(f32(textureDimensions(effectInput).y) / 2.0));
  return Place(select(originOf(level - 2.0), below, level == 2.0), sizeOf(level - 1.0));
}

fn texelAt(place: Place, uv: vec2f) -> vec4f {
  let position = place.origin + clamp(uv * place.size, vec2f(0.5), place.size - 0.5);
  return inputAt(position / vec2f(textureDimensions(inputTexture)));
}

fn brightPart(color: vec4f) -> vec3f {
  return color.rgb * color.a * softStep(glow.threshold - 0.1, glow.threshold + 0.1, luminance(color.rgb));
}

/** All passes run the same lines, as software would work out every branch for each of them. */
@fragment fn glowFragment(input: VertexOutput) -> @location(0) vec4f {
  let shrinks = glow.stage == ${STAGES.shrink}.0;
  let isLast = glow.stage == ${STAGES.lay}.0;
  var place = gatheredPlace(glow.level);
  if (shrinks) { place = shrunkPlace(glow.level); }
  let uv = select((input.position.xy - place.origin) / place.size, input.uv, isLast);
  let source = shrunkPlace(select(glow.level, glow.level - 1.0, shrinks));
  let radius = 0.7071 / sizeOf(glow.level);
  var light = vec3f(0);
  for (var sample = 0.0; sample < glow.samples; sample += 1.0) {
    let angle = sample * TAU / glow.samples + glow.angle;
    let texel = texelAt(source, uv + vec2f(cos(angle), sin(angle)) * radius);
    light += select(texel.rgb, brightPart(texel), shrinks && glow.level == 1.0);
  }
  light = light * glow.weight + glow.addsWider * texelAt(gatheredPlace(glow.level + 1.0), uv).rgb;
  if (!isLast) { return vec4f(light, 1); }
  let color = textureLoad(effectInput, vec2i(input.position.xy), 0);
  // Laid over like a second exposure: a plain sum would burn out what glows.
  return vec4f(1.0 - (1.0 - color.rgb) * exp(-light * max(glow.amount, 0.0) * 2.0), color.a);
}
`,
}

/** Values stay the same until somebody edits them, and every pass of every frame asks for the plan. */
const knownPasses = new WeakMap<EffectValues, readonly GlowPass[]>()

function passesOf(values: EffectValues): readonly GlowPass[] {
  const passes = knownPasses.get(values) ?? planPasses(values)
  knownPasses.set(values, passes)
  return passes
}

/** Down to the widest level, back up to the finest that counts, and onto the picture. */
function planPasses(values: EffectValues): GlowPass[] {
  const shares = sharesOf(values)
  const samples = Math.ceil(clamp(finiteOr(values.samplesPerRing, 16), 4, 64) / 4)
  const least = LEAST_SHARE / Math.max(1, finiteOr(values.amount, 1))
  let finest = 1
  for (let share = shares[0]!; share < least && finest < shares.length; finest++) {
    share += shares[finest]!
    shares[finest] = share
  }
  const gathered = shares.map((share, at): GlowPass => {
    const level = at + 1
    return { stage: 'gather', level, samples, share, addsWider: level < shares.length }
  })
  const last = { ...gathered[0]!, stage: 'lay' } as const
  return [
    ...shares.map(
      (_, at): GlowPass => ({
        stage: 'shrink',
        level: at + 1,
        samples: 4,
        share: 1,
        addsWider: false,
      }),
    ),
    ...gathered.slice(Math.max(finest, 2) - 1).toReversed(),
    finest === 1 ? last : { ...last, level: finest - 1, samples: 0 },
  ]
}

/** Of each level in all light: as much for each px of distance, up to the softness. */
function sharesOf(values: EffectValues): number[] {
  const rings = Math.floor(clamp(finiteOr(values.rings, 4), 1, 32))
  const reach = rings * REACH_PER_RING * Math.max(finiteOr(values.radius, 20), 0)
  const levels = clamp(Math.log2(reach / FIRST_REACH_PX), 1, MAX_LEVELS)
  const sigma = finiteOr(values.softness, 0.5) + 0.3
  const weights = Array.from({ length: Math.ceil(levels) }, (_, at) => {
    const level = at + 1
    const falloff = Math.exp(-(4 ** (level - levels)) / (2 * sigma ** 2))
    // Levels may end in a fraction, by which the last one counts.
    return falloff * 2 ** level * Math.min(levels + 1 - level, 1)
  })
  const sum = weights.reduce((total, weight) => total + weight, 0)
  return weights.map((weight) => weight / sum)
}

/**
 * Where a level lies: the first one at the top left, the others below each other on its right. The textures between the
 * passes take turns, so each has the places of every other level free. There lies what is gathered, twice as fine as its
 * own level; that of the second one has its place below the first.
 */
function originOf(level: number, { width, height }: Size): Point {
  if (level < 2) return { x: 0, y: 0 }
  return { x: Math.ceil(width / 2), y: Math.ceil(height * (0.5 - 2 / 2 ** level)) + level - 2 }
}

/** All that a pass has to draw for the light in a part of the picture, where the rest is dark. */
function areaOf({ stage, level }: GlowPass, size: Size, part: Rect): Rect {
  const isShrinking = stage === 'shrink'
  const below = { x: 0, y: Math.ceil(size.height / 2) }
  const { x, y } = isShrinking ? originOf(level, size) : level === 2 ? below : originOf(level - 2, size)
  const scale = 2 ** (isShrinking ? level : level - 1)
  const place = { x, y, width: Math.ceil(size.width / scale), height: Math.ceil(size.height / scale) }
  const reached = {
    x: x + Math.floor(part.x / scale) - LEVEL_MARGIN,
    y: y + Math.floor(part.y / scale) - LEVEL_MARGIN,
    width: Math.ceil(part.width / scale) + 2 * LEVEL_MARGIN + 1,
    height: Math.ceil(part.height / scale) + 2 * LEVEL_MARGIN + 1,
  }
  return intersect(reached, intersect(place, { x: 0, y: 0, ...size }))
}
