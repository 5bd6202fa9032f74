/*
 * Blurs the alpha of a layer along both axes, then in one last pass turns the blurred alpha into a
 * distance from the edge and cuts away what lies less deep than the noise asks. One shader serves
 * all the passes and tells them apart by the third float of its uniforms. The pass count and the
 * uniforms both come from planBlur, so they agree on which pass is the last.
 */
import { clamp } from '@/base/clamp'
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { type GaussianPass, packStage, planAxisPasses } from '../blur/gaussian-stages'
import { NOISE_WGSL } from '../generate/noise'
import { MATTE_WGSL } from '../keying/matte'
import { finiteOr, lengthParam, percentParam, seedValue } from '../packing'
import { angleParam, numberParam, pixelParam, seedParam } from '../param-specs'

/**
 * A blur this narrow or narrower is left out: border 0.5 gives sigma 0.25 and no blur, border 0.6
 * gives 0.3 and does blur.
 */
const MIN_SIGMA = 0.25

/**
 * Eats into the edges of a layer as deep as noise says. How far a pixel lies inside the edge follows from the
 * blurred alpha there.
 */
export const roughenEdges: GpuEffectDefinition = {
  id: 'gpu-roughen-edges',
  name: 'Roughen Edges',
  category: 'stylize',
  keepsCover: true,
  params: {
    border: pixelParam('Border', 8, 0, 200, 0.5),
    edgeSharpness: numberParam('Edge Sharpness', 1, 0.1, 10, 0.1),
    influence: numberParam('Fractal Influence', 100, 0, 100),
    scale: pixelParam('Scale', 40, 4, 2000),
    complexity: numberParam('Complexity', 2, 1, 10, 0.1),
    offsetX: pixelParam('Offset X', 0, -10000, 10000),
    offsetY: pixelParam('Offset Y', 0, -10000, 10000),
    evolution: angleParam('Evolution', 0, -36000, 36000),
    seed: seedParam,
  },
  entryPoint: 'roughenEdgesFragment',
  uniformSize: 80,
  readsInput: true,
  // The added pass is the one that cuts the edge. With an empty plan it is the sole pass and works
  // on the input directly.
  passes: (values) => planBlur(values).length + 1,
  packUniforms(values, width, height, _timeSeconds, index = 0) {
    const plan = planBlur(values)
    // Undefined at the index just past the plan, which marks the cutting pass.
    const blur = plan[index]
    const fromInput = index === 0
    // Twenty floats fill the 80 bytes of uniformSize, with two zeros at the end as padding, so
    // packStage has to give exactly eight. The eight written out for the last pass set axis.z to
    // 1, which leads the shader past the blur, and stage.w to 1 if nothing was blurred before.
    // Border 8 gives sigma 4: a blurred alpha of 0.84 lies about 4 pixels inside, and a noise
    // depth of 4.5 at sharpness 1 then takes half of the alpha. The noise starts from the middle
    // of the frame, moved by the offsets.
    return new Float32Array([
      ...(blur
        ? packStage(blur, width, height, { isLast: false, fromInput })
        : [0, 0, 1, 0, 0, 1, 0, fromInput ? 1 : 0]),
      borderOf(values),
      clamp(finiteOr(values.edgeSharpness, 1), 0.1, 10),
      percentParam(values, 'influence', 100, 0, 100),
      plan.length > 0 ? borderOf(values) / 2 : 0.5,
      lengthParam(values, 'scale', 40, 4, 2000),
      clamp(finiteOr(values.complexity, 2), 1, 10),
      finiteOr(values.evolution, 0) / 360,
      seedValue(values),
      width / 2 + finiteOr(values.offsetX, 0),
      height / 2 + finiteOr(values.offsetY, 0),
      0,
      0,
    ])
  },
  shader: /* wgsl */ `${MATTE_WGSL}${NOISE_WGSL}
struct Edges {
  axis: vec4f, stage: vec4f,
  border: f32, sharpness: f32, influence: f32, sigma: f32,
  scale: f32, complexity: f32, evolution: f32, seed: f32,
  origin: vec2f,
}
@group(0) @binding(2) var<uniform> edges: Edges;

/** The inverse of the normal distribution, after Winitzki's inverse of the error function. */
fn standardDeviations(share: f32) -> f32 {
  const A = 0.147;
  let x = clamp(2.0 * share - 1.0, -0.999999, 0.999999);
  let logarithm = log(1.0 - x * x);
  let first = 2.0 / (PI * A) + logarithm / 2.0;
  return sqrt(2.0) * sign(x) * sqrt(sqrt(first * first - logarithm / A) - first);
}

@fragment fn roughenEdgesFragment(input: VertexOutput) -> @location(0) vec4f {
  if (edges.axis.z < 0.5) { return carry(matteBlur(input, edges.axis, edges.stage)); }
  let position = input.position.xy;
  let source = effectInputAt(position);
  let inside = edges.sigma * standardDeviations(matteAt(position, edges.stage.w > 0.5));
  let fractal = Fractal(edges.complexity, 0.5, 2.0, 0.0, false);
  let place = (position - edges.origin) / edges.scale;
  let noise = fractalSum(place, edges.evolution, edges.scale, fractal, seedHash(u32(edges.seed)));
  let depth = edges.border * edges.influence * clamp(0.5 + 1.5 * noise, 0.0, 1.0);
  let cut = clamp((depth - max(inside, 0.0)) * edges.sharpness, 0.0, 1.0);
  return vec4f(source.rgb, source.a * (1.0 - cut));
}
`,
}

function planBlur(values: EffectValues): GaussianPass[] {
  // Half the border keeps the blurred alpha telling up to full depth: two sigmas inside a straight
  // edge it is about 0.98, not yet 1.
  const sigma = borderOf(values) / 2
  return sigma > MIN_SIGMA ? planAxisPasses(sigma, ['horizontal', 'vertical']) : []
}

function borderOf(values: EffectValues): number {
  return lengthParam(values, 'border', 8, 0, 200)
}
