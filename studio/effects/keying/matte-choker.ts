import { clamp } from '@/base/clamp'
import { lastOf } from '@/base/known-entries'
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { type GaussianPass, packStage, planAxisPasses } from '../blur/gaussian-stages'
import { finiteOr, lengthParam } from '../packing'
import { numberParam, pixelParam, qualityParam } from '../param-specs'
import { MATTE_WGSL } from './matte'

const MIN_SIGMA = 0.25

interface ChokerPass {
  /** None where the matte is only cut again. */
  blur: GaussianPass | null
  endsIteration: boolean
}

/** Shrinks or spreads a matte and closes its gaps: it is blurred and then cut again at another level. */
export const matteChoker: GpuEffectDefinition = {
  id: 'gpu-matte-choker',
  name: 'Matte Choker',
  category: 'keying',
  params: {
    softness: pixelParam('Geometric Softness', 4, 0, 100, 0.5),
    choke: numberParam('Choke', 20, -100, 100),
    grayLevelSoftness: numberParam('Gray Level Softness', 10, 0, 100),
    iterations: qualityParam('Iterations', 1, 1, 4),
  },
  entryPoint: 'matteChokerFragment',
  uniformSize: 48,
  readsInput: true,
  passes: (values) => planPasses(values).length,
  packUniforms(values, width, height, _timeSeconds, index = 0) {
    const plan = planPasses(values)
    const { blur, endsIteration } = plan[index] ?? lastOf(plan)
    const isLast = index >= plan.length - 1
    const fromInput = index === 0
    const stage = blur
      ? packStage(blur, width, height, { isLast, fromInput })
      : [0, 0, isLast ? 1 : 0, 0, 0, 1, 0, fromInput ? 1 : 0]
    stage[3] = endsIteration ? 1 : 0
    return new Float32Array([
      ...stage,
      0.5 + clamp(finiteOr(values.choke, 20), -100, 100) / 200,
      Math.max(clamp(finiteOr(values.grayLevelSoftness, 10), 0, 100) / 100, 0.001),
      0,
      0,
    ])
  },
  shader: /* wgsl */ `${MATTE_WGSL}
/** Axis: a pixel along it, whether the pass is the last one and whether it cuts the matte. */
struct Choker { axis: vec4f, stage: vec4f, center: f32, width: f32 }
@group(0) @binding(2) var<uniform> choker: Choker;

@fragment fn matteChokerFragment(input: VertexOutput) -> @location(0) vec4f {
  let position = input.position.xy;
  var matte = 0.0;
  if (choker.stage.z > 0.5) { matte = matteBlur(input, choker.axis, choker.stage); }
  else { matte = matteAt(position, choker.stage.w > 0.5); }
  if (choker.axis.w > 0.5) {
    matte = clamp((matte - choker.center) / choker.width + 0.5, 0.0, 1.0);
  }
  if (choker.axis.z < 0.5) { return carry(matte); }
  return vec4f(effectInputAt(position).rgb, matte);
}
`,
}

function planPasses(values: EffectValues): ChokerPass[] {
  const sigma = lengthParam(values, 'softness', 4, 0, 100) / 2
  const iterations = Math.round(clamp(finiteOr(values.iterations, 1), 1, 4))
  const blurs = sigma > MIN_SIGMA ? planAxisPasses(sigma, ['horizontal', 'vertical']) : [null]
  const iteration = blurs.map((blur, index) => ({ blur, endsIteration: index === blurs.length - 1 }))
  return Array.from({ length: iterations }, () => iteration).flat()
}
