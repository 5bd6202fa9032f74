/*
 * Shades each pixel by the two nearest of many scattered points, one to a cell. Hashes of cell and
 * seed place the points, so a seed repeats its pattern. The search covers five by five cells,
 * which is enough: points outside lie at least 2 cells away, while the second nearest is at most
 * about 1.8 away. Bubbles use the nearest distance, crystals the gap between both distances, and
 * plates give each point its own gray with a border about one pixel wide.
 */
import { packedEffect } from '../packed-effect'
import { numberParam, pixelParam, seedParam, selectParam } from '../param-specs'
import { blendParam, GENERATE_WGSL } from './generator'
import { evolutionParam, NOISE_WGSL, OFFSET_PARAMS, SHADE_PARAMS } from './noise'

/** Bubbles, crystals or plates around scattered points; each point circles once in 360 degrees of evolution. */
export const cellPattern = packedEffect({
  id: 'gpu-cell-pattern',
  name: 'Cell Pattern',
  category: 'generate',
  keepsCover: true,
  staysInside: true,
  params: {
    cellType: selectParam('Cell Type', [
      ['bubbles', 'Bubbles'],
      ['crystals', 'Crystals'],
      ['plates', 'Plates'],
    ]),
    size: pixelParam('Size', 60, 4, 2000),
    disperse: numberParam('Disperse', 100, 0, 100),
    ...SHADE_PARAMS,
    ...OFFSET_PARAMS,
    evolution: evolutionParam,
    seed: seedParam,
    blend: blendParam,
  },
  entryPoint: 'cellPatternFragment',
  // Rows of four in the order of the Cells struct. The origin is the middle of the frame moved by
  // the offset, so a 1920 × 1080 frame without offset starts its cells at (960, 540). Evolution
  // goes in as radians because it is added to the angle on which a point circles. The seed is
  // rounded here since the shader's u32 conversion would cut off the fraction. The cell type is
  // compared with 0.5 and 1.5, so the order of the three options must stay bubbles, crystals,
  // plates.
  pack: ({ number, limited, share, radians, flag, index }, width, height) => [
    ...[width / 2 + number('offsetX'), height / 2 + number('offsetY'), limited('size'), share('disperse')],
    ...[radians('evolution'), Math.round(limited('seed')), share('contrast'), share('brightness')],
    ...[index('cellType'), flag('invert'), share('blend')],
  ],
  shader: /* wgsl */ `${GENERATE_WGSL}${NOISE_WGSL}
struct Cells {
  origin: vec2f, size: f32, disperse: f32,
  evolution: f32, seed: f32, contrast: f32, brightness: f32,
  cellType: f32, invert: f32, blend: f32,
}
@group(0) @binding(2) var<uniform> cells: Cells;

struct Feature { point: vec2f, gray: f32, distance: f32 }

/** The point of a cell: never farther than half a cell from its middle. */
fn featureOf(cell: vec2i, place: vec2f, seed: u32) -> Feature {
  let bits = bitcast<vec2u>(cell);
  let first = pcgHash(bits.x ^ pcgHash(bits.y ^ seed));
  let second = pcgHash(first);
  let third = pcgHash(second);
  let jitter = 2.0 * vec2f(unitHash(first), unitHash(second)) - 1.0;
  let angle = unitHash(third) * TAU + cells.evolution;
  let stray = 0.35 * jitter + 0.15 * vec2f(cos(angle), sin(angle));
  let point = vec2f(cell) + 0.5 + cells.disperse * stray;
  return Feature(point, unitHash(pcgHash(third)), distance(place, point));
}

fn levelOf(nearest: Feature, second: Feature) -> f32 {
  if (cells.cellType < 0.5) { return 1.0 - clamp(nearest.distance, 0.0, 1.0); }
  if (cells.cellType < 1.5) { return clamp(2.0 * (second.distance - nearest.distance), 0.0, 1.0); }
  let squares = second.distance * second.distance - nearest.distance * nearest.distance;
  let fromBorder = squares / (2.0 * max(distance(nearest.point, second.point), 0.000001)) * cells.size;
  return mix(second.gray, nearest.gray, clamp(fromBorder + 0.5, 0.0, 1.0));
}

@fragment fn cellPatternFragment(input: VertexOutput) -> @location(0) vec4f {
  let place = (input.position.xy - cells.origin) / cells.size;
  let home = vec2i(floor(place));
  let seed = seedHash(u32(cells.seed));
  var nearest = Feature(vec2f(0), 0.0, 1e9);
  var second = nearest;
  for (var y = -2; y <= 2; y++) {
    for (var x = -2; x <= 2; x++) {
      let feature = featureOf(home + vec2i(x, y), place, seed);
      if (feature.distance < nearest.distance) {
        second = nearest;
        nearest = feature;
      } else if (feature.distance < second.distance) {
        second = feature;
      }
    }
  }
  let gray = shaped(levelOf(nearest, second), cells.contrast, cells.brightness, cells.invert);
  return fillWith(original(input), vec3f(gray), cells.blend);
}
`,
})
