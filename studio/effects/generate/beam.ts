/*
 * Draws a tapering, soft-edged stretch between two points. The packing turns time and length into
 * the tail and front of the stretch, as fractions of the path. For each pixel the shader then
 * measures how far along the path it lies, which gives the thickness there, and how far across,
 * which gives the fade and the mix from inside to outside colour.
 */
import { packedEffect } from '../packed-effect'
import { colorParam, numberParam, pixelParam } from '../param-specs'
import { GENERATE_WGSL, onOriginalParam, positionParam } from './generator'

/** A lit stretch that travels along a straight path as its time is animated. */
export const beam = packedEffect({
  id: 'gpu-beam',
  name: 'Beam',
  category: 'generate',
  params: {
    startX: positionParam('Starting Point X', 0.15),
    startY: positionParam('Starting Point Y', 0.5),
    endX: positionParam('Ending Point X', 0.85),
    endY: positionParam('Ending Point Y', 0.5),
    length: numberParam('Length', 30, 0, 100),
    time: numberParam('Time', 40, 0, 100),
    startThickness: pixelParam('Starting Thickness', 8, 0, 400, 0.5),
    endThickness: pixelParam('Ending Thickness', 8, 0, 400, 0.5),
    softness: numberParam('Softness', 50, 0, 100),
    insideColor: colorParam('Inside Color', '#ffffff'),
    outsideColor: colorParam('Outside Color', '#5a6cff'),
    compositeOnOriginal: onOriginalParam,
  },
  entryPoint: 'beamFragment',
  // Fills the Beam struct in order; each colour is followed by one number, which takes up the
  // fourth slot of its row.
  pack({ limited, share, point, flag, rgb }) {
    // As a fraction of the path. At 0 the front never passes the tail, so the shader draws no
    // beam.
    const length = share('length')
    // Time runs over the path plus the stretch itself, so the beam enters fully at the start and
    // leaves fully at the end. With time 40 and length 30 the front is 0.4 × 1.3 = 0.52 and the
    // tail 0.22; at time 0 both lie at 0 and at time 100 both at 1, where nothing is lit.
    const front = share('time') * (1 + length)
    return [
      ...point('startX', 'startY'),
      ...point('endX', 'endY'),
      ...[Math.max(front - length, 0), Math.min(front, 1)],
      ...[limited('startThickness'), limited('endThickness')],
      ...[...rgb('insideColor'), share('softness')],
      ...[...rgb('outsideColor'), flag('compositeOnOriginal')],
    ]
  },
  shader: /* wgsl */ `${GENERATE_WGSL}
struct Beam {
  start: vec2f, end: vec2f,
  tail: f32, front: f32, startThickness: f32, endThickness: f32,
  insideColor: vec3f, softness: f32,
  outsideColor: vec3f, onOriginal: f32,
}
@group(0) @binding(2) var<uniform> beam: Beam;

@fragment fn beamFragment(input: VertexOutput) -> @location(0) vec4f {
  let layer = original(input);
  let path = beam.end - beam.start;
  let offset = input.position.xy - beam.start;
  let span = dot(path, path);
  if (span == 0.0 || beam.front <= beam.tail) { return overlayWith(layer, vec4f(0), beam.onOriginal); }
  let along = dot(offset, path) / span;
  let across = abs(path.x * offset.y - path.y * offset.x) / sqrt(span);
  let thickness = mix(beam.startThickness, beam.endThickness, clamp(along, 0.0, 1.0));
  let radius = max(thickness / 2.0, 0.0001);
  let soft = 1.0 - softStep(1.0 - max(beam.softness, 0.001), 1.0, across / radius);
  let side = min(soft, edgeCover(radius - across, 1.0));
  let end = edgeCover(min(along - beam.tail, beam.front - along) * sqrt(span), 1.0);
  let color = mix(beam.insideColor, beam.outsideColor, softStep(0.0, 1.0, across / radius));
  return overlayWith(layer, vec4f(color, side * end), beam.onOriginal);
}
`,
})
