/*
 * Fills the layer with colour blended between fixed points, two in the ramp and four in the other
 * gradient. Both pack their points and colours into a uniform struct, work out a colour for each
 * pixel from its position, and finish in fillWith, which blends in the original and keeps the
 * layer's alpha.
 */
import { packedEffect } from '../packed-effect'
import { colorParam, numberParam, selectParam } from '../param-specs'
import { blendParam, GENERATE_WGSL, positionParam } from './generator'

/**
 * A linear ramp projects the pixel onto the path from start to end; a radial one takes its
 * distance from the start as a share of the path's length. With a path from (32, 0) to (32, 36), a
 * pixel at y 9 gets 9 × 36 / 1296 = 0.25. Places beyond either end keep that end's colour, and if
 * both points coincide the end colour fills everything.
 */
export const gradientRampEffect = packedEffect({
  id: 'gpu-gradient-ramp',
  name: 'Gradient Ramp',
  category: 'generate',
  keepsCover: true,
  staysInside: true,
  params: {
    startX: positionParam('Start X', 0.5),
    startY: positionParam('Start Y', 0),
    startColor: colorParam('Start Color', '#000000'),
    endX: positionParam('End X', 0.5),
    endY: positionParam('End Y', 1),
    endColor: colorParam('End Color', '#ffffff'),
    shape: selectParam('Ramp Shape', [
      ['linear', 'Linear'],
      ['radial', 'Radial'],
    ]),
    blend: blendParam,
  },
  entryPoint: 'gradientRampFragment',
  // Each colour takes three slots and the number after it the fourth, as in the Ramp struct.
  // Linear must stay the first shape, because the shader treats an index above 0.5 as radial.
  pack: ({ share, point, index, rgb }) => [
    ...point('startX', 'startY'),
    ...point('endX', 'endY'),
    ...[...rgb('startColor'), index('shape')],
    ...[...rgb('endColor'), share('blend')],
  ],
  shader: /* wgsl */ `${GENERATE_WGSL}
struct Ramp { start: vec2f, end: vec2f, startColor: vec3f, isRadial: f32, endColor: vec3f, blend: f32 }
@group(0) @binding(2) var<uniform> ramp: Ramp;

@fragment fn gradientRampFragment(input: VertexOutput) -> @location(0) vec4f {
  let path = ramp.end - ramp.start;
  let offset = input.position.xy - ramp.start;
  let span = dot(path, path);
  var place = 1.0;
  if (span > 0.0) {
    place = select(dot(offset, path) / span, length(offset) / sqrt(span), ramp.isRadial > 0.5);
  }
  let color = mix(ramp.startColor, ramp.endColor, clamp(place, 0.0, 1.0));
  return fillWith(original(input), color, ramp.blend);
}
`,
})

/**
 * Mixes four colours by weights that fall with distance and are divided by their sum, so they add
 * up to 1. Distances are shares of the frame's diagonal and are held at 0.0001 or more, since a
 * pixel right on a point would otherwise get an infinite weight.
 */
export const fourColorGradient = packedEffect({
  id: 'gpu-four-color-gradient',
  name: '4-Color Gradient',
  category: 'generate',
  keepsCover: true,
  staysInside: true,
  params: {
    point1X: positionParam('Point 1 X', 0.1),
    point1Y: positionParam('Point 1 Y', 0.1),
    color1: colorParam('Color 1', '#f5d000'),
    point2X: positionParam('Point 2 X', 0.9),
    point2Y: positionParam('Point 2 Y', 0.1),
    color2: colorParam('Color 2', '#00b86b'),
    point3X: positionParam('Point 3 X', 0.1),
    point3Y: positionParam('Point 3 Y', 0.9),
    color3: colorParam('Color 3', '#e0006e'),
    point4X: positionParam('Point 4 X', 0.9),
    point4Y: positionParam('Point 4 Y', 0.9),
    color4: colorParam('Color 4', '#2f4bff'),
    softness: numberParam('Blend', 50, 0, 100),
    blend: blendParam,
  },
  entryPoint: 'fourColorGradientFragment',
  // The softness becomes the exponent of the falloff: 0 gives 8, 50 gives 4.5 and 100 gives 1. At
  // 8 a point twice as far away weighs 256 times less, which makes nearly solid areas; at 1 it
  // weighs only half, so the colours run into each other.
  pack: ({ share, point, rgb }, width, height) => [
    ...point('point1X', 'point1Y'),
    ...point('point2X', 'point2Y'),
    ...point('point3X', 'point3Y'),
    ...point('point4X', 'point4Y'),
    ...[...rgb('color1'), 8 - 7 * share('softness')],
    ...[...rgb('color2'), Math.hypot(width, height)],
    ...[...rgb('color3'), share('blend')],
    ...rgb('color4'),
  ],
  shader: /* wgsl */ `${GENERATE_WGSL}
struct Gradient {
  point1: vec2f, point2: vec2f, point3: vec2f, point4: vec2f,
  color1: vec3f, sharpness: f32,
  color2: vec3f, diagonal: f32,
  color3: vec3f, blend: f32,
  color4: vec3f,
}
@group(0) @binding(2) var<uniform> gradient: Gradient;

fn weightOf(point: vec2f, position: vec2f) -> f32 {
  return pow(max(distance(position, point) / gradient.diagonal, 0.0001), -gradient.sharpness);
}

@fragment fn fourColorGradientFragment(input: VertexOutput) -> @location(0) vec4f {
  let position = input.position.xy;
  let weights = vec4f(
    weightOf(gradient.point1, position),
    weightOf(gradient.point2, position),
    weightOf(gradient.point3, position),
    weightOf(gradient.point4, position),
  );
  let share = weights / dot(weights, vec4f(1));
  let color = gradient.color1 * share.x + gradient.color2 * share.y
    + gradient.color3 * share.z + gradient.color4 * share.w;
  return fillWith(original(input), color, gradient.blend);
}
`,
})
