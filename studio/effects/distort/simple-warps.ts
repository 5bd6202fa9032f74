/*
 * Bends the picture by computing for each output pixel which source place it shows. Droste works
 * in uv on the logarithm of the distance, taken modulo log(scale), so the picture repeats at each
 * zoom by `scale`; at strength 1 one turn around the centre shifts that logarithm by exactly one
 * period, which closes the seam. The other three work in pixels: their `pack` lists numbers in the
 * order of the WGSL struct, and the shader samples premultiplied through the shared sampling code.
 */
import { fragmentEffect } from '../fragment-effect'
import { packedEffect } from '../packed-effect'
import { angleParam, CENTER_PARAMS, numberParam, pixelParam, selectParam } from '../param-specs'
import { NO_WRAP, SAMPLE_WGSL } from './warp-sampling'

/**
 * Limits of the spin in radians, which lets it go one turn either way.
 */
const FULL_TURN = 6.28318

/** The picture inside itself, along a spiral. */
export const droste = fragmentEffect({
  id: 'gpu-droste',
  name: 'Droste',
  category: 'distort',
  keepsCover: true,
  params: {
    strength: numberParam('Spiral', 1, 0, 2, 0.01),
    scale: numberParam('Scale', 2, 1.1, 6, 0.05),
    ...CENTER_PARAMS,
    spin: angleParam('Spin', 0, -FULL_TURN, FULL_TURN, 0.01),
  },
  entryPoint: 'drosteFragment',
  uniforms: ['strength', 'scale', 'centerX', 'centerY', 'spin', 'width', 'height'],
  shader: /* wgsl */ `
@fragment fn drosteFragment(input: VertexOutput) -> @location(0) vec4f {
  let center = vec2f(params.centerX, params.centerY);
  let aspect = vec2f(params.width / max(params.height, 1.0), 1.0);
  let place = (input.uv - center) * aspect;
  let depth = log(max(length(place), 0.0001));
  let angle = atan2(place.y, place.x);
  let period = log(max(params.scale, 1.0001));
  let twist = atan2(period, TAU) * clamp(params.strength, 0.0, 2.0);
  let slope = sin(twist) / max(cos(twist), 0.001);
  let spiral = depth - angle * slope;
  let turned = depth * slope + angle + params.spin;
  let radius = exp(spiral - period * floor(spiral / period));
  return inputAt(fract(center + vec2f(cos(turned), sin(turned)) * radius / aspect));
}
`,
})

/**
 * Distance from the centre is remapped as a share of the radius. Halfway out, 0.5 becomes 0.33
 * when swollen, which reads nearer the centre and so magnifies, or 0.71 when pinched; an amount of
 * 0.6 swells it to 0.4. Both curves keep 0 and 1 fixed, so the rim meets the picture outside
 * without a step. The early return also keeps the last line from dividing by zero at the centre.
 */
export const spherize = packedEffect({
  id: 'gpu-spherize',
  name: 'Spherize',
  category: 'distort',
  params: {
    ...CENTER_PARAMS,
    radius: pixelParam('Radius', 200, 0, 4000),
    amount: numberParam('Amount', 60, -100, 100),
  },
  entryPoint: 'spherizeFragment',
  // Follows the fields of `Sphere`: centre x and y, radius, amount. The sign of the amount picks
  // the curve and its size the strength.
  pack: ({ limited, share, point }) => [
    ...[...point('centerX', 'centerY'), limited('radius'), share('amount')],
  ],
  shader: /* wgsl */ `${SAMPLE_WGSL}
struct Sphere { center: vec2f, radius: f32, amount: f32 }
@group(0) @binding(2) var<uniform> sphere: Sphere;

@fragment fn spherizeFragment(input: VertexOutput) -> @location(0) vec4f {
  let offset = input.position.xy - sphere.center;
  let place = length(offset) / max(sphere.radius, 0.0001);
  if (place <= 0.0 || place >= 1.0) { return sampleSource(input.position.xy, ${NO_WRAP}); }
  let swollen = asin(place) * 2.0 / PI;
  let pinched = sin(place * PI / 2.0);
  let source = mix(place, select(swollen, pinched, sphere.amount < 0.0), abs(sphere.amount));
  return sampleSource(sphere.center + offset * source / place, ${NO_WRAP});
}
`,
})

