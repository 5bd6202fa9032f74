/*
 * Divides the frame into square cells and paints each with one palette colour in a chosen shape
 * over the palette's last colour. The fragment function averages four texels of the cell by alpha,
 * mixes in a gradient if the mode asks for one, and then follows the style. Threshold shifts the
 * brightness by the cell's place in the pattern and fills the whole shape; scaled ignores the
 * pattern and lets the shape grow as the cell gets darker. Alpha comes from the pixel itself, not
 * from the cell, so outlines of the picture stay sharp.
 */
import type { GpuEffectDefinition } from '@/document/records'
import { finiteOr } from '../packing'
import { angleParam, numberParam, pixelParam, selectParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'
import {
  ditherModeIndex,
  ditherPaletteIndex,
  ditherPatternIndex,
  ditherShapeIndex,
  ditherStyleIndex,
  patternIndex,
} from './patterns'
/** Draws the picture in cells of a few colours, as old displays did. */
export const dither: GpuEffectDefinition = {
  id: 'gpu-dither',
  name: 'Dither',
  category: 'stylize',
  keepsCover: true,
  staysInside: true,
  params: {
    pattern: selectParam(
      'Pattern',
      [
        ['bayer2', 'Bayer 2x2'],
        ['bayer4', 'Bayer 4x4'],
        ['bayer8', 'Bayer 8x8'],
        ['halftone', 'Halftone'],
        ['lines', 'Lines'],
        ['crosses', 'Crosses'],
        ['dots', 'Dots'],
        ['grid', 'Grid'],
        ['scales', 'Scales'],
      ],
      'bayer4',
    ),
    mode: selectParam('Mode', [
      ['image', 'Image'],
      ['linear', 'Linear'],
      ['radial', 'Radial'],
    ]),
    style: selectParam('Style', [
      ['threshold', 'Threshold'],
      ['scaled', 'Scaled'],
    ]),
    shape: selectParam(
      'Shape',
      [
        ['circle', 'Circle'],
        ['square', 'Square'],
        ['diamond', 'Diamond'],
      ],
      'square',
    ),
    palette: selectParam(
      'Palette',
      [
        ['bw', 'B&W'],
        ['gameboy', 'Game Boy'],
        ['cga', 'CGA'],
        ['sepia', 'Sepia'],
      ],
      'gameboy',
    ),
    cellSize: pixelParam('Cell Size', 8, 2, 32),
    angle: { ...angleParam('Angle', 45, 0, 360), actsWhen: ({ mode }) => mode === 'linear' },
    scale: { ...numberParam('Scale', 100, 25, 200), actsWhen: ({ mode }) => mode === 'radial' },
    offsetX: { ...numberParam('Offset X', 0, -100, 100), actsWhen: ({ mode }) => mode === 'radial' },
    offsetY: { ...numberParam('Offset Y', 0, -100, 100), actsWhen: ({ mode }) => mode === 'radial' },
  },
  entryPoint: 'ditherFragment',
  uniformSize: 48,
  // Twelve floats in the order of the Dither struct, 48 bytes as in uniformSize; moving one means
  // moving the other. Choices travel as indexes that the shader rounds and switches on, so the
  // index tables must agree with its cases and with the palette order. Numbers are checked only
  // for being finite, and the shader itself keeps the cell size at 1 or more. In bayer4 at
  // brightness 0.4, cell (1, 0) has threshold 8.5 / 16 and gives 0.416, the second colour; cell
  // (0, 1) has 12.5 / 16 and gives 0.541, the third.
  packUniforms: (values, width, height) =>
    new Float32Array([
      finiteOr(values.cellSize, 8),
      finiteOr(values.angle, 45),
      finiteOr(values.scale, 100),
      width,
      height,
      finiteOr(values.offsetX, 0),
      finiteOr(values.offsetY, 0),
      patternIndex(ditherPatternIndex, values.pattern, 'bayer4'),
      patternIndex(ditherModeIndex, values.mode, 'image'),
      patternIndex(ditherStyleIndex, values.style, 'threshold'),
      patternIndex(ditherShapeIndex, values.shape, 'square'),
      patternIndex(ditherPaletteIndex, values.palette, 'gameboy'),
    ]),
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Dither {
  cellSize: f32, angle: f32, scale: f32, width: f32, height: f32, offsetX: f32, offsetY: f32,
  pattern: f32, mode: f32, style: f32, shape: f32, palette: f32,
}
@group(0) @binding(2) var<uniform> dither: Dither;

const BAYER = array<f32, 16>(0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5);
const PALETTES = array<vec3f, 16>(
  vec3f(0), vec3f(1), vec3f(1), vec3f(1),
  vec3f(0.0588, 0.2196, 0.0588), vec3f(0.1882, 0.3843, 0.1882),
  vec3f(0.5451, 0.6745, 0.0588), vec3f(0.6078, 0.7373, 0.0588),
  vec3f(0), vec3f(0.3333, 1, 1), vec3f(1, 0.3333, 1), vec3f(1),
  vec3f(0.1686, 0.1137, 0.0549), vec3f(0.4196, 0.2588, 0.1490),
  vec3f(0.7686, 0.5843, 0.4157), vec3f(0.9608, 0.9020, 0.7843),
);

fn texelAt(position: vec2f) -> vec4f {
  let last = vec2i(textureDimensions(inputTexture)) - 1;
  return textureLoad(inputTexture, clamp(vec2i(position), vec2i(0), last), 0);
}

fn cellBrightness(cell: vec2f, size: f32) -> f32 {
  var level = 0.0;
  var alpha = 0.0;
  for (var tap = 0; tap < 4; tap++) {
    let color = texelAt((cell + 0.25 + 0.5 * vec2f(f32(tap % 2), f32(tap / 2))) * size);
    level += luminance601(color.rgb) * color.a;
    alpha += color.a;
  }
  return select(0.0, level / max(alpha, 0.0001), alpha > 0.0001);
}

fn bayerAt(cell: vec2i) -> f32 {
  return BAYER[(cell.y % 4) * 4 + cell.x % 4];
}

fn thresholdAt(cell: vec2f, size: f32) -> f32 {
  let place = vec2i(cell);
  switch i32(dither.pattern + 0.5) {
    case 0: { return (array<f32, 4>(0, 2, 3, 1)[(place.y % 2) * 2 + place.x % 2] + 0.5) / 4.0; }
    case 1: { return (bayerAt(place) + 0.5) / 16.0; }
    case 2: {
      let quadrant = array<f32, 4>(0, 2, 3, 1)[(place.y % 8) / 4 * 2 + (place.x % 8) / 4];
      return (4.0 * bayerAt(place) + quadrant + 0.5) / 64.0;
    }
    default: {}
  }
  let period = max(2.0, floor(size * 0.5));
  let part = fract(cell / period);
  let fromCenter = abs(part - 0.5);
  switch i32(dither.pattern + 0.5) {
    case 3, 6: { return length(fromCenter) * sqrt(2.0); }
    case 4: { return part.y; }
    case 5: { return min(fromCenter.x, fromCenter.y) * 2.0; }
    case 7: { return max(fromCenter.x, fromCenter.y) * 2.0; }
    case 8: { return length(fract(part * 2.0) - 0.5) * sqrt(2.0); }
    default: { return 0.5; }
  }
}

/** Colours away from a gradient across the frame when the mode asks for one. */
fn modeBrightness(brightness: f32, cell: vec2f, size: f32) -> f32 {
  let place = cell / max(ceil(vec2f(dither.width, dither.height) / size), vec2f(1));
  let mode = i32(dither.mode + 0.5);
  if (mode == 0) { return brightness; }
  let angle = radians(dither.angle);
  var gradient = dot(place, vec2f(cos(angle), sin(angle)));
  if (mode == 2) {
    let center = 0.5 + vec2f(dither.offsetX, dither.offsetY) / 100.0;
    gradient = length(place - center) * dither.scale / 100.0 * 2.0;
  }
  return clamp(0.7 * brightness + 0.3 * gradient, 0.0, 1.0);
}

fn paletteStep(value: f32, palette: i32) -> i32 {
  if (palette == 0) { return select(0, 1, value > 0.5); }
  return select(0, 1, value > 0.25) + select(0, 1, value > 0.5) + select(0, 1, value > 0.75);
}

fn shapeExtent(fromCenter: vec2f) -> f32 {
  switch i32(dither.shape + 0.5) {
    case 0: { return length(fromCenter); }
    case 2: { return fromCenter.x + fromCenter.y; }
    default: { return max(fromCenter.x, fromCenter.y); }
  }
}

@fragment fn ditherFragment(input: VertexOutput) -> @location(0) vec4f {
  let position = input.uv * vec2f(dither.width, dither.height);
  let source = texelAt(position);
  if (source.a <= 0.0001) { return vec4f(0); }
  let size = max(dither.cellSize, 1.0);
  let cell = floor(position / size);
  let brightness = modeBrightness(cellBrightness(cell, size), cell, size);
  var value = brightness;
  var extent = 1.0 - brightness;
  if (dither.style < 0.5) {
    value = clamp(brightness + (thresholdAt(cell, size) - 0.5) * 0.5, 0.0, 1.0);
    extent = 1.0;
  }
  let palette = min(i32(dither.palette + 0.5), 3);
  let front = PALETTES[palette * 4 + paletteStep(value, palette)];
  let back = PALETTES[palette * 4 + 3];
  let softness = max(1.0 / size, 0.003);
  let covered = 1.0 - smoothstep(extent, extent + softness, shapeExtent(abs(fract(position / size) - 0.5) * 2.0));
  return vec4f(mix(back, front, covered), source.a);
}
`,
}
