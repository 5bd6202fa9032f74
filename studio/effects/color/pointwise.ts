import type { EffectParamSpec, GpuEffectDefinition } from '@/document/records'
import { packNumbers, uniformRows } from '../packing'
import { EFFECT_INPUT_WGSL } from '../prelude'

/**
 * A colour effect whose numbers go into the shader as they stand. `grade` is the body of a function from
 * `color` to the new colour and reads each parameter as a field of `params`.
 */
export function pointwiseEffect(effect: {
  id: string
  name: string
  params: Record<string, EffectParamSpec>
  grade: string
}): GpuEffectDefinition {
  const { id, name, params, grade } = effect
  const keys = Object.keys(params)
  const uniforms = /* wgsl */ `
struct Params { ${keys.map((key) => `${key}: f32`).join(', ')} }
@group(0) @binding(2) var<uniform> params: Params;
`
  return {
    id,
    name,
    category: 'color',
    pointwise: true,
    params,
    entryPoint: 'gradeFragment',
    uniformSize: uniformRows(keys.length) * 16,
    packUniforms: (values) => (keys.length > 0 ? packNumbers(params, values) : null),
    shader: /* wgsl */ `${EFFECT_INPUT_WGSL}${keys.length > 0 ? uniforms : ''}
fn grade(color: vec3f) -> vec3f {
  ${grade}
}

@fragment fn gradeFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  return vec4f(clamp(grade(color.rgb), vec3f(0), vec3f(1)), color.a);
}
`,
  }
}
