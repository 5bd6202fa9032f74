/*
 * Turns a picture into a screen of ink dots on paper. The values are packed into 20 floats, where
 * a missing size or radius is worked out from a dot spacing and dot size in pixels. From the size
 * the shader gets the rows of dots over the frame's height, then looks at the three by three dots
 * around a position, each as large as the darkness averaged beneath it asks for, and joins them by
 * the chosen style. For small previews it repeats this at several places within a pixel and takes
 * the mean.
 */
import { clamp } from '@/base/clamp'
import type { RgbaUnit } from '@/base/color'
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { finiteOr, hexColorToRgba } from '../packing'
import { booleanParam, colorParam, numberParam, selectParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/**
 * The same colour as the default of the front parameter, since 0x2b is 43; the paper below
 * likewise matches the default of the back one. Change each pair together.
 */
const INK: RgbaUnit = [43 / 255, 43 / 255, 43 / 255, 1]
const PAPER: RgbaUnit = [242 / 255, 241 / 255, 232 / 255, 1]

/**
 * The position in this list is the number the shader gets: below 0.5 it lays a square grid,
 * otherwise a hex one. The options of the parameter stand in another order, which has no effect
 * here.
 */
const GRIDS = ['square', 'hex']
/**
 * In the order of the constants CLASSIC, GOOEY, HOLES and SOFT in the shader, which compares these
 * positions with them.
 */
const DOT_STYLES = ['classic', 'gooey', 'holes', 'soft']

/** Rows of dots over the height of the frame, from the finest size to the coarsest. */
const MOST_CELLS = 300
/**
 * Goes into the shader with ".0" written behind it, as the constant above does, so both have to
 * stay whole numbers.
 */
const FEWEST_CELLS = 7
/**
 * Bends the way from the finest to the coarsest screen. A size of 0.5 becomes about 0.616, which
 * gives some 120 rows instead of the 153 halfway. The shader raises the size to this power and
 * sizeFromSpacing takes the root, so both must share the value.
 */
const SIZE_EXPONENT = 0.7

/** Along each side of a preview's pixel, beside the first. */
const MOST_FURTHER_PLACES = 3

/** A printed screen of dots that grow with the darkness of the picture. */
export const halftone: GpuEffectDefinition = {
  id: 'gpu-halftone',
  name: 'Halftone',
  category: 'stylize',
  keepsCover: true,
  staysInside: true,
  params: {
    colorFront: colorParam('Front Color', '#2b2b2b'),
    colorBack: colorParam('Back Color', '#f2f1e8'),
    originalColors: booleanParam('Original Colors', false),
    inverted: booleanParam('Inverted', false),
    grid: selectParam('Grid', [
      ['hex', 'Hex'],
      ['square', 'Square'],
    ]),
    type: selectParam(
      'Type',
      [
        ['classic', 'Classic'],
        ['gooey', 'Gooey'],
        ['holes', 'Holes'],
        ['soft', 'Soft'],
      ],
      'gooey',
    ),
    size: numberParam('Size', 0.5, 0, 1, 0.01),
    radius: numberParam('Radius', 1.25, 0, 2, 0.01),
    contrast: numberParam('Contrast', 0.4, 0, 1, 0.01),
    grainMixer: numberParam('Grain Mixer', 0.2, 0, 1, 0.01),
    grainOverlay: numberParam('Grain Overlay', 0.2, 0, 1, 0.01),
    grainSize: numberParam('Grain Size', 0.5, 0, 1, 0.01),
  },
  entryPoint: 'halftoneFragment',
  uniformSize: 80,
  // The order is that of the struct Screen: two colours of four floats, then twelve single ones,
  // together the 80 bytes of uniformSize. A float added or moved here needs the same change there.
  // The last one comes from lengthScale: 0.25 gives round(4) - 1 = 3 further places, so the shader
  // works out 4 by 4 positions for each pixel, while a scale of 1 gives 0 and a single position.
  packUniforms(values, width, height) {
    // A missing or unknown name gives -1, which is packed as 1 below: the hex grid, and for the
    // style the gooey one.
    const grid = GRIDS.indexOf(String(values.grid))
    const style = DOT_STYLES.indexOf(String(values.type ?? values.dotStyle))
    return new Float32Array([
      ...hexColorToRgba(values.colorFront, INK),
      ...hexColorToRgba(values.colorBack, PAPER),
      finiteOr(values.size, sizeFromSpacing(values, height)),
      finiteOr(values.radius, radiusFromDotSize(values)),
      finiteOr(values.contrast, 0.4),
      width / Math.max(height, 1),
      values.originalColors ? 1 : 0,
      (values.inverted ?? values.invert) ? 1 : 0,
      finiteOr(values.grainMixer, 0.2),
      finiteOr(values.grainOverlay, 0.2),
      finiteOr(values.grainSize, 0.5),
      grid < 0 ? 1 : grid,
      style < 0 ? 1 : style,
      // One pixel of a small preview stands for several of the film.
      clamp(Math.round(1 / finiteOr(values.lengthScale, 1)) - 1, 0, MOST_FURTHER_PLACES),
    ])
  },
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Screen {
  front: vec4f, back: vec4f,
  size: f32, radius: f32, contrast: f32, aspect: f32,
  hasSourceColors: f32, isInverted: f32, grainMixer: f32, grainOverlay: f32,
  grainSize: f32, grid: f32, style: f32, furtherPlaces: f32,
}
@group(0) @binding(2) var<uniform> screen: Screen;

const CLASSIC = 0;
const GOOEY = 1;
const HOLES = 2;
const SOFT = 3;
const HEX_ROW = 0.8660254;

struct Cover { ink: f32, color: vec3f }

fn cellsAcrossHeight() -> f32 {
  let coarseness = pow(clamp(screen.size, 0.0, 1.0), ${SIZE_EXPONENT});
  return mix(${MOST_CELLS}.0, ${FEWEST_CELLS}.0, coarseness);
}

/** Positions count dots; every second row of the hex grid is half a dot aside. */
fn dotCenter(index: vec2f) -> vec2f {
  if (screen.grid < 0.5) { return index + 0.5; }
  let isOdd = index.y - 2.0 * floor(index.y / 2.0);
  return vec2f(index.x + 0.5 * isOdd + 0.5, (index.y + 0.5) * HEX_ROW);
}

fn dotIndex(position: vec2f) -> vec2f {
  if (screen.grid < 0.5) { return floor(position); }
  let row = floor(position.y / HEX_ROW);
  let isOdd = row - 2.0 * floor(row / 2.0);
  return vec2f(floor(position.x - 0.5 * isOdd), row);
}

/** The premultiplied average of what a dot stands for. */
fn dotColor(center: vec2f, dotsPerFrame: vec2f) -> vec4f {
  var sum = vec4f(0);
  for (var tap = 0; tap < 5; tap++) {
    let offset = vec2f(f32(tap % 2), f32(tap / 2)) * 0.5 - 0.25;
    let color = inputAt((center + select(offset, vec2f(0), tap == 4)) / dotsPerFrame);
    sum += vec4f(color.rgb * color.a, color.a);
  }
  return sum / 5.0;
}

fn darknessOf(color: vec4f) -> f32 {
  let level = luminance(color.rgb / max(color.a, 0.0001));
  let steepness = exp2((screen.contrast - 0.4) * 4.0);
  let tone = clamp((level - 0.5) * steepness + 0.5, 0.0, 1.0);
  return select(1.0 - tone, tone, screen.isInverted > 0.5);
}

/** Dots reach into their neighbours, so the nearest rows and columns count as well. */
fn coverAt(position: vec2f, dotsPerFrame: vec2f, pixel: f32, roughness: f32) -> Cover {
  let home = dotIndex(position);
  let style = i32(screen.style + 0.5);
  let largest = screen.radius / 2.0;
  var ink = 0.0;
  var field = 0.0;
  var colorSum = vec4f(0);
  for (var y = -1.0; y <= 1.0; y += 1.0) {
    for (var x = -1.0; x <= 1.0; x += 1.0) {
      let center = dotCenter(home + vec2f(x, y));
      let color = dotColor(center, dotsPerFrame);
      let darkness = darknessOf(color);
      let distance = length(position - center) + roughness;
      let share = select(darkness, 1.0 - darkness, style == HOLES);
      let radius = largest * pow(share, 0.8);
      if (style == SOFT) {
        let dot = 1.0 - softStep(radius * 0.5, radius * 1.5, distance);
        ink = 1.0 - (1.0 - ink) * (1.0 - dot * step(0.004, share));
      } else {
        let edge = clamp((radius - distance) / pixel + 0.5, 0.0, 1.0);
        ink = max(ink, edge * step(0.004, share));
      }
      let pull = max(1.0 - distance * distance / max(2.25 * radius * radius, 0.0001), 0.0);
      field += pull * pull;
      let nearness = exp(-8.0 * distance * distance);
      colorSum += color * nearness;
    }
  }
  // A dot alone pulls this much at its own radius.
  if (style == GOOEY) { ink = clamp((field - 0.3086) * 0.4 / pixel + 0.5, 0.0, 1.0); }
  if (style == HOLES) { ink = 1.0 - ink; }
  return Cover(ink, colorSum.rgb / max(colorSum.a, 0.0001));
}

@fragment fn halftoneFragment(input: VertexOutput) -> @location(0) vec4f {
  let source = inputAt(input.uv);
  let rows = cellsAcrossHeight();
  let dotsPerFrame = vec2f(rows * screen.aspect, rows);
  let places = screen.furtherPlaces + 1.0;
  let placesPerFrame = vec2f(textureDimensions(inputTexture)) * places;

  var cover = Cover(0.0, vec3f(0));
  var overlay = 0.0;
  for (var y = 0.0; y < places; y += 1.0) {
    for (var x = 0.0; x < places; x += 1.0) {
      let place = input.uv + (vec2f(x, y) - screen.furtherPlaces / 2.0) / placesPerFrame;
      let grainPlace = place * vec2f(screen.aspect, 1) * mix(1000.0, 150.0, screen.grainSize);
      let roughness = (noise2d(grainPlace) - 0.5) * screen.grainMixer * 0.6;
      let here = coverAt(place * dotsPerFrame, dotsPerFrame, rows / placesPerFrame.y, roughness);
      cover.ink += here.ink / (places * places);
      cover.color += here.color / (places * places);
      overlay += (noise2d(grainPlace * 1.7 + 31.0) - 0.5) / (places * places);
    }
  }

  var front = screen.front;
  if (screen.hasSourceColors > 0.5) { front = vec4f(cover.color, front.a); }
  let inked = front.a * cover.ink;
  let alpha = inked + screen.back.a * (1.0 - inked);
  var color = (front.rgb * inked + screen.back.rgb * screen.back.a * (1.0 - inked)) / max(alpha, 0.0001);
  color += overlay * screen.grainOverlay * 0.6;
  return vec4f(clamp(color, vec3f(0), vec3f(1)), alpha * source.a);
}
`,
}

/** Effects were once stored with the distance between dots in pixels. */
function sizeFromSpacing({ spacing, lengthScale }: EffectValues, height: number): number {
  // The spacing counts pixels at full length, so it is scaled to the frame that is drawn before
  // the height is divided by it.
  const distance = finiteOr(spacing, 0) * finiteOr(lengthScale, 1)
  // Without a usable spacing this is the default of the size parameter; it also keeps the division
  // below from a divisor of zero.
  if (distance <= 0) return 0.5
  // The limits keep the base of the power below between 0 and 1, where a root exists. At a height
  // of 1080 a spacing of 200 would give 5.4 rows, which becomes 7 and so the size 1.
  const cells = clamp(height / distance, FEWEST_CELLS, MOST_CELLS)
  // Solves the shader's mix of the two row counts for the size. At a height of 1080 a spacing of
  // 10 gives 108 rows, (300 - 108) / 293 = 0.655, and raised to 1 / 0.7 a size of about 0.547.
  return ((MOST_CELLS - cells) / (MOST_CELLS - FEWEST_CELLS)) ** (1 / SIZE_EXPONENT)
}

/**
 * Needs no lengthScale, as only the ratio of two lengths counts and a scale would cancel out. The
 * shader halves the radius again and measures in dot distances, so a dot size of 6 at a spacing of
 * 10 is packed as 1.2 and reaches 0.6 of a distance at most.
 */
function radiusFromDotSize({ dotSize, spacing }: EffectValues): number {
  const size = finiteOr(dotSize, 0)
  const distance = finiteOr(spacing, 0)
  // A dot size of 0 counts as missing and gives the default of 1.25, whereas a negative one ends
  // at 0. Large dots stop at 2, the parameter's upper end: 500 at a spacing of 200 would be 5.
  return size === 0 || distance <= 0 ? 1.25 : clamp((size / distance) * 2, 0, 2)
}