/**
 * Interpolation mixes positions, not colours, so halfway values show a half bent picture rather
 * than a double exposure. In a frame of 64 by 36, `polarPlace` sends (48, 18), a quarter turn from
 * the top and half the radius out, to (16, 18). Only the angle axis wraps, and only towards polar,
 * so filtering joins the first and last columns; corners beyond the radius read below the frame
 * and come out transparent.
 */
export const polarCoordinates = packedEffect({
  id: 'gpu-polar-coordinates',
  name: 'Polar Coordinates',
  category: 'distort',
  params: {
    type: selectParam('Type Of Conversion', [
      ['rectToPolar', 'Rect To Polar'],
      ['polarToRect', 'Polar To Rect'],
    ]),
    interpolation: numberParam('Interpolation', 100, 0, 100),
  },
  entryPoint: 'polarCoordinatesFragment',
  // The shader wants 1 for to polar, but that option comes first and has index 0, hence the
  // subtraction. Reordering the options would swap the two conversions.
  pack: ({ share, index }, width, height) => [width, height, share('interpolation'), 1 - index('type')],
  shader: /* wgsl */ `${SAMPLE_WGSL}
struct Polar { size: vec2f, interpolation: f32, toPolar: f32 }
@group(0) @binding(2) var<uniform> polar: Polar;

/** Angles count clockwise from straight up. */
fn polarPlace(position: vec2f) -> vec2f {
  let place = position / (polar.size / 2.0) - 1.0;
  return vec2f(fract(atan2(place.x, -place.y) / TAU), length(place)) * polar.size;
}

fn rectPlace(position: vec2f) -> vec2f {
  let place = position / polar.size;
  let angle = TAU * place.x;
  return (1.0 + vec2f(sin(angle), -cos(angle)) * place.y) * polar.size / 2.0;
}

@fragment fn polarCoordinatesFragment(input: VertexOutput) -> @location(0) vec4f {
  let toPolar = polar.toPolar > 0.5;
  let position = input.position.xy;
  let converted = select(rectPlace(position), polarPlace(position), toPolar);
  return sampleSource(mix(position, converted, polar.interpolation), vec2<bool>(toPolar, false));
}
`,
})

/** What leaves the frame on one side comes back on the other. */
export const offset = packedEffect({
  id: 'gpu-offset',
  name: 'Offset',
  category: 'distort',
  keepsCover: true,
  params: {
    shiftX: numberParam('Shift X', 0.25, -1, 1, 0.01),
    shiftY: numberParam('Shift Y', 0.25, -1, 1, 0.01),
    blend: numberParam('Blend With Original', 0, 0, 100),
  },
  entryPoint: 'offsetFragment',
  // Shifts are shares of the frame, turned into pixels here because the shader samples in pixels.
  // It subtracts them, so a positive shift moves right: 0.25 of 64 is 16, and pixel 4 reads -12,
  // which wraps to 52. The blend happens on premultiplied colours, before the division by alpha.
  pack: ({ limited, share }, width, height) => [
    ...[limited('shiftX') * width, limited('shiftY') * height, share('blend')],
  ],
  shader: /* wgsl */ `${SAMPLE_WGSL}
struct Offset { shift: vec2f, blend: f32 }
@group(0) @binding(2) var<uniform> offset: Offset;

@fragment fn offsetFragment(input: VertexOutput) -> @location(0) vec4f {
  let position = input.position.xy;
  let shifted = premultipliedSample(inputTexture, position - offset.shift, vec2<bool>(true));
  let unchanged = textureLoad(inputTexture, vec2i(position), 0);
  let color = mix(shifted, vec4f(unchanged.rgb * unchanged.a, unchanged.a), offset.blend);
  if (color.a <= 0.0) { return vec4f(0); }
  return vec4f(clamp(color.rgb / color.a, vec3f(0), vec3f(1)), color.a);
}
`,
})
