import type { GpuEffectDefinition } from '@/document/records'
import { type ParamReader, packedEffect } from './packed-effect'
import { EFFECT_INPUT_WGSL } from './prelude'

interface Frame {
  width: number
  height: number
  /** Seconds. */
  time: number
}

type Uniform = string | readonly [name: string, pack: (read: ParamReader<string>, frame: Frame) => number]

/**
 * An effect of one pass whose uniforms are single floats, which the shader reads as `params`. In their order
 * `uniforms` names parameters by their keys, `width`, `height` and `time`, or anything else together with what
 * packs it.
 */
export function fragmentEffect(
  effect: Omit<GpuEffectDefinition, 'uniformSize' | 'packUniforms'> & { uniforms: readonly Uniform[] },
): GpuEffectDefinition {
  const { uniforms, shader, ...record } = effect
  const names = uniforms.map((uniform) => (typeof uniform === 'string' ? uniform : uniform[0]))
  return packedEffect({
    ...record,
    pack(read, width, height, time) {
      const frame: Frame = { width, height, time }
      return uniforms.map((uniform) => {
        if (typeof uniform !== 'string') return uniform[1](read, frame)
        if (uniform in frame) return frame[uniform as keyof Frame]
        return record.params[uniform]!.type === 'boolean' ? read.flag(uniform) : read.number(uniform)
      })
    },
    shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Params { ${names.map((name) => `${name}: f32`).join(', ')} }
@group(0) @binding(2) var<uniform> params: Params;
${shader}`,
  })
}
