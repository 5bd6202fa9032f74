/*
 * Two effects that reduce tones, each working out a pixel from that pixel alone, as pointwise
 * declares. The names under uniforms are the fields that the shader reads from params.
 */
import { fragmentEffect } from '../fragment-effect'
import { numberParam } from '../param-specs'

/**
 * With 6 levels a channel of 0.5 becomes floor(3) / 5 = 0.6. The lower bound of 2 keeps the
 * divisor from reaching 0.
 */
export const posterize = fragmentEffect({
  id: 'gpu-posterize',
  name: 'Posterize',
  category: 'stylize',
  keepsCover: true,
  staysInside: true,
  pointwise: true,
  params: { levels: numberParam('Levels', 6, 2, 32) },
  entryPoint: 'posterizeFragment',
  uniforms: ['levels'],
  shader: /* wgsl */ `
@fragment fn posterizeFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  let levels = max(params.levels, 2.0);
  return vec4f(floor(color.rgb * levels) / (levels - 1.0), color.a);
}
`,
})

/**
 * A luminance equal to the level still turns black.
 */
export const threshold = fragmentEffect({
  id: 'gpu-threshold',
  name: 'Threshold',
  category: 'stylize',
  keepsCover: true,
  staysInside: true,
  pointwise: true,
  params: { level: numberParam('Level', 0.5, 0, 1, 0.01) },
  entryPoint: 'thresholdFragment',
  uniforms: ['level'],
  shader: /* wgsl */ `
@fragment fn thresholdFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  return vec4f(vec3f(select(0.0, 1.0, luminance(color.rgb) > params.level)), color.a);
}
`,
})
