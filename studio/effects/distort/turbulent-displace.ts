/*
 * Displaces each pixel's reading place by fractal noise, with strength in pixels. Noise
 * coordinates are pixels from the origin divided by the size, so a larger size gives broader
 * swells. The horizontal and vertical pushes use different seeds, or the picture would move along
 * one diagonal only. Near pinned edges the push fades in over a distance of one size; the half
 * pixel taken off in `pinnedDistance` makes it exactly zero at the centres of the outermost
 * pixels.
 */
import { evolutionParam, NOISE_WGSL, OFFSET_PARAMS } from '../generate/noise'
import { packedEffect } from '../packed-effect'
import { numberParam, pixelParam, seedParam, selectParam } from '../param-specs'
import { NO_WRAP, SAMPLE_WGSL } from './warp-sampling'

/** Pushes the picture about by a field of noise; pinned edges of the frame stay where they are. */
export const turbulentDisplace = packedEffect({
  id: 'gpu-turbulent-displace',
  name: 'Turbulent Displace',
  category: 'distort',
  params: {
    displacementType: selectParam('Displacement', [
      ['turbulent', 'Turbulent'],
      ['horizontal', 'Horizontal'],
      ['vertical', 'Vertical'],
    ]),
    amount: pixelParam('Amount', 24, 0, 1000),
    size: pixelParam('Size', 80, 4, 4000),
    ...OFFSET_PARAMS,
    complexity: numberParam('Complexity', 2, 1, 10, 0.1),
    evolution: evolutionParam,
    seed: seedParam,
    pinning: selectParam('Pinning', [
      ['none', 'None'],
      ['all', 'All Edges'],
      ['left-right', 'Left and Right'],
      ['top-bottom', 'Top and Bottom'],
    ]),
  },
  entryPoint: 'turbulentDisplaceFragment',
  // The order is that of `Displacement`, whose `depth` and `axis` take the evolution and the
  // displacement type. The origin sits in the middle of the frame plus the offset, so 10 in a
  // frame 64 wide gives 42. An evolution of 360 degrees is one unit of noise depth. The seed is
  // rounded because the shader cuts it to an integer. Both indices are compared with the WGSL
  // constants, so the options must keep their order: 0 pushes both axes or pins nothing.
  pack: ({ number, limited, index }, width, height) => [
    ...[width / 2 + number('offsetX'), height / 2 + number('offsetY'), limited('size'), limited('amount')],
    ...[limited('complexity'), number('evolution') / 360, Math.round(limited('seed'))],
    ...[index('displacementType'), index('pinning')],
  ],
  shader: /* wgsl */ `${SAMPLE_WGSL}${NOISE_WGSL}
struct Displacement {
  origin: vec2f, size: f32, amount: f32,
  complexity: f32, depth: f32, seed: f32, axis: f32,
  pinning: f32,
}
@group(0) @binding(2) var<uniform> displacement: Displacement;

const HORIZONTAL = 1.0;
const VERTICAL = 2.0;
const PINS_ALL = 1.0;
const PINS_SIDES = 2.0;
const PINS_ENDS = 3.0;

/** From the outermost pixels that are pinned. */
fn pinnedDistance(position: vec2f) -> f32 {
  let fromEdge = min(position, vec2f(textureDimensions(inputTexture)) - position) - 0.5;
  let pinning = displacement.pinning;
  return min(
    select(1e9, fromEdge.x, pinning == PINS_ALL || pinning == PINS_SIDES),
    select(1e9, fromEdge.y, pinning == PINS_ALL || pinning == PINS_ENDS),
  );
}

@fragment fn turbulentDisplaceFragment(input: VertexOutput) -> @location(0) vec4f {
  let position = input.position.xy;
  let place = (position - displacement.origin) / displacement.size;
  let fractal = Fractal(displacement.complexity, 0.5, 2.0, 0.0, false);
  let seed = seedHash(u32(displacement.seed));
  var push = vec2f(0);
  if (displacement.axis != VERTICAL) {
    push.x = fractalSum(place, displacement.depth, displacement.size, fractal, seed);
  }
  if (displacement.axis != HORIZONTAL) {
    push.y = fractalSum(place, displacement.depth, displacement.size, fractal, pcgHash(seed ^ 0x68e31da4u));
  }
  let hold = softStep(0.0, displacement.size, pinnedDistance(position));
  return sampleSource(position + push * displacement.amount * hold, ${NO_WRAP});
}
`,
})
