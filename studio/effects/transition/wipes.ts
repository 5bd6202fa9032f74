/*
 * Defines four wipes that change nothing but the layer's alpha. Each pack function turns the
 * controls into floats in the order of the uniform struct in its own shader, so the two must
 * change together. The shaders then reduce a pixel to a visibility from 0 to 1 and leave the rest
 * to the shared WGSL.
 */
import { packedEffect } from '../packed-effect'
import { angleParam, numberParam, pixelParam, seedParam, selectParam } from '../param-specs'
import { completionParam, featherParam, WIPE_WGSL } from './wipe'

/**
 * Allows a full turn either way, so an animated angle can pass through 0.
 */
const turnParam = (label: string, defaultValue: number) => angleParam(label, defaultValue, -360, 360)

/**
 * The edge starts half a feather before the frame and ends half a feather behind it. With a 1000
 * pixel wide frame, angle 90, feather 200 and half completion it stands at 500: pixels up to 400
 * are gone, those from 600 on are whole.
 */
export const linearWipe = packedEffect({
  id: 'gpu-linear-wipe',
  name: 'Linear Wipe',
  category: 'transition',
  params: { completion: completionParam, angle: turnParam('Wipe Angle', 90), feather: featherParam },
  entryPoint: 'linearWipeFragment',
  pack: ({ limited, share, radians }) => [share('completion'), radians('angle'), limited('feather')],
  shader: /* wgsl */ `${WIPE_WGSL}
struct Wipe { completion: f32, angle: f32, feather: f32 }
@group(0) @binding(2) var<uniform> wipe: Wipe;

@fragment fn linearWipeFragment(input: VertexOutput) -> @location(0) vec4f {
  let axis = wipeAxis(wipe.angle);
  let span = frameSpan(axis);
  let feather = max(wipe.feather, 1.0);
  let edge = mix(span.x - feather / 2.0, span.y + feather / 2.0, wipe.completion);
  return shown(input, clamp((dot(input.position.xy, axis) - edge) / feather + 0.5, 0.0, 1.0));
}
`,
})

/**
 * Measures the angle as an arc length in pixels, so the feather is equally wide at any distance
 * from the center. Where the whole circle is no longer than the feather, periodicHidden gives an
 * even fade instead. For both directions the arc is shifted by half the hidden length, which
 * centers the gap on the start angle.
 */
export const radialWipe = packedEffect({
  id: 'gpu-radial-wipe',
  name: 'Radial Wipe',
  category: 'transition',
  params: {
    completion: completionParam,
    startAngle: turnParam('Start Angle', 0),
    centerX: numberParam('Center X', 0.5, -1, 2, 0.01),
    centerY: numberParam('Center Y', 0.5, -1, 2, 0.01),
    direction: selectParam('Wipe', [
      ['clockwise', 'Clockwise'],
      ['counterclockwise', 'Counterclockwise'],
      ['both', 'Both'],
    ]),
    feather: featherParam,
  },
  entryPoint: 'radialWipeFragment',
  // The center follows four floats, at byte 16, and must be in pixels because the shader subtracts
  // it from the pixel position. The two zeros fill the list up to eight floats.
  pack: ({ limited, share, radians, point, index }) => [
    ...[share('completion'), radians('startAngle'), index('direction'), limited('feather')],
    ...[...point('centerX', 'centerY'), 0, 0],
  ],
  shader: /* wgsl */ `${WIPE_WGSL}
struct Wipe { completion: f32, startAngle: f32, direction: f32, feather: f32, center: vec2f }
@group(0) @binding(2) var<uniform> wipe: Wipe;

const COUNTERCLOCKWISE = 1.0;
const BOTH_WAYS = 2.0;

@fragment fn radialWipeFragment(input: VertexOutput) -> @location(0) vec4f {
  let offset = input.position.xy - wipe.center;
  let circumference = TAU * length(offset);
  let angle = atan2(offset.x, -offset.y) - wipe.startAngle;
  var arc = fract(select(angle, -angle, wipe.direction == COUNTERCLOCKWISE) / TAU) * circumference;
  if (wipe.direction == BOTH_WAYS) { arc += wipe.completion * circumference / 2.0; }
  return shown(input, 1.0 - periodicHidden(arc, circumference, wipe.completion, max(wipe.feather, 1.0)));
}
`,
})

/**
 * Hides the first part of each blind, counted from where the frame begins along the axis: 6 of 24
 * pixels at 25 percent. A feather as wide as a blind or wider turns the stripes into an even fade.
 */
export const venetianBlinds = packedEffect({
  id: 'gpu-venetian-blinds',
  name: 'Venetian Blinds',
  category: 'transition',
  params: {
    completion: completionParam,
    direction: turnParam('Direction', 0),
    width: pixelParam('Width', 24, 1, 2000),
    feather: featherParam,
  },
  entryPoint: 'venetianBlindsFragment',
  // The shader divides by the width, so its range must not reach 0.
  pack: ({ limited, share, radians }) => [
    ...[share('completion'), radians('direction'), limited('width'), limited('feather')],
  ],
  shader: /* wgsl */ `${WIPE_WGSL}
struct Blinds { completion: f32, direction: f32, width: f32, feather: f32 }
@group(0) @binding(2) var<uniform> blinds: Blinds;

@fragment fn venetianBlindsFragment(input: VertexOutput) -> @location(0) vec4f {
  let axis = wipeAxis(blinds.direction);
  let place = dot(input.position.xy, axis) - frameSpan(axis).x;
  let hidden = periodicHidden(place, blinds.width, blinds.completion, max(blinds.feather, 1.0));
  return shown(input, 1.0 - hidden);
}
`,
})

/**
 * A hash of its column, row and seed gives each block a fixed number, and the block is hidden once
 * completion exceeds it. Blocks that are gone therefore stay gone as completion grows.
 */
export const blockDissolve = packedEffect({
  id: 'gpu-block-dissolve',
  name: 'Block Dissolve',
  category: 'transition',
  params: {
    completion: completionParam,
    blockWidth: pixelParam('Block Width', 16, 1, 1000),
    blockHeight: pixelParam('Block Height', 16, 1, 1000),
    seed: seedParam,
  },
  entryPoint: 'blockDissolveFragment',
  // The shader cuts the seed to an integer, so it is rounded first: 2.7 counts as 3, not 2.
  pack: ({ limited, share }) => [
    ...[share('completion'), limited('blockWidth'), limited('blockHeight'), Math.round(limited('seed'))],
  ],
  shader: /* wgsl */ `${WIPE_WGSL}
struct Dissolve { completion: f32, blockWidth: f32, blockHeight: f32, seed: f32 }
@group(0) @binding(2) var<uniform> dissolve: Dissolve;

@fragment fn blockDissolveFragment(input: VertexOutput) -> @location(0) vec4f {
  let block = vec2u(input.position.xy / vec2f(dissolve.blockWidth, dissolve.blockHeight));
  let order = unitHash(pcgHash(block.x ^ pcgHash(block.y ^ seedHash(u32(dissolve.seed)))));
  return shown(input, select(1.0, 0.0, order < dissolve.completion));
}
`,
})
