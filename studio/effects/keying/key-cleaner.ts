/*
 * Cleans a matte in one to four passes planned from the despot radii. Each pass replaces a pixel's
 * matte by the largest or smallest value within a disc, and the result is carried to the next
 * pass. The last pass applies the clip levels and puts the matte back on the original colour. Pass
 * count and uniforms both come from planPasses, so they agree for the same values.
 */
import { clamp } from '@/base/clamp'
import { lastOf } from '@/base/known-entries'
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { finiteOr, percentParam } from '../packing'
import { numberParam, pixelParam } from '../param-specs'
import { MATTE_WGSL } from './matte'

/**
 * The shader reads only the sign: it takes the maximum of the mattes times the sign, which for a
 * negative one finds the minimum.
 */
const GROW = 1
const SHRINK = -1

interface DespotPass {
  change: number
  radius: number
}

/** Fills holes and removes specks smaller than a disc, then sets what counts as clear and as solid. */
export const keyCleaner: GpuEffectDefinition = {
  id: 'gpu-key-cleaner',
  name: 'Key Cleaner',
  category: 'keying',
  params: {
    clipBlack: numberParam('Clip Black', 0, 0, 100),
    clipWhite: numberParam('Clip White', 100, 0, 100),
    despotBlack: pixelParam('Despot Black', 0, 0, 16, 0.5),
    despotWhite: pixelParam('Despot White', 0, 0, 16, 0.5),
  },
  entryPoint: 'keyCleanerFragment',
  uniformSize: 32,
  readsInput: true,
  passes: (values) => planPasses(values).length,
  packUniforms(values, _width, _height, _timeSeconds, index = 0) {
    const plan = planPasses(values)
    // An index past the end uses the last pass, and the flag for the last pass below allows for
    // that as well.
    const { change, radius } = plan[index] ?? lastOf(plan)
    const clipBlack = percentParam(values, 'clipBlack', 0, 0, 100)
    // A single pass is both first and last. The clip width never reaches zero, which would divide
    // by zero: with both levels at 50 it is 0.0001, making a hard step. With 20 and 60, a matte of
    // 0.4 becomes (0.4 - 0.2) / 0.4, or 0.5.
    return new Float32Array([
      change,
      radius,
      index === 0 ? 1 : 0,
      index >= plan.length - 1 ? 1 : 0,
      clipBlack,
      Math.max(percentParam(values, 'clipWhite', 100, 0, 100) - clipBlack, 0.0001),
      0,
      0,
    ])
  },
  shader: /* wgsl */ `${MATTE_WGSL}
struct Cleaner { change: f32, radius: f32, isFirst: f32, isLast: f32, clipBlack: f32, clipWidth: f32 }
@group(0) @binding(2) var<uniform> cleaner: Cleaner;

/**
 * Of the four pixels around a corner, from the lower left one anticlockwise. Beyond the frame its edge is repeated, which
 * lies within the disc as well.
 */
fn mattesAround(corner: vec2f, isFirst: bool) -> vec4f {
  let uv = corner / vec2f(textureDimensions(effectInput));
  if (isFirst) { return textureGather(3, effectInput, inputSampler, uv); }
  return textureGather(0, inputTexture, inputSampler, uv) + textureGather(1, inputTexture, inputSampler, uv);
}

@fragment fn keyCleanerFragment(input: VertexOutput) -> @location(0) vec4f {
  let position = input.position.xy;
  let isFirst = cleaner.isFirst > 0.5;
  let direction = select(-1.0, 1.0, cleaner.change > 0.0);
  var most = vec4f(direction * matteAt(position, isFirst));
  let reach = floor(cleaner.radius);
  for (var y = -reach; y <= reach; y += 2.0) {
    for (var x = -reach; x <= reach; x += 2.0) {
      let right = x + vec4f(0, 1, 1, 0);
      let down = y + vec4f(1, 1, 0, 0);
      let isInside = right * right + down * down <= vec4f(cleaner.radius * cleaner.radius);
      let others = direction * mattesAround(position + vec2f(x, y) + 0.5, isFirst);
      most = select(most, max(most, others), isInside);
    }
  }
  let matte = direction * max(max(most.x, most.y), max(most.z, most.w));
  if (cleaner.isLast < 0.5) { return carry(matte); }
  let clipped = clamp((matte - cleaner.clipBlack) / cleaner.clipWidth, 0.0, 1.0);
  return vec4f(effectInputAt(position).rgb, clipped);
}
`,
}

function planPasses(values: EffectValues): DespotPass[] {
  const black = clamp(finiteOr(values.despotBlack, 0), 0, 16)
  const white = clamp(finiteOr(values.despotWhite, 0), 0, 16)
  const plan: DespotPass[] = []
  // Growing closes small holes and shrinking by the same radius brings the outline back; the next
  // line reverses the order to remove specks. Below a radius of 1 the disc reaches no neighbouring
  // pixel, so the pair is left out.
  if (black >= 1) plan.push({ change: GROW, radius: black }, { change: SHRINK, radius: black })
  if (white >= 1) plan.push({ change: SHRINK, radius: white }, { change: GROW, radius: white })
  // Clipping still needs a pass. With radius 0 the disc contains just the pixel itself, so the
  // matte arrives unchanged.
  return plan.length > 0 ? plan : [{ change: 0, radius: 0 }]
}
