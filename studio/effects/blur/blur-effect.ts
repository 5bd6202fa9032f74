import type { EffectParamSpec, EffectValues, GpuEffectDefinition } from '@/document/records'
import { EFFECT_INPUT_WGSL } from '../prelude'
import { PREMULTIPLIED_WGSL } from './premultiplied'

/**
 * What a pass of a blur does: the first one premultiplies into a texture of floats, the last one gathers there
 * and returns straight colour. Wide square kernels gather along rows first and then along columns.
 */
export const BLUR_MODES = { identity: 0, premultiply: 1, blurToStraight: 2, blurRows: 3, blurColumns: 4 }

export function blurPassCount(isActive: boolean): number {
  return isActive ? 2 : 1
}

export function blurModeFor(isActive: boolean, pass = 0): number {
  if (!isActive) return BLUR_MODES.identity
  return pass === 0 ? BLUR_MODES.premultiply : BLUR_MODES.blurToStraight
}

/** The same for a square kernel, whose sums split exactly into rows and columns. */
export function separateModeFor(pass = 0): number {
  return [BLUR_MODES.premultiply, BLUR_MODES.blurRows, BLUR_MODES.blurColumns][pass]!
}

/** Streaks need few taps over a long way; this many more in the first pass close each gap between two. */
const MAX_GAP_TAPS = 16

/**
 * `uniforms` names the floats of the uniform block, `mode` among them, which WGSL reads as `blur`. `gather`
 * declares a function `gather(uv: vec2f) -> vec4f` that averages the premultiplied input. Where its taps lie
 * `along` a `streak`, it also declares `tapGap(uv: vec2f) -> vec2f`, the way from one to the next.
 */
export function blurEffect(effect: {
  id: string
  name: string
  entryPoint: string
  params: Record<string, EffectParamSpec>
  uniforms: readonly string[]
  uniformSize: number
  gather: string
  along?: 'streak'
  passes(values: EffectValues): number
  pack(values: EffectValues, width: number, height: number, pass: number | undefined): number[]
  averagesLight?: boolean
  keepsCover?: boolean
}): GpuEffectDefinition {
  const { uniforms, gather, along, pack, ...record } = effect
  const premultiplied = along === 'streak' ? STREAK_WGSL : POINT_WGSL
  return {
    averagesLight: true,
    ...record,
    category: 'blur',
    packUniforms(values, width, height, _timeSeconds, pass) {
      const packed = new Float32Array(record.uniformSize / 4)
      packed.set(pack(values, width, height, pass))
      return packed
    },
    shader: /* wgsl */ `${EFFECT_INPUT_WGSL}${PREMULTIPLIED_WGSL}
struct Blur { ${uniforms.map((name) => `${name}: f32`).join(', ')} }
@group(0) @binding(2) var<uniform> blur: Blur;
${gather}${premultiplied}
@fragment fn ${record.entryPoint}(input: VertexOutput) -> @location(0) vec4f {
  if (blur.mode < 0.5) { return inputAt(input.uv); }
  if (blur.mode < 1.5) { return premultipliedAt(input.uv); }
  let average = gather(input.uv);
  if (blur.mode == ${BLUR_MODES.blurRows}.0) { return average; }
  return fxUnpremultiply(average);
}
`,
  }
}

const POINT_WGSL = /* wgsl */ `
fn premultipliedAt(uv: vec2f) -> vec4f {
  return fxPremultiply(inputAt(uv));
}
`

const STREAK_WGSL = /* wgsl */ `
fn premultipliedAt(uv: vec2f) -> vec4f {
  let size = vec2f(textureDimensions(inputTexture));
  let gap = tapGap(uv) * size;
  let taps = clamp(ceil(length(gap)), 1.0, ${MAX_GAP_TAPS}.0);
  var sum = vec4f(0);
  for (var tap = 0.0; tap < taps; tap += 1.0) {
    let place = uv * size + gap * ((tap + 0.5) / taps - 0.5);
    sum += fxPremultiply(textureLoad(inputTexture, vec2i(clamp(place, vec2f(0), size - 1.0)), 0));
  }
  return sum / taps;
}
`
