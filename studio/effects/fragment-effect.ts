import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { effectTimeSeconds, finiteOr, optionIndex, uniformRows } from './packing'
import { EFFECT_INPUT_WGSL } from './prelude'

interface Frame {
  width: number
  height: number
  /** Seconds. */
  time: number
}

type Uniform = string | readonly [name: string, pack: (values: EffectValues, frame: Frame) => number]

/**
 * An effect of one pass whose uniforms are single floats, which the shader reads as `params`. In their order
 * `uniforms` names parameters by their keys, `width`, `height` and `time`, or anything else together with what
 * packs it. Numbers go in as they stand, also beyond their range: easings overshoot.
 */
export function fragmentEffect(
  effect: Pick<
    GpuEffectDefinition,
    'id' | 'name' | 'category' | 'pointwise' | 'params' | 'entryPoint' | 'shader'
  > & { uniforms: readonly Uniform[] },
): GpuEffectDefinition {
  const { uniforms, shader, ...record } = effect
  const names = uniforms.map((uniform) => (typeof uniform === 'string' ? uniform : uniform[0]))
  const rows = uniformRows(uniforms.length)
  return {
    ...record,
    uniformSize: rows * 16,
    packUniforms(values, width, height, timeSeconds) {
      const frame: Frame = { width, height, time: effectTimeSeconds(timeSeconds) }
      const packed = new Float32Array(rows * 4)
      packed.set(
        uniforms.map((uniform) => {
          if (typeof uniform !== 'string') return uniform[1](values, frame)
          return uniform in frame ? frame[uniform as keyof Frame] : packParam(record, values, uniform)
        }),
      )
      return packed
    },
    shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Params { ${names.map((name) => `${name}: f32`).join(', ')} }
@group(0) @binding(2) var<uniform> params: Params;
${shader}`,
  }
}

function packParam({ params }: Pick<GpuEffectDefinition, 'params'>, values: EffectValues, key: string) {
  const spec = params[key]!
  if (spec.type === 'boolean') return (values[key] ?? spec.default) ? 1 : 0
  if (spec.type === 'select') {
    const options = spec.options!.map(({ value }) => value)
    return optionIndex(values, key, options)
  }
  return finiteOr(values[key], Number(spec.default))
}
