/*
 * Plans a run of Gaussian passes for each distinct blur amount and packs the pass asked for by
 * index. The pass count and the packing both rebuild the plan from the values, so an index means
 * the same pass in both. Colour is premultiplied within a run and made straight again at its end.
 * Channels done earlier are carried along, and those without a blur come from the source in the
 * last pass, as does alpha.
 */
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { lengthParam } from '../packing'
import { pixelParam, selectParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'
import { GAUSSIAN_STAGE_WGSL, type GaussianPass, packStage, planAxisPasses } from './gaussian-stages'

const CHANNELS = ['red', 'green', 'blue'] as const
/**
 * Amounts are halved to get sigma, so an amount of 0.5 gives 0.25 and is skipped, while 1 gives
 * 0.5 and is blurred.
 */
const MIN_SIGMA = 0.25

type ChannelFlags = number[]

interface ChannelBlurPass extends GaussianPass {
  /** Blurred in this pass; channels with the same amount share their passes. */
  channels: ChannelFlags
  /** Blurred before and carried along. */
  finished: ChannelFlags
  /**
   * True for the first pass of a run: any passes before it wrote 0 into these channels, so they
   * have to be read from the source.
   */
  fromInput: boolean
  finishes: boolean
}

/** Blurs red, green and blue by amounts of their own; alpha stays. */
export const channelBlur: GpuEffectDefinition = {
  id: 'gpu-channel-blur',
  name: 'Channel Blur',
  category: 'blur',
  keepsCover: true,
  staysInside: true,
  params: {
    red: pixelParam('Red Blurriness', 0, 0, 100, 0.5),
    green: pixelParam('Green Blurriness', 0, 0, 100, 0.5),
    blue: pixelParam('Blue Blurriness', 0, 0, 100, 0.5),
    dimensions: selectParam('Blur Dimensions', [
      ['both', 'Horizontal and Vertical'],
      ['horizontal', 'Horizontal'],
      ['vertical', 'Vertical'],
    ]),
  },
  entryPoint: 'channelBlurFragment',
  uniformSize: 64,
  readsInput: true,
  passes: (values) => Math.max(1, planChannelBlurPasses(values).length),
  packUniforms(values, width, height, _timeSeconds, index = 0) {
    const plan = planChannelBlurPasses(values)
    const pass = plan[index]
    // With nothing to blur the plan is empty; the 1 lands in `axis.w`, at which the shader returns
    // the source. The 4 + 12 floats fill the 64 bytes.
    if (!pass) return new Float32Array([0, 0, 0, 1, ...Array<number>(12).fill(0)])
    return new Float32Array([
      ...packStage(pass, width, height, { isLast: index === plan.length - 1, fromInput: pass.fromInput }),
      ...pass.channels,
      pass.finishes ? 1 : 0,
      ...pass.finished,
      0,
    ])
  },
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}${GAUSSIAN_STAGE_WGSL}
struct Blur { axis: vec4f, stage: vec4f, channels: vec4f, finished: vec4f }
@group(0) @binding(2) var<uniform> blur: Blur;

fn preparedTap(color: vec4f) -> vec4f {
  return vec4f(color.rgb * color.a, color.a);
}

@fragment fn channelBlurFragment(input: VertexOutput) -> @location(0) vec4f {
  let source = effectInputAt(input.position.xy);
  if (blur.axis.w > 0.5) { return source; }
  let average = averageStage(input, blur.axis, blur.stage);
  var color = average.rgb;
  if (blur.channels.w > 0.5) {
    color = select(vec3f(0), clamp(color / max(average.a, 0.000001), vec3f(0), vec3f(1)), average.a > 0.0);
  }
  let isLast = blur.axis.z > 0.5;
  let rest = select(vec3f(0), source.rgb, isLast);
  let carried = select(rest, inputAt(input.uv).rgb, blur.finished.xyz > vec3f(0.5));
  let result = select(carried, color, blur.channels.xyz > vec3f(0.5));
  return vec4f(result, select(average.a, source.a, isLast));
}
`,
}

function planChannelBlurPasses(values: EffectValues): ChannelBlurPass[] {
  const sigmas = CHANNELS.map((channel) => lengthParam(values, channel, 0, 0, 100) / 2)
  const dimensions = values.dimensions ?? 'both'
  const axis = dimensions === 'vertical' ? 'vertical' : 'horizontal'
  const axes =
    dimensions === 'both' ? (['horizontal', 'vertical'] as const) : [axis as 'horizontal' | 'vertical']
  let finished: ChannelFlags = [0, 0, 0]
  const plan: ChannelBlurPass[] = []
  // Red 10, green 10 and blue 4 give the sigmas 5, 5 and 2: one run with channels [1, 1, 0], then
  // one for blue with finished [1, 1, 0].
  for (const sigma of new Set(sigmas)) {
    if (sigma <= MIN_SIGMA) continue
    const channels = sigmas.map((other) => (other === sigma ? 1 : 0))
    const passes = planAxisPasses(sigma, axes)
    passes.forEach((pass, index) => {
      const finishes = index === passes.length - 1
      plan.push({ ...pass, channels, finished, fromInput: index === 0, finishes })
    })
    // Must be a new array, as passes already in the plan hold the old one.
    finished = finished.map((flag, channel) => flag || channels[channel]!)
  }
  return plan
}
