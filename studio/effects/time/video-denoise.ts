/*
 * Compares the 3 by 3 patch around a pixel with the patch around each candidate nearby and
 * averages the candidates, weighted by how alike the patches are. The current frame comes first;
 * the previous and the next one join in if they are present and the temporal share is above 0. The
 * sums are private shader variables that the three gathering calls add to. In the current frame
 * the pixel matches itself with weight 1, so the division by the weights is not by 0.
 */
import { clamp } from '@/base/clamp'
import type { GpuEffectDefinition } from '@/document/records'
import { finiteOr, percentParam } from '../packing'
import { layerParam, numberParam, qualityParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/** Keys of the neighbouring frames, which the renderer sets. */
export const VIDEO_DENOISE_PREVIOUS = 'previousFrame'
/**
 * Both keys serve as parameter names, as layer inputs and as lookups in packUniforms, so they have
 * to stay the same in all three. Their parameters are hidden from the user by visibleWhen.
 */
export const VIDEO_DENOISE_NEXT = 'nextFrame'

/** Difference of colours up to which the strongest filter takes two patches for the same. */
const FULL_STRENGTH = 0.25

/** Averages each pixel with those around it, in three frames, whose own surroundings look alike. */
export const videoDenoise: GpuEffectDefinition = {
  id: 'gpu-video-denoise',
  name: 'Video Denoise',
  category: 'blur',
  readsFrames: true,
  params: {
    strength: numberParam('Strength', 40, 0, 100),
    temporal: numberParam('Temporal', 100, 0, 100),
    searchRadius: { ...qualityParam('Search Radius', 2, 1, 3), unit: 'px' },
    [VIDEO_DENOISE_PREVIOUS]: { ...layerParam('Previous frame'), visibleWhen: () => false },
    [VIDEO_DENOISE_NEXT]: { ...layerParam('Next frame'), visibleWhen: () => false },
  },
  layerInputs: [VIDEO_DENOISE_PREVIOUS, VIDEO_DENOISE_NEXT],
  entryPoint: 'videoDenoiseFragment',
  uniformSize: 16,
  // Strength 40 gives 0.4 * 0.25 = 0.1. Patches whose values all differ by 0.1 then weigh exp(-1),
  // about 0.37. At strength 0 the shader returns the pixel before it would divide by the square.
  // The last float holds two bits, 1 for the previous frame and 2 for the next, so 3 means both.
  // Radius 2 tries 25 candidates in each frame.
  packUniforms: (values) =>
    new Float32Array([
      percentParam(values, 'strength', 40, 0, 100) * FULL_STRENGTH,
      Math.round(clamp(finiteOr(values.searchRadius, 2), 1, 3)),
      percentParam(values, 'temporal', 100, 0, 100),
      (values[VIDEO_DENOISE_PREVIOUS] ? 1 : 0) + (values[VIDEO_DENOISE_NEXT] ? 2 : 0),
    ]),
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Denoise { strength: f32, radius: f32, temporal: f32, presence: f32 }
@group(0) @binding(2) var<uniform> denoise: Denoise;
@group(0) @binding(5) var previousFrame: texture_2d<f32>;
@group(0) @binding(6) var nextFrame: texture_2d<f32>;

const PATCH_TEXELS = 9;
const PATCH_VALUES = 36.0;

var<private> reference: array<vec4f, PATCH_TEXELS>;
var<private> sum: vec4f;
var<private> weights: f32;

fn texelAt(frame: texture_2d<f32>, pixel: vec2i) -> vec4f {
  let last = vec2i(textureDimensions(frame)) - 1;
  let color = textureLoad(frame, clamp(pixel, vec2i(0), last), 0);
  return vec4f(color.rgb * color.a, color.a);
}

fn patchOffset(index: i32) -> vec2i {
  return vec2i(index % 3 - 1, index / 3 - 1);
}

fn gatherFrom(frame: texture_2d<f32>, pixel: vec2i, share: f32) {
  let radius = i32(denoise.radius);
  for (var y = -radius; y <= radius; y++) {
    for (var x = -radius; x <= radius; x++) {
      let candidate = pixel + vec2i(x, y);
      var distance = 0.0;
      for (var index = 0; index < PATCH_TEXELS; index++) {
        let difference = reference[index] - texelAt(frame, candidate + patchOffset(index));
        distance += dot(difference, difference);
      }
      let weight = exp(-distance / PATCH_VALUES / (denoise.strength * denoise.strength)) * share;
      sum += texelAt(frame, candidate) * weight;
      weights += weight;
    }
  }
}

@fragment fn videoDenoiseFragment(input: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2i(input.position.xy);
  if (denoise.strength <= 0.0) { return textureLoad(inputTexture, pixel, 0); }
  for (var index = 0; index < PATCH_TEXELS; index++) {
    reference[index] = texelAt(inputTexture, pixel + patchOffset(index));
  }
  let presence = u32(denoise.presence);
  gatherFrom(inputTexture, pixel, 1.0);
  if (denoise.temporal > 0.0 && (presence & 1u) != 0u) { gatherFrom(previousFrame, pixel, denoise.temporal); }
  if (denoise.temporal > 0.0 && (presence & 2u) != 0u) { gatherFrom(nextFrame, pixel, denoise.temporal); }
  let average = sum / weights;
  if (average.a <= 0.0) { return vec4f(0); }
  return vec4f(clamp(average.rgb / average.a, vec3f(0), vec3f(1)), average.a);
}
`,
}
