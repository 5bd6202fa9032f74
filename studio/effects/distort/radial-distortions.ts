/*
 * Distorts the picture around a centre by changing how far along its ray, or beside it, each pixel
 * reads. The bulge measures distance in plain uv, while the other three stretch x by the aspect
 * first, so that their circles are round on screen, and divide it out again before reading. The
 * first two depend on their parameters alone; the ripple and the trigger wave also take the time
 * in seconds and move by themselves. Those two pack their numbers by hand, in the order of the
 * struct in their shader, while the others name their uniforms.
 */
import { fragmentEffect } from '../fragment-effect'
import { packedEffect } from '../packed-effect'
import { angleParam, CENTER_PARAMS, colorParam, numberParam, selectParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/** Inside an ellipse as wide against its height as the frame. */
export const bulge = fragmentEffect({
  id: 'gpu-bulge',
  name: 'Bulge/Pinch',
  category: 'distort',
  keepsCover: true,
  params: {
    amount: numberParam('Amount', 0.5, 0.1, 3, 0.1),
    radius: numberParam('Radius', 0.5, 0.1, 1, 0.01),
    ...CENTER_PARAMS,
  },
  entryPoint: 'bulgeFragment',
  uniforms: ['amount', 'radius', 'centerX', 'centerY'],
  shader: /* wgsl */ `
@fragment fn bulgeFragment(input: VertexOutput) -> @location(0) vec4f {
  let center = vec2f(params.centerX, params.centerY);
  let place = input.uv - center;
  let distance = length(place);
  if (distance == 0.0 || distance >= params.radius) { return inputAt(input.uv); }
  let near = max(distance, 0.0001);
  return inputAt(center + place / near * params.radius * pow(near / params.radius, params.amount));
}
`,
})

/**
 * Reads at the distance from the centre times 1 + amount * distance squared, so the shift grows
 * towards the corners and an amount of 0 changes nothing. At the middle of the bottom edge, 0.5
 * below the centre, an amount of 0.4 gives a factor of 1.1 and a source at y = 1.05. That is
 * outside the picture, so the pixel becomes transparent. A negative amount reads nearer the centre
 * instead.
 */
export const lensDistortion = fragmentEffect({
  id: 'gpu-lens-distortion',
  name: 'Lens Distortion',
  category: 'distort',
  params: { amount: numberParam('Amount', 0, -1, 1, 0.01), ...CENTER_PARAMS },
  entryPoint: 'lensDistortionFragment',
  uniforms: ['amount', 'centerX', 'centerY', 'width', 'height'],
  shader: /* wgsl */ `
@fragment fn lensDistortionFragment(input: VertexOutput) -> @location(0) vec4f {
  let center = vec2f(params.centerX, params.centerY);
  let aspect = vec2f(params.width / max(params.height, 1.0), 1.0);
  let place = (input.uv - center) * aspect;
  let source = center + place * (1.0 + params.amount * dot(place, place)) / aspect;
  if (any(source < vec2f(0)) || any(source > vec2f(1))) { return vec4f(0); }
  return inputAt(source);
}
`,
})

/** Rings that travel outward and fade at the edge of their reach. */
export const ripple = packedEffect({
  id: 'gpu-ripple',
  name: 'Ripple',
  category: 'distort',
  keepsCover: true,
  params: {
    radius: numberParam('Radius', 0.5, 0.01, 2, 0.01),
    centerX: numberParam('Center X', 0.5, -1, 2, 0.01),
    centerY: numberParam('Center Y', 0.5, -1, 2, 0.01),
    conversion: {
      ...selectParam('Conversion', [
        ['symmetric', 'Symmetric'],
        ['asymmetric', 'Asymmetric'],
      ]),
      animatable: false,
    },
    speed: numberParam('Wave Speed', 1, -10, 10, 0.1),
    width: numberParam('Width', 0.05, 0.001, 1, 0.001),
    height: numberParam('Height', 0.02, -0.2, 0.2, 0.001),
    phase: angleParam('Phase', 0, -10, 10, 0.01),
  },
  entryPoint: 'rippleFragment',
  // The height is packed twice because the amplitude is a vec2f, one value an axis. The width
  // parameter is the wavelength, not the frame's width, which comes last with the frame's height.
  // At the defaults the rings fade between 0.45 and 0.5 frame heights from the centre, the last
  // wavelength before the radius. Time is subtracted within the sine, so a positive speed carries
  // crests outward, by 0.05 frame heights a second here. A conversion above 0.5 turns the push
  // sideways, along the rings.
  pack: ({ number, index }, width, height, seconds) => [
    ...[number('height'), number('height'), number('width'), number('radius')],
    ...[number('centerX'), number('centerY'), number('phase'), number('speed')],
    ...[index('conversion'), seconds, width, height],
  ],
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Params {
  amplitude: vec2f, wavelength: f32, radius: f32,
  center: vec2f, phase: f32, speed: f32,
  alongRings: f32, time: f32, frame: vec2f,
}
@group(0) @binding(2) var<uniform> params: Params;

@fragment fn rippleFragment(input: VertexOutput) -> @location(0) vec4f {
  let aspect = vec2f(params.frame.x / max(params.frame.y, 1.0), 1.0);
  let place = (input.uv - params.center) * aspect;
  let distance = length(place);
  let wavelength = max(params.wavelength, 0.0001);
  let inside = softStep(0.0, 1.0, (max(params.radius, 0.0001) - distance) / wavelength);
  let wave = sin(TAU * (distance / wavelength - params.phase - params.time * params.speed));
  var push = normalize(place + vec2f(0.00001, 0)) / aspect * params.amplitude;
  if (params.alongRings > 0.5) { push = vec2f(push.y, -push.x); }
  return inputAt(input.uv + push * wave * inside);
}
`,
})

/** A shock ring that runs out from the centre once a cycle. */
export const triggerWave = packedEffect({
  id: 'gpu-trigger-wave',
  name: 'Trigger Wave',
  category: 'distort',
  keepsCover: true,
  params: {
    strength: numberParam('Strength', 0.035, -0.15, 0.15, 0.001),
    radius: numberParam('Radius', 0.85, 0.1, 1.5, 0.01),
    frequency: numberParam('Frequency', 18, 2, 64),
    decay: numberParam('Decay', 0.08, 0.01, 0.3, 0.01),
    phase: angleParam('Phase', 0, 0, 1, 0.01),
    speed: { ...numberParam('Speed', 1, 0, 4, 0.1), animatable: false },
    ...CENTER_PARAMS,
    chroma: numberParam('Chroma', 0.006, 0, 0.05, 0.001),
    scanlineMix: numberParam('Scanlines', 0.18, 0, 1, 0.01),
    glowColor: colorParam('Glow Color', '#2e6b8c'),
  },
  entryPoint: 'triggerWaveFragment',
  // The cycle is the fraction of phase + speed * seconds: at speed 1 and 0.3 seconds the ring
  // stands at 0.3 * 0.85 = 0.255 frame heights. Its tail fades as the cycle nears 1, which hides
  // the jump back to the centre. Time multiplies the speed, so a speed that changed midway would
  // make the ring jump; it is therefore not animatable. Strength also scales the glow, 0.035 * 12
  // = 0.42 of it by default, and reaches the full glow from about 0.083.
  pack: ({ number, rgba }, width, height, seconds) => [
    ...[number('strength'), number('radius'), number('frequency'), number('decay')],
    ...[number('centerX'), number('centerY'), number('phase'), number('speed')],
    ...[number('chroma'), number('scanlineMix'), seconds, width / Math.max(height, 1)],
    ...rgba('glowColor'),
  ],
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Params {
  strength: f32, radius: f32, frequency: f32, decay: f32,
  center: vec2f, phase: f32, speed: f32,
  chroma: f32, scanlines: f32, time: f32, aspect: f32,
  glow: vec4f,
}
@group(0) @binding(2) var<uniform> params: Params;

@fragment fn triggerWaveFragment(input: VertexOutput) -> @location(0) vec4f {
  let cycle = fract(params.phase + params.speed * params.time);
  let aspect = vec2f(max(params.aspect, 0.001), 1.0);
  let place = (input.uv - params.center) * aspect;
  let distance = length(place);
  let outward = place / aspect / max(distance, 0.0001);
  let behind = distance - cycle * max(params.radius, 0.001);
  let band = exp(-abs(behind) / max(params.decay, 0.001));
  let tail = 1.0 - softStep(0.2, 1.0, cycle);
  let push = sin(behind * max(params.frequency, 0.001) * TAU) * band * tail * params.strength;

  let source = input.uv + outward * push;
  var color = inputAt(source);
  if (params.chroma > 0.0) {
    let fringe = outward * params.chroma * band * (0.25 + abs(params.strength) * 20.0);
    color.r = inputAt(source + fringe).r;
    color.b = inputAt(source - fringe).b;
  }
  if (params.scanlines > 0.0) {
    let line = 0.78 + 0.22 * sin(input.position.y * 2.4 + cycle * TAU * 8.0);
    color = vec4f(mix(color.rgb, color.rgb * line, min(params.scanlines, 1.0)), color.a);
  }
  let glow = params.glow.rgb * params.glow.a * band * tail * min(abs(params.strength) * 12.0, 1.0);
  return vec4f(clamp(color.rgb + glow, vec3f(0), vec3f(1)), color.a);
}
`,
})
