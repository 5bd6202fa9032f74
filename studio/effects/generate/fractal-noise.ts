/*
 * Fills the layer with gray noise summed from several layers of detail. The shader moves a pixel
 * to the pattern's origin, turns it back by the rotation and divides by the scale, then hands that
 * place and the evolution's depth to the shared fractal sum. Basic noise is shifted from around 0
 * to around 0.5, while turbulent noise is used as summed. The layer's own alpha is kept.
 */
import { packedEffect } from '../packed-effect'
import { angleParam, numberParam, pixelParam, seedParam, selectParam } from '../param-specs'
import { blendParam, GENERATE_WGSL } from './generator'
import { evolutionParam, NOISE_WGSL, OFFSET_PARAMS, SHADE_PARAMS } from './noise'

/** Clouds or billows; the evolution moves through them in depth and never comes back. */
export const fractalNoise = packedEffect({
  id: 'gpu-fractal-noise',
  name: 'Fractal Noise',
  category: 'generate',
  keepsCover: true,
  staysInside: true,
  params: {
    fractalType: selectParam('Fractal Type', [
      ['basic', 'Basic'],
      ['turbulent', 'Turbulent'],
    ]),
    ...SHADE_PARAMS,
    scale: pixelParam('Scale', 120, 4, 4000),
    ...OFFSET_PARAMS,
    rotation: angleParam('Rotation', 0, -360, 360),
    complexity: numberParam('Complexity', 6, 1, 20, 0.1),
    subInfluence: numberParam('Sub Influence', 70, 0, 100),
    subScaling: numberParam('Sub Scaling', 56, 10, 100),
    subRotation: angleParam('Sub Rotation', 0, -360, 360),
    evolution: evolutionParam,
    seed: seedParam,
    blend: blendParam,
  },
  entryPoint: 'fractalNoiseFragment',
  // Rows of four in the order of the Noise struct. Sub scaling is inverted, so 56 percent becomes
  // a factor of about 1.79; its lower limit of 10 percent keeps that factor at 10 or less.
  // Evolution counts whole turns as depth, so 720 degrees gives 2, unlike the cell pattern, where
  // a full turn leads back to the start.
  pack: ({ number, limited, share, radians, flag, index }, width, height) => [
    ...[width / 2 + number('offsetX'), height / 2 + number('offsetY'), limited('scale'), radians('rotation')],
    ...[limited('complexity'), share('subInfluence'), 1 / share('subScaling'), radians('subRotation')],
    ...[number('evolution') / 360, Math.round(limited('seed')), share('contrast'), share('brightness')],
    ...[index('fractalType'), flag('invert'), share('blend')],
  ],
  shader: /* wgsl */ `${GENERATE_WGSL}${NOISE_WGSL}
struct Noise {
  origin: vec2f, scale: f32, rotation: f32,
  complexity: f32, influence: f32, scaling: f32, subRotation: f32,
  depth: f32, seed: f32, contrast: f32, brightness: f32,
  turbulent: f32, invert: f32, blend: f32,
}
@group(0) @binding(2) var<uniform> noise: Noise;

@fragment fn fractalNoiseFragment(input: VertexOutput) -> @location(0) vec4f {
  let isTurbulent = noise.turbulent > 0.5;
  let place = turn(input.position.xy - noise.origin, -noise.rotation) / noise.scale;
  let fractal = Fractal(noise.complexity, noise.influence, noise.scaling, noise.subRotation, isTurbulent);
  let sum = fractalSum(place, noise.depth, noise.scale, fractal, seedHash(u32(noise.seed)));
  let level = select(0.5 + 0.5 * sum, sum, isTurbulent);
  let gray = shaped(level, noise.contrast, noise.brightness, noise.invert);
  return fillWith(original(input), vec3f(gray), noise.blend);
}
`,
})
