/*
 * Draws rings that spread from a centre, worked out from the time alone, so any frame can be drawn
 * without the ones before. The shader finds the newest ring and steps back through older ones
 * until one has outlived its lifespan, or after 64. At 2.5 seconds with the default values, the
 * rings are 0.5, 1.5 and 2.5 seconds old and have radii of 80, 240 and 400. Rings due before time
 * 0 count too, so the pattern is already spread out at the start. What the rings leave uncovered
 * is multiplied, so overlaps add up without passing full cover.
 */
import { packedEffect } from '../packed-effect'
import { angleParam, colorParam, numberParam, pixelParam, qualityParam } from '../param-specs'
import { GENERATE_WGSL, onOriginalParam, opacityParam, positionParam } from './generator'

/** Rings that leave a point at a steady rate, widen and fade. */
export const radioWaves = packedEffect({
  id: 'gpu-radio-waves',
  name: 'Radio Waves',
  category: 'generate',
  params: {
    centerX: positionParam('Center X', 0.5),
    centerY: positionParam('Center Y', 0.5),
    frequency: numberParam('Frequency', 1, 0.1, 20, 0.1),
    speed: pixelParam('Expansion Speed', 160, 0, 4000),
    lifespan: numberParam('Lifespan', 3, 0.1, 20, 0.1),
    startWidth: pixelParam('Start Width', 6, 0, 200, 0.5),
    endWidth: pixelParam('End Width', 1, 0, 200, 0.5),
    color: colorParam('Color', '#ffffff'),
    opacity: opacityParam,
    sides: qualityParam('Sides', 0, 0, 12),
    rotation: angleParam('Rotation', 0, -360, 360),
    compositeOnOriginal: onOriginalParam,
  },
  entryPoint: 'radioWavesFragment',
  // The order follows the Waves struct in rows of four floats, with the side count in the slot
  // behind the colour.
  pack({ limited, share, radians, point, flag, rgb }, _width, _height, seconds) {
    // Fewer than three sides make no polygon, and two would divide by a cosine of 0 in radiusAt,
    // so 2.4 becomes 0, a circle, while 2.6 becomes a triangle.
    const sides = Math.round(limited('sides'))
    return [
      ...[...point('centerX', 'centerY'), limited('frequency'), limited('speed')],
      ...[limited('lifespan'), limited('startWidth'), limited('endWidth'), share('opacity')],
      ...[...rgb('color'), sides < 3 ? 0 : sides],
      ...[seconds, radians('rotation'), flag('compositeOnOriginal')],
    ]
  },
  shader: /* wgsl */ `${GENERATE_WGSL}
struct Waves {
  center: vec2f, frequency: f32, speed: f32,
  lifespan: f32, startWidth: f32, endWidth: f32, opacity: f32,
  color: vec3f, sides: f32,
  time: f32, rotation: f32, onOriginal: f32,
}
@group(0) @binding(2) var<uniform> waves: Waves;

const MOST_WAVES = 64;

/** From the centre to the corners of the circle or polygon that runs through a place. */
fn radiusAt(offset: vec2f) -> f32 {
  if (waves.sides < 3.0) { return length(offset); }
  let sector = TAU / waves.sides;
  let angle = atan2(offset.y, offset.x) - waves.rotation;
  let fromMiddle = angle - floor(angle / sector) * sector - sector / 2.0;
  return length(offset) * cos(fromMiddle) / cos(sector / 2.0);
}

@fragment fn radioWavesFragment(input: VertexOutput) -> @location(0) vec4f {
  let radius = radiusAt(input.position.xy - waves.center);
  let newest = floor(waves.time * waves.frequency);
  var clear = 1.0;
  for (var index = 0; index < MOST_WAVES; index++) {
    let age = waves.time - (newest - f32(index)) / waves.frequency;
    if (age >= waves.lifespan) { break; }
    let life = age / waves.lifespan;
    let width = mix(waves.startWidth, waves.endWidth, life);
    let ring = clamp(width / 2.0 - abs(radius - waves.speed * age) + 0.5, 0.0, 1.0);
    clear *= 1.0 - ring * waves.opacity * (1.0 - life);
  }
  return overlayWith(original(input), vec4f(waves.color, 1.0 - clear), waves.onOriginal);
}
`,
})
