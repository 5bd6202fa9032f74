/** One pass of a Gaussian along an axis: `taps` on each side of the pixel, `stride` pixels apart. */
export interface GaussianStage {
  /** Pixels. */
  sigma: number
  stride: number
  taps: number
}

/** Widest falloff of one stage, in strides; it reads three times as many taps to each side. */
const WIDEST_SIGMA = 5
/** Taps may lie this much further apart than the picture is smooth already without showing singly. */
const STRIDE_PER_SIGMA = 1.45

/** Stages that together blur an axis by `sigma` pixels, in few reads however wide it is. */
export function planGaussianStages(sigma: number): GaussianStage[] {
  const stages: GaussianStage[] = []
  let smoothed = 0
  while (smoothed < sigma) {
    const rest = Math.sqrt(sigma ** 2 - smoothed ** 2)
    const widestStride = Math.max(1, Math.floor(smoothed * STRIDE_PER_SIGMA))
    const stride = Math.min(Math.ceil(rest / WIDEST_SIGMA), widestStride)
    const part = Math.min(rest, WIDEST_SIGMA * stride)
    stages.push({ sigma: part, stride, taps: Math.ceil((3 * part) / stride) })
    if (part === rest) break
    smoothed = Math.hypot(smoothed, part)
  }
  return stages
}

export interface GaussianPass {
  stage: GaussianStage
  horizontal: boolean
}

export function planAxisPasses(sigma: number, axes: readonly ('horizontal' | 'vertical')[]): GaussianPass[] {
  const stages = planGaussianStages(sigma)
  return axes.flatMap((axis) => stages.map((stage) => ({ stage, horizontal: axis === 'horizontal' })))
}

/** The rows `axis` and `stage` of the uniform block, which `GAUSSIAN_STAGE_WGSL` reads. */
export function packStage(
  { stage, horizontal }: GaussianPass,
  width: number,
  height: number,
  flags: { isLast: boolean; fromInput: boolean },
): number[] {
  return [
    horizontal ? 1 / width : 0,
    horizontal ? 0 : 1 / height,
    flags.isLast ? 1 : 0,
    0,
    stage.sigma,
    stage.stride,
    stage.taps,
    flags.fromInput ? 1 : 0,
  ]
}

/**
 * Averages one stage. The first pass of a blur reads whole pixels of the effect's own input, each turned by
 * `preparedTap` (which the shader declares) into what is averaged; later passes read what the last one wrote.
 */
export const GAUSSIAN_STAGE_WGSL = /* wgsl */ `
@group(0) @binding(4) var effectInput: texture_2d<f32>;

fn effectInputAt(position: vec2f) -> vec4f {
  let last = vec2f(textureDimensions(effectInput)) - 1.0;
  return textureLoad(effectInput, vec2i(clamp(floor(position), vec2f(0), last)), 0);
}

fn averageStage(input: VertexOutput, axis: vec4f, stage: vec4f) -> vec4f {
  if (stage.w > 0.5) { return averageInput(input.uv, axis.xy, stage); }
  // One filtered read between two neighbours stands for both.
  let tapsPerRead = select(1.0, 2.0, stage.y == 1.0);
  var sum = inputAt(input.uv);
  var weights = 1.0;
  for (var tap = 1.0; tap <= stage.z; tap += tapsPerRead) {
    let isPair = tapsPerRead > 1.0 && tap < stage.z;
    let outer = select(0.0, gaussian(tap + 1.0, stage.x), isPair);
    let weight = gaussian(tap * stage.y, stage.x) + outer;
    let place = (tap * stage.y + outer / weight) * axis.xy;
    sum += weight * (inputAt(input.uv + place) + inputAt(input.uv - place));
    weights += 2.0 * weight;
  }
  return sum / weights;
}

fn averageInput(uv: vec2f, pixel: vec2f, stage: vec4f) -> vec4f {
  var sum = preparedInput(uv);
  var weights = 1.0;
  for (var tap = 1.0; tap <= stage.z; tap += 1.0) {
    let place = tap * stage.y * pixel;
    let weight = gaussian(tap * stage.y, stage.x);
    sum += weight * (preparedInput(uv + place) + preparedInput(uv - place));
    weights += 2.0 * weight;
  }
  return sum / weights;
}

fn preparedInput(uv: vec2f) -> vec4f {
  return preparedTap(textureSampleLevel(effectInput, inputSampler, uv, 0.0));
}
`
